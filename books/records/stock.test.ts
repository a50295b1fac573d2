/*
 * Turns stored rows into movements, sorts them and checks the quantity and value that stocks gives
 * for a single product. The first test follows one history over several days and repeats it in
 * four time zones; the table after it takes up single rules of valuation. What is left is valued
 * at the prices of what came in last.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { stampOf } from '../core/days.ts';
import type { Row } from '../../protocol/rows.ts';
import type { StoreName } from '../../protocol/entities.ts';
import { movementsOf } from './facts.ts';
import { inOrder, stocks } from './stock.ts';

const line = (qty: number, baseRate = 0, uniqueKeyInvoiceProduct = '') => [
  { uniqueKeyFKProduct: 'tea', qty, baseRate, uniqueKeyInvoiceProduct },
];
const purchase = (day: string, qty: number, rate: number, key = '') => ({
  createDate: stampOf(day),
  deviceCreateDate: 1,
  purchaseProductList: line(qty, rate, key),
});
const sale = (day: string, qty: number) => ({
  createDate: stampOf(day),
  deviceCreatedDate: 1,
  saleProductList: line(qty),
});
const count = (createdDate: number, physicalStock: number, type?: number) => ({
  uniqueKeyProductEntity: 'tea',
  createdDate,
  physicalStock,
  type,
});
const opening = (openingStockQty: number, openingStockRate: number) => [
  { uniqueKeyProduct: 'tea', openingStockQty, openingStockRate, createdDate: stampOf('2024-01-01') },
];
/**
 * Sorting has to come before stocks, which takes movements as they come: a count sets the quantity
 * anew, so its place among the others decides the result.
 */
const stockOf = (rows: Record<string, Row[]>, until = '') => {
  const movements = Object.entries(rows).flatMap(([store, list]) =>
    list.flatMap((row) => movementsOf(store as StoreName, row)),
  );
  return stocks(movements.sort(inOrder), until).get('tea');
};

afterEach(() => vi.unstubAllEnvs());

test.each(['America/Los_Angeles', 'UTC', 'Asia/Kolkata', 'Pacific/Auckland'])('a year of tea in %s', (zone) => {
  vi.stubEnv('TZ', zone);
  const rows = {
    product: opening(5, 4),
    purchase: [purchase('2024-03-02', 10, 8), purchase('2024-03-01', 10, 5)],
    sale: [sale('2024-03-08', 12), sale('2024-03-09', 3)],
    reconcile: [count(stampOf('2024-03-05'), 1, 88), count(new Date(2024, 2, 8, 15).getTime(), 14)],
  };
  // 5 + 10 + 10 less the loss of 1 (type 88) is 24, valued from the newest purchase back: 10 * 8 +
  // 10 * 5 + 4 * 4 = 146.
  expect(stockOf(rows, '2024-03-07')).toEqual({ qty: 24, amount: 146 });
  // The sale leaves 12 and the count finds 14. The 2 that were found have cost nothing and are
  // valued first: 2 * 0 + 10 * 8 + 2 * 5 = 90.
  expect(stockOf(rows, '2024-03-08')).toEqual({ qty: 14, amount: 90 });
  expect(stockOf(rows)).toEqual({ qty: 11, amount: 72 });

  const elsewhere = { ...purchase('2024-03-10', 1, 7), createDate: new Date(2024, 2, 10).getTime() };
  const sameDay = [{ ...purchase('2024-03-10', 1, 9), deviceCreateDate: 2 }, elsewhere];
  // The sort is stable, so a tie would leave the order of the list to decide, with 7 here and 9
  // for the reversed list. The later deviceCreateDate settles it for both.
  expect(stockOf({ purchase: sameDay, sale: [sale('2024-03-11', 1)] })).toEqual({ qty: 1, amount: 9 });
  expect(stockOf({ purchase: sameDay.toReversed(), sale: [sale('2024-03-11', 1)] })).toEqual({ qty: 1, amount: 9 });
});

test.each([
  [
    'the newest purchases are what is left',
    { purchase: [purchase('2024-01-02', 10, 5), purchase('2024-01-03', 10, 8)], sale: [sale('2024-01-04', 5)] },
    15,
    105,
  ],
  [
    'goods that went back to the supplier are not valued',
    {
      purchase: [purchase('2024-01-02', 10, 5), purchase('2024-01-03', 10, 8, 'newer')],
      purchaseReturn: [
        {
          createDate: stampOf('2024-01-04'),
          invoiceProductAvailable: true,
          purchaseReturnProductList: line(10),
          purchaseReturnMappingList: [{ uniquePurchaseLineItemId: 'newer', returnedQuantity: 10 }],
        },
      ],
    },
    10,
    50,
  ],
  ['less than nothing is worth nothing', { sale: [sale('2024-01-04', 5)] }, -5, 0],
  [
    'small quantities count',
    { purchase: [purchase('2024-01-02', 1, 50)], sale: [sale('2024-01-03', 0.0125)] },
    0.9875,
    49.38,
  ],
])('%s', (_, rows, qty, amount) => expect(stockOf(rows)).toEqual({ qty, amount }));
