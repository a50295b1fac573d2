import { expect, test } from 'vitest';
import { joinedProduct } from './product-records.ts';
import type { Product } from '../record-types.ts';

type Stock = [isTracked: boolean, qty: number, rate: number];
const product = ([enableInvoice, openingStockQty, openingStockRate]: Stock) =>
  ({ enableInvoice, openingStockQty, openingStockRate }) as Product;

test.each<[string, Stock, Stock, Stock]>([
  ['both are worth as much as before', [true, 3, 10], [true, 4, 5], [true, 7, 7.143]],
  ['one is tracked as soon as the other is', [false, 0, 0], [true, 40, 5], [true, 40, 5]],
  ['what nobody counts stays as it was', [false, 10, 2], [false, 5, 1], [false, 10, 2]],
])('of two products that become one, %s', (_, kept, duplicate, joined) => {
  expect(joinedProduct(product(kept), product(duplicate))).toEqual(product(joined));
});

test('what was only written for one of two products is that of both', () => {
  const [kept, duplicate] = [
    { productCode: '', rate: 12, purchaseRate: 0 },
    { productCode: '007', rate: 13, purchaseRate: 5, description: 'Sanded' },
  ] as Product[];
  const joined = { productCode: '007', rate: 12, purchaseRate: 5, description: 'Sanded' };
  expect(joinedProduct(kept, duplicate)).toEqual(joined);
});
