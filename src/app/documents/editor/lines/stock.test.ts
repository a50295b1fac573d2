import { expect, test } from 'vitest';
import { emptyDocument, type DocumentLine } from '../../../../../books/records/documents/document-form.ts';
import { documentKind } from '../../../../../books/records/documents/document-kinds.ts';
import { officeWith } from '../../../../../books/records/testing.ts';
import { shortGoods } from './stock.ts';

const lines = (qty: number) => [2, qty - 2].map((part) => ({ key: 'line', product: 'tea', qty: part }) as DocumentLine);

test.each<[string, number, number, number, number | null]>([
  ['enough', 5, 5, 0, null],
  ['two lines together take too much', 4, 5, 0, 4],
  ['somebody has agreed', 4, 5, -1, null],
  ['somebody has agreed to less', 3, 5, -1, 3],
])('before goods are sold: %s', (_, inStock, qty, agreed, told) => {
  const form = { ...emptyDocument('sale'), lines: lines(qty) };
  const short = shortGoods(documentKind('sale'), form, { tea: inStock }, new Map([['tea', agreed]]), officeWith());
  expect(short).toEqual(told === null ? [] : [{ product: 'tea', qty, inStock: told }]);
});

test('an invoice that was stored with more than there was is asked about when it takes still more', () => {
  const saleProductList = [{ uniqueKeyFKProduct: 'tea', qty: 5 }];
  const office = officeWith({ sale: [{ uniqueKeySales: 's', saleProductList }] });
  const shortWith = (qty: number) =>
    shortGoods(
      documentKind('sale'),
      { ...emptyDocument('sale'), key: 's', lines: lines(qty) },
      { tea: -1 },
      new Map(),
      office,
    );
  expect(shortWith(5)).toEqual([]);
  expect(shortWith(6)).toEqual([{ product: 'tea', qty: 6, inStock: 4 }]);
});
