import 'fake-indexeddb/auto';
import { openDB } from 'idb';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { storeNames } from '../../../protocol/entities.ts';
import type { NumberTaker } from '../core/numbering.ts';
import { databaseVersion } from './database.ts';
import { LocalBooks } from './local-books.ts';

let name: string;
let opened: LocalBooks[];

beforeEach(() => {
  name = `books-${Math.random()}`;
  opened = [];
});
afterEach(() => opened.forEach((books) => books.close()));

async function window(orgId = 1): Promise<LocalBooks> {
  const books = await LocalBooks.open(name);
  opened.push(books);
  await books.load(orgId);
  return books;
}

const voucher = (key: string, amount = 10) => ({ uniqueKeyLedger: key, ledgerType: 1, amount });
const sale = (key: string, amount = 10) => ({ uniqueKeySales: key, amount, ledgerEntity: voucher(`L-${key}`, amount) });
const payment = (key: string, ledger: string) => ({ uniqueKeyPayment: key, ledgerEntity: voucher(ledger) });

describe('saving', () => {
  test('a record saved twice is one row with one voucher, and both keep their place', async () => {
    const books = await window();
    await books.storeMultipleDataToDB({ saleList: [sale('a')] });
    const before = [books.row('sale', 'a')!._uuid, books.row('ledger', 'L-a')!._uuid];
    const saved = await books.storeMultipleDataToDB({ saleList: [sale('a', 20)], paymentLinkList: [] });

    expect(saved).toMatchObject({ status: 200, data: { saleList: [{ amount: 20 }] } });
    expect(books.rows('sale')).toHaveLength(1);
    expect(books.rows('ledger')).toMatchObject([{ amount: 20, orgId: 1 }]);
    expect([books.row('sale', 'a')!._uuid, books.row('ledger', 'L-a')!._uuid]).toEqual(before);
  });

  test("a record's own voucher counts, not the older copy that its payment bears", async () => {
    const books = await window();
    const income = { uniqueKeyOtherIncomeTransaction: 'i', ledgerEntity: voucher('shared', 20) };
    const late = { ...payment('p', 'shared'), transactionType: 22 };
    await books.storeMultipleDataToDB({ otherIncomeList: [income] });
    await books.storeMultipleDataToDB({ paymentList: [late] });
    expect(books.rows('ledger')).toMatchObject([{ amount: 20 }]);
  });

  test('all lists are stored, or none', async () => {
    const books = await window();
    const unstorable = { uniqueKeyPayment: 'p', amount: () => 1 };
    const saved = await books.storeMultipleDataToDB({ saleList: [sale('a')], paymentList: [unstorable] });

    expect(saved.status).toBe(0);
    const again = await window();
    for (const store of ['sale', 'ledger', 'payment'] as const) {
      expect(books.rows(store)).toHaveLength(0);
      expect(again.rows(store)).toHaveLength(0);
    }
  });

  test('organisations with the same built-in keys live side by side', async () => {
    const first = await window(1);
    await first.storeMultipleDataToDB({ accountList: [{ uniqueKeyOfAccount: 'cash', nameOfAccount: 'Till' }] });
    const second = await window(2);
    expect(second.rows('account')).toHaveLength(0);
    await second.storeMultipleDataToDB({ accountList: [{ uniqueKeyOfAccount: 'cash', nameOfAccount: 'Cash' }] });
    await second.deleteMultipleDataToDB({ accountIdList: ['cash'] });

    expect((await window(1)).row('account', 'cash')).toMatchObject({ nameOfAccount: 'Till' });
  });

  test('numbers are taken in the same transaction, so two windows never give one twice', async () => {
    const [here, there] = [await window(), await window()];
    const invoice = (books: LocalBooks, key: string) =>
      books.storeMultipleDataToDB((numbers) => ({
        saleList: [{ ...sale(key), salesFormatNumber: numbers.take('sale') }],
        paymentList: [{ ...payment(key, `P-${key}`), paymentNo: numbers.take('paymentReceive') }],
      }));
    await Promise.all([invoice(here, 'a'), invoice(there, 'b'), invoice(here, 'c')]);

    const again = await window();
    expect(again.rows('sale').map((row) => row['salesFormatNumber'])).toEqual(['INV-1', 'INV-2', 'INV-3']);
    expect(JSON.parse(again.singleton('transactionNo')!['formatNameSettings'])).toMatchObject({
      saleFormatNo: 4,
      paymentReceiveFormatNo: 4,
      purchaseFormatNo: 1,
    });
  });

  test('a number that was chosen ahead of its series is not given again', async () => {
    const books = await window();
    for (const [key, own] of Object.entries({ a: 'INV-3', b: null, c: null, d: null })) {
      const numbered = (numbers: NumberTaker) => [{ ...sale(key), salesFormatNumber: numbers.take('sale', own) }];
      await books.storeMultipleDataToDB((numbers) => ({ saleList: numbered(numbers) }));
    }
    expect(books.rows('sale').map((row) => row['salesFormatNumber'])).toEqual(['INV-3', 'INV-1', 'INV-2', 'INV-4']);
  });
});

describe('deleting', () => {
  test('takes the voucher along and notes the deletion once; what is gone already counts as deleted', async () => {
    const books = await window();
    await books.storeMultipleDataToDB({ saleList: [{ ...sale('a'), serverUpdatedTime: 7 }, sale('b')] });
    const gone = await books.deleteMultipleDataToDB({ saleIdList: ['a', 'unknown'] });
    await books.deleteMultipleDataToDB({ saleIdList: ['a'] });

    expect(gone).toEqual({ status: 200, data: { saleIdList: ['a', 'unknown'] } });
    expect(books.rows('sale').map((row) => row['uniqueKeySales'])).toEqual(['b']);
    expect(books.rows('ledger').map((row) => row['uniqueKeyLedger'])).toEqual(['L-b']);
    expect(books.rows('deleteRecord')).toMatchObject([
      { entityType: 'sale', uniqueKeyEntity: 'a', syncFlag: 1, orgId: 1, serverUpdatedTime: 7 },
    ]);
  });

  test('a voucher shared by a record and its payment lives as long as one of them', async () => {
    const books = await window();
    const owner = { uniqueKeyCapitalTransaction: 'c', ledgerEntity: voucher('shared') };
    await books.storeMultipleDataToDB({ capitalTransactionList: [owner], paymentList: [payment('p', 'shared')] });
    await books.deleteMultipleDataToDB({ paymentIdList: ['p'] });
    expect(books.rows('ledger')).toHaveLength(1);
    await books.deleteMultipleDataToDB({ capitalTransactionIdList: ['c'] });
    expect(books.rows('ledger')).toHaveLength(0);
  });
});

test('rows of other programs have their shape in memory, and stay as they are in the database', async () => {
  const line = { qty: '2', rate: '50', appliedTax: [{ percentage: 5 }], hsn: '0902' };
  const ledgerEntity = { uniqueKeyLedger: 'L', createDate: '86400000', ledgerDetailList: null };
  const foreign = {
    uniqueKeySales: 'a',
    createDate: null,
    deviceCreatedDate: new Date(2026, 3, 18, 23).getTime(),
    amount: '118',
    poNumber: 4711,
    taxList: null,
    saleProductList: [line, null],
    ledgerEntity,
  };
  const client = { uniqueKeyOfAccount: 'c', accountType: '12', nameOfAccount: 'Asha', uniqueKeyFKOtherTable: 'client' };
  const here = await window();
  await here.storeMultipleDataToDB({ saleList: [foreign], accountList: [{ ...client, clientEntity: null }] });

  for (const books of [here, await window()]) {
    expect(books.row('sale', 'a')).toMatchObject({
      createDate: Date.UTC(2026, 3, 18),
      amount: 118,
      poNumber: '4711',
      dueDateFlag: 0,
      notes: '',
      taxList: [],
      discountEntity: null,
      invoiceGenerated: true,
      saleProductList: [{ qty: 2, rate: 50, baseRate: 50, appliedTax: '[{"percentage":5}]', hsn: '0902' }],
    });
    expect(books.row('ledger', 'L')).toMatchObject({ createDate: 86_400_000, ledgerDetailList: [] });
    expect(books.row('account', 'c')!['clientEntity']).toMatchObject({ uniqueKeyClient: 'client', orgName: 'Asha' });
  }
  const raw = await openDB(name, databaseVersion);
  expect(await raw.getAll('sale')).toEqual([{ ...foreign, orgId: 1, _uuid: 1 }]);
  raw.close();
});

test('two windows stay in step', async () => {
  const [here, there] = [await window(), await window()];
  const heard = vi.fn();
  there.onChange(heard);
  await here.storeMultipleDataToDB({ saleList: [sale('a'), sale('b')] });
  await vi.waitFor(() => expect(there.row('sale', 'a')).toMatchObject({ amount: 10 }));
  await here.deleteMultipleDataToDB({ saleIdList: ['a'] });
  await vi.waitFor(() => expect(there.row('sale', 'a')).toBeUndefined());
  expect(there.row('sale', 'b')).toBeDefined();
  expect(heard).toHaveBeenCalledTimes(2);
});

test.each([1, 7])('a database of version %i keeps every row', async (version) => {
  const earlier = version === 1 ? storeNames.filter((store) => !/^ecomm|^profileImages/.test(store)) : storeNames;
  const old = await openDB(name, version, {
    upgrade(db) {
      for (const store of earlier) {
        const made = db.createObjectStore(store, { keyPath: '_uuid', autoIncrement: true });
        made.createIndex('orgId', 'orgId');
        if (store === 'balanceSheetCategory')
          made.createIndex('uniqueKeyCategory', 'uniqueKeyCategory', { unique: true });
      }
    },
  });
  for (const store of earlier) await old.add(store, { orgId: 1, id: 1, uniqueKeySales: 'a', uniqueKeyCategory: 'k' });
  old.close();

  const books = await window();
  expect(earlier.filter((store) => books.rows(store).length !== 1)).toEqual([]);
  expect(books.row('sale', 'a')).toBeDefined();
  const other = await window(2);
  const saved = await other.storeMultipleDataToDB({ balanceSheetCategoryList: [{ uniqueKeyCategory: 'k' }] });
  expect(saved.status).toBe(200);
  const raw = await openDB(name, databaseVersion);
  expect([...raw.objectStoreNames].sort()).toEqual([...storeNames].sort());
  raw.close();
});
