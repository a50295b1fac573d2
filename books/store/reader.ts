import type { StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { addDays, dayNumber, dayNumbered, dayOf, stampOf, today, type Day } from '../core/days/days.ts';
import { KeptRows } from '../core/kept-rows.ts';
import { orderNames } from '../records/documents/document-kinds.ts';
import type { MovementFact } from '../records/facts.ts';
import { HeldBooks } from '../records/held-books.ts';
import { Office } from '../records/office.ts';
import {
  type LedgerPart,
  nothingMoved,
  type Posted,
  type PostedLine,
  type RecordedDays,
  type RecordPlace,
  type Source,
  type Sums,
  type Turnover,
} from '../records/source.ts';
import { noStock, stockRules, type Stock } from '../records/stock/stock.ts';
import { StockHistory } from '../records/stock/stock-history.ts';
import { Facts } from './facts.ts';
import { BooksFile, keyOf } from './file.ts';

/** Figures by their keys: a few are looked up one by one, many are worked out all at once. */
class Figures<Figure> {
  private readonly one: (key: string) => Figure;
  private readonly all: () => ReadonlyMap<string, Figure>;
  private readonly none: Figure;
  private known: ReadonlyMap<string, Figure> | null = null;
  private asked = 0;

  constructor(one: Figures<Figure>['one'], all: Figures<Figure>['all'], none: Figure) {
    this.one = one;
    this.all = all;
    this.none = none;
  }

  get(key: string): Figure {
    if (!this.known && ++this.asked > mostSingle) this.known = this.all();
    return this.known ? (this.known.get(key) ?? this.none) : this.one(key);
  }

  forget(): void {
    this.known = null;
    this.asked = 0;
  }
}
const mostSingle = 20;
const bounds = (from: Day | '', to: Day | ''): [number, number] => [
  from ? dayNumber(stampOf(from)) : -Infinity,
  to ? dayNumber(stampOf(to)) : Infinity,
];

/** Reads an organisation's file beside whoever writes it, for questions that take their time. */
export class Reader implements Source {
  readonly facts: Facts;
  private readonly file: BooksFile;
  private readonly accounts: KeptRows;
  private books: Office | null = null;
  private names: ((named: number) => string) | null = null;
  private readonly periods = new Map<string, ReadonlyMap<string, Sums>>();
  readonly stockHistory: StockHistory;
  private readonly stockDays = new Map<Day | '', ReadonlyMap<string, Stock>>();
  private readonly balances = new Figures(
    (account) => this.facts.sums.sumsOf(account, dayNumber(stampOf(this.firstDay))),
    () => this.movedBetween(this.firstDay, ''),
    nothingMoved,
  );

  constructor(path: string) {
    this.file = new BooksFile(path, { readOnly: true });
    this.facts = new Facts(this.file);
    this.accounts = new KeptRows(this.file.rows('account'), (row) => keyOf('account', row));
    this.stockHistory = new StockHistory(this.movements, () => stockRules(this.office.settings), this.facts.sums);
  }

  close(): void {
    this.file.close();
  }

  /** The figures of one answer are of one moment, however long it takes. */
  atOnce = <T>(work: () => T): T => this.file.atOnce(work);

  set onDamage(listener: () => void) {
    this.file.onDamage = listener;
  }

  get office(): Office {
    return (this.books ??= this.openOffice());
  }

  get firstDay(): Day {
    return dayOf(this.office.settings.bookKeepingStartDate);
  }

  get lastDay(): Day {
    const last = this.facts.sums.lastDay();
    const day = last ? dayNumbered(last) : today();
    return day > this.firstDay ? day : this.firstDay;
  }

  /** Something is different now, perhaps these accounts or the settings; `touched` names all that may be. */
  refresh(accounts: Iterable<string> = [], touched?: Iterable<string>): void {
    this.stockHistory.forget(touched);
    this.periods.clear();
    this.names = null;
    this.balances.forget();
    this.stockDays.clear();
    for (const key of accounts) {
      const row = this.record('account', key);
      this.accounts.apply(row ? [row] : [], row ? [] : [key]);
    }
    this.books = null;
  }

  private openOffice(): Office {
    const setting = this.file.rows('setting');
    const books = new HeldBooks(0, {});
    const row = (store: StoreName, key: string) =>
      store === 'account' ? this.accounts.find(key) : this.record(store, key);
    const rows = (store: StoreName) =>
      store === 'account' ? this.accounts.list() : store === 'setting' ? setting : [];
    const naming = (store: StoreName, key: string) => this.facts.links.naming(store, key);
    const unsettled = (store: StoreName, party: string) => this.facts.links.unsettled(store, party);
    return new Office(Object.assign(books, { row, rows, naming, unsettled }));
  }

  records(store: StoreName): Iterable<Row> {
    return this.file.eachRow(store);
  }

  parts(store: StoreName): Iterable<Iterable<Row>> {
    return this.file.parts(store);
  }

  record(store: StoreName, key: string): Row | undefined {
    return this.file.find(store, key)?.row;
  }

  keyAt = (store: StoreName, number: number): string => this.facts.sums.keyAt(store, number);
  /** Whatever has a number is looked up once. */
  accountAt = (number: number): string => (this.names ??= this.facts.sums.names())(number);

  restOf = (key: string): number => this.facts.links.restOf(key);
  naming = (key: string, store: StoreName): Row[] => this.facts.links.naming(store, key);
  isNamed = (key: string, store: StoreName): boolean => this.facts.links.isNamed(key, store);

  moved = (account: string): Sums => this.balances.get(account);
  stockOf = (product: string): Stock => this.stocks().get(product) ?? noStock;
  movements = (product?: string): Iterable<MovementFact> => this.facts.sums.movements(product, this.accountAt);
  postedOn = (account: string, from: Day | '' = '', to: Day | '' = '', part?: LedgerPart): PostedLine[] =>
    this.facts.sums.postedOn(account, ...bounds(from, to), part);
  countPosted = (account: string, from: Day | '', to: Day | ''): number =>
    this.facts.sums.countPosted(account, ...bounds(from, to));

  movedBetween(from: Day | '', to: Day | ''): ReadonlyMap<string, Sums> {
    const name = `${from} ${to}`;
    let sums = this.periods.get(name);
    if (!sums) this.periods.set(name, (sums = this.movedIn(from, to)));
    return sums;
  }

  /** Each year has sums of its own: of many years it is quicker to take everything, less the few that came later. */
  private movedIn(from: Day | '', to: Day | ''): ReadonlyMap<string, Sums> {
    const [first, last] = bounds(from || this.firstDay, to || this.lastDay);
    const later = (dayNumber(stampOf(this.lastDay)) - last) / 365;
    if (!to || (last - first) / 365 < later + 2) return this.facts.sums.all(...bounds(from, to));
    const moved = new Map(this.movedBetween(from, ''));
    for (const [account, { debit, credit }] of this.movedBetween(addDays(to, 1), '')) {
      const all = moved.get(account)!;
      moved.set(account, { debit: all.debit - debit, credit: all.credit - credit });
    }
    return moved;
  }

  postedBetween = (accounts: readonly string[], from: Day | '', to: Day | '', daily = false): Posted[] =>
    this.facts.sums.posted(accounts, ...bounds(from, to), daily);
  tradedBetween: Source['tradedBetween'] = (from, to, apart = { days: false, things: true }, orders = []) =>
    this.facts.sums.traded(...bounds(from, to), apart, orders);
  dealtBetween: Source['dealtBetween'] = (stores, from, to, apart, unpaidBy) =>
    this.facts.sums.dealt(stores, ...bounds(from, to), apart, unpaidBy);
  documentsBetween: Source['documentsBetween'] = (stores, from, to, parties) =>
    this.facts.sums.documents(stores, ...bounds(from, to), parties);
  newest: Source['newest'] = (stores, from, to, count) => this.facts.sums.newest(stores, ...bounds(from, to), count);
  orderedBetween: Source['orderedBetween'] = (store, from, to) => this.facts.sums.ordered(store, ...bounds(from, to));
  broughtBackOf: Source['broughtBackOf'] = (from, to) =>
    this.facts.sums.broughtBack(bounds(this.firstDay, '')[0], ...bounds(from, to));
  spentBetween: Source['spentBetween'] = (from, to) => this.facts.sums.spent(...bounds(from, to));
  postingBetween: Source['postingBetween'] = (from, to) => this.facts.sums.posting(...bounds(from, to));
  turnoverBetween = (from: Day | '', to: Day | ''): Turnover[] => this.facts.sums.turnover(...bounds(from, to));

  recordedUntil = (day: Day): RecordPlace[] => this.facts.sums.recordedUntil(dayNumber(stampOf(day)));

  stocks(until: Day | '' = ''): ReadonlyMap<string, Stock> {
    let stocks = this.stockDays.get(until);
    if (!stocks) this.stockDays.set(until, (stocks = this.stockHistory.at([until])[0]));
    return stocks;
  }

  recordedDays(): RecordedDays {
    const orders = orderNames.flatMap((store) =>
      this.file
        .all(`SELECT json_extract(record, '$.createDate') FROM ${store} WHERE json_valid(record)`)
        .map(([stamp]) => Number(stamp)),
    );
    // New books have none: 0 stands for no day.
    const known = [...(this.facts.sums.postedDays() ?? []), this.facts.sums.lastDay(), ...orders.map(dayNumber)];
    const days = known.filter((day) => day > 0);
    const named = (day: number) => (Number.isFinite(day) ? dayNumbered(day) : '');
    return {
      first: named(Math.min(...days)),
      last: named(Math.max(...days)),
      lastDay: this.lastDay,
    };
  }
}
