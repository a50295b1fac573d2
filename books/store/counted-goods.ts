import { entityOfList } from '../../protocol/entities.ts';
import type { RecordLists, Row } from '../../protocol/rows.ts';
import { movementOrder, movementsOf, type MovementFact } from '../records/facts.ts';
import type { StoredBooks } from './stored-books.ts';

const goods: readonly number[] = [
  movementOrder.purchase,
  movementOrder.purchaseReturn,
  movementOrder.sale,
  movementOrder.saleReturn,
];

const nameOf = ({ product, day, qty }: MovementFact): string => `${product} ${day} ${qty}`;

/**
 * The products that records, which are about to be stored, move on a day whose stock has been counted since: the count
 * holds for the end of its day, and what they say changes nothing after it.
 */
export function countedGoods(records: RecordLists, books: StoredBooks): Row[] {
  const held = new Set<string>();
  for (const [list, rows = []] of Object.entries(records)) {
    const entity = entityOfList(list);
    for (const row of entity ? rows : []) {
      const moved = movementsOf(entity!.store, row).filter(({ order }) => goods.includes(order));
      const stored = moved.length ? books.row(entity!.store, row[entity!.key]) : undefined;
      const known = new Set(stored && movementsOf(entity!.store, stored).map(nameOf));
      for (const movement of moved) {
        const { product, day } = movement;
        if (!known.has(nameOf(movement)) && books.facts.sums.isCountedSince(product, day)) held.add(product);
      }
    }
  }
  return [...held]
    .map((key) => books.row('product', key))
    .filter((product): product is Row => !!product?.['enableInvoice'] && !product['enable']);
}
