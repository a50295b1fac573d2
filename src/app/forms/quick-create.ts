import type { Account } from '../../../books/core/accounts/accounts.ts';
import type { Product, ProductCategory, Side } from '../../../books/records/record-types.ts';

/**
 * Makes and changes the records that another screen needs on the way: a document's customer, a product, a tax.
 * Every call opens the record's own dialog, with what the user has typed so far, and answers the record as it was
 * saved; null when the user left. The shell provides it, so that no screen depends on the rooms of the dialogs.
 */
export abstract class QuickCreate {
  /** A customer (the side debit) or a supplier (credit); with `edit`, that one is changed. */
  abstract party(wanted: { side: Side; name?: string; edit?: Account }): Promise<Account | null>;
  /**
   * An account of one of these types; the first one is proposed. Where it can be of any kind, that is asked first. What
   * is old was there before the books began, and is only made with its opening balance.
   */
  abstract account(wanted: {
    types: readonly number[];
    name?: string;
    isAnyKind?: true;
    isOld?: boolean;
  }): Promise<Account | null>;
  abstract product(wanted: { name?: string; edit?: Product }): Promise<Product | null>;
  /** With a key that category is changed; it may be deleted there, too. */
  abstract productCategory(wanted: { uniqueKeyCategory?: string }): Promise<ProductCategory | null>;
  /**
   * `taxType` 1 on sales, 2 on purchases. With `edit`, that tax is changed from within a document; when that one is
   * `stored` already, the change is meant for it and stays on this device.
   */
  abstract tax(wanted: { taxType: number; edit?: Account; stored?: boolean }): Promise<Account | null>;
}
