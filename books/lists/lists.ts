import { today } from '../core/days/days.ts';
import type { Wording } from '../core/tables/table.ts';
import type { Source } from '../records/source.ts';
import { anything, watched } from '../records/watched-source.ts';
import { expenses } from './expenses.ts';
import { purchases, sales } from './invoices.ts';
import { announcedLists } from './orders.ts';
import { parties } from './parties.ts';
import { advances } from './advances.ts';
import { payments, receipts } from './payments.ts';
import { PreparedList, type Found, type ListKind, type ListRow, type Query } from './prepared-list.ts';
import { products } from './products.ts';
import { stock } from './stock.ts';
import { storeOrders } from './store-orders.ts';
import { journals, money, transfers } from './transactions.ts';

export const listKinds = {
  sales,
  purchases,
  expenses,
  ...announcedLists,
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
  total: number;
  /** Which row is to be open beside the list: the one that was wanted or, if that is not among those found, the first. */
  chosen?: { wanted: string; key: string; place: number };
}

/** The end of a slice that holds them all. */
export const everyRow = Number.MAX_SAFE_INTEGER;

interface Kept {
  /** The day and the language that the rows were made for. */
  made: string;
  list: PreparedList<ListRow>;
  /** What its rows were made of. */
  reads: ReadonlySet<string>;
}

/** Those that grow long; the one that most people open first stands first. */
const longLists: readonly ListName[] = ['sales', 'purchases', 'payments'];

/** So many lists about one thing each are kept. */
const mostAbout = 8;

function chosenOf(entries: Found<ListRow>['entries'], wanted: string): Slice<ListRow>['chosen'] {
  const place = Math.max(0, wanted ? entries.findIndex(({ row }) => row.key === wanted) : 0);
  return { wanted, key: entries[place]?.row.key ?? '', place };
}

const madeFor = ({ language }: Wording) => `${today()} ${language}`;

/** All lists of an organisation. Each is made when somebody first asks for it, and follows the books from then on. */
export class Lists {
  private readonly source: Source;
  private readonly read: (what: string) => void;
  private readonly kept = new Map<string, Kept>();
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

  /** Makes the list that opens first, and from then on knows the words for the others. */
  getReady({ wording }: Pick<ListQuestion, 'wording'>): void {
    this.wording = wording;
    this.workAhead();
  }

  /** Makes one more long list before anybody asks for it; answers whether there was one to make. */
  workAhead(): boolean {
    const { wording } = this;
    if (!wording) return false;
    const list = longLists.find((name) => this.kept.get(name)?.made !== madeFor(wording));
    if (list) this.listFor({ list, wording }).getReady();
    return !!list;
  }

  /** Some records are other ones now, among them these accounts. */
  follow(touched: ReadonlySet<string>, accounts: ReadonlySet<string>): void {
    for (const [place, { list }] of this.kept) if (!list.follow(touched, accounts)) this.kept.delete(place);
  }

  /** The settings have changed, on which everything depends. */
  forget(): void {
    this.kept.clear();
  }

  private listFor({
    list: name,
    of = '',
    wording,
  }: Pick<ListQuestion, 'list' | 'of' | 'wording'>): PreparedList<ListRow> {
    const made = madeFor(wording);
    const place = of ? `${name} ${of}` : name;
    const present = this.kept.get(place);
    if (present?.made === made) {
      present.reads.forEach(this.read);
      return present.list;
    }
    const about = [...this.kept.keys()].filter((other) => other.includes(' '));
    if (of && about.length >= mostAbout) this.kept.delete(about[0]);
    const reads = new Set<string>(listKinds[name].stores);
    if (listKinds[name].needsAll) reads.add(anything);
    const source = watched(this.source, (what) => reads.add(what));
    const list = new PreparedList(listKinds[name] as never, source, wording, of) as PreparedList<ListRow>;
    reads.forEach(this.read);
    this.kept.set(place, { made, list, reads });
    return list;
  }
}
