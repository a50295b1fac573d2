import type { StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import type { Day } from '../core/days/days.ts';
import type { OrderedFact } from './documents/deliveries.ts';
import type { BroughtBack } from './documents/returned-lines.ts';
import type { EntryFact, MovementFact, MovementOrder } from './facts.ts';
import type { Office } from './office.ts';
import type { Stock } from './stock/stock.ts';
import type { StockHistory } from './stock/stock-history.ts';

/** From when to when there is anything to see: lists and reports step no further. */
export interface RecordedDays {
  first: Day | '';
  last: Day | '';
  /** The day whose state is that of all time. */
  lastDay: Day;
}

/** What vouchers have moved on an account, in cents. */
export interface Sums {
  debit: number;
  credit: number;
}
export const nothingMoved: Sums = { debit: 0, credit: 0 };

/** What vouchers of one kind have moved on an account. */
export interface Posted extends Sums {
  account: string;
  /** Their `ledgerType`. */
  kind: number;
  /** Whether their documents tell product by product what they are about. */
  isItemised: boolean;
  /** 0 where days are put together. */
  day: number;
}

/** What sums keep apart; the fewer, the faster. What is not apart stands together on day 0, or under an empty key. */
export interface Apart {
  days: boolean;
  /** Products, or customers and suppliers. */
  things: boolean;
}

/** What documents of one kind have moved of a product; of counts, what was found. */
export interface Traded {
  product: string;
  order: MovementOrder;
  day: number;
  /** Negative for what went out. */
  qty: number;
  /** What it is worth without taxes and before discounts. */
  cents: number;
  /** What its lines come to, with discounts and their own taxes; never negative. */
  total: number;
}

/** What the documents or payments of one kind come to. */
export interface Turnover {
  store: StoreName;
  /** Of payments 1 for those received and 2 for those made; of estimates and orders how they stand. */
  status: number;
  count: number;
  cents: number;
  /** What of it no link has settled. */
  rest: number;
}

/** What the documents, or the payments with people, of one kind come to on one day with one customer or supplier. */
export interface Dealing {
  store: StoreName;
  /** Of payments 1 for those received and 2 for those made. */
  side: number;
  day: number;
  /** The key of the customer or supplier, not that of the account; empty for nobody. */
  party: string;
  cents: number;
  /** Their goods alone, before discounts and taxes. */
  goods: number;
  /** What of it no link has settled. */
  rest: number;
}

/** A document, told in a few numbers. */
export interface DocumentFact {
  store: StoreName;
  key: string;
  day: number;
  /** The key of the customer or supplier. */
  party: string;
  /** How many lines a detailed report needs for it. */
  lines: number;
}

/** A line of a voucher, and the record that bears the voucher. */
export interface PostedLine extends EntryFact {
  store: StoreName;
  record: string;
  /** What it has moved together with those before it, in cents: positive in debit. */
  moved: number;
}

/** A line of an order. */
export interface Ordered extends OrderedFact {
  day: number;
}

/** How much of one product customers have brought back, and for how much. */
export type Returned = Pick<BroughtBack, 'product' | 'qty' | 'cents'>;

/** A line of an expense. */
export interface Spent {
  /** The number under which the file knows the expense, and the line's place in it. */
  number: number;
  place: number;
  day: number;
  account: string;
  cents: number;
}

/** A voucher, told in a few numbers. */
export interface Posting extends Sums {
  /** The record that bears it, and the number under which the file knows that. */
  store: StoreName;
  number: number;
  day: number;
  /** Its `ledgerType`. */
  kind: number;
  lines: number;
}

export type RecordPlace = readonly [store: StoreName, key: string];

/** So many lines of a ledger, from some place on. */
export interface LedgerPart {
  newestFirst?: boolean;
  skip?: number;
  count?: number;
}

/** Where lists and reports read: the records, and the facts that follow from them. An empty day leaves an end open. */
export interface Source {
  /** The settings and the accounts. */
  readonly office: Office;
  /** The day on which the books begin; what is older does not count. */
  readonly firstDay: Day;
  /** The last one on which anything happened; of new books it is today. */
  readonly lastDay: Day;
  records(store: StoreName): Iterable<Row>;
  /** The same in parts, between which others can be answered. */
  parts(store: StoreName): Iterable<Iterable<Row>>;
  record(store: StoreName, key: string): Row | undefined;
  /** The key of a record, and of a customer's or supplier's account, by the numbers under which movements know them. */
  keyAt(store: StoreName, number: number): string;
  accountAt(number: number): string;
  /** What no link has settled of a record. */
  restOf(key: string): number;
  /** The rows of a store that name the record. */
  naming(key: string, store: StoreName): readonly Row[];
  /** Whether a row of the store names the record. */
  isNamed(key: string, store: StoreName): boolean;
  /** What vouchers have moved on one account since the books began. */
  moved(account: string): Sums;
  /** What the vouchers of a period have moved, by account. */
  movedBetween(from: Day | '', to: Day | ''): ReadonlyMap<string, Sums>;
  /** The same for some accounts, in the parts that reports tell apart; `daily` keeps the days apart as well. */
  postedBetween(accounts: readonly string[], from: Day | '', to: Day | '', daily?: boolean): readonly Posted[];
  /** What a period has moved of each product, by what has moved it, or only by some of that. */
  tradedBetween(from: Day | '', to: Day | '', apart?: Apart, orders?: readonly MovementOrder[]): readonly Traded[];
  /** What documents and payments of a period come to, whoever they are with. */
  turnoverBetween(from: Day | '', to: Day | ''): readonly Turnover[];
  /**
   * The same of some kinds of records, with the days and the people kept apart that are wanted. What some customers or
   * suppliers have paid, or were paid, can be left out.
   */
  dealtBetween(
    stores: readonly StoreName[],
    from: Day | '',
    to: Day | '',
    apart: Apart,
    unpaidBy?: readonly string[],
  ): readonly Dealing[];
  /** The documents of some kinds, the newest first; of all customers and suppliers or only of some. */
  documentsBetween(
    stores: readonly StoreName[],
    from: Day | '',
    to: Day | '',
    parties?: readonly string[],
  ): readonly DocumentFact[];
  /** The places of at least so many of the newest documents or payments of a period, or of all that there are. */
  newest(stores: readonly StoreName[], from: Day | '', to: Day | '', count: number): readonly RecordPlace[];
  /** What was ordered in a period, line by line. */
  orderedBetween(store: StoreName, from: Day | '', to: Day | ''): readonly Ordered[];
  /** What has come back, whenever that was, of the sales of a period; products may stand there several times. */
  broughtBackOf(from: Day | '', to: Day | ''): readonly Returned[];
  /** What was spent in a period, expense by expense. */
  spentBetween(from: Day | '', to: Day | ''): readonly Spent[];
  /** The vouchers of a period, in the order of its days. */
  postingBetween(from: Day | '', to: Day | ''): readonly Posting[];
  /** What was posted on an account in a period, line by line, in the order of its days. */
  postedOn(account: string, from?: Day | '', to?: Day | '', part?: LedgerPart): readonly PostedLine[];
  countPosted(account: string, from: Day | '', to: Day | ''): number;
  readonly stockHistory: StockHistory;
  /** The stock of every product at the end of a day; without one, as it is now. */
  stocks(until?: Day | ''): ReadonlyMap<string, Stock>;
  stockOf(product: string): Stock;
  recordedDays(): RecordedDays;
  /** Everything dated up to a day, kind by kind. */
  recordedUntil(day: Day): readonly RecordPlace[];
  /** Everything that has moved a product, or all of them one after the other, each in order. */
  movements(product?: string): Iterable<MovementFact>;
}
