import { today } from '../core/days/days.ts';
import { same } from '../core/json-text.ts';
import type { Wording } from '../core/tables/table.ts';
import type { Source } from '../records/source.ts';
import { anything } from '../records/touched.ts';
import { watched, withSettings } from '../records/watched-source.ts';
import { expenses } from './expenses.ts';
import { purchases, sales } from './invoices.ts';
import { orderLists } from './orders.ts';
import { parties } from './parties.ts';
import { advances } from './advances.ts';
import { payments, receipts } from './payments.ts';
import {
  byAge,
  everything,
  PreparedList,
  rowIfAny,
  type Found,
  type ListKind,
  type ListRow,
  type Query,
} from './prepared-list.ts';
import { products } from './products.ts';
import { stock } from './stock.ts';
import { storeOrders } from './store-orders.ts';
import { journals, money, transfers } from './transactions.ts';

export const listKinds = {
  sales,
  purchases,
  expenses,
  ...orderLists,
  storeOrders,
  products,
  stock,
  parties,
  payments,
  advances,
  receipts,
  money,
  transfers,
  journals,
};
export type ListName = keyof typeof listKinds;
export type RowOf<Name extends ListName> = (typeof listKinds)[Name] extends ListKind<infer R> ? R : never;

export interface ListQuestion {
  list: ListName;
  /** What the list is about, if it is about one thing. */
  of?: string;
  query: Query;
  wording: Wording;
}

export interface Slice<R> {
  rows: readonly R[];
  /** The place of the first one among those found. */
  from: number;
  found: number;
  sums: Found<R>['sums'];
  /** Unknown while only the first rows are there. */
  total: number | null;
  /** Which row is to be open beside the list: the one that was wanted or, if that is not among those found, the first. */
  chosen?: { wanted: string; key: string; place: number };
}

/** The end of a slice that holds them all. */
export const everyRow = Number.MAX_SAFE_INTEGER;

interface Kept {
  /** The day and the words that the rows were made for. */
  made: string;
  list: PreparedList<ListRow>;
  /** What its rows were made of. */
  reads: ReadonlySet<string>;
  /** The settings among that, and what they said. */
  settings: ReadonlyMap<string, unknown>;
}

/** One that is just being made, and what has changed since that began. */
interface Begun extends Kept {
  steps: Generator<void>;
  touched: Set<string>;
  accounts: Set<string>;
}

type Wished = Pick<ListQuestion, 'list' | 'of' | 'wording'>;
const placeOf = ({ list, of }: Wished) => (of ? `${list} ${of}` : list);

function finish(steps: Generator<unknown>): void {
  while (!steps.next().done);
}

/** Those that grow long; the one that most people open first stands first. */
const longLists: readonly ListName[] = ['sales', 'purchases', 'payments'];

/** So many lists about one thing each are kept. */
const mostAbout = 8;

function chosenOf(entries: Found<ListRow>['entries'], wanted: string): Slice<ListRow>['chosen'] {
  const place = Math.max(0, wanted ? entries.findIndex(({ row }) => row.key === wanted) : 0);
  return { wanted, key: entries[place]?.row.key ?? '', place };
}

const madeFor = ({ language, currencyFormat, currencySymbol, dateFormat }: Wording) =>
  [today(), language, currencyFormat, currencySymbol, dateFormat].join(' ');

/** All lists of an organisation. Each is made when somebody first asks for it, and follows the books from then on. */
export class Lists {
  private readonly source: Source;
  private readonly read: (what: string) => void;
  private readonly kept = new Map<string, Kept>();
  private readonly begun = new Map<string, Begun>();
  private wording: Wording | undefined;

  /** `read` hears of what an answer was made. */
  constructor(source: Source, read: (what: string) => void = () => undefined) {
    this.source = source;
    this.read = read;
  }

  /** The rows that a window shows, or, by `keys`, those that were ticked; `chosen` is the one that is open beside them. */
  rows(
    question: ListQuestion & { from: number; to: number; keys?: readonly string[]; chosen?: string },
  ): Slice<ListRow> {
    // Another language needs other lists.
    if (this.wording) this.wording = question.wording;
    const list = this.listFor(question);
    const { entries, sums } = list.find(question.query);
    const keys = question.keys && new Set(question.keys);
    const wanted = keys ? entries.filter(({ row }) => keys.has(row.key)) : entries;
    const from = Math.max(0, Math.min(question.from, wanted.length - 1));
    const { seen = (row) => row } = listKinds[question.list] as unknown as ListKind;
    return {
      rows: wanted.slice(from, question.to).map(({ row }) => seen(row, this.source)),
      from,
      found: entries.length,
      sums,
      total: list.total(question.query.part),
      ...(question.chosen !== undefined && { chosen: chosenOf(entries, question.chosen) }),
    };
  }

  /** All that can be ticked. */
  keys(question: ListQuestion): string[] {
    return this.listFor(question)
      .find(question.query)
      .entries.filter(({ row }) => row.isDeletable)
      .map(({ row }) => row.key);
  }

  /**
   * The first rows of a list that has yet to be made, for whoever opens it: the others, and what they come to, follow.
   * Nothing where that takes no time, or where something else is wanted than the newest.
   */
  newestRows({
    list: name,
    of,
    query,
    wording,
    from,
    to,
  }: ListQuestion & { from: number; to: number }): Slice<ListRow> | null {
    const kind = listKinds[name] as unknown as ListKind;
    ['setting', 'account', ...kind.stores].forEach(this.read);
    const isOfAll = same({ ...query, from: '', to: '' }, everything);
    const isMade = this.kept.get(name)?.made === madeFor(wording);
    if (of || from || !isOfAll || isMade || !longLists.includes(name)) return null;
    const source = watched(this.source, this.read);
    const first = query.from > source.firstDay ? query.from : source.firstDay;
    const rows = source
      .newest(kind.stores, first, query.to, to)
      .flatMap(([store, key]) => rowIfAny(kind, store, source.record(store, key)!, source, wording) ?? [])
      .sort(byAge)
      .slice(0, to)
      .map((row) => kind.seen?.(row, source) ?? row);
    return rows.length ? { rows, from: 0, found: rows.length, sums: {}, total: null } : null;
  }

  /** Makes the list that opens first, and from then on knows the words for the others. */
  getReady(question: Pick<ListQuestion, 'wording'>): void {
    finish(this.preparing('getReady', question));
  }

  /** Makes what a question needs step by step, so that others are answered meanwhile. */
  *preparing(name: string, asked: Pick<ListQuestion, 'wording'> | ListQuestion): Generator<void> {
    if (name === 'getReady') this.wording = asked.wording;
    if (name === 'getReady') yield* this.readying({ list: longLists[0], wording: asked.wording });
    else if (['rows', 'keys'].includes(name)) yield* this.making(asked as ListQuestion);
  }

  /** Makes one more long list ready before anybody asks for it, or searches it; answers whether there was one. */
  *workAhead(): Generator<void, boolean> {
    const { wording } = this;
    if (!wording) return false;
    const isReady = (kept?: Kept) => kept?.made === madeFor(wording) && kept.list.isReady;
    const list = longLists.find((name) => !isReady(this.kept.get(name)));
    if (list) yield* this.readying({ list, wording });
    return !!list;
  }

  private *readying(question: Wished): Generator<void> {
    yield* this.making(question);
    yield* this.listFor(question).getReady();
  }

  /** Some records are other ones now, among them these accounts. */
  follow(touched: ReadonlySet<string>, accounts: ReadonlySet<string>): void {
    for (const [place, { list }] of this.kept) if (!list.follow(touched, accounts)) this.kept.delete(place);
    for (const begun of this.begun.values()) {
      for (const key of touched) begun.touched.add(key);
      for (const key of accounts) begun.accounts.add(key);
    }
  }

  /** Other settings hold from now on. Only lists whose rows say something else by them are made anew. */
  followSettings(): void {
    const now: object = this.source.office.settings;
    for (const [place, { reads, settings }] of this.kept) {
      const isSame = ([name, value]: [string, unknown]) => same(value, now[name as keyof typeof now]);
      if (reads.has(anything) || ![...settings].every(isSame)) this.kept.delete(place);
    }
    this.begun.clear();
  }

  private listFor(question: Wished): PreparedList<ListRow> {
    finish(this.making(question));
    const { list, reads } = this.kept.get(placeOf(question))!;
    reads.forEach(this.read);
    return list;
  }

  private *making(question: Wished): Generator<void> {
    const [place, made] = [placeOf(question), madeFor(question.wording)];
    // At midnight, or when the language changes, two are made side by side.
    const name = `${place} ${made}`;
    while (this.kept.get(place)?.made !== made) {
      const begun = this.begun.get(name) ?? this.begin(question, made);
      // One that fails is begun anew by whoever asks next.
      this.begun.delete(name);
      if (!begun.steps.next().done) {
        this.begun.set(name, begun);
        yield;
        continue;
      }
      const about = [...this.kept.keys()].filter((other) => other.includes(' '));
      if (question.of && about.length >= mostAbout) this.kept.delete(about[0]);
      // What has changed meanwhile was read before or after.
      if (begun.list.follow(begun.touched, begun.accounts)) this.kept.set(place, begun);
    }
  }

  private begin({ list: name, of = '', wording }: Wished, made: string): Begun {
    const reads = new Set<string>(listKinds[name].stores);
    if (listKinds[name].needsAll) reads.add(anything);
    const settings = new Map<string, unknown>();
    const source = withSettings(
      watched(this.source, (what) => reads.add(what)),
      (name, value) => settings.set(name, value),
    );
    const list = new PreparedList(listKinds[name] as never, source, wording, of) as PreparedList<ListRow>;
    const nothingYet = { touched: new Set<string>(), accounts: new Set<string>() };
    return { made, list, reads, settings, steps: list.fill(), ...nothingYet };
  }
}
