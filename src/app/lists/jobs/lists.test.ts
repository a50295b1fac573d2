/*
 * Runs the list jobs against small books in memory, from the raw records to the rows, keys and
 * counts that a window would get. `booksOf` stands in for the real books, `ask` puts a question
 * with defaults, and `numbers` shortens the answer to what can be compared at a glance. Most cases
 * share one set of books and so one prepared list; those that need other settings or records make
 * their own.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { stampOf } from '../../core/days.ts';
import { defaultDeviceSettings, type DeviceSettings } from '../../core/settings.ts';
import type { Row } from '../../store-sync/database.ts';
import type { LocalBooks } from '../../store-sync/local-books.ts';
import type { Wording } from '../table.ts';
import { listJobs, type ListQuestion } from './index.ts';
import type { InvoiceRow } from './invoices.ts';
import { everything, type Query } from './prepared-list.ts';

// Months count from 0, so this is noon on 20 April 2026. Invoices 3 and 4 fall on either side of
// being overdue only on this day.
beforeAll(() => void vi.useFakeTimers({ now: new Date(2026, 3, 20, 12) }));
afterAll(() => void vi.useRealTimers());

/**
 * Format 0 takes the comma as a grouping sign: "1,250.50" is searched as "1250.50", the form in
 * which `textOf` writes amounts.
 */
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
/**
 * The number doubles as the time of entry, so of one day the higher number comes first. `more` is
 * spread last and can also take a field away, as invoice 7 does with its date.
 */
const sale = (number: number, day: string, amount: number, more: Row = {}): Row => ({
  uniqueKeySales: `s${number}`,
  salesFormatNumber: `INV-${number}`,
  uniqueKeyFKAccount: 'cafe',
  uniqueKeyFKSaleAccountKey: 'sales',
  createDate: stampOf(day),
  deviceCreatedDate: number,
  device_modified_on: new Date(2026, 3, 1).getTime(),
  amount,
  dueDateFlag: 0,
  invoiceGenerated: true,
  notes: '',
  ...more,
});
/**
 * A link lowers what is open at both its ends: the one from s1 to r8 takes 20 off the invoice and
 * 20 off the return.
 */
const link = (from: string, to: string, amount: number, more: Row = {}): Row => ({
  uniqueKeyFKPaymentEntity: from,
  uniqueKeyLinkWithAccountEntity: to,
  amount,
  ...more,
});

/**
 * The return is built on `sale(8, …)` and so still carries an invoice's key and number. Its row
 * has to show r8 and SRTN-8, which proves that the return's own fields are read.
 */
const stores: Record<string, readonly Row[]> = {
  account: [
    { uniqueKeyOfAccount: 'sales', nameOfAccount: 'Sale Account' },
    party('cafe', 'Café Lumière', '555-0171'),
    party('school', 'Green Lane School'),
  ],
  sale: [
    sale(1, '2026-04-02', 100),
    sale(2, '2026-04-02', 1250.5, { uniqueKeyFKAccount: 'school', notes: 'Ring the bell' }),
    sale(3, '2026-04-10', 80, { dueDateFlag: 5, dueDate: stampOf('2026-04-19') }),
    sale(4, '2026-04-10', 60, { dueDateFlag: 5, dueDate: stampOf('2026-04-20') }),
    sale(5, '2026-04-12', 100, { isFromPOSMode: true }),
    sale(6, '2025-12-31', 10),
    sale(7, '2026-04-13', 30, { createDate: undefined }),
  ],
  saleReturn: [
    {
      ...sale(8, '2026-04-11', 20),
      uniqueKeySalesReturn: 'r8',
      salesReturnFormatNumber: 'SRTN-8',
      uniqueKeyFKSaleReturnAccountKey: 'sales',
      saleReturnMappingList: [{ uniqueKeySales: 's1' }],
      invoiceProductAvailable: true,
    },
  ],
  paymentLink: [
    link('payment', 's1', 40),
    link('', 's1', 10, { linkType: 1, uniqueKeyClientAccountEntity: 'cafe' }),
    // The return is set off against invoice 1.
    link('s1', 'r8', 20),
    link('payment', 's5', 60.1),
    link('payment', 's5', 39.9),
  ],
};

/**
 * Offers only the calls that the lists make here. The cast at the end hides the rest from the
 * compiler, so a new call in the code under test fails only when it runs.
 */
function booksOf(rows: Record<string, readonly Row[]>, settings: Partial<DeviceSettings> = {}): LocalBooks {
  const deviceSettings = { ...defaultDeviceSettings(0), bookKeepingStartDate: stampOf('2026-01-01'), ...settings };
  const books = {
    orgId: 1,
    // An empty store is remembered, not made afresh: `listFor` compares lists by identity, and a
    // new array each time would rebuild the rows for every question.
    rows: (store: string) => (rows[store] ??= []),
    row: (store: string, key: string) => rows[store].find((row) => row['uniqueKeyOfAccount'] === key),
    singleton: () => ({ deviceSettings }),
  };
  return books as unknown as LocalBooks;
}
const books = booksOf(stores);

/**
 * With `to` at 99 the slice holds all that is found, so only the test of slices needs to pass
 * places.
 */
const ask = (query: Partial<Query> = {}, more: Partial<ListQuestion> = {}, from = 0, to = 99) => {
  const question = { list: 'sales' as const, query: { ...everything, ...query }, wording, from, to, ...more };
  const slice = listJobs.rows.answer(books, question);
  return { ...slice, rows: slice.rows as readonly InvoiceRow[] };
};
const numbers = (query: Partial<Query>) => ask(query).rows.map((row) => row.number.replace('INV-', ''));

test('a list shows what is open of each document, newest first; a broken record hides no other', () => {
  // The log is written while the list is made, and the list is then kept for these books. This
  // test must therefore be the first to ask `books`, or the complaint would not be heard.
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const { rows, found, total } = ask();
  expect(complaint).toHaveBeenCalledOnce();
  // Invoice 1 comes to 100 - 40 - 10 - 20 = 30, and is not deletable because the return names it
  // in its mapping.
  expect(rows.map((row) => `${row.number} ${row.balance} ${row.tag} ${row.isDeletable}`)).toEqual([
    'INV-5 0 PAID true',
    'SRTN-8 0 RETURN_SETTLED true',
    'INV-4 60 UNPAID true',
    'INV-3 80 OVERDUE true',
    'INV-2 1250.5 UNPAID true',
    'INV-1 30 PARTIAL_PAID false',
  ]);
  // The one from before the books began is counted, but not shown.
  expect({ found, total }).toEqual({ found: 6, total: 7 });
});

// The expected numbers are in order, so each case checks the sorting as well. Invoices 5 and 1
// both amount to 100 and stay newest first, even with the highest amounts on top.
test.each<[string, Partial<Query>, string[]]>([
  ['a name without its accents', { term: 'cafe lum' }, ['5', 'SRTN-8', '4', '3', '1']],
  ['an amount as it is shown', { term: '1,250.50' }, ['2']],
  ['an amount as it is typed', { term: '1250.5' }, ['2']],
  ['a day as it is shown', { term: '12 apr' }, ['5']],
  ['a day as it is typed', { term: '12-04-2026' }, ['5']],
  ['a status', { term: 'overdue' }, ['3']],
  ['a note', { term: 'bell' }, ['2']],
  ['a telephone number', { term: '0171' }, ['5', 'SRTN-8', '4', '3', '1']],
  ['no key or time stamp', { term: String(stampOf('2026-04-12')) }, []],
  ['one customer', { party: 'school' }, ['2']],
  ['one status', { status: 2 }, ['5', 'SRTN-8']],
  ['a period with both its ends', { from: '2026-04-10', to: '2026-04-11' }, ['SRTN-8', '4', '3']],
  [
    'the highest amounts first',
    { sort: { field: 'grandTotal', ascending: false } },
    ['2', '5', '1', '3', '4', 'SRTN-8'],
  ],
  [
    'names from A, each with its newest first',
    { sort: { field: 'partyName', ascending: true } },
    ['5', 'SRTN-8', '4', '3', '1', '2'],
  ],
])('finds %s', (_, query, expected) => expect(numbers(query)).toEqual(expected));

test('where payments are not tracked, late invoices count as unpaid, and only a mark tells returns apart', () => {
  // Other books have a list of their own, so the setting cannot meet rows that were prepared with
  // tracking.
  const untracked = booksOf(stores, { invoicePaymentTracking: 0 });
  const find = (query: Partial<Query>) =>
    listJobs.rows.answer(untracked, { list: 'sales', query: { ...everything, ...query }, wording, from: 0, to: 9 })
      .rows;
  // Invoice 3 is past its due day, but without tracking that day is withheld from `statusOf`, so
  // it stands among the unpaid.
  expect(find({ status: 3 }).map(({ key }) => key)).toEqual(['s4', 's3', 's2']);
  expect(find({}).filter(({ marks }) => marks.includes('RETURN_OPEN'))).toMatchObject([{ key: 'r8' }]);
});

test('bills are read by the names of their own fields', () => {
  // Made from a sale, the bill also carries INV-9 and s9; finding BILL-9 and p9 shows that the
  // purchase fields were used. 500 less the link of 200 leaves 300.
  const bill = { ...sale(9, '2026-04-12', 500), uniqueKeyPurchase: 'p9', purchaseNo: 'BILL-9', deviceCreateDate: 1 };
  const purchases = booksOf({ ...stores, purchase: [bill], purchaseReturn: [], paymentLink: [link('p9', 'r', 200)] });
  const { rows } = listJobs.rows.answer(purchases, { list: 'purchases', query: everything, wording, from: 0, to: 9 });
  expect(rows).toMatchObject([{ key: 'p9', number: 'BILL-9', balance: 300, tag: 'PARTIAL_PAID' }]);
});

test('slices follow the scrolling and end where the list does', () => {
  expect(ask({}, {}, 2, 4)).toMatchObject({ from: 2, found: 6, rows: [{ number: 'INV-4' }, { number: 'INV-3' }] });
  // Place 50 lies beyond the single row found, so `from` falls back to min(50, 0) = 0 and the row
  // is still shown.
  expect(ask({ status: 4 }, {}, 50, 60)).toMatchObject({ from: 0, found: 1, rows: [{ number: 'INV-3' }] });
});

test('only what can be deleted can be ticked', () => {
  expect(listJobs.keys.answer(books, { list: 'sales', query: everything, wording })).not.toContain('s1');
});

test('a change of the books shows with the next question', () => {
  const rows = { ...stores };
  const changing = booksOf(rows);
  const question = { list: 'sales' as const, query: everything, wording, from: 0, to: 1 };
  expect(listJobs.rows.answer(changing, question).total).toBe(7);
  // `slice` gives a new array, and that is what `listFor` notices; removing the row in place would
  // leave the old list standing. The shared `stores` keep theirs, as `rows` is a copy.
  rows['sale'] = rows['sale'].slice(1);
  expect(listJobs.rows.answer(changing, question).total).toBe(6);
});
