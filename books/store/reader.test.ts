import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { KeyLists, RecordLists, Row } from '../../protocol/rows.ts';
import { stampOf } from '../core/days/days.ts';
import { defaultDeviceSettings, type DeviceSettings } from '../core/settings/settings.ts';
import type { InvoiceRow } from '../lists/invoices.ts';
import { listKinds, Lists, type ListQuestion } from '../lists/lists.ts';
import { everything, type Query } from '../lists/prepared-list.ts';
import { valueIn, type Wording } from '../core/tables/table.ts';
import { sumOf } from '../records/documents/amounts.ts';
import type { StoredBooks } from './stored-books.ts';
import type { Reader } from './reader.ts';
import { booksOnDisk } from './testing.ts';

const wording: Wording = {
  language: 'en',
  words: { 'Sale Account': 'Sales', PAID: 'Paid', UNPAID: 'Unpaid', PARTIAL_PAID: 'Partly paid', OVERDUE: 'Overdue' },
  currencyFormat: 0,
  currencySymbol: '$',
  dateFormat: 0,
};
const party = (key: string, nameOfAccount: string, number = '') => ({
  uniqueKeyOfAccount: key,
  nameOfAccount,
  clientEntity: { number, email: `${key}@example.com` },
});
const document = (number: number, day: string, amount: number) => ({
  uniqueKeyFKAccount: 'cafe',
  createDate: stampOf(day),
  deviceCreatedDate: number,
  device_modified_on: new Date(2026, 3, 1).getTime(),
  amount,
});
const sale = (number: number, day: string, amount: number, more: Row = {}): Row => ({
  ...document(number, day, amount),
  uniqueKeySales: `s${number}`,
  salesFormatNumber: `INV-${number}`,
  uniqueKeyFKSaleAccountKey: 'sales',
  invoiceGenerated: true,
  ...more,
});
const saleReturn = (number: number, day: string, amount: number, sold: string): Row => ({
  ...document(number, day, amount),
  uniqueKeySalesReturn: `r${number}`,
  salesReturnFormatNumber: `SRTN-${number}`,
  uniqueKeyFKSaleReturnAccountKey: 'sales',
  saleReturnMappingList: [{ uniqueKeySales: sold }],
  invoiceProductAvailable: true,
});
const link = (uniqueKeyLink: string, from: string, to: string, amount: number, more: Row = {}): Row => ({
  uniqueKeyLink,
  uniqueKeyFKPaymentEntity: from,
  uniqueKeyLinkWithAccountEntity: to,
  amount,
  ...more,
});
const setting = (settings: Partial<DeviceSettings> = {}) => ({
  deviceSettings: JSON.stringify({
    ...defaultDeviceSettings(0),
    bookKeepingStartDate: stampOf('2026-01-01'),
    ...settings,
  }),
});

const records: RecordLists = {
  accountList: [
    { uniqueKeyOfAccount: 'sales', nameOfAccount: 'Sale Account' },
    { ...party('cafe', 'Café Lumière', '555-0171'), accountOpeningBalance: { openingBalance: 10, crDrType: 2 } },
    party('school', 'Green Lane School'),
  ],
  saleList: [
    sale(1, '2026-04-02', 100),
    sale(2, '2026-04-02', 1250.5, { uniqueKeyFKAccount: 'school', notes: 'Ring the bell' }),
    sale(3, '2026-04-10', 80, { dueDateFlag: 5, dueDate: stampOf('2026-04-19'), notes: 'ΜΟΥΣΕΙΟ' }),
    sale(4, '2026-04-10', 60, {
      dueDateFlag: 5,
      dueDate: stampOf('2026-04-20'),
      invoiceRefNo: 'Job 88',
      saleProductList: [{ productName: 'Brass hinge' }],
    }),
    sale(5, '2026-04-12', 100, { isFromPOSMode: true }),
    sale(6, '2025-12-31', 10),
    sale(7, '2026-04-13', 30),
  ],
  paymentList: [{ uniqueKeyPayment: 'payment', amount: 9999 }],
  // It is set off against invoice 1.
  saleReturnList: [saleReturn(8, '2026-04-11', 20, 's1')],
  paymentLinkList: [
    link('a', 'payment', 's1', 40),
    link('b', '', 's1', 10, { linkType: 1, uniqueKeyClientAccountEntity: 'cafe' }),
    link('c', 's1', 'r8', 20),
    link('d', 'payment', 's5', 60.1),
    link('e', 'payment', 's5', 39.9),
  ],
};

let books: StoredBooks;
let reader: Reader;
let lists: Lists;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 3, 20, 12), toFake: ['Date'] });
  vi.spyOn(console, 'error').mockReturnValue();
  const disk = booksOnDisk();
  ({ books } = disk);
  books.storeMultipleDataToDB(records);
  books.write((draft) => draft.put('setting', setting()));
  const file = new DatabaseSync(books.path);
  file.exec(`UPDATE sale SET record = substr(record, 1, 20) WHERE key = 's7'`);
  file.close();
  reader = disk.read();
  lists = new Lists(reader);
  return disk.close;
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const question = (query: Partial<Query> = {}, list: ListQuestion['list'] = 'sales') => ({
  list,
  query: { ...everything, ...query },
  wording,
});
const rowsFor = (query: Partial<Query> = {}, list?: ListQuestion['list'], asked = lists) =>
  asked.rows({ ...question(query, list), from: 0, to: 99 }).rows as readonly InvoiceRow[];

test('a list shows what is open of each document, newest first; a broken record hides no other', () => {
  expect(rowsFor().map((row) => `${row.number} ${row.balance} ${row.tag} ${row.isDeletable}`)).toEqual([
    'INV-5 0 PAID true',
    'SRTN-8 0 RETURN_SETTLED true',
    'INV-4 60 UNPAID true',
    'INV-3 80 OVERDUE true',
    'INV-2 1250.5 UNPAID true',
    'INV-1 30 PARTIAL_PAID false',
  ]);
  expect(console.error).toHaveBeenCalledOnce();
  expect(lists.keys(question())).toEqual(['s5', 'r8', 's4', 's3', 's2']);
  // The one from before the books began is counted, but not shown.
  expect(lists.rows({ ...question(), from: 2, to: 4 })).toMatchObject({
    from: 2,
    found: 6,
    total: 7,
    rows: [{ key: 's4' }, { key: 's3' }],
  });
  // What stands in a column adds up to what stands above it.
  const { sums } = lists.rows({ ...question(), from: 0, to: 0 });
  for (const column of listKinds.sales.columns.filter(({ isSummed }) => isSummed)) {
    expect(sumOf(rowsFor(), (row) => Number(valueIn(row, column)))).toBe(sums[column.field]);
  }
  // Slices end where the list does.
  expect(lists.rows({ ...question({ status: 4 }), from: 50, to: 60 })).toMatchObject({
    from: 0,
    rows: [{ key: 's3' }],
  });
});

describe('finds', () => {
  test.each<[string, Partial<Query>, string[]]>([
    ['a name without its accents', { term: 'cafe lum' }, ['s5', 'r8', 's4', 's3', 's1']],
    ['an amount as it is shown', { term: '1,250.50' }, ['s2']],
    ['an amount as it is typed', { term: '1250.5' }, ['s2']],
    ['a day as it is shown', { term: '12 apr' }, ['s5']],
    ['a day as it is typed', { term: '12-04-2026' }, ['s5']],
    ['a status', { term: 'overdue 19 apr' }, ['s3']],
    ['a note', { term: 'bell' }, ['s2']],
    ['a word whose letters change at its end', { term: 'ΜΟΥΣΕΙΟ' }, ['s3']],
    ['a reference', { term: 'job 88' }, ['s4']],
    ['what was sold', { term: 'hinge' }, ['s4']],
    ['a telephone number', { term: '0171' }, ['s5', 'r8', 's4', 's3', 's1']],
    ['no key or time stamp', { term: String(stampOf('2026-04-12')) }, []],
    ['one customer', { party: 'school' }, ['s2']],
    ['one status', { status: 2 }, ['s5', 'r8']],
    ['what was changed since the day before', { modifiedSince: '2026-03-31' }, ['s5', 'r8', 's4', 's3', 's2', 's1']],
    ['a period with both its ends', { from: '2026-04-10', to: '2026-04-11' }, ['r8', 's4', 's3']],
    [
      'the highest amounts first',
      { sort: { field: 'grandTotal', ascending: false } },
      ['s2', 's5', 's1', 's3', 's4', 'r8'],
    ],
    [
      'names from A, each with its newest first',
      { sort: { field: 'partyName', ascending: true } },
      ['s5', 'r8', 's4', 's3', 's1', 's2'],
    ],
  ])('%s, also letter by letter', (_, query, expected) => {
    const { term = '' } = query;
    for (let typed = 1; typed < term.length; typed++) rowsFor({ ...query, term: term.slice(0, typed) });
    expect(rowsFor(query).map(({ key }) => key)).toEqual(expected);
  });
});

test('where payments are not tracked, late invoices count as unpaid, and only a mark tells returns apart', () => {
  books.write((draft) => draft.put('setting', setting({ invoicePaymentTracking: 0 })));
  reader.refresh();
  expect(rowsFor({ status: 3 }).map(({ key }) => key)).toEqual(['s4', 's3', 's2']);
  expect(rowsFor().filter(({ marks }) => marks.includes('RETURN_OPEN'))).toMatchObject([{ key: 'r8' }]);
});

test('bills are read by the names of their own fields', () => {
  const bill = { ...document(9, '2026-04-12', 500), uniqueKeyPurchase: 'p9', purchaseNo: 'BILL-9' };
  books.storeMultipleDataToDB({ purchaseList: [bill], paymentLinkList: [link('f', 'payment', 'p9', 200)] });
  expect(rowsFor({}, 'purchases')).toMatchObject([{ key: 'p9', number: 'BILL-9', balance: 300, tag: 'PARTIAL_PAID' }]);
});

test('an estimate is found by how its goods were described, its reference and its terms', () => {
  const productList = [{ productName: 'Shelf', description: 'Oiled oak', qty: 1 }];
  const texts = { estimateRefNo: 'Job 88', termAndCondition: '["Half in advance"]' };
  const estimate = { uniqueEstimateId: 'e', createDate: stampOf('2026-04-12'), amount: 5, productList, ...texts };
  books.storeMultipleDataToDB({ estimateList: [estimate] });
  for (const term of ['oiled', 'job 88', 'advance']) expect(rowsFor({ term }, 'estimates')).toHaveLength(1);
});

test('who stops reading halfway sees what is saved later', () => {
  const [first] = reader.records('sale');
  expect(first).toBeDefined();
  books.storeMultipleDataToDB({ saleList: [sale(12, '2026-04-12', 5)] });
  expect(reader.record('sale', 's12')).toBeDefined();
});

test('one answer is of one moment, whatever is saved while it is worked out', () => {
  const countSales = () => [...reader.records('sale')].length;
  const [before, after] = reader.atOnce(() => {
    const before = countSales();
    books.storeMultipleDataToDB({ saleList: [sale(77, '2026-04-18', 10)] });
    return [before, countSales()];
  });
  expect(after).toBe(before);
  expect(countSales()).toBe(before + 1);
});

test('long lists are made before anybody asks, and again on another day', () => {
  const madeAhead = () => {
    let count = 0;
    const makeOne = () => {
      const steps = lists.workAhead();
      let step = steps.next();
      while (!step.done) step = steps.next();
      return step.value;
    };
    while (makeOne()) count++;
    return count;
  };
  expect(madeAhead()).toBe(0);
  lists.getReady({ wording });
  expect(madeAhead()).toBe(2);
  vi.setSystemTime(new Date(2026, 3, 21, 12));
  // Whoever has opened one has not searched it yet.
  rowsFor({}, 'purchases');
  expect(madeAhead()).toBe(3);
});

test('lists that have followed every change answer like lists made anew', () => {
  const queries: Partial<Query>[] = [
    {},
    { term: 'caf' },
    { status: 2 },
    { sort: { field: 'partyName', ascending: true } },
    { sort: { field: 'balance', ascending: false } },
    // Asked last before a change, and first after it.
    {},
  ];
  const answers = (asked: Lists) => queries.map((query) => asked.rows({ ...question(query), from: 0, to: 99 }));
  books.onChange((changes, touched) => {
    const accounts = new Set(changes.get('account')?.put.map((row) => row['uniqueKeyOfAccount'] as string));
    reader.refresh(accounts);
    lists.follow(touched, accounts);
  });
  answers(lists);

  const changes: Record<string, [RecordLists, KeyLists?]> = {
    'a new invoice between others': [{ saleList: [sale(10, '2026-04-10', 70)] }],
    'an invoice for another customer, on another day': [
      { saleList: [sale(5, '2026-04-01', 500, { uniqueKeyFKAccount: 'school' })] },
    ],
    'one that moves before the start of the books': [{ saleList: [sale(4, '2025-12-30', 60)] }],
    'and back': [{ saleList: [sale(4, '2026-04-10', 60)] }],
    'a broken one that is mended': [{ saleList: [sale(7, '2026-04-13', 30)] }],
    'a payment': [{ paymentLinkList: [link('g', 'payment', 's2', 1250.5)] }],
    'a payment that goes over to another invoice': [{ paymentLinkList: [link('g', 'payment', 's3', 80)] }],
    'a payment that is taken back': [{}, { paymentLinkIdList: ['g'] }],
    'a return': [{ saleReturnList: [saleReturn(11, '2026-04-14', 5, 's2')] }],
    'a return of other goods': [{ saleReturnList: [saleReturn(11, '2026-04-14', 5, 's3')] }],
    'a return that is deleted': [{}, { saleReturnIdList: ['r11'] }],
    'an invoice that is deleted': [{}, { saleIdList: ['s2'] }],
    'a renamed customer': [{ accountList: [party('cafe', 'Zum Löwen')] }],
    'hundreds of invoices at once': [
      { saleList: Array.from({ length: 300 }, (_, at) => sale(500 + at, `2026-04-0${1 + (at % 9)}`, at)) },
    ],
    'a renamed customer with hundreds of them': [{ accountList: [party('cafe', 'Adler')] }],
  };
  for (const [name, [saved, removed]] of Object.entries(changes)) {
    const before = JSON.stringify(answers(lists));
    expect(books.storeMultipleDataToDB(saved, removed).status).toBe(200);
    expect(answers(lists), name).toEqual(answers(new Lists(reader)));
    expect(JSON.stringify(answers(lists)), name).not.toBe(before);
  }
});

test('a list is made anew for those settings alone that its rows read', () => {
  const isMadeAnewFor = (settings: Partial<DeviceSettings>): boolean => {
    lists.rows({ ...question({}), from: 0, to: 9 });
    const read = vi.spyOn(reader, 'parts');
    books.write((draft) => draft.put('setting', setting(settings)));
    reader.refresh();
    lists.followSettings();
    expect(lists.rows({ ...question({}), from: 0, to: 9 })).toEqual(
      new Lists(reader).rows({ ...question({}), from: 0, to: 9 }),
    );
    const count = read.mock.calls.length;
    read.mockRestore();
    return count > 2;
  };
  expect(isMadeAnewFor({ inventoryEnable: true })).toBe(false);
  expect(isMadeAnewFor({ inventoryEnable: true, invoicePaymentTracking: 0 })).toBe(true);
});

test('windows that want a list in two languages, or on both sides of midnight, all get it', () => {
  const asked = (language: string) => ({ ...question(), wording: { ...wording, language } });
  const waiting = new Set(['en', 'hi'].map((language) => lists.preparing('rows', asked(language))));
  for (let step = 0; step < 20; step++) {
    for (const steps of waiting) if (steps.next().done) waiting.delete(steps);
    if (!step) vi.setSystemTime(new Date(2026, 3, 21, 12));
    if (!step) waiting.add(lists.preparing('rows', asked('en')));
  }
  expect(waiting.size).toBe(0);
  // One that has not heard of another setting yet asks in the old words.
  const find = (term: string, dateFormat: number) =>
    lists.rows({ ...question({ term }), wording: { ...wording, dateFormat }, from: 0, to: 9 }).found;
  expect([find('12 apr', 0), find('apr 12', 1)]).toEqual([1, 1]);
});

test('the first rows of a long list are there before the others', () => {
  const asked = { ...question({}), from: 0, to: 3 };
  const first = lists.newestRows(asked)!;
  // The last one is damaged.
  expect(first).toMatchObject({ found: 2, total: null });
  const steps = lists.preparing('rows', asked);
  steps.next();
  books.storeMultipleDataToDB({ saleList: [sale(20, '2026-04-15', 5)] });
  lists.follow(new Set(['s20']), new Set());
  const { rows } = lists.rows({ ...asked, to: 3 });
  expect(rows.map(({ key }) => key)).toEqual(['s20', ...first.rows.map(({ key }) => key)]);
  expect(rows.slice(1)).toEqual(first.rows);
  expect(lists.newestRows(asked)).toBeNull();
});
