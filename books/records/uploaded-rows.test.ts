import { expect, test } from 'vitest';
import type { Row } from '../../protocol/rows.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { newAccount, newOpeningBalance } from '../core/accounts/accounts.ts';
import type { Product } from './record-types.ts';
import { savings } from './savings.ts';
import { listsOf, officeWith } from './testing.ts';
import {
  changedCells,
  lacksCost,
  problemFinder,
  storedRows,
  type Cells,
  type UploadKind,
  type UploadRow,
} from './uploaded-rows.ts';

const product = (uniqueKeyProduct: string, productName: string, more = {}) => ({
  uniqueKeyProduct,
  productName,
  unit: 'pcs',
  description: 'Sanded',
  productCode: '007',
  enable: 0,
  rate: 10.125,
  purchaseRate: 5,
  minStockQty: 0,
  openingStockQty: 1.125,
  openingStockRate: 4,
  enableInvoice: true,
  listItemCustomField: 'batch',
  ...more,
});
const asha = {
  ...newAccount({ accountType: 12, nameOfAccount: 'Asha', orgId: 1, uniqueKeyOfAccount: 'asha' }),
  clientEntity: { uniqueKeyClient: 'c', orgName: 'Asha', clientType: 1, number: '0712', enable: 0 },
  accountOpeningBalance: newOpeningBalance({
    uniqueKeyAccountEntity: 'asha',
    openingBalance: 500.125,
    crDrType: 2,
    createDate: 0,
  }),
};
const office = officeWith({
  account: [asha as unknown as Row],
  product: [
    product('shelf', 'Shelf'),
    product('old', 'Hinge', { enable: 1 }),
    product('one', 'Polish'),
    product('two', 'polish'),
  ],
});

const problemsIn = (kind: UploadKind, rows: readonly UploadRow[]) =>
  rows.map(problemFinder({ kind, rows }, !!rows[0].key, storedRows(kind, office))).map((problem) => problem?.textKey);

test.each<[string, string | undefined, UploadKind, Cells, string?]>([
  ['a new name', undefined, 'product', { productName: 'Lamp' }],
  ['a row without a name is no new product', undefined, 'product', { productName: ' ' }],
  ['a name in other letters', 'NAME_IS_TAKEN', 'product', { productName: ' SHELF ' }],
  ['a name that a deleted one has', 'NAME_OF_DELETED', 'product', { productName: 'hinge' }],
  ['a customer may be called like a supplier only', undefined, 'supplier', { accountName: 'Asha' }],
  ['a customer of that name', 'NAME_IS_TAKEN', 'customer', { accountName: 'asha' }],
  ['a price that is none', 'ROW_WITH_NO_FIGURE', 'product', { productName: 'Lamp', rate: 'twelve' }],
  ['a text that a formula has failed to find', 'ROW_WITH_FAILED_FORMULA', 'product', { productName: '#N/A' }],
  ['an error value in German', 'ROW_WITH_FAILED_FORMULA', 'product', { productName: '#WERT!' }],
  ['an error value of LibreOffice', 'ROW_WITH_FAILED_FORMULA', 'product', { productName: 'Err:502' }],
  ['the same in a Spanish CSV file', 'ROW_WITH_FAILED_FORMULA', 'product', { productName: '#¡VALOR!' }],
  ['a record under its own name', undefined, 'product', { productName: 'shelf' }, 'shelf'],
  ['a record that is gone', 'ROW_OF_NO_RECORD', 'product', { productName: 'Shelf' }, 'gone'],
  ['a name that two have already', 'NAME_IS_SHARED', 'product', { productName: 'Polish' }, 'one'],
  ['the name of another one', 'NAME_IS_TAKEN', 'product', { productName: 'polish' }, 'shelf'],
  ['a change that takes the name away', 'ROW_WITHOUT_NAME', 'product', { productName: '' }, 'shelf'],
])('%s: %s', (_, problem, kind, cells, key) => {
  expect(problemsIn(kind, [{ key, cells }])).toEqual([problem]);
});

test('a row that was copied in the sheet is refused, with the one that it was copied from', () => {
  const rows = ['Shelf', 'Wider shelf'].map((productName) => ({ key: 'shelf', cells: { productName } }));
  expect(problemsIn('product', rows)).toEqual(['ID_STANDS_TWICE', 'ID_STANDS_TWICE']);
});

test('an update changes only the fields that differ in the sheet, and rounds none of them', () => {
  const stored = storedRows('product', office)[0];
  const { description: _, ...cells } = stored.cells;
  expect(changedCells('product', cells, stored.cells, office.settings), 'unchanged').toEqual({});
  const changes = changedCells('product', { ...cells, rate: 12.345 }, stored.cells, office.settings);
  expect(changes).toEqual({ rate: 12.345 });

  const saving = savings.uploaded({ kind: 'product', rows: [{ key: 'shelf', cells: changes }] }, office);
  const [shelf] = listsOf(saving)['productList'] as unknown as Product[];
  const kept = { description: 'Sanded', productCode: '007', openingStockQty: 1.125, listItemCustomField: 'batch' };
  expect(shelf).toMatchObject({ uniqueKeyProduct: 'shelf', rate: 12.345, syncFlag: 2, ...kept });
});

test('figures have 15 digits, as in spreadsheet programs: a cost is the same, and a price has no binary rest', () => {
  const stored = { openingStockRate: 100 / 3, rate: 11.1 };
  const kept = { openingStockRate: Number((100 / 3).toPrecision(15)), rate: 11.1 * 1.1 };
  expect(changedCells('product', kept, stored, office.settings)).toEqual({ rate: 12.21 });
});

test.each([
  [0, 12.34, 2.12],
  [3, 12.345, 2.125],
])('new records keep at least 2 decimals; the settings have %d', (places, cost, quantity) => {
  const settings = { ...office.settings, rateRoundOff: places, quantityRoundOff: places, amountRoundOff: places };
  const product = { openingStockRate: 12.345, openingStockQty: 2.125 };
  expect(changedCells('product', product, undefined, settings)).toEqual({
    openingStockRate: cost,
    openingStockQty: quantity,
  });
  const cells = changedCells('customer', { accountName: 'Ben', openingBalance: 1234.56 }, undefined, settings);
  const saving = savings.uploaded({ kind: 'customer', rows: [{ cells }] }, officeWith({}, settings));
  const [{ accountOpeningBalance }] = listsOf(saving)['accountList'] as unknown as Account[];
  expect(accountOpeningBalance!.openingBalance).toBe(1234.56);
});

test.each<[boolean, string, Cells, Cells?]>([
  [true, 'ten of a new product without a cost', { productName: 'Lamp', openingStockQty: 10, purchaseRate: 5 }],
  [false, 'ten that have cost 5 each', { openingStockQty: 10, openingStockRate: 5 }],
  [false, 'none in stock', { openingStockQty: 0, openingStockRate: 0 }],
  [false, 'two more of what has a cost', { openingStockQty: 12 }, { openingStockQty: 10, openingStockRate: 5 }],
  [true, 'a cost that is taken away', { openingStockRate: 0 }, { openingStockQty: 10, openingStockRate: 5 }],
  [false, 'a new price of what never had a cost', { rate: 9 }, { openingStockQty: 10, openingStockRate: 0 }],
])('opening stock is worth nothing, %s: %s', (isWorthless, _, changes, stored) => {
  expect(lacksCost(changes, stored)).toBe(isWorthless);
});

test('a new telephone number leaves an opening balance as it is', () => {
  const rows = [{ key: 'asha', cells: { number: '0713' } }];
  const [account] = listsOf(savings.uploaded({ kind: 'customer', rows }, office))[
    'accountList'
  ] as unknown as Account[];
  expect(account).toMatchObject({
    nameOfAccount: 'Asha',
    clientEntity: { uniqueKeyClient: 'c', number: '0713' },
    accountOpeningBalance: { openingBalance: 500.125, crDrType: 2 },
  });
});

test('a minus stands for the other side, on the way out of the books and back', () => {
  const sheet = storedRows('customer', office).find(({ key }) => key === 'asha')!;
  expect(sheet.cells['openingBalance']).toBe(-500.125);
  const openingOf = (cells: Cells, key?: string) => {
    const lists = listsOf(savings.uploaded({ kind: 'customer', rows: [{ key, cells }] }, office));
    return (lists['accountList'] as unknown as Account[])[0].accountOpeningBalance;
  };
  expect(openingOf({ accountName: 'Patil', openingBalance: -20 })).toMatchObject({ openingBalance: 20, crDrType: 2 });
  expect(openingOf({ openingBalance: 30 }, 'asha')).toMatchObject({ openingBalance: 30, crDrType: 1 });
});

test('a name that was given in another window meanwhile is not given again', () => {
  const rows = [{ cells: { productName: 'Lamp' } }, { cells: { productName: 'shelf' } }];
  expect(() => savings.uploaded({ kind: 'product', rows }, office)).toThrow('ROWS_TO_MEND');
  const changes = { kind: 'product' as const, rows: [{ key: 'one', cells: { rate: 3 } }] };
  expect(listsOf(savings.uploaded(changes, office))['productList'], 'its name was taken before').toHaveLength(1);
});

test('new suppliers are owed what the books began with, and one that is gone stops all of them', () => {
  const rows = [
    { cells: { accountName: 'Brass Works', openingBalance: 250, narration: 'Ring twice' } },
    { cells: { accountName: 'Timber' } },
  ];
  const accounts = listsOf(savings.uploaded({ kind: 'supplier', rows }, office))['accountList'];
  const { bookKeepingStartDate: createDate } = office.settings;
  expect(accounts).toMatchObject([
    {
      nameOfAccount: 'Brass Works',
      accountType: 13,
      narration: 'Ring twice',
      syncFlag: 1,
      clientEntity: { clientType: 2, openingBalanceAmount: 250, narration: 'Ring twice' },
      accountOpeningBalance: { openingBalance: 250, crDrType: 2, createDate },
    },
    { nameOfAccount: 'Timber', accountOpeningBalance: { openingBalance: 0, crDrType: 2 } },
  ]);
  const gone = { kind: 'supplier' as const, rows: [...rows, { key: 'gone', cells: { number: '1' } }] };
  expect(() => savings.uploaded(gone, office)).toThrow('DELETED_MEANWHILE');
});
