import type { Product } from '../record-types.ts';

const plain = (name: string): string => name.toLowerCase().replaceAll(' ', '');

/** Names that a reader would take for the same: letter case and spaces do not tell them apart. */
export const sameName = (a: string, b: string): boolean => plain(a) === plain(b);

/** The product that already bears the name; one that is in use comes before one that was switched off. */
export function productNamed(products: readonly Product[], name: string, except?: string): Product | undefined {
  const named = products.filter((row) => row.uniqueKeyProduct !== except && sameName(row.productName, name));
  return named.find((product) => !product.enable) ?? named[0];
}

/** What bears the same name but for its letter case, in groups of two or more. */
export function namesakes<Row>(rows: readonly Row[], nameOf: (row: Row) => string): Row[][] {
  const groups = Map.groupBy(rows, (row) => nameOf(row).toLowerCase());
  return [...groups.values()]
    .filter((group) => group.length > 1)
    .map((group) => group.toSorted((a, b) => nameOf(a).localeCompare(nameOf(b))))
    .sort(([a], [b]) => nameOf(a).localeCompare(nameOf(b)));
}
