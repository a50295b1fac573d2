import { read, utils } from '@e965/xlsx';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { newAccount, newOpeningBalance, type Account } from '../../../books/core/accounts/accounts.ts';
import { getDefaultAccounts } from '../../../books/core/accounts/default-accounts.ts';
import { stampOf, type Day } from '../../../books/core/days/days.ts';
import { defaultDeviceSettings } from '../../../books/core/settings/settings.ts';
import { usualFilter, type ListFilter } from '../../../books/core/tables/list-filter.ts';
import {
  cellText,
  isFigure,
  said,
  type ReportRow,
  type Table,
  type Wording,
} from '../../../books/core/tables/table.ts';
import { lineAmounts } from '../../../books/records/documents/amounts.ts';
import { emptyDocument, type DocumentForm } from '../../../books/records/documents/document-form.ts';
import { Office } from '../../../books/records/office.ts';
import { savings } from '../../../books/records/savings.ts';
import { isSaidByFilter, PreparedReport, titled } from '../../../books/reports/prepared-report.ts';
import { reportNamed, reports } from '../../../books/reports/reports.ts';
import { booksOnDisk } from '../../../books/store/testing.ts';
import { tableSheet } from '../output/table-sheet.ts';
import { workbook } from './workbook.ts';

const now = '2027-01-01';
const days: readonly Day[] = ['2026-09-15', '2026-11-10', now];
const settings = { ...defaultDeviceSettings(stampOf('2026-01-01')), inventoryEnable: true };
const wording: Wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
const say = (key: string, of: object = {}) => [key, ...Object.values(of)].join(' ');

const account = (key: string, accountType: number) => ({
  ...newAccount({ accountType, nameOfAccount: key, orgId: 1, uniqueKeyOfAccount: key }),
  uniqueKeyFKOtherTable: `client ${key}`,
  clientEntity: accountType > 11 ? ({ uniqueKeyClient: `client ${key}` } as Account['clientEntity']) : null,
  taxDetailEntity: key === 'VAT' ? ({ taxType: 1 } as unknown as Account['taxDetailEntity']) : null,
  accountOpeningBalance:
    key === 'Anna'
      ? newOpeningBalance({ uniqueKeyAccountEntity: key, openingBalance: 7, createDate: 0, crDrType: 1 })
      : null,
});
const types = { till: 11, VAT: 8, goods: 1, bought: 3, rent: 5, Anna: 12, Bert: 13 };
const accounts = [...getDefaultAccounts(1), ...Object.entries(types).map(([key, type]) => account(key, type))];

/** The same happens on each day, and leaves as much in the till and on the shelf as there was: no day tells of another. */
const events: readonly [keyof typeof savings, qty: number, rate: number, more: Partial<DocumentForm>][] = [
  ['purchase', 4, 5, { party: 'Bert', goodsAccount: 'bought', paidNow: [{ amount: 12 }] as never }],
  ['purchaseReturn', 1, 5, { party: 'Bert', goodsAccount: 'bought' }],
  ['sale', 4, 9, { party: 'Anna', goodsAccount: 'goods', paidNow: [{ amount: 20 }] as never }],
  ['saleReturn', 1, 9, { party: 'Anna', goodsAccount: 'goods' }],
  ['expense', 1, 8, { paidFrom: 'till' }],
  ['saleOrder', 2, 9, { party: 'Anna' }],
  ['purchaseOrder', 2, 5, { party: 'Bert' }],
];
const closers: (() => void)[] = [];

function booksOf(only: readonly Day[]): PreparedReport {
  const { books, read: open, close } = booksOnDisk();
  closers.push(close);
  books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify(settings) }));
  const pen = {
    uniqueKeyProduct: 'pen',
    productName: 'Pen',
    enableInvoice: true,
    openingStockQty: 9,
    openingStockRate: 5,
  };
  books.storeMultipleDataToDB({ accountList: accounts, productList: [pen] });
  for (const day of only) {
    for (const [kind, qty, rate, { paidNow = [], ...more }] of events) {
      const key = `${kind} ${day}`;
      const source = kind.replace('Return', '');
      const entered = {
        qty,
        rate,
        discount: null,
        taxes: kind === 'sale' ? [{ account: 'VAT', rate: 10, inclusive: false }] : [],
      };
      const line = {
        key: `line of ${key}`,
        product: kind === 'expense' ? 'rent' : 'pen',
        productName: 'Pen',
        productCode: '',
        description: '',
        unit: '',
        listItemCustomField: '',
        ...entered,
        ...lineAmounts(entered, settings),
        ...(source !== kind && { returned: { document: `${source} ${day}`, line: `line of ${source} ${day}` } }),
      };
      const payments = paidNow.map(({ amount }) => ({
        amount,
        account: 'till',
        date: stampOf(day),
        note: '',
        key: `paid ${key}`,
        number: `P ${key}`,
      }));
      const form = {
        ...emptyDocument(kind as never, day),
        key,
        number: key,
        lines: [line],
        ...more,
        paidNow: payments,
      };
      const { lists, remove } = savings[kind](form as never, new Office(books));
      expect(books.storeMultipleDataToDB(lists, remove).status, key).toBe(200);
    }
  }
  return new PreparedReport(open(), () => undefined, reportNamed);
}

const known = new Map<string, PreparedReport>();
function about(isIn: (day: Day) => boolean): PreparedReport {
  const only = days.filter(isIn);
  const present = known.get(String(only)) ?? booksOf(only);
  known.set(String(only), present);
  return present;
}

/** The days that a heading names. */
const named: Record<string, (day: Day) => boolean> = {
  SHOWING_FOR_ALL_TIME: () => true,
  'November 2026': (day) => day.startsWith('2026-11'),
  'AS_ON 30 Nov 2026': (day) => day <= '2026-11-30',
  '2026': (day) => day.startsWith('2026'),
  'AS_ON 1 Jan 2027': (day) => day <= now,
  '1 Jan 2027': (day) => day === now,
  '2027': (day) => day.startsWith('2027'),
};

const isAmount = (text: string) => /\d/.test(text);
/** The figures of the rows that add up a whole report. */
const sumsIn = ({ columns, rows }: Table): string[] =>
  rows
    .filter(({ look }) => look === 'result')
    .flatMap((row) => columns.filter(isFigure).map((column) => cellText(row, column, wording)))
    .filter(isAmount);

beforeAll(() => void vi.useFakeTimers({ now: new Date(`${now}T12:00:00`), toFake: ['Date'] }));
afterAll(() => {
  vi.useRealTimers();
  for (const close of closers) close();
});

test.each<[string, Partial<ListFilter>, Partial<ListFilter>, Partial<ListFilter>]>([
  [
    'a past month',
    { duration: 5, from: '2026-11-01', to: '2026-11-30', asOn: '2026-11-30' },
    { stepDuration: 5 },
    { duration: 2, from: '2026-01-01', to: '2026-12-31' },
  ],
  ['today', { duration: 7, from: now, to: now, asOn: now }, {}, { duration: 2, from: '2027-01-01', to: '2027-12-31' }],
  ['all time', { asOn: now }, { from: now, to: now }, { duration: 2, from: '2027-01-01', to: '2027-12-31' }],
])(
  'for %s every report is of the days that its heading names, on screen, on paper and in the workbook',
  async (_, span, step, year) => {
    const saidAbove: string[] = [];
    for (const [name, report] of Object.entries(reports)) {
      const { groupDurationOptions, showFinancialYearFilter } = reportNamed(name).filters;
      const own = groupDurationOptions ? step : showFinancialYearFilter ? year : {};
      const filter = { ...usualFilter(), moneyAccounts: ['till'], ...span, ...own };
      const question = { report: name, filter, wording };
      const screen = about(() => true).part({ ...question, view: { from: 0, to: 99 } });
      const heading = said(screen.period, say);
      expect(named, name).toHaveProperty([heading]);
      if (!isSaidByFilter(reportNamed(name), screen)) saidAbove.push(name);

      const whole = about(() => true).part(question);
      expect(whole.found, name).toBeGreaterThan(0);
      expect(whole.rows, `${name}: ${heading}`).toEqual(about(named[heading]).part(question).rows);

      const table = titled(report, whole, say);
      const sums = sumsIn(screen);
      const { body } = tableSheet(table, wording, say, '', '');
      const onPaper = [...body.html.matchAll(/<tr class="result">.*?<\/tr>/gs)].flatMap(([row]) =>
        [...row.matchAll(/<td class="figure">(.*?)<\/td>/gs)].map(([, text]) => text).filter(isAmount),
      );
      // What is missing among the figures is told wherever they go: here it is Anna's opening balance.
      const { say: key, address } = screen.remark ?? {};
      const isTold = key && (!address || key === 'WITHOUT_OPENING_BALANCES');
      const remark = isTold ? said(screen.remark!, say) : '';
      const above = `<p>${heading}</p>${remark && `<p>${remark}</p>`}`;
      expect([body.html.includes(above), onPaper], name).toEqual([true, sums]);

      const { Sheets, SheetNames } = read(await (await workbook(table, wording, say)).arrayBuffer());
      const lines = utils.sheet_to_json<(string | number)[]>(Sheets[SheetNames[0]], { header: 1 });
      const inWorkbook = lines
        .slice(-table.rows.length)
        .map((cells) => Object.fromEntries(table.columns.map(({ field }, place) => [field, cells[place + 1]])));
      const rows = inWorkbook.map((row, place): ReportRow => ({ ...row, look: table.rows[place].look }));
      const head = [lines[1][0], lines[2][0] === remark];
      expect([...head, sumsIn({ columns: table.columns, rows })], name).toEqual([heading, !!remark, sums]);
    }
    expect(saidAbove, 'on the screen only what no field shows').toEqual([
      'balance-sheet',
      'invoice-aging-sales-report',
      'invoice-aging-purchase-report',
      'inventory-valuation-report',
      'inventory-valuation-report/product-wise',
    ]);
  },
);
