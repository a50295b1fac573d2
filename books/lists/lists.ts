import { today, type Day } from '../core/days.ts';
import { purchases, sales } from './invoices.ts';
import { PreparedList, type ListKind, type ListRow, type ListSource, type Query } from './prepared-list.ts';
import type { Wording } from './table.ts';

export const listKinds = { sales, purchases };
export type ListName = keyof typeof listKinds;
export type RowOf<Name extends ListName> = (typeof listKinds)[Name] extends ListKind<infer R> ? R : never;

export interface ListQuestion {
  list: ListName;
  query: Query;
  wording: Wording;
}

export interface Slice<R> {
  rows: readonly R[];
  /** The place of the first one among those found. */
  from: number;
  found: number;
  total: number;
}

/** The end of a slice that holds them all. */
export const everyRow = Number.MAX_SAFE_INTEGER;

/** From when to when there is anything to see: lists and reports step no further. */
export interface RecordedDays {
  first: Day | '';
  last: Day | '';
  /** The last day on which something was posted. */
  lastPosted: Day | '';
}

interface Kept {
  /** The day and the language that the rows were made for. */
  made: string;
  list: PreparedList<ListRow>;
}

/** The one that most people open first. */
const firstList = 'sales';

/** All lists of an organisation. Each is made when somebody first asks for it, and follows the books from then on. */
export class Lists {
  private readonly source: ListSource;
  private readonly kept = new Map<ListName, Kept>();

  constructor(source: ListSource) {
    this.source = source;
  }

  /** The rows that a window shows, or, by `keys`, those that were ticked. */
  rows(question: ListQuestion & { from: number; to: number; keys?: readonly string[] }): Slice<ListRow> {
    const list = this.listFor(question);
    const found = list.find(question.query);
    const keys = question.keys && new Set(question.keys);
    const wanted = keys ? found.filter(({ key }) => keys.has(key)) : found;
    const from = Math.max(0, Math.min(question.from, wanted.length - 1));
    return { rows: wanted.slice(from, question.to), from, found: found.length, total: list.total };
  }

  /** All that can be ticked. */
  keys(question: ListQuestion): string[] {
    return this.listFor(question)
      .find(question.query)
      .filter((row) => row.isDeletable)
      .map((row) => row.key);
  }

  /** Makes the lists that were open before, and the one that opens first, before anybody asks for them. */
  getReady({ wording }: Pick<ListQuestion, 'wording'>): void {
    for (const list of new Set<ListName>([firstList, ...this.kept.keys()])) this.listFor({ list, wording }).getReady();
  }

  /** Some records are other ones now, among them these accounts. */
  follow(touched: ReadonlySet<string>, accounts: ReadonlySet<string>): void {
    for (const [name, { list }] of this.kept) if (!list.follow(touched, accounts)) this.kept.delete(name);
  }

  /** The settings have changed, on which everything depends. */
  forget(): void {
    this.kept.clear();
  }

  private listFor({ list: name, wording }: Pick<ListQuestion, 'list' | 'wording'>): PreparedList<ListRow> {
    const made = `${today()} ${wording.language}`;
    const present = this.kept.get(name);
    if (present?.made === made) return present.list;
    const list = new PreparedList(listKinds[name] as never, this.source, wording) as PreparedList<ListRow>;
    this.kept.set(name, { made, list });
    return list;
  }
}
