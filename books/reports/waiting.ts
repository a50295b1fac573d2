import type { UnreadNotice } from '../../protocol/books.ts';
import type { Row } from '../../protocol/rows.ts';
import type { Source } from '../records/source.ts';

/** How many names are borne more than once, whatever their capitals. */
export interface Duplicates {
  accounts: number;
  products: number;
  categories: number;
}

function countShared(rows: Iterable<Row>, field: string): number {
  const names = Map.groupBy(rows, (row) => String(row[field] ?? '').toLowerCase());
  names.delete('');
  return [...names.values()].filter((bearers) => bearers.length > 1).length;
}

const inUse = (rows: Iterable<Row>): Row[] => [...rows].filter(({ enable }) => !enable);

export const duplicates = (source: Source): Duplicates => ({
  accounts: countShared(inUse(source.records('account')), 'nameOfAccount'),
  products: countShared(inUse(source.records('product')), 'productName'),
  categories: countShared(source.records('productCategory'), 'productCategoryName'),
});

/** How many orders from the online store nobody has answered yet. */
export const pendingStoreOrders = (source: Source): number =>
  inUse(source.records('ecommSaleOrder')).filter((order) => order['orderStatus'] === 0).length;

/**
 * The messages about other devices that the user hasn't read, the latest first. If a record of a message was deleted,
 * there is nothing left to check.
 */
export const unreadNotices = (source: Source): UnreadNotice[] =>
  ([...source.records('notices')] as unknown as UnreadNotice[])
    .filter(({ records }) => records.every(({ store, key }) => source.record(store, key)))
    .sort((one, other) => other.createdDate - one.createdDate);
