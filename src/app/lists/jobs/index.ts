import { today } from '../../core/days.ts';
import { Office } from '../../records/office.ts';
import type { Jobs } from '../../store-sync/jobs.ts';
import type { LocalBooks } from '../../store-sync/local-books.ts';
import type { Wording } from '../table.ts';
import { purchases, sales } from './invoices.ts';
import { PreparedList, type ListKind, type ListRow, type Query } from './prepared-list.ts';
import { datedStores, recordedDays } from './recorded-days.ts';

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

interface Kept {
  /** What the rows were made from; the books answer with the same list until one of its rows changes. */
  from: readonly unknown[];
  list: PreparedList<ListRow>;
}
const kept = new WeakMap<LocalBooks, Map<ListName, Kept>>();

function listFor(
  books: LocalBooks,
  { list: name, wording }: Pick<ListQuestion, 'list' | 'wording'>,
): PreparedList<ListRow> {
  const lists = kept.get(books) ?? new Map<ListName, Kept>();
  kept.set(books, lists);
  const kind: ListKind = listKinds[name] as never;
  const from = [...kind.stores.map((store) => books.rows(store)), wording.language, today()];
  const present = lists.get(name);
  if (present && from.every((part, place) => part === present.from[place])) return present.list;
  const list = new PreparedList(kind, new Office(books), wording);
  lists.set(name, { from, list });
  return list;
}

const storesOf = ({ list }: { list: ListName }) => listKinds[list].stores;
/** The one that most people open first. */
const firstList = 'sales';

/** What every list of the window asks its worker. */
export const listJobs = {
  /** The rows that the window shows, or, by `keys`, those that were ticked. */
  rows: {
    needs: storesOf,
    answer(
      books: LocalBooks,
      question: ListQuestion & { from: number; to: number; keys?: ReadonlySet<string> },
    ): Slice<ListRow> {
      const list = listFor(books, question);
      const found = list.find(question.query);
      const wanted = question.keys ? found.filter(({ key }) => question.keys!.has(key)) : found;
      const from = Math.max(0, Math.min(question.from, wanted.length - 1));
      return { rows: wanted.slice(from, question.to), from, found: found.length, total: list.total };
    },
  },

  /** All that can be ticked. */
  keys: {
    needs: storesOf,
    answer: (books: LocalBooks, question: ListQuestion): string[] =>
      listFor(books, question)
        .find(question.query)
        .filter((row) => row.isDeletable)
        .map((row) => row.key),
  },

  /** Makes the lists that were open before, and the one that opens first, before anybody asks for them. */
  getReady: {
    needs: () => listKinds[firstList].stores,
    answer(books: LocalBooks, { wording }: Pick<ListQuestion, 'wording'>): void {
      for (const list of new Set<ListName>([firstList, ...(kept.get(books)?.keys() ?? [])])) {
        listFor(books, { list, wording }).getReady();
      }
    },
  },

  recordedDays: { needs: () => datedStores, answer: recordedDays },
} satisfies Jobs;
