import type { StoreName } from '../../../../protocol/entities.ts';
import { dayOf, type Day } from '../../core/days.ts';
import { fold } from '../../core/look/choices.ts';
import { dayLabel } from '../../core/look/typed-day.ts';
import type { Office } from '../../records/office.ts';
import type { Row } from '../../store-sync/database.ts';
import { cellText, type Column, type Mark, type Wording } from '../table.ts';

/** What the rows of all lists have in common. */
export interface ListRow {
  key: string;
  /** The day of the record. */
  day: Day;
  /** When it was entered; of one day, the newest comes first. */
  created: number;
  modifiedOn: Day;
  /** The account of its customer or supplier. */
  party: string;
  status: number;
  notes: string;
  marks: readonly Mark[];
  /** Whether it can be ticked, and so be deleted together with others. */
  isDeletable: boolean;
}

/** One kind of list: what its rows are made of, and how they are shown. */
export interface ListKind<R extends ListRow = ListRow> {
  /** The rows are made anew when one of these has changed. */
  stores: readonly StoreName[];
  rowsOf(office: Office, wording: Wording): R[];
  columns: readonly Column<R>[];
  /** Searched, too, though no column shows them. */
  alsoSearched: readonly (keyof R & string)[];
}

/** What is wanted of a list. Empty texts and nulls want nothing in particular. */
export interface Query {
  term: string;
  party: string;
  status: number | '';
  from: Day | '';
  to: Day | '';
  /** Only what was entered or changed on this day. */
  modifiedOn: Day | '';
  sort: { field: string; ascending: boolean };
}

export const newestFirst = { field: 'day', ascending: false };
export const everything: Query = {
  term: '',
  party: '',
  status: '',
  from: '',
  to: '',
  modifiedOn: '',
  sort: newestFirst,
};

interface Entry<R> {
  row: R;
  /** All that can be found of it, folded; made when somebody searches. */
  text: string | null;
}

/** A row for each record. One that cannot be read is left out and named in the log; the others are shown. */
export function rowsFrom<R>(records: readonly Row[], make: (record: Row) => R): R[] {
  const rows: R[] = [];
  for (const record of records) {
    try {
      rows.push(make(record));
    } catch (error) {
      console.error(`Record ${record._uuid} is left out of the list:`, error);
    }
  }
  return rows;
}

/** Amounts are found however they are grouped: "1,250" and "1250" alike, "12,5" where the comma marks decimals. */
const plainAmount = (word: string, currencyFormat: number) =>
  /^[\d.,]+$/.test(word)
    ? currencyFormat < 2
      ? word.replaceAll(',', '')
      : word.replaceAll('.', '').replace(',', '.')
    : word;

/** A list's rows in memory, ready to be searched, filtered and sorted while someone types. */
export class PreparedList<R extends ListRow> {
  /** All records, also those before the start of the books, which no list shows. */
  readonly total: number;
  private readonly kind: ListKind<R>;
  private readonly wording: Wording;
  private readonly entries: readonly Entry<R>[];
  private readonly sorted = new Map<string, readonly Entry<R>[]>();
  private readonly days = new Map<Day, string>();
  private last: { query: string; found: readonly R[] } | null = null;

  constructor(kind: ListKind<R>, office: Office, wording: Wording) {
    this.kind = kind;
    this.wording = wording;
    const rows = kind.rowsOf(office, wording);
    this.total = rows.length;
    const start = dayOf(office.settings.bookKeepingStartDate);
    this.entries = rows
      .filter(({ day }) => day >= start)
      .sort((a, b) => (a.day === b.day ? b.created - a.created : a.day < b.day ? 1 : -1))
      .map((row) => ({ row, text: null }));
  }

  /** The rows that are wanted, in their order. Asking again, as scrolling does, costs nothing. */
  find(query: Query): readonly R[] {
    const name = JSON.stringify(query);
    if (this.last?.query !== name) this.last = { query: name, found: this.search(query) };
    return this.last.found;
  }

  /** Makes what the first search would have to wait for. */
  getReady(): void {
    for (const entry of this.entries) entry.text ??= this.textOf(entry.row);
  }

  private search({ term, party, status, from, to, modifiedOn, sort }: Query): R[] {
    const wanted = fold(term.trim());
    const amount = plainAmount(wanted, this.wording.currencyFormat);
    const found: R[] = [];
    for (const entry of this.inOrder(sort)) {
      const { row } = entry;
      if (party && row.party !== party) continue;
      if (status !== '' && row.status !== status) continue;
      if ((from && row.day < from) || (to && row.day > to)) continue;
      if (modifiedOn && row.modifiedOn !== modifiedOn) continue;
      if (wanted) {
        const text = (entry.text ??= this.textOf(row));
        if (!text.includes(wanted) && !text.includes(amount)) continue;
      }
      found.push(row);
    }
    return found;
  }

  private textOf(row: R): string {
    let text = this.dayTexts(row.day);
    for (const field of this.kind.alsoSearched) text += `\n${row[field]}`;
    for (const column of this.kind.columns) {
      if (column.kind === 'money') text += `\n${Number(row[column.field]).toFixed(2)}`;
      else if (column.field !== 'day') text += `\n${cellText(row, column, this.wording)}`;
    }
    return fold(text);
  }

  /** A day as it is shown, and as people type it: 18-04-2026. */
  private dayTexts(day: Day): string {
    let texts = this.days.get(day);
    if (!texts) {
      const [year, month, date] = day.split('-');
      texts = `${dayLabel(day, this.wording.dateFormat === 1, this.wording.language)}\n${day}\n${date}-${month}-${year}`;
      this.days.set(day, texts);
    }
    return texts;
  }

  /** Each order is worked out once; rows that are equal in it stay newest first. */
  private inOrder({ field, ascending }: Query['sort']): readonly Entry<R>[] {
    if (field === newestFirst.field) return ascending ? this.entries.toReversed() : this.entries;
    const name = `${field} ${ascending}`;
    let sorted = this.sorted.get(name);
    if (!sorted) {
      const rankOf = this.ranking(field as keyof R);
      const direction = ascending ? 1 : -1;
      const ranks = new Map(this.entries.map((entry) => [entry, rankOf(entry.row)]));
      sorted = this.entries.toSorted((a, b) => direction * (ranks.get(a)! - ranks.get(b)!));
      this.sorted.set(name, sorted);
    }
    return sorted;
  }

  /** Texts are compared as the language orders them; that is slow, so each one only once. */
  private ranking(field: keyof R): (row: R) => number {
    if (typeof this.entries[0]?.row[field] === 'number') return (row) => row[field] as number;
    const { compare } = new Intl.Collator(this.wording.language, { numeric: true });
    const texts = [...new Set(this.entries.map(({ row }) => String(row[field])))].sort(compare);
    const ranks = new Map(texts.map((text, rank) => [text, rank]));
    return (row) => ranks.get(String(row[field]))!;
  }
}
