import { keyColumn, type StoreName } from '../../protocol/entities.ts';
import { dayOf, type Day } from '../core/days/days.ts';
import { fold } from '../core/tables/choices.ts';
import type { Row } from '../../protocol/rows.ts';
import { round2 } from '../core/money/rounding.ts';
import type { Column, Mark, Wording } from '../core/tables/table.ts';
import type { Source } from '../records/source.ts';
import { RowTexts, searchFor } from './row-texts.ts';

/** What the rows of all lists have in common. */
export interface ListRow {
  key: string;
  /** The day of the record; empty where it has none, as people and goods have. */
  day: Day | '';
  /** When it was entered; of one day, the newest comes first. */
  created: number;
  modifiedOn: Day;
  /** The account of its customer or supplier. */
  party: string;
  /** All accounts whose names it shows. */
  accounts: readonly string[];
  status: number;
  notes: string;
  marks: readonly Mark[];
  /** Whether it can be ticked, and so be deleted together with others. */
  isDeletable: boolean;
  /** It takes its amounts off what the others come to. */
  isTakenOff?: boolean;
}

/** What a list leaves empty that is not about documents. */
export const noDocument = {
  day: '',
  party: '',
  accounts: [],
  status: 0,
  marks: [],
} satisfies Partial<ListRow>;

/** One kind of list: what its rows are made of, and how they are shown. */
export interface ListKind<R extends ListRow = ListRow> {
  /** Each record of these has a row. */
  stores: readonly StoreName[];
  /** Made anew when the record, its links, or an account that it shows has changed; null for one without a row. */
  rowOf(store: StoreName, record: Row, source: Source, wording: Wording): R | null;
  /** Adds to a row what would take too long to look up for all of them, and is asked of those that somebody sees. */
  seen?(row: R, source: Source): R;
  /** Its rows follow from more than these records, such as all that is open between somebody and the business. */
  needsAll?: true;
  /** Its rows also tell of what their records name, such as a receipt of its payment. */
  tellsOfNamed?: true;
  /** The keys of rows that something posted on an account makes others, though their own records stay as they are. */
  changedBy?(account: string, rowOf: (key: string) => R | undefined, source: Source): readonly string[];
  /** Whether it also shows what is dated before the books began. */
  showsAll?: true;
  /** Instead, for a list about one thing, such as an account: all rows at once, made anew whenever that has changed. */
  rowsAbout?(of: string, source: Source, wording: Wording): Iterable<R>;
  columns: readonly Column<R>[];
  /** Searched, too, though no column shows them. */
  alsoSearched: readonly (keyof R & string)[];
  /** Its parts, by their names; without the wish for one of them all rows are shown. */
  parts?: Readonly<Record<string, (row: R) => boolean>>;
}

/** What is wanted of a list. Empty texts and nulls want nothing in particular. */
export interface Query {
  term: string;
  /** One of the list's parts. */
  part: string;
  party: string;
  status: number | '';
  from: Day | '';
  to: Day | '';
  /** Only what was entered or changed on this day, or after it. */
  modifiedSince: Day | '';
  sort: { field: string; ascending: boolean };
}

export const newestFirst = { field: 'day', ascending: false };
export const everything: Query = {
  term: '',
  part: '',
  party: '',
  status: '',
  from: '',
  to: '',
  modifiedSince: '',
  sort: newestFirst,
};

interface Entry<R> {
  row: R;
  /** All that can be found of it, folded; made when somebody searches. */
  text: string | null;
}

export const byAge = (a: ListRow, b: ListRow): number =>
  a.day === b.day ? b.created - a.created : a.day < b.day ? 1 : -1;
const isBefore = <R extends ListRow>({ row: a }: Entry<R>, { row: b }: Entry<R>): number => byAge(a, b);

type Order<R> = (a: Entry<R>, b: Entry<R>) => number;

/** Those that fit, in an order; it follows every change. */
interface View<R> {
  fits: (entry: Entry<R>) => boolean;
  order: Order<R>;
  entries: Entry<R>[];
  /** What they come to, by the fields of the columns that say so. */
  sums: Record<string, number>;
}

export interface Found<R> {
  entries: readonly { row: R }[];
  sums: Readonly<Record<string, number>>;
}

/** The place behind all that come before an entry, and behind its equals. */
function placeFor<R>(entry: Entry<R>, { entries, order }: View<R>): number {
  let [from, to] = [0, entries.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (order(entries[middle], entry) <= 0) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** What a row adds to the sum of a column. */
const shareOf = <R extends ListRow>({ row }: Entry<R>, field: keyof R): number =>
  row.isTakenOff ? -Number(row[field]) : Number(row[field]);

/** Every window shows something else; so many answers are kept for when it asks again. */
const mostAsked = 8;

/** So many rows find their new places one by one; for more of them all rows are put in order once. */
const mostSingle = 100;

/** One that cannot be read is left out and named in the log; the others are shown. */
export function rowIfAny<R extends ListRow>(kind: ListKind<R>, ...of: Parameters<ListKind<R>['rowOf']>): R | null {
  try {
    return kind.rowOf(...of);
  } catch (error) {
    console.error(`A record of ${of[0]} is left out of its list:`, error);
    return null;
  }
}

/** A list's rows in memory, ready to be searched, filtered and sorted while someone types. */
export class PreparedList<R extends ListRow> {
  private readonly kind: ListKind<R>;
  private readonly source: Source;
  private readonly wording: Wording;
  private readonly of: string;
  private readonly start: Day;
  /** Of all records, also those before the start of the books, which hardly any list shows. */
  private readonly byKey = new Map<string, Entry<R>>();
  /** By the names of their orders; the newest first is always there. */
  private readonly sorted = new Map<string, View<R>>();
  /** What was asked for lately, the newest at the end. */
  private readonly asked = new Map<string, View<R>>();
  private readonly texts: RowTexts<R>;
  /** Whether the first search waits for nothing. */
  isReady = false;

  constructor(kind: ListKind<R>, source: Source, wording: Wording, of = '') {
    this.kind = kind;
    this.of = of;
    this.source = source;
    this.wording = wording;
    this.texts = new RowTexts(kind, wording);
    this.start = dayOf(source.office.settings.bookKeepingStartDate);
  }

  /** Makes all rows, step by step: until then there is nothing in it. */
  *fill(): Generator<void> {
    const { kind, of, source, wording } = this;
    for (const row of kind.rowsAbout?.(of, source, wording) ?? []) this.byKey.set(row.key, { row, text: null });
    for (const store of kind.rowsAbout ? [] : kind.stores) {
      for (const part of source.parts(store)) {
        for (const record of part) {
          const row = this.rowOf(store, record);
          if (row) this.byKey.set(row.key, { row, text: null });
        }
        yield;
      }
    }
    const entries = [...this.byKey.values()].filter(this.isShown).sort(isBefore);
    this.sorted.set(nameOf(newestFirst), { fits: this.isShown, order: isBefore, entries, sums: {} });
  }

  /** How many there are in a part of the list, or in all of it. */
  total(part: string): number {
    return part ? this.find({ ...everything, part }).entries.length : this.byKey.size;
  }

  private isShown = ({ row: { day } }: Entry<R>): boolean => !day || day >= this.start || !!this.kind.showsAll;

  private rowOf = (store: StoreName, record: Row): R | null =>
    rowIfAny(this.kind, store, record, this.source, this.wording);

  /** Follows changes of the books; answers whether it could, or has to be made anew. */
  follow(touched: ReadonlySet<string>, accounts: ReadonlySet<string>): boolean {
    if (this.kind.rowsAbout) return !touched.has(this.of) && !accounts.size;
    const keys = new Set(touched);
    keys.delete('');
    if (accounts.size) {
      for (const [key, { row }] of this.byKey) if (row.accounts.some((account) => accounts.has(account))) keys.add(key);
    }
    for (const store of this.kind.tellsOfNamed ? this.kind.stores : []) {
      for (const key of touched) {
        for (const row of this.source.naming(key, store)) keys.add(row[keyColumn(store)!]);
      }
    }
    const own = [...keys].filter((key) => this.byKey.has(key)).length;
    const rowOf = (key: string) => this.byKey.get(key)?.row;
    for (const account of touched) {
      for (const key of this.kind.changedBy?.(account, rowOf, this.source) ?? []) keys.add(key);
    }
    // Most of them are read faster one after the other.
    if (own > mostSingle && own > this.byKey.size / 2) return false;
    const gone: Entry<R>[] = [];
    const added: Entry<R>[] = [];
    for (const key of keys) {
      const present = this.byKey.get(key);
      const row = this.recordRow(key);
      if (present) gone.push(present);
      if (row) added.push({ row, text: null });
    }
    if (Math.max(gone.length, added.length) > mostSingle) this.replace(gone, added);
    else {
      for (const entry of gone) this.remove(entry);
      for (const entry of added) this.add(entry);
    }
    return true;
  }

  /** Everything but the usual order is worked out again when somebody asks for it. */
  private replace(gone: readonly Entry<R>[], added: readonly Entry<R>[]): void {
    for (const { row } of gone) this.byKey.delete(row.key);
    for (const entry of added) this.byKey.set(entry.row.key, entry);
    const newest = this.sorted.get(nameOf(newestFirst))!;
    const isGone = new Set(gone);
    const stay = newest.entries.filter((entry) => !isGone.has(entry));
    this.sorted.clear();
    this.asked.clear();
    const entries = [...stay, ...added.filter(this.isShown)].sort(isBefore);
    this.sorted.set(nameOf(newestFirst), { ...newest, entries });
  }

  private recordRow(key: string): R | null {
    for (const store of this.kind.stores) {
      const record = this.source.record(store, key);
      if (record) return this.rowOf(store, record);
    }
    return null;
  }

  private remove(entry: Entry<R>): void {
    this.byKey.delete(entry.row.key);
    for (const view of this.viewsWith(entry)) {
      const near = view.entries.lastIndexOf(entry, placeFor(entry, view));
      view.entries.splice(near < 0 ? view.entries.indexOf(entry) : near, 1);
      for (const field in view.sums) view.sums[field] = round2(view.sums[field] - shareOf(entry, field as keyof R));
    }
  }

  private add(entry: Entry<R>): void {
    this.byKey.set(entry.row.key, entry);
    for (const view of this.viewsWith(entry)) {
      view.entries.splice(placeFor(entry, view), 0, entry);
      for (const field in view.sums) view.sums[field] = round2(view.sums[field] + shareOf(entry, field as keyof R));
    }
  }

  private viewsWith = (entry: Entry<R>): View<R>[] =>
    [...this.sorted.values(), ...this.asked.values()].filter(({ fits }) => fits(entry));

  /** The rows that are wanted, in their order. Asking again costs nothing, as after each save in every window. */
  find(query: Query): Found<R> {
    const name = JSON.stringify(query);
    const view = this.asked.get(name) ?? this.search(query);
    this.asked.delete(name);
    this.asked.set(name, view);
    if (this.asked.size > mostAsked) this.asked.delete(this.asked.keys().next().value!);
    return view;
  }

  /** Makes what the first search would have to wait for, step by step. */
  *getReady(): Generator<void> {
    let count = 0;
    for (const entry of this.byKey.values()) {
      entry.text ??= this.texts.of(entry.row);
      if (++count % 1000 === 0) yield;
    }
    this.isReady = true;
  }

  /** Whoever types on looks only through what was found with fewer letters. */
  private foundBefore(query: Query): readonly Entry<R>[] | undefined {
    const wanted = fold(query.term.trim());
    for (let end = query.term.length - 1; end > 0; end--) {
      const term = query.term.slice(0, end);
      const view = this.asked.get(JSON.stringify({ ...query, term }));
      // Some letters are other ones at the end of a word, as in Greek.
      if (view && wanted.startsWith(fold(term.trim()))) return view.entries;
    }
    return undefined;
  }

  private search(query: Query): View<R> {
    const { term, part, party, status, from, to, modifiedSince, sort } = query;
    const isWanted = term.trim() ? searchFor(term, this.wording) : null;
    const isOfPart = part ? this.kind.parts![part] : () => true;
    const fits = (entry: Entry<R>): boolean => {
      const { row } = entry;
      if (!this.isShown(entry) || !isOfPart(row)) return false;
      if (party && row.party !== party) return false;
      if (status !== '' && row.status !== status) return false;
      if (row.day && ((from && row.day < from) || (to && row.day > to))) return false;
      if (modifiedSince && row.modifiedOn < modifiedSince) return false;
      return !isWanted || isWanted((entry.text ??= this.texts.of(row)));
    };
    const { order, entries } = this.inOrder(sort);
    const found = (this.foundBefore(query) ?? entries).filter(fits);
    const summed = this.kind.columns.filter(({ isSummed }) => isSummed);
    const sums = summed.map(({ field }) => {
      let sum = 0;
      for (const entry of found) sum += shareOf(entry, field);
      return [field, round2(sum)];
    });
    return { fits, order, entries: found, sums: Object.fromEntries(sums) };
  }

  /** Each order is worked out once and follows every change; rows that are equal in it stay newest first. */
  private inOrder(sort: Query['sort']): View<R> {
    const present = this.sorted.get(nameOf(sort));
    if (present) return present;
    const direction = sort.ascending ? 1 : -1;
    const field = sort.field as keyof R;
    const newest = this.sorted.get(nameOf(newestFirst))!.entries;
    const { compare } = new Intl.Collator(this.wording.language, { numeric: true });
    const isText = typeof newest[0]?.row[field] !== 'number';
    const order: Order<R> = (a, b) => {
      const [one, other] = [a.row[field], b.row[field]];
      const rank = isText ? compare(String(one), String(other)) : Number(one) - Number(other);
      return direction * rank || isBefore(a, b);
    };
    // Texts are compared as the language orders them; that is slow, so each one only once.
    const texts = isText ? [...new Set(newest.map(({ row }) => String(row[field])))].sort(compare) : [];
    const places = new Map(texts.map((text, place) => [text, place]));
    const rankOf = ({ row }: Entry<R>) => (isText ? places.get(String(row[field]))! : Number(row[field]));
    const ranked = newest.map((entry) => ({ entry, rank: rankOf(entry) }));
    const entries = ranked.sort((a, b) => direction * (a.rank - b.rank)).map(({ entry }) => entry);
    const view = { fits: this.isShown, order, entries, sums: {} };
    this.sorted.set(nameOf(sort), view);
    return view;
  }
}

const nameOf = ({ field, ascending }: Query['sort']) => `${field} ${ascending}`;
