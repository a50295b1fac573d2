import type { StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import type { Day } from '../core/days.ts';
import type { EntryFact, MovementFact } from './facts.ts';
import type { Office } from './office.ts';
import type { Stock } from './stock.ts';

/** What vouchers have moved on an account, in cents. */
export interface Sums {
  debit: number;
  credit: number;
}
export const nothingMoved: Sums = { debit: 0, credit: 0 };

/** A line of a voucher, and the record that bears the voucher. */
export interface PostedLine extends EntryFact {
  store: StoreName;
  record: string;
}

/** Where lists and reports read: the records, and the facts that follow from them. An empty day leaves an end open. */
export interface Source {
  /** The settings and the accounts. */
  readonly office: Office;
  /** The day on which the books begin; what is older does not count. */
  readonly firstDay: Day;
  records(store: StoreName): Iterable<Row>;
  record(store: StoreName, key: string): Row | undefined;
  /** What no link has settled of a record. */
  restOf(key: string): number;
  /** The rows of a store that name the record. */
  naming(key: string, store: StoreName): readonly Row[];
  /** Whether a row of the store names the record. */
  isNamed(key: string, store: StoreName): boolean;
  /** What all vouchers have moved on one account. */
  moved(account: string): Sums;
  /** What the vouchers of a period have moved, by account. */
  movedBetween(from: Day | '', to: Day | ''): ReadonlyMap<string, Sums>;
  /** Every line that was posted on an account, in the order of its days. */
  postedOn(account: string): Iterable<PostedLine>;
  stockOf(product: string): Stock;
  /** Everything that has moved a product, or any of them, in order. */
  movements(product?: string): Iterable<MovementFact>;
}
