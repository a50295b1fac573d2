import { entityOfList } from '../../protocol/entities.ts';
import type { RecordKeys } from '../../protocol/books.ts';
import type { RecordLists, Row } from '../../protocol/rows.ts';
import { dayNumber } from '../core/days/days.ts';
import { movementOrder, movementsOf, type MovementFact } from '../records/facts.ts';
import { afterCount } from '../records/stock/counts.ts';
import type { StoredBooks } from './stored-books.ts';

const goods: readonly number[] = [
  movementOrder.purchase,
  movementOrder.purchaseReturn,
  movementOrder.sale,
  movementOrder.saleReturn,
];

const nameOf = ({ product, day, qty }: MovementFact): string => `${product} ${day} ${qty}`;

/** Goods whose stock was counted on the day of a document, or after it. */
export interface CountedGoods {
  product: Row;
  /** The key of the count. */
  count: string;
  /** They come on top of what was counted. Otherwise the count has them already. */
  isAdded: boolean;
}

/** Whether a count goes along with what has moved. */
function isFollowed(count: Row, { day, created }: MovementFact): boolean {
  const [from, to] = afterCount(count) ?? [Infinity, 0];
  return dayNumber(count['createdDate']) === day && created > from && created < to;
}

/** What is told of goods whose stock is counted still. */
const toldOf = (found: ReadonlyMap<string, Omit<CountedGoods, 'product'>>, books: StoredBooks): CountedGoods[] =>
  [...found].flatMap(([key, counted]) => {
    const product = books.row('product', key);
    return product?.['enableInvoice'] && !product['enable'] ? [{ product, ...counted }] : [];
  });

/** The same once these are deleted: goods that were counted since stay as many as they were then. */
export function countedWithout(records: RecordKeys, books: StoredBooks): CountedGoods[] {
  const found = new Map<string, Omit<CountedGoods, 'product'>>();
  for (const [store, keys] of records) {
    for (const row of keys.map((key) => books.row(store, key))) {
      for (const movement of row ? movementsOf(store, row) : []) {
        const key = goods.includes(movement.order) && books.facts.sums.countSince(movement.product, movement.day);
        const count = key && books.row('reconcile', key);
        if (count && !isFollowed(count, movement)) found.set(movement.product, { count: key, isAdded: false });
      }
    }
  }
  return toldOf(found, books);
}

/**
 * What somebody may wonder about once these records are stored: goods that change nothing, because they were counted
 * since, and goods that come in after the count, though they may have been on the shelf before.
 */
export function countedGoods(records: RecordLists, books: StoredBooks): CountedGoods[] {
  const found = new Map<string, Omit<CountedGoods, 'product'>>();
  for (const [list, rows = []] of Object.entries(records)) {
    const entity = entityOfList(list);
    for (const row of entity ? rows : []) {
      const moved = movementsOf(entity!.store, row).filter(({ order }) => goods.includes(order));
      const stored = moved.length ? books.row(entity!.store, row[entity!.key]) : undefined;
      const known = new Set(stored && movementsOf(entity!.store, stored).map(nameOf));
      for (const movement of moved) {
        const { product, day, qty } = movement;
        const key = known.has(nameOf(movement)) ? undefined : books.facts.sums.countSince(product, day);
        const count = key && books.row('reconcile', key);
        if (!count) continue;
        const isAdded = isFollowed(count, movement);
        if (!isAdded || qty > 0) found.set(product, { count: key, isAdded });
      }
    }
  }
  return toldOf(found, books);
}
