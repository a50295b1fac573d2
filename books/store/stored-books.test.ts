import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { entityOfStore } from '../../protocol/entities.ts';
import type { RecordLists } from '../../protocol/rows.ts';
import { dayNumbered, stampOf } from '../core/days/days.ts';
import type { NumberTaker } from '../core/settings/numbering.ts';
import { choose } from './choices.ts';
import { StoredBooks } from './stored-books.ts';
import { dossier } from './dossier.ts';
import { BooksFile } from './file.ts';

let folder: string;
let books: StoredBooks;
const path = () => join(folder, '1.db');
const reopened = () => {
  books.close();
  return (books = new StoredBooks(path(), 1));
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirewell-books-'));
  books = new StoredBooks(path(), 1);
});
afterEach(() => {
  books.close();
  rmSync(folder, { recursive: true });
});

const voucher = (key: string, amount = 10) => ({
  uniqueKeyLedger: key,
  ledgerType: 1,
  createDate: stampOf('2026-04-18'),
  ledgerDetailList: [
    { uniqueKeyAccount: 'cash', drCrType: 1, amount },
    { uniqueKeyAccount: 'sales', drCrType: 2, amount },
  ],
});
const sale = (key: string, amount = 10) => ({ uniqueKeySales: key, amount, ledgerEntity: voucher(`L-${key}`, amount) });
const payment = (key: string, ledger: string) => ({ uniqueKeyPayment: key, ledgerEntity: voucher(ledger) });
const inCash = () => books.facts.sums.sumsOf('cash').debit / 100;

test('whoever copies the file while the program runs has everything, however long a report takes', async () => {
  const report = new BooksFile(path(), { readOnly: true });
  report.exec('BEGIN');
  report.rows('sale');
  setTimeout(() => report.close(), 1500);
  books.storeMultipleDataToDB({ saleList: [sale('a')] });
  const copied = () => {
    copyFileSync(path(), join(folder, 'copy.db'));
    const copy = new StoredBooks(join(folder, 'copy.db'), 1);
    const rows = copy.rows('sale');
    copy.close();
    return rows;
  };
  await vi.waitFor(() => expect(copied()).toHaveLength(1), { timeout: 10_000, interval: 200 });
});

describe('saving', () => {
  test('a record saved twice is one row, and its voucher counts once', () => {
    books.storeMultipleDataToDB({ saleList: ['a', 'b'].map((key) => ({ ...sale(key), syncFlag: 1 })) });
    const saved = books.storeMultipleDataToDB({ saleList: [sale('a', 20)], paymentLinkList: [] });
    expect(saved).toMatchObject({ status: 200, data: { saleList: [{ amount: 20, orgId: 1 }] } });
    expect(reopened().rows('sale')).toMatchObject([{ amount: 20 }, { amount: 10 }]);
    expect(inCash()).toBe(30);
  });

  test("a record's own voucher counts, not the older copy that its payment bears", () => {
    const income = { uniqueKeyOtherIncomeTransaction: 'i', ledgerEntity: voucher('shared', 20) };
    const late = { ...payment('p', 'shared'), transactionType: 22 };
    books.storeMultipleDataToDB({ otherIncomeList: [income] });
    books.storeMultipleDataToDB({ paymentList: [late] });
    expect(inCash()).toBe(20);
  });

  test('all lists are stored, or none', () => {
    const unstorable = { uniqueKeyPayment: 'p', amount: 1n };
    const saved = books.storeMultipleDataToDB({ saleList: [sale('a')], paymentList: [unstorable] });
    expect(saved.status).toBe(0);
    expect([...reopened().rows('sale'), ...books.rows('payment'), inCash()]).toEqual([0]);
    // The next one finds everything in order.
    expect(books.storeMultipleDataToDB({ saleList: [sale('b')] }).status).toBe(200);
    expect(inCash()).toBe(10);
  });

  test('numbers are taken in the same transaction, and go on after a restart', () => {
    const invoice = (key: string) =>
      books.storeMultipleDataToDB((numbers) => ({
        saleList: [{ ...sale(key), salesFormatNumber: numbers.take('sale') }],
        paymentList: [{ ...payment(key, `P-${key}`), paymentNo: numbers.take('paymentReceive') }],
      }));
    invoice('a');
    reopened();
    invoice('b');
    expect(books.rows('sale').map((row) => row['salesFormatNumber'])).toEqual(['INV-1', 'INV-2']);
    expect(JSON.parse(books.singleton('transactionNo')!['formatNameSettings'])).toMatchObject({
      saleFormatNo: 3,
      paymentReceiveFormatNo: 3,
      purchaseFormatNo: 1,
    });
  });

  test('a setting that one window saves puts back nothing that another has changed meanwhile', () => {
    const opened = { dateFormat: 0, rateRoundOff: 2 };
    choose(books, { settings: opened });
    choose(books, { settings: { ...opened, dateFormat: 1 } }, { settings: opened });
    choose(books, { settings: { ...opened, rateRoundOff: 3 } }, { settings: opened });
    expect(JSON.parse(books.singleton('setting')!['deviceSettings'])).toMatchObject({ dateFormat: 1, rateRoundOff: 3 });
  });

  test('a next number that was a slip can be taken back, also when it was used', () => {
    const next = (saleFormatNo: number) => choose(books, { numbering: { saleFormatNo } });
    const invoice = (numbers: NumberTaker) => ({
      saleList: [{ ...sale('a'), salesFormatNumber: numbers.take('sale') }],
    });
    next(1000);
    books.storeMultipleDataToDB(invoice);
    next(100);
    expect(books.nextNumbers('sale', 2)).toEqual(['INV-100', 'INV-101']);
    choose(books, { numbering: { saleFormatName: '27/' } });
    choose(books, { numbering: { saleFormatName: 'INV-' } });
    expect(reopened().nextNumbers('sale', 1), 'another prefix in between changes nothing').toEqual(['INV-100']);
  });

  test('a number that a record bears is not given again, whoever gave it', () => {
    // From another device, whose numbering has not arrived yet.
    books.storeMultipleDataToDB({ saleList: [{ ...sale('elsewhere'), salesFormatNumber: 'INV-1' }] });
    for (const [key, own] of Object.entries({ a: 'INV-4', b: null, c: null, d: null })) {
      const proposed = books.nextNumbers('sale', 1)[0];
      const numbered = (numbers: NumberTaker) => [{ ...sale(key), salesFormatNumber: numbers.take('sale', own) }];
      books.storeMultipleDataToDB((numbers) => ({ saleList: numbered(numbers) }));
      expect(books.row('sale', key)!['salesFormatNumber']).toBe(own ?? proposed);
    }
    const given = books.rows('sale').map((row) => row['salesFormatNumber']);
    expect(given).toEqual(['INV-1', 'INV-4', 'INV-2', 'INV-3', 'INV-5']);
  });
});

describe('deleting', () => {
  test('takes the voucher along and notes the deletion once; what is gone already counts as deleted', () => {
    books.storeMultipleDataToDB({ saleList: [{ ...sale('a'), serverUpdatedTime: 7 }, sale('b')] });
    expect(books.deleteMultipleDataToDB({ saleIdList: ['a', 'unknown'] })).toEqual({ status: 200 });
    books.deleteMultipleDataToDB({ saleIdList: ['a'] });
    expect(books.rows('sale').map((row) => row['uniqueKeySales'])).toEqual(['b']);
    expect(inCash()).toBe(10);
    expect(books.rows('deleteRecord')).toMatchObject([
      { entityType: 'sale', uniqueKeyEntity: 'a', syncFlag: 1, orgId: 1, serverUpdatedTime: 7 },
    ]);
    // Whoever removes these books from the device has to know of it.
    expect(books.countUnsent()).toBe(1);
  });

  test('a voucher shared by a record and its payment lives as long as one of them', () => {
    const owner = { uniqueKeyCapitalTransaction: 'c', ledgerEntity: voucher('shared') };
    books.storeMultipleDataToDB({ capitalTransactionList: [owner], paymentList: [payment('p', 'shared')] });
    expect(inCash()).toBe(10);
    books.deleteMultipleDataToDB({ paymentIdList: ['p'] });
    expect(inCash()).toBe(10);
    books.deleteMultipleDataToDB({ capitalTransactionIdList: ['c'] });
    expect(inCash()).toBe(0);
  });
});

test('rows of other programs have their shape when they are read, and lie in the file as they were written', () => {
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
  const of = { uniqueKeyProductEntity: 'tea', createdDate: 86_400_000 };
  const count = { ...of, uniqueKeyReconcileEntity: 'r', physicalStock: '31', type: 0, lossComment: '' };
  books.storeMultipleDataToDB({
    saleList: [foreign],
    accountList: [
      { ...client, clientEntity: null },
      { ...client, uniqueKeyOfAccount: 'keyless', clientEntity: { orgName: 'Asha' } },
    ],
    reconcileList: [count, { ...count, uniqueKeyReconcileEntity: 'l', type: '88', lossComment: null }],
  });
  for (const read of [() => books, reopened]) {
    read();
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
      ledgerEntity: { createDate: 86_400_000, ledgerDetailList: [] },
    });
    for (const { clientEntity } of books.rows('account')) {
      expect(clientEntity).toMatchObject({ uniqueKeyClient: 'client', orgName: 'Asha' });
    }
    expect(books.row('reconcile', 'r')).toMatchObject({ physicalStock: 31, type: undefined, lossComment: undefined });
    expect(books.row('reconcile', 'l')).toMatchObject({ type: 88, lossComment: '' });
  }
  const file = new DatabaseSync(path());
  expect(JSON.parse(file.prepare('SELECT record FROM sale').get()!['record'] as string)).toEqual({
    ...foreign,
    orgId: 1,
  });
  file.close();
  // What it is worth was left out, and went without saying until something was added.
  books.storeMultipleDataToDB({ saleList: [{ ...books.row('sale', 'a'), amount: 130 }] });
  expect(books.row('sale', 'a')).toMatchObject({ amount: 130, productAmount: 118 });
  books.storeMultipleDataToDB({ saleList: [{ ...books.row('sale', 'a'), notes: '0' }] });
  expect(books.row('sale', 'a')!['notes'], 'a text, not nothing').toBe('0');
});

test('a record whose text is damaged keeps no other from being sent, and whom it names from being deleted', () => {
  const mark = { syncFlag: 1, uniqueKeyFKAccount: 'asha' };
  books.storeMultipleDataToDB({ saleList: ['a', 'b'].map((key) => ({ ...sale(key), ...mark })) });
  const file = new DatabaseSync(path());
  file.exec(`UPDATE sale SET record = substr(record, 1, 20) WHERE key = 'a'`);
  file.close();
  expect(books.unsent('sale').map(({ key }) => key)).toEqual(['b']);
  expect(books.holding('asha', 1)).toHaveLength(1);
});

test('a later version may have more kinds of records, wherever it lists them', async () => {
  books.storeMultipleDataToDB({
    saleList: [sale('a')],
    paymentLinkList: [{ uniqueKeyLink: 'l', uniqueKeyLinkWithAccountEntity: 'a', amount: 4 }],
  });
  books.close();
  vi.resetModules();
  vi.doMock('../../protocol/entities.ts', async (original) => {
    const present = await original<typeof import('../../protocol/entities.ts')>();
    return { ...present, storeNames: ['voucherTemplate', ...present.storeNames] };
  });
  const later = await import('./stored-books.ts');
  vi.doUnmock('../../protocol/entities.ts');
  books = new later.StoredBooks(path(), 1);
  expect([books.naming('paymentLink', 'a').length, books.facts.links.restOf('a')]).toEqual([1, 6]);
});

test('a record whose text is damaged gives way to a whole one, or goes, with all that follows from it', () => {
  const saleProductList = [{ uniqueKeyFKProduct: 'tea', qty: 1, rate: 10, total: 10 }];
  const saleList = [{ ...sale('a'), createDate: 0, saleProductList, uniqueKeyFKAccount: 'asha' }];
  const none = books.facts.dump();
  books.storeMultipleDataToDB({ saleList });
  const facts = books.facts.dump();
  const damage = () => {
    const file = new DatabaseSync(path());
    file.exec(`UPDATE sale SET record = '{'`);
    file.close();
  };
  damage();
  const edited = saleList.map((row) => ({ ...row, syncFlag: 2 }));
  expect(books.storeMultipleDataToDB({ saleList: edited })).toMatchObject({ status: 200 });
  expect(books.facts.dump()).toEqual(facts);
  // Else it could never be sent.
  expect(books.baseOf('sale', 'a')).toBeUndefined();
  damage();
  books.write((draft) => draft.drop('sale', 'a'));
  expect(books.facts.dump()).toEqual(none);
});

test.each([
  ['otherIncome', 'i'],
  ['payment', 'paid at once'],
  ['paymentLink', 'l'],
  ['orderSaleMapping', 'm'],
  ['reconcile', 'c'],
] as const)('beside a damaged record all others can be saved, and what they share stays right: %s', (store, key) => {
  const lists = (amount: number): RecordLists => {
    const shared = { amount, ledgerEntity: voucher('shared', amount) };
    const own = { uniqueKeyPayment: 'paid at once', transactionType: 22, otherUniqueKeyFK: 'i' };
    const ends = { uniqueKeyLinkWithAccountEntity: 'a', uniqueKeyFKPaymentEntity: 'p' };
    const delivered = { uniqueKeySales: 'a', uniqueOrderLineItemId: 'line', soldQuantity: 1 };
    return {
      otherIncomeList: [{ uniqueKeyOtherIncomeTransaction: 'i', ...shared }],
      paymentList: [
        { ...own, ...shared },
        { ...payment('p', 'L-p'), amount },
      ],
      saleList: [sale('a', amount)],
      saleOrderList: [
        { uniqueSaleOrderId: 'o', amount, orderProductList: [{ uniqueKeySOProdEntity: 'line', qty: 1 }] },
      ],
      orderSaleMappingList: [{ uniqueSOMappingId: 'm', uniqueSaleOrderId: 'o', ...delivered }],
      paymentLinkList: [{ uniqueKeyLink: 'l', ...ends, amount: 10 }],
      reconcileList: [
        { uniqueKeyReconcileEntity: 'c', uniqueKeyProductEntity: 'tea', createdDate: 1, physicalStock: 1 },
      ],
    };
  };
  const damage = () => {
    const file = new DatabaseSync(path());
    file.exec(`UPDATE ${store} SET record = '{' WHERE key = '${key}'`);
    file.close();
  };
  const isRight = () => {
    const facts = books.facts.dump();
    books.facts.makeAnew();
    expect(facts).toEqual(books.facts.dump());
  };
  books.storeMultipleDataToDB(lists(10));
  damage();
  const { [entityOfStore(store)!.entityName as 'saleList']: own, ...others } = lists(5);
  expect(books.storeMultipleDataToDB(others)).toMatchObject({ status: 200 });
  expect(books.facts.links.restOf('a')).toBe(0);
  expect(books.storeMultipleDataToDB({ [entityOfStore(store)!.entityName]: own })).toMatchObject({ status: 200 });
  isRight();
  damage();
  books.write((draft) => draft.drop(store, key));
  isRight();
});

test('goods can come back of a sale whose text is damaged, and stay in the books', () => {
  books.storeMultipleDataToDB({ saleList: [sale('a')] });
  const file = new DatabaseSync(path());
  file.exec(`UPDATE sale SET record = '{'`);
  file.close();
  const back = { uniqueKeySalesReturn: 'r', uniqueFKSaleEntity: 'a', saleReturnProductList: [{ qty: 1 }] };
  const saleReturnList = [{ ...back, ledgerEntity: voucher('L-r', 4) }];
  expect(books.storeMultipleDataToDB({ saleReturnList })).toMatchObject({ status: 200 });
  books.facts.makeAnew();
  expect(inCash()).toBe(4);
});

test('what is open of a record follows its links, and a stock its last count', () => {
  const paid = { uniqueKeyPayment: 'p', uniqueKeyClient: 'asha', amount: 100 };
  const link = {
    uniqueKeyLink: 'l',
    uniqueKeyFKPaymentEntity: 'p',
    uniqueKeyLinkWithAccountEntity: 'a',
    amount: 99.99,
  };
  books.storeMultipleDataToDB({
    saleList: [{ uniqueKeySales: 'a', amount: 100 }],
    paymentList: [paid],
    paymentLinkList: [link],
  });
  expect(books.unsettled('payment', 'asha')).toHaveLength(1);
  books.storeMultipleDataToDB({ paymentLinkList: [{ ...link, amount: 100 }] });
  expect(books.unsettled('payment', 'asha')).toEqual([]);
  books.deleteMultipleDataToDB({ paymentLinkIdList: ['l'] });
  expect(books.unsettled('payment', 'asha')).toMatchObject([paid]);

  const sold = (uniqueKeySales: string, day: string, qty: number) => ({
    uniqueKeySales,
    createDate: stampOf(day),
    saleProductList: [{ uniqueKeyFKProduct: 'tea', qty }],
  });
  const tea = { uniqueKeyProduct: 'tea', openingStockQty: 5, createdDate: stampOf('2026-01-01') };
  books.storeMultipleDataToDB({
    productList: [tea],
    saleList: [sold('b', '2026-02-01', 2), sold('c', '2026-02-03', 1)],
  });
  expect(books.facts.sums.stockOf('tea', 0)).toBe(2);
  const count = { uniqueKeyReconcileEntity: 'r', uniqueKeyProductEntity: 'tea', physicalStock: 9 };
  books.storeMultipleDataToDB({ reconcileList: [{ ...count, createdDate: stampOf('2026-02-02') }] });
  expect(books.facts.sums.stockOf('tea', 0)).toBe(8);
  expect(dayNumbered(books.facts.sums.countedOn('tea', 0)!)).toBe('2026-02-02');
});

test('what was written as local time is of another day in another time zone', () => {
  vi.stubEnv('TZ', 'Pacific/Auckland');
  const ledgerEntity = { ...voucher('l'), createDate: Date.parse('2026-04-18T12:00Z') };
  books.storeMultipleDataToDB({ saleList: [{ ...sale('a'), ledgerEntity }] });
  const lastDay = () => dayNumbered(reopened().facts.sums.lastDay());
  expect(lastDay()).toBe('2026-04-19');
  vi.stubEnv('TZ', 'America/New_York');
  expect(lastDay()).toBe('2026-04-18');
  vi.unstubAllEnvs();
});

test('what accounts come to can be asked for any day', () => {
  const opening = { openingBalance: 5, crDrType: 1, createDate: stampOf('2026-04-01') };
  const cash = { uniqueKeyOfAccount: 'cash', accountType: 11, accountOpeningBalance: opening };
  choose(books, { settings: { bookKeepingStartDate: stampOf('2026-04-01') } });
  books.storeMultipleDataToDB({ accountList: [cash], saleList: [sale('a')] });
  const on = (until?: number) => dossier(books, { records: [], balances: { of: ['cash', 'gone'], until } }).balances;
  expect([on(stampOf('2026-04-17')), on(stampOf('2026-04-18')), on()]).toEqual([
    { cash: 5 },
    { cash: 15 },
    { cash: 15 },
  ]);
});

test('who delivers an order is told of everything that was delivered before', () => {
  const delivered = { uniqueSOMappingId: 'm', uniqueSaleOrderId: 'order', uniqueKeySales: 'a', soldQuantity: 1 };
  books.storeMultipleDataToDB({
    saleOrderList: [{ uniqueSaleOrderId: 'order' }],
    orderSaleMappingList: [delivered],
    saleList: [sale('a'), sale('b')],
  });
  const { rows } = dossier(books, { records: [['saleOrder', 'order']] });
  expect(rows).toMatchObject({ orderSaleMapping: [delivered], sale: [{ uniqueKeySales: 'a' }] });
});
