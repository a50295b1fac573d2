import { expect, test } from 'vitest';
import { matchedRows } from './uploaded-rows.ts';

const product = (uniqueKeyProduct: string, productName: string, rate: number) => ({
  ...{ uniqueKeyProduct, productName, unit: 'pcs', description: '', productCode: '' },
  ...{ rate, purchaseRate: 5, minStockQty: 0, openingStockQty: 0, openingStockRate: 0 },
});
const stored = [
  product('a', 'Shelf', 10),
  product('b', 'Hinge', 3),
  product('c', 'Polish', 1),
  product('d', 'polish', 2),
];
const row = { Id: 'a', productName: 'Shelf', unit: 'pcs', saleRate: 10, purchaseRate: '5' };

test.each<[string, object, object]>([
  ['a row as it was exported changes nothing', {}, { changed: [], rejected: [] }],
  ['another price', { saleRate: 12 }, { changed: [{ ...stored[0], rate: 12 }], rejected: [] }],
  ['a price that cannot be read keeps the old one', { saleRate: 'twelve' }, { changed: [], rejected: [{}] }],
  ['a row of a product that is gone', { Id: 'z' }, { changed: [], rejected: [{}] }],
  ['a row without a key', { Id: '' }, { changed: [], rejected: [{}] }],
  ['the name of another product', { productName: ' HINGE ' }, { changed: [], rejected: [{}] }],
  ['no name', { productName: ' ' }, { changed: [], rejected: [{}] }],
  ['a name that two have already', { Id: 'c', productName: 'Polish', saleRate: 1 }, { changed: [], rejected: [{}] }],
])('%s', (_, changes, expected) => {
  expect(matchedRows('product', [{ ...row, ...changes }], stored)).toMatchObject(expected);
});

test('what a sheet says of customers goes to where their accounts keep it', () => {
  const account = {
    uniqueKeyOfAccount: 'cafe',
    nameOfAccount: 'Cafe',
    accountType: 12,
    clientEntity: { clientType: 1 },
  };
  const sheet = [{ Id: 'cafe', orgName: ' Harbour Cafe', contactNumber: 5550171, notes: 'Ring twice' }];
  expect(matchedRows('party', sheet, [account]).changed).toMatchObject([
    {
      nameOfAccount: 'Harbour Cafe',
      accountType: 12,
      clientEntity: { clientType: 1, orgName: 'Harbour Cafe', number: '5550171', narration: 'Ring twice' },
    },
  ]);
});
