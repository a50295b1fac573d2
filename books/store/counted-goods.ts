import { entityOfList, type EntityStore } from '../../protocol/entities.ts';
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
const withGoods: readonly EntityStore[] = ['purchase', 'purchaseReturn', 'sale', 'saleReturn'];
const goodsIn = (store: EntityStore, row: Row | undefined): MovementFact[] =>
  row ? movementsOf(store, row).filter(({ order }) => goods.includes(order)) : [];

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

type Found = Omit<CountedGoods, 'product'>;

/** The count that has what was moved; where there is none, the one that goes along with it. */
function countOf(movement: MovementFact, books: StoredBooks): Found | undefined {
  const { product, day } = movement;
  const count = books.facts.sums.countSince(product, day);
  const row = count && books.row('reconcile', count);
  if (!row) return undefined;
  if (!isFollowed(row, movement)) return { count, isAdded: false };
  const next = books.facts.sums.countSince(product, day + 1);
  return { count: next ?? count, isAdded: !next };
}

/** What is told of goods whose stock is counted still. */
const toldOf = (found: ReadonlyMap<string, Found>, books: StoredBooks): CountedGoods[] =>
  [...found].flatMap(([key, counted]) => {
    const product = books.row('product', key);
    return product?.['enableInvoice'] && !product['enable'] ? [{ product, ...counted }] : [];
  });

/** Goods that were counted since stay as many as they were then, though their document does not have them any more. */
const heldWithout = (gone: readonly MovementFact[], books: StoredBooks): [string, Found][] =>
  gone.flatMap((movement): [string, Found][] => {
    const found = countOf(movement, books);
    return found && !found.isAdded ? [[movement.product, found]] : [];
  });

/** What somebody may wonder about once these records are deleted. */
export const countedWithout = (records: RecordKeys, books: StoredBooks): CountedGoods[] =>
  toldOf(
    new Map(
      records.flatMap(([store, keys]) =>
        keys.flatMap((key) => heldWithout(goodsIn(store, books.row(store, key)), books)),
      ),
    ),
    books,
  );

/**
 * The same once they are stored: goods that change nothing, because they were counted since, and goods that come in after
 * the count, though they may have been on the shelf before.
 */
export function countedGoods(records: RecordLists, books: StoredBooks): CountedGoods[] {
  const found = new Map<string, Found>();
  for (const [list, rows = []] of Object.entries(records)) {
    const entity = entityOfList(list);
    if (!entity || !withGoods.includes(entity.store)) continue;
    for (const row of rows) {
      const moved = goodsIn(entity.store, row);
      const stored = goodsIn(entity.store, books.row(entity.store, row[entity.key]));
      const known = new Set(stored.map(nameOf));
      for (const movement of moved) {
        const counted = known.has(nameOf(movement)) ? undefined : countOf(movement, books);
        if (counted && (!counted.isAdded || movement.qty > 0)) found.set(movement.product, counted);
      }
      const gone = stored.filter(({ product }) => !moved.some((movement) => movement.product === product));
      for (const [product, counted] of heldWithout(gone, books)) found.set(product, counted);
    }
  }
  return toldOf(found, books);
}
