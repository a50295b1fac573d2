import { expect, test } from 'vitest';
import { describeRefused } from './refused-records.ts';

test.each([
  ['sale', { salesFormatNumber: 'INV-7' }, 4, ['SALE', 'INV-7', '-', 'CLIENT_FOREIGN_KEY_NULL']],
  [
    'account',
    { accountType: 12, nameOfAccount: 'Asha' },
    1,
    ['CUSTOMER/SUPPLIER', '-', 'Asha', 'ORGANIZATION_ID_DOES_NOT_MATCHED'],
  ],
  ['account', { accountType: 5, nameOfAccount: 'Rent' }, 9, ['ACCOUNTS', '-', 'Rent', '']],
  ['reconcile', { uniqueKeyProductEntity: 'tea' }, 3, ['RECONCILE', '-', 'Green tea', 'PRODUCT_FOREIGN_KEY_NULL']],
  ['reconcile', { uniqueKeyProductEntity: 'gone' }, 3, ['RECONCILE', '-', '-', 'PRODUCT_FOREIGN_KEY_NULL']],
  ['productCategory', {}, 2, ['OTHER', '-', '-', 'UNIQUE_KEY_NULL']],
])('a refused %s %j', (entityType, entityObject, rejectedFor, shown) => {
  const products = [{ uniqueKeyProduct: 'tea', productName: 'Green tea' }];
  expect(Object.values(describeRefused({ entityType, entityObject, rejectedFor }, products))).toEqual(shown);
});
