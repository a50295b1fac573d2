import type { StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { dayNumber, dayNumbered, dayOf, stampOf, type Day } from '../core/days.ts';
import { KeptRows } from '../core/kept-rows.ts';
import type { RecordedDays } from '../lists/lists.ts';
import type { MovementFact } from '../records/facts.ts';
import { HeldBooks } from '../records/held-books.ts';
import { Office } from '../records/office.ts';
import { nothingMoved, type PostedLine, type Source, type Sums } from '../records/source.ts';
import { stocks, type Stock } from '../records/stock.ts';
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
const emptyShelf: Stock = { qty: 0, amount: 0 };

/** Reads an organisation's file beside whoever writes it, for questions that take their time. */
export class Reader implements Source {
  readonly facts: Facts;
  private readonly file: BooksFile;
  private readonly accounts: KeptRows;
  private books: Office | null = null;
  private readonly periods = new Map<string, ReadonlyMap<string, Sums>>();
  private readonly balances = new Figures(
    (account) => this.facts.sumsOf(account),
    () => this.movedBetween('', ''),
    nothingMoved,
  );
  private readonly shelves = new Figures(
    (product) => stocks(this.movements(product)).get(product) ?? emptyShelf,
    () => stocks(this.movements()),
    emptyShelf,
  );

  constructor(path: string) {
    this.file = new BooksFile(path, { readOnly: true });
    this.facts = new Facts(this.file);
    this.accounts = new KeptRows(this.file.rows('account'), (row) => keyOf('account', row));
  }

  close(): void {
    this.file.close();
  }

  set onDamage(listener: () => void) {
    this.file.onDamage = listener;
  }

  get office(): Office {
    return (this.books ??= this.openOffice());
  }

  get firstDay(): Day {
    return dayOf(this.office.settings.bookKeepingStartDate);
  }

  /** Something is different now, perhaps these accounts or the settings. */
  refresh(accounts: Iterable<string> = []): void {
    this.periods.clear();
    this.balances.forget();
    this.shelves.forget();
    for (const key of accounts) {
      const row = this.record('account', key);
      this.accounts.apply(row ? [row] : [], row ? [] : [key]);
    }
    this.books = null;
  }

  private openOffice(): Office {
    const setting = this.file.rows('setting');
    const books = new HeldBooks(0, {});
    const row = (store: StoreName, key: string) => (store === 'account' ? this.accounts.find(key) : undefined);
    const rows = (store: StoreName) =>
      store === 'account' ? this.accounts.list() : store === 'setting' ? setting : [];
    return new Office(Object.assign(books, { row, rows }));
  }

  records(store: StoreName): Iterable<Row> {
    return this.file.eachRow(store);
  }

  record(store: StoreName, key: string): Row | undefined {
    return this.file.find(store, key)?.row;
  }

  restOf = (key: string): number => this.facts.restOf(key);
  naming = (key: string, store: StoreName): Row[] => this.facts.naming(store, key);
  isNamed = (key: string, store: StoreName): boolean => this.facts.isNamed(key, store);

  moved = (account: string): Sums => this.balances.get(account);
  stockOf = (product: string): Stock => this.shelves.get(product);
  movements = (product?: string): Iterable<MovementFact> => this.facts.movements(product);
  postedOn = (account: string): PostedLine[] => this.facts.postedOn(account);

  movedBetween(from: Day | '', to: Day | ''): ReadonlyMap<string, Sums> {
    const name = `${from} ${to}`;
    let sums = this.periods.get(name);
    if (!sums) {
      const number = (day: Day | '', open: number) => (day ? dayNumber(stampOf(day)) : open);
      this.periods.set(name, (sums = this.facts.sums(number(from, -Infinity), number(to, Infinity))));
    }
    return sums;
  }

  recordedDays(): RecordedDays {
    const posted = this.facts.postedDays();
    const orders = (['estimate', 'saleOrder', 'purchaseOrder'] as const).flatMap((store) =>
      this.file.all(`SELECT json_extract(record, '$.createDate') FROM ${store}`).map(([stamp]) => Number(stamp)),
    );
    const days = [...(posted ?? []), ...orders.filter((stamp) => stamp > 0).map(dayNumber)];
    const named = (day: number) => (Number.isFinite(day) ? dayNumbered(day) : '');
    return {
      first: named(Math.min(...days)),
      last: named(Math.max(...days)),
      lastPosted: posted ? dayNumbered(posted[1]) : '',
    };
  }
}
