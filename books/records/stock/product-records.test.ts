/*
 * Checks what becomes of the opening stock and the written fields when two products are joined,
 * and when a product's opening figures are asked about. A Stock tuple stands for the three fields
 * that matter to tracking.
 */
import { expect, test } from 'vitest';
import { isStartDoubtful, joinedProduct } from './product-records.ts';
import type { Product } from '../record-types.ts';

type Stock = [isTracked: boolean, qty: number, rate: number];
const product = ([enableInvoice, openingStockQty, openingStockRate]: Stock) =>
  ({ enableInvoice, openingStockQty, openingStockRate }) as Product;

// In the first row 3 * 10 + 4 * 5 = 50 is spread over 7 pieces. A rate of 7.14 would make 49.98,
// while 7.143 makes 50.00 to the cent, so three decimals are enough.
test.each<[string, Stock, Stock, Stock]>([
  ['both are worth as much as before', [true, 3, 10], [true, 4, 5], [true, 7, 7.143]],
  ['one is tracked as soon as the other is', [false, 0, 0], [true, 40, 5], [true, 40, 5]],
  ['what nobody counts stays as it was', [false, 10, 2], [false, 5, 1], [false, 10, 2]],
])('of two products that become one, %s', (_, kept, duplicate, joined) => {
  expect(joinedProduct(product(kept), product(duplicate))).toEqual(product(joined));
});

test('what was only written for one of two products is that of both', () => {
  // An empty code and a rate of 0 count as not written and are filled from the duplicate; the rate
  // of 12 stays.
  const [kept, duplicate] = [
    { productCode: '', rate: 12, purchaseRate: 0 },
    { productCode: '007', rate: 13, purchaseRate: 5, description: 'Sanded' },
  ] as Product[];
  const joined = { productCode: '007', rate: 12, purchaseRate: 5, description: 'Sanded' };
  expect(joinedProduct(kept, duplicate)).toEqual(joined);
});

// Each row has the stored product first, then the form. A quantity without a rate is asked about
// only if the quantity differs from the stored one or the stored rate was not 0.
test.each<[string, Stock, Stock, boolean]>([
  ['it is tracked from now on', [false, 0, 0], [true, 0, 0], true],
  ['what was there has cost nothing', [true, 5, 2], [true, 5, 0], true],
  ['there was more that had cost nothing', [true, 5, 0], [true, 6, 0], true],
  ['that was agreed to before', [true, 5, 0], [true, 5, 0], false],
  ['there had been none before', [true, 0, 0], [true, 0, 0], false],
  ['nobody counts it any more', [true, 5, 2], [false, 5, 0], false],
])('whether a start is asked about: %s', (_, stored, [isTracked, openingStockQty, openingStockRate], isAsked) => {
  const start = { uniqueKeyProduct: 'tea', isTracked, openingStockQty, openingStockRate, minStockQty: 0 };
  expect(isStartDoubtful(start, product(stored))).toBe(isAsked);
});
