import { expect, test } from 'vitest';
import { newAccount } from '../../../books/core/accounts/accounts.ts';
import { defaultDeviceSettings } from '../../../books/core/settings/settings.ts';
import { HeldBooks } from '../../../books/records/held-books.ts';
import { readable } from '../../../books/records/row-shapes.ts';
import type { Row } from '../../../protocol/rows.ts';
import { entityOfStore, type EntityStore } from '../../../protocol/entities.ts';
import type { PaperKindName } from './paper-kinds.ts';
import { prepareDocument } from './prepared-document.ts';
import { printedDocument } from './printed-document.ts';

const cafe = newAccount({
  accountType: 12,
  nameOfAccount: 'Cafe',
  orgId: 1,
  uniqueKeyOfAccount: 'cafe',
  uniqueKeyFKOtherTable: 'client',
  clientEntity: { uniqueKeyClient: 'client', orgName: 'Cafe' } as never,
});

test.each<[string, EntityStore, PaperKindName, Row, object]>([
  [
    'shows the total of an order that has lost its lines',
    'saleOrder',
    'SALE_ORDER',
    { amount: 100, productAmount: 100, orderProductList: null },
    { subTotal: 100, total: 100 },
  ],
  [
    'finds the customer of a sale without an account by the client',
    'sale',
    'INVOICE',
    { amount: 100, uniqueKeyFKAccount: '', uniqueKeyFKClient: 'client' },
    { party: { orgName: 'Cafe' } },
  ],
  [
    "shows an expense as owed if the supplier's account is missing",
    'expense',
    'EXPENSE',
    { amount: 52.5, uniqueKeyClientEntity: 'gone' },
    { settling: { left: 52.5 } },
  ],
])('%s', (_, store, exportType, record, expected) => {
  const books = new HeldBooks(1, {
    account: [cafe],
    setting: [{ deviceSettings: JSON.stringify(defaultDeviceSettings(0)) }],
    [store]: [readable(store, { ...record, [entityOfStore(store)!.key]: 'key' })],
  } as never);
  expect(prepareDocument(printedDocument({ exportType, key: 'key' }, books), books)).toMatchObject(expected);
});
