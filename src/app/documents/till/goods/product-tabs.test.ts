import { expect, test } from 'vitest';
import type { Product, ProductCategory } from '../../../../../books/records/record-types.ts';
import { meant, tabFinder, tabsOf } from './product-tabs.ts';

const product = (productName: string, uniqueFKCategory: string, productCode = '', enable = 0) =>
  ({ productName, productCode, uniqueFKCategory, enable, unit: 'pcs', rate: 5 }) as Product;
const categories = ['kitchen', 'garden', 'empty'].map(
  (key) => ({ uniqueKeyProductCategory: key, productCategoryName: key }) as ProductCategory,
);
const tabs = tabsOf(
  [
    product('Blue cup', 'kitchen', '400123'),
    product('Spade', 'garden', '123'),
    product('Toy spade', 'kitchen'),
    product('Gift wrap', ''),
    product('Old rake', 'gone'),
    product('Sold no more', 'garden', '', 1),
  ],
  categories,
);
const find = tabFinder(tabs);
const told = (found: readonly { key: string; products: readonly Product[] }[]) =>
  found.map(({ key, products }) => `${key}: ${products.map(({ productName }) => productName)}`);

test('every product that is sold stands in its category, or behind all of them', () => {
  expect(told(tabs)).toEqual(['kitchen: Blue cup,Toy spade', 'garden: Spade', ': Gift wrap,Old rake']);
  expect(told(find('p'))).toEqual(told(tabs));
  expect(told(find('cup BLUE'))).toEqual(['kitchen: Blue cup']);
});

test.each([
  ['123', 'Spade'],
  ['400123', 'Blue cup'],
  // Part of a code is another product's, or nobody's.
  ['4001', undefined],
  ['wrap', 'Gift wrap'],
  ['spade', 'Spade'],
])('Enter after %s takes %s', (typed, name) => {
  const found = find(typed);
  expect(meant(found, found[0]?.products ?? [], typed)?.productName).toBe(name);
});
