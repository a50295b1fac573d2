import type { StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { dayNumber, dayNumbered } from '../core/days.ts';
import { KeptRows } from '../core/kept-rows.ts';
import type { RecordedDays } from '../lists/lists.ts';
import type { ListSource } from '../lists/prepared-list.ts';
import { HeldBooks } from '../records/held-books.ts';
import { Office } from '../records/office.ts';
import { Facts } from './facts.ts';
import { BooksFile, keyOf } from './file.ts';

/** Reads an organisation's file beside whoever writes it, for questions that take their time. */
export class Reader implements ListSource {
  readonly facts: Facts;
  private readonly file: BooksFile;
  private readonly accounts: KeptRows;
  private books: Office | null = null;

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

  /** These accounts, or the settings, are other ones now. */
  refresh(accounts: Iterable<string> = []): void {
    for (const key of accounts) {
      const row = this.record('account', key);
      this.accounts.apply(row ? [row] : [], row ? [] : [key]);
    }
    this.books = null;
  }

  private openOffice(): Office {
    const books = new HeldBooks(0, { setting: this.file.rows('setting') });
    const row = (store: StoreName, key: string) => (store === 'account' ? this.accounts.find(key) : undefined);
    return new Office(Object.assign(books, { row }));
  }

  records(store: StoreName): Iterable<Row> {
    return this.file.eachRow(store);
  }

  record(store: StoreName, key: string): Row | undefined {
    return this.file.find(store, key)?.row;
  }

  restOf = (key: string): number => this.facts.restOf(key);
  isNamed = (key: string, store: StoreName): boolean => this.facts.isNamed(key, store);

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
