import { movementOrder } from '../records/facts.ts';
import type { Product } from '../records/record-types.ts';
import type { Source } from '../records/source.ts';

function isUsed(product: string, books: Source): boolean {
  for (const { order } of books.movements(product)) if (order !== movementOrder.opening) return true;
  return false;
}

/** The products whose stock counts, by their keys. A deleted one still does while any record names it. */
export function trackedProducts(books: Source, all?: readonly Product[]): ReadonlyMap<string, Product> {
  if (!books.office.settings.inventoryEnable) return new Map();
  const products = all ?? ([...books.records('product')] as unknown as Product[]);
  return new Map(
    products
      .filter((product) => product.enableInvoice && (!product.enable || isUsed(product.uniqueKeyProduct, books)))
      .map((product) => [product.uniqueKeyProduct, product]),
  );
}
