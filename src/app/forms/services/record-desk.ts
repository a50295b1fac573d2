import { inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { RecordKeys, RecordSummary } from '../../../../protocol/books.ts';
import type { EntityStore } from '../../../../protocol/entities.ts';
import { moneyText } from '../../../../books/core/money-text.ts';
import { CommonService, firstNames, type Question } from '../../core/services/common.ts';
import { NotificationService } from '../../core/services/notification.ts';
import { Books } from '../../core/books/books.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import { Office } from '../../../../books/records/office.ts';

/** What users call one kind of record may lie in two stores. */
const kinds = {
  payment: { stores: ['payment'], failed: 'PAYMENT_NOT_DELETE' },
  receipt: { stores: ['receipt'], failed: 'RECEIPT_HAS_NOT_BEEN_DELETE' },
  sale: { stores: ['sale', 'saleReturn'], failed: 'SALE_NOT_DELETED' },
  writeOff: { stores: ['writeOff'], failed: 'WRITEOFF_NOT_DELETE' },
  purchase: {
    stores: ['purchase', 'purchaseReturn'],
    failed: 'PURCHASE_HAS_NOT_BEEN_DELETE',
  },
  expense: { stores: ['expense'], failed: 'EXPENSE_NOT_DELETED' },
  saleOrder: { stores: ['saleOrder'], failed: 'SALE_ORDER_NOT_DELETED' },
  transaction: {
    stores: ['capitalTransaction', 'otherIncome'],
    failed: 'TRANSACTION_NOT_DELETED',
  },
  fundTransfer: {
    stores: ['fundTransfer'],
    failed: 'FUND_TRANSFER_NOT_DELETED',
  },
  journal: { stores: ['journal'], failed: 'JOURNAL_NOT_DELETED' },
  taxTransaction: {
    stores: ['taxTransaction'],
    failed: 'TAX_TRANSACTION_NOT_DELETED',
  },
  product: { stores: ['product'], failed: 'PRODUCT_NOT_DELETED' },
  count: { stores: ['reconcile'], failed: 'SOMETHING_WENT_WRONG' },
} as const satisfies Record<string, { stores: readonly EntityStore[]; failed: string }>;
export type DeletableKind = keyof typeof kinds;

/** Where every kind of record is saved and deleted, together with all that belongs to it. */
@Injectable({ providedIn: 'root' })
export class RecordDesk {
  private readonly books = inject(Books);
  private readonly common = inject(CommonService);
  private readonly notices = inject(NotificationService);
  private readonly texts = inject(TranslocoService);

  office = (): Office => new Office(this.books);

  save: Books['save'] = (...asked) => this.books.save(...asked);

  /** Answers whether the records are gone, with everything that only existed because of them. */
  async delete(kind: DeletableKind, keys: readonly string[]): Promise<boolean> {
    return (await this.books.delete(this.recordsOf(kind, keys))).status === 200;
  }

  /** The same after asking the user, who is told how it ended. */
  deleteOnDemand = (kind: DeletableKind, keys: readonly string[], warningKey?: string): Promise<boolean> =>
    this.deleteRecords(this.recordsOf(kind, keys), kinds[kind].failed, warningKey);

  /** The same for records of several kinds, which go together or not at all; the warning says what goes with them. */
  async deleteRecords(records: RecordKeys, failedKey: string, warningKey?: string): Promise<boolean> {
    const going = await this.books.summariesOf(records).catch(() => []);
    const takesPayments = records.some(([store, , isAlone]) => store === 'expense' && !isAlone);
    const warning = warningKey ?? (takesPayments ? 'EXPENSE_TAKES_PAYMENTS' : undefined);
    if (!(await this.common.openConfirm(this.questionAbout(going, warning)))) return false;
    const isGone = (await this.books.delete(records)).status === 200;
    const names = firstNames(namesOf(going), 3).join(', ');
    if (isGone) this.notices.success('DELETED_NAMED', true, { names });
    else this.notices.error(failedKey, true);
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

  private recordsOf = (kind: DeletableKind, keys: readonly string[]): RecordKeys =>
    kinds[kind].stores.map((store) => [store, keys]);
}

const namesOf = (going: readonly RecordSummary[]) => going.map(({ name }) => name);
