import { inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { RecordKeys } from '../../../../protocol/books.ts';
import type { EntityStore } from '../../../../protocol/entities.ts';
import { CommonService } from '../../core/services/common.ts';
import { Books } from '../../core/books/books.ts';
import { Office } from '../../../../books/records/office.ts';

/**
 * What users call one kind of record may lie in two stores. The texts tell how its deletion ended.
 */
const kinds = {
  payment: { stores: ['payment'], done: 'PAYMENT_DELETED_SUCCESSFULLY', failed: 'PAYMENT_NOT_DELETE' },
  receipt: { stores: ['receipt'], done: 'RECEIPT_DELETED_SUCCESSFULLY', failed: 'RECEIPT_HAS_NOT_BEEN_DELETE' },
  sale: { stores: ['sale', 'saleReturn'], done: 'SALE_DELETED_SUCCESSFULLY', failed: 'SALE_NOT_DELETED' },
  writeOff: { stores: ['writeOff'], done: 'WRITEOFF_DELETED_SUCCESSFULLY', failed: 'WRITEOFF_NOT_DELETE' },
  purchase: {
    stores: ['purchase', 'purchaseReturn'],
    done: 'PURCHASE_DELETED_SUCCESSFULLY',
    failed: 'PURCHASE_HAS_NOT_BEEN_DELETE',
  },
  saleOrder: { stores: ['saleOrder'], done: 'SALE_ORDER_DELETED_SUCCESSFULLY', failed: 'SALE_ORDER_NOT_DELETED' },
  transaction: {
    stores: ['capitalTransaction', 'otherIncome'],
    done: 'TRANSACTION_DELETED_SUCCESSFULLY',
    failed: 'TRANSACTION_NOT_DELETED',
  },
  fundTransfer: {
    stores: ['fundTransfer'],
    done: 'FUND_TRANSFER_DELETED_SUCCESSFULLY',
    failed: 'FUND_TRANSFER_NOT_DELETED',
  },
  journal: { stores: ['journal'], done: 'JOURNAL_DELETED_SUCCESSFULLY', failed: 'JOURNAL_NOT_DELETED' },
  taxTransaction: {
    stores: ['taxTransaction'],
    done: 'TAX_TRANSACTION_DELETED_SUCCESSFULLY',
    failed: 'TAX_TRANSACTION_NOT_DELETED',
  },
  product: { stores: ['product'], done: 'PRODUCT_DELETED_SUCCESSFULLY', failed: 'PRODUCT_NOT_DELETED' },
} as const satisfies Record<string, { stores: readonly EntityStore[]; done: string; failed: string }>;
export type DeletableKind = keyof typeof kinds;

const mostNamed = 10;

/** Where every kind of record is saved and deleted, together with all that belongs to it. */
@Injectable({ providedIn: 'root' })
export class RecordDesk {
  private readonly books = inject(Books);
  private readonly common = inject(CommonService);
  private readonly texts = inject(TranslocoService);

  office = (): Office => new Office(this.books);

  save: Books['save'] = (kind, form) => this.books.save(kind, form);

  /** Answers whether the records are gone, with everything that only existed because of them. */
  async delete(kind: DeletableKind, keys: readonly string[]): Promise<boolean> {
    return (await this.books.delete(this.recordsOf(kind, keys))).status === 200;
  }

  /** The same after asking the user, who is told how it ended. */
  async deleteOnDemand(kind: DeletableKind, keys: readonly string[]): Promise<boolean> {
    const say = (key: string) => this.texts.translate<string>(key);
    const numbers = await this.books.numbersOf(this.recordsOf(kind, keys)).catch(() => []);
    const agrees = await this.common.openConfirm({
      text: [say('DO_YOU_WANT_TO_DELETE_TXT'), { list: firstOf(numbers) }],
      confirmButtonText: say('YES_DELETE_IT'),
      danger: true,
    });
    if (!agrees) return false;
    const isGone = await this.delete(kind, keys);
    if (isGone) await this.common.showAlert(say(kinds[kind].done), say('DELETED_TITLE'));
    else await this.common.showAlert(say(kinds[kind].failed));
    return isGone;
  }

  private recordsOf = (kind: DeletableKind, keys: readonly string[]): RecordKeys =>
    kinds[kind].stores.map((store) => [store, keys]);
}

/** The question names what goes; of a long list the first ones. */
const firstOf = (numbers: readonly string[]): string[] =>
  numbers.length > mostNamed ? [...numbers.slice(0, mostNamed), `+ ${numbers.length - mostNamed}`] : [...numbers];
