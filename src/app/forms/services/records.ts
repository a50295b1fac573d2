import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoService } from '@jsverse/transloco';
import type { PaidFor, RecordKeys, RecordSummary } from '../../../../protocol/books.ts';
import type { EntityStore } from '../../../../protocol/entities.ts';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import type { MessageButton, MessagePart } from '../../core/look/message-dialog.ts';
import { closeFields } from '../../core/look/closed-fields.ts';
import { sameScreen } from '../../core/same-screen.ts';
import { Dialogs, firstNames } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { Books } from '../../core/books/books.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import { Office } from '../../../../books/records/office.ts';

/** What is said when records cannot be deleted, by the first store in which they lie. */
const failures: Partial<Record<EntityStore, string>> = {
  payment: 'PAYMENT_NOT_DELETE',
  receipt: 'RECEIPT_HAS_NOT_BEEN_DELETE',
  sale: 'SALE_NOT_DELETED',
  purchase: 'PURCHASE_HAS_NOT_BEEN_DELETE',
  expense: 'EXPENSE_NOT_DELETED',
  estimate: 'ESTIMATE_NOT_DELETED',
  saleOrder: 'SALE_ORDER_NOT_DELETED',
  purchaseOrder: 'PURCHASE_ORDER_NOT_DELETED',
  product: 'PRODUCT_NOT_DELETED',
  journal: 'JOURNAL_NOT_DELETED',
  fundTransfer: 'FUND_TRANSFER_NOT_DELETED',
  taxTransaction: 'TAX_TRANSACTION_NOT_DELETED',
  writeOff: 'WRITEOFF_NOT_DELETE',
};

/** Where every kind of record is saved and deleted, together with all that belongs to it. */
@Injectable({ providedIn: 'root' })
export class Records {
  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);

  office = (): Office => new Office(this.books);

  /** While a form is being saved, its fields are closed. */
  save: Books['save'] = (...asked) => {
    const saved = this.books.save(...asked);
    return this.dialogs.isSavingForm() ? saved.finally(closeFields()) : saved;
  };

  /**
   * The same for what somebody has written in an open form: where its record was deleted meanwhile, they say whether it
   * shall be there again.
   */
  saveWritten: Books['save'] = async (kind, form, opened) => {
    const saved = await this.save(kind, form, opened);
    const isGone = saved.status !== 200 && saved.refusal === 'DELETED_MEANWHILE';
    const isWanted =
      isGone &&
      (await this.dialogs.confirm({
        title: this.texts.translate('DELETED_WHILE_OPEN'),
        text: ['DELETED_WHILE_OPEN_TXT', 'SAVED_AGAIN_TXT'].map((key) => this.texts.translate<string>(key)),
        confirmButtonText: this.texts.translate('SAVE_AGAIN'),
      }));
    return isWanted ? this.save(kind, form, opened, true) : saved;
  };

  /** Answers whether the records are gone, with everything that only existed because of them. */
  async delete(stores: readonly EntityStore[], keys: readonly string[]): Promise<boolean> {
    return (await this.books.delete(recordsIn(stores, keys))).status === 200;
  }

  /** The same after asking the user, who is told how it ended and, with its title, which screen comes next. */
  deleteOnDemand = (
    stores: readonly EntityStore[],
    keys: readonly string[],
    warningKey?: string,
    nextKey?: string,
  ): Promise<boolean> =>
    this.deleteRecords(recordsIn(stores, keys), failures[stores[0]] ?? 'TRANSACTION_NOT_DELETED', warningKey, nextKey);

  /** The same for records of several kinds, which go together or not at all; the warning says what goes with them. */
  async deleteRecords(records: RecordKeys, failedKey: string, warningKey?: string, nextKey?: string): Promise<boolean> {
    const isStillHere = sameScreen(this.router);
    const going = await this.books.summariesOf(records).catch(() => []);
    if (!isStillHere()) return false;
    const unnamed = paymentsOf(going).filter(({ becomes }) => becomes === 'nobodys');
    const wish = await this.ask(going, unnamed.length > 0, warningKey);
    if (!wish) return false;
    // Another window may have been at it: what goes now was not what was asked about.
    const now = await this.books.summariesOf(records).catch(() => going);
    if (JSON.stringify(now) !== JSON.stringify(going))
      return this.deleteRecords(records, failedKey, warningKey, nextKey);
    const payments = wish === 'with payments' ? unnamed.map(({ key }) => key) : [];
    const answer = await this.books.delete([...records, ['payment', payments]]);
    const isGone = answer.status === 200;
    const names = firstNames(namesOf(going), 3).join(', ');
    const place = nextKey && this.texts.translate<string>(nextKey);
    if (isGone) this.notices.success(place ? 'DELETED_AND_NOW_AT' : 'DELETED_NAMED', true, { names, place });
    else this.notices.error(answer.refusal ?? failedKey, true);
    return isGone;
  }

  /** How much every payment is, and what becomes of it: what else it pays, and what counts as paid ahead. */
  listed(payments: readonly PaidFor[]): MessagePart {
    const say = (key: string, of: object) => this.texts.translate<string>(key, of);
    const lines = payments.map(({ name, amount, others, ahead, becomes }) => {
      const parts = others.map((other) =>
        say('PAID_FOR_NAMED', { amount: this.money(other.amount), name: other.name || say('OPENING_BALANCE', {}) }),
      );
      if (ahead && becomes === 'stays') parts.push(say('AMOUNT_PAID_AHEAD', { amount: this.money(ahead) }));
      return parts.length ? `${name}: ${parts.join(', ')}` : this.named({ name, amount });
    });
    return { list: firstNames(lines, 5) };
  }

  /** That write-offs go, too. */
  writeOffsGone(going: RecordSummary['givenUp'], textKey = 'WRITE_OFFS_GO_TOO'): string[] {
    const names = firstNames(going.map(this.named), 5).join('; ');
    return names ? [this.texts.translate<string>(textKey, { names, count: going.length })] : [];
  }

  private money = (amount: number): string => moneyText(amount, this.office().settings);
  private named = ({ name, amount }: { name: string; amount: number }) => `${name}, ${this.money(amount)}`;

  /** Says what goes: which ones, how many, and how much they come to; and what follows from that. */
  private ask(going: readonly RecordSummary[], isUnnamed: boolean, warningKey?: string) {
    const say = (key: string, of?: object) => this.texts.translate<string>(key, of);
    const total = sumOf(going, ({ amount }) => amount ?? 0);
    const isOne = going.length === 1;
    const amount = total ? (total < 0 && !isOne ? '− ' : '') + this.money(total) : '';
    const payments = (key: string, wanted: PaidFor['becomes']) => {
      const found = paymentsOf(going).filter(({ becomes }) => becomes === wanted);
      return found.length ? [say(key), this.listed(found)] : [];
    };
    const following = (key: string, of: 'opens' | 'receipts') => {
      const names = new Set(going.flatMap((row) => row[of]).map((name) => name || say('OPENING_BALANCE')));
      return names.size ? [say(key, { names: firstNames([...names], 5).join(', '), count: names.size })] : [];
    };
    const buttons: MessageButton<'alone' | 'with payments' | null>[] = [
      { text: say('CANCEL'), result: null },
      ...(isUnnamed
        ? ([
            { text: say('DELETE_WITHOUT_PAYMENT'), result: 'alone' },
            { text: say('DELETE_WITH_PAYMENT'), result: 'with payments', main: 'danger' },
          ] as const)
        : ([{ text: say('YES_DELETE_IT'), result: 'alone', main: 'danger' }] as const)),
    ];
    return this.dialogs.ask({
      title: isOne
        ? say('DELETE_ONE', going[0])
        : say(going.length ? 'DELETE_MANY' : 'ARE_YOU_SURE', { count: going.length }),
      body: [
        ...(isOne ? [] : [{ list: firstNames(namesOf(going)) }]),
        ...(amount ? [{ strong: isOne ? amount : say('IN_ALL', { amount }) }] : []),
        ...(warningKey ? [say(warningKey)] : []),
        ...payments('PAYMENTS_GO_TOO', 'gone'),
        ...payments('PAYMENTS_STAY', 'stays'),
        ...payments('PAYMENTS_OF_NOBODY', 'nobodys'),
        ...this.writeOffsGone(going.flatMap(({ givenUp }) => givenUp)),
        ...following('OPEN_AGAIN', 'opens'),
        ...following('RECEIPTS_GO_TOO', 'receipts'),
        say('DO_YOU_WANT_TO_DELETE_TXT'),
      ],
      buttons,
    });
  }
}

/** What users call one kind of record may lie in two stores. */
const recordsIn = (stores: readonly EntityStore[], keys: readonly string[]): RecordKeys =>
  stores.map((store) => [store, keys]);

/** Each once, also when it has paid several of them. */
const paymentsOf = (going: readonly RecordSummary[]): PaidFor[] => [
  ...new Map(going.flatMap(({ paid }) => paid).map((payment) => [payment.key, payment])).values(),
];

const namesOf = (going: readonly RecordSummary[]) => going.map(({ name }) => name);
