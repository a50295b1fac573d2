/*
 * Picks the products whose stock is counted, as a map by key or as a list sorted by name.
 */
import { isCounted } from '../lists/stock.ts';
import type { Product } from '../records/record-types.ts';
import type { Source } from '../records/source.ts';

/** The products whose stock counts, by their keys. */
export function trackedProducts(books: Source, all?: readonly Product[]): ReadonlyMap<string, Product> {
  // With inventory switched off there are no tracked goods at all, whatever the products say.
  if (!books.office.settings.inventoryEnable) return new Map();
  const products = all ?? ([...books.records('product')] as unknown as Product[]);
  return new Map(
    products.filter((product) => isCounted(books, product)).map((product) => [product.uniqueKeyProduct, product]),
  );
}

const { compare } = new Intl.Collator(undefined, { numeric: true });

/**
 * A caller that already holds the map can pass it in and spare the second pass over the products.
 */
export const trackedByName = (books: Source, tracked = trackedProducts(books)): Product[] =>
  [...tracked.values()].sort((a, b) => compare(a.productName, b.productName));
