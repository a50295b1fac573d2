import { inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { RecordKeys, RecordSummary } from '../../../../protocol/books.ts';
import type { EntityStore } from '../../../../protocol/entities.ts';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import { Dialogs, firstNames, type Question } from '../../core/services/dialogs.ts';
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
  private readonly texts = inject(TranslocoService);

  office = (): Office => new Office(this.books);

  save: Books['save'] = (...asked) => this.books.save(...asked);

  /** Answers whether the records are gone, with everything that only existed because of them. */
  async delete(stores: readonly EntityStore[], keys: readonly string[]): Promise<boolean> {
    return (await this.books.delete(recordsIn(stores, keys))).status === 200;
  }

  /** The same after asking the user, who is told how it ended. */
  deleteOnDemand = (stores: readonly EntityStore[], keys: readonly string[], warningKey?: string): Promise<boolean> =>
    this.deleteRecords(recordsIn(stores, keys), failures[stores[0]] ?? 'TRANSACTION_NOT_DELETED', warningKey);

  /** The same for records of several kinds, which go together or not at all; the warning says what goes with them. */
  async deleteRecords(records: RecordKeys, failedKey: string, warningKey?: string): Promise<boolean> {
    const going = await this.books.summariesOf(records).catch(() => []);
    const takesPayments = records.some(([store, , isAlone]) => store === 'expense' && !isAlone);
    const warning = warningKey ?? (takesPayments ? 'EXPENSE_TAKES_PAYMENTS' : undefined);
    if (!(await this.dialogs.confirm(this.questionAbout(going, warning)))) return false;
    const answer = await this.books.delete(records);
    const isGone = answer.status === 200;
    const names = firstNames(namesOf(going), 3).join(', ');
    if (isGone) this.notices.success('DELETED_NAMED', true, { names });
    else this.notices.error(answer.refusal ?? failedKey, true);
    return isGone;
  }

  /** Says what goes: which ones, how many, and how much they come to; and what follows from that. */
  private questionAbout(going: readonly RecordSummary[], warningKey?: string): Question {
    const say = (key: string, of?: object) => this.texts.translate<string>(key, of);
    const total = sumOf(going, ({ amount }) => amount ?? 0);
    const amount = total ? moneyText(total, this.office().settings) : '';
    const following = (key: string, of: 'opens' | 'receipts') => {
      const names = new Set(going.flatMap((row) => row[of]).map((name) => name || say('OPENING_BALANCE')));
      return names.size ? [say(key, { names: firstNames([...names], 5).join(', ') })] : [];
    };
    const isOne = going.length === 1;
    return {
      title: isOne
        ? say('DELETE_ONE', going[0])
        : going.length
          ? say('DELETE_MANY', { count: going.length })
          : undefined,
      text: [
        ...(isOne ? [] : [{ list: firstNames(namesOf(going)) }]),
        ...(amount ? [{ strong: isOne ? amount : say('IN_ALL', { amount }) }] : []),
        ...(warningKey ? [say(warningKey)] : []),
        ...following('OPEN_AGAIN', 'opens'),
        ...following('RECEIPTS_GO_TOO', 'receipts'),
        say('DO_YOU_WANT_TO_DELETE_TXT'),
      ],
      confirmButtonText: say('YES_DELETE_IT'),
      danger: true,
    };
  }
}

/** What users call one kind of record may lie in two stores. */
const recordsIn = (stores: readonly EntityStore[], keys: readonly string[]): RecordKeys =>
  stores.map((store) => [store, keys]);

const namesOf = (going: readonly RecordSummary[]) => going.map(({ name }) => name);
