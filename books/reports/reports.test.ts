import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { RecordLists, Row } from '../../protocol/rows.ts';
import { newAccount, newOpeningBalance, type Account } from '../core/accounts.ts';
import { balanceSheetLiabilitiesCategory, balanceSheetSubCategory } from '../core/balance-sheet-categories.ts';
import { stampOf, today, type Day } from '../core/days.ts';
import { getDefaultAccounts } from '../core/default-accounts.ts';
import { usualFilter, type ListFilter } from '../core/list-filter.ts';
import { defaultDeviceSettings, type DeviceSettings } from '../core/settings.ts';
import { cellText, type Said, type Wording } from '../core/table.ts';
import { credit, debit } from '../records/record-types.ts';
import { StoredBooks } from '../store/stored-books.ts';
import { Reader } from '../store/reader.ts';
import { reportNamed, type ReportName } from './reports.ts';

const wording: Wording = {
  ...{ language: 'en', words: { DR: 'Dr', CR: 'Cr' }, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 },
};
const firstDay = '2024-01-01';
let folder: string;
let books: StoredBooks;
let reader: Reader;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirewell-reports-'));
  books = new StoredBooks(join(folder, '1.db'), 1);
});
afterEach(() => {
  reader.close();
  books.close();
  rmSync(folder, { recursive: true });
});

const salesReturned = getDefaultAccounts(1).find((row) => row.systemAccountKey === 'AC_SALE_RET')!.uniqueKeyOfAccount;
const types = { sales: 1, goods: 3, rent: 5, interest: 6, fees: 9, bank: 7, tax: 8, owner: 15 };
const lost = { taxType: 2, taxCredit: 0, unclaimedTax: false };

function keep(lists: RecordLists, openings: Record<string, number>, settings: Partial<DeviceSettings> = {}): void {
  const accounts = Object.entries(types).map(([key, accountType]) =>
    newAccount({
      ...{ accountType, nameOfAccount: key, orgId: 1, uniqueKeyOfAccount: key },
      taxDetailEntity: accountType === 8 ? (lost as unknown as Account['taxDetailEntity']) : null,
      accountOpeningBalance: openings[key]
        ? newOpeningBalance({
            ...{ uniqueKeyAccountEntity: key, createDate: stampOf(firstDay) },
            ...{ openingBalance: Math.abs(openings[key]), crDrType: openings[key] > 0 ? debit : credit },
          })
        : null,
    }),
  );
  const deviceSettings = { ...defaultDeviceSettings(0), bookKeepingStartDate: stampOf(firstDay), ...settings };
  books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify(deviceSettings) }));
  const saved = books.storeMultipleDataToDB({ ...lists, accountList: [...getDefaultAccounts(1), ...accounts] });
  expect(saved.status).toBe(200);
  reader = new Reader(books.path);
}

/** Vouchers as "day, kind, debit, credit, amount". */
const vouchers = (...rows: [Day, number, string, string, number][]): Row[] =>
  rows.map(([day, ledgerType, on, against, amount], place) => ({
    ...{ uniqueKeyJournal: `j${place}`, uniqueKey: `j${place}`, createdDate: stampOf(day) },
    ledgerEntity: {
      ...{ uniqueKeyLedger: `v${place}`, ledgerType, createDate: stampOf(day) },
      ledgerDetailList: [
        { uniqueKeyAccount: on, drCrType: debit, amount },
        { uniqueKeyAccount: against, drCrType: credit, amount },
      ],
    },
  }));

/** A report as it is read: every row as one line of text. */
function reads(name: ReportName, filter: Partial<ListFilter> = {}): string[] {
  const { columns, rows } = reportNamed(name).make(reader, { filter: { ...usualFilter(), ...filter }, wording });
  return rows.map((row) =>
    columns
      .map((column) => cellText(row, column, wording))
      .filter(Boolean)
      .join(' '),
  );
}
const march = { duration: 5, from: '2024-03-01', to: '2024-03-31' };

test('profit day by day, with what was earned beside it', () => {
  const journalList = vouchers(
    ['2024-03-04', 1, 'bank', 'sales', 1000],
    ['2024-03-04', 26, salesReturned, 'bank', 100],
    ['2024-03-04', 2, 'goods', 'bank', 400],
    ['2024-03-04', 3, 'rent', 'bank', 50],
    ['2024-03-05', 1, 'bank', 'sales', 200],
    ['2024-03-05', 2, 'goods', 'bank', 300],
    ['2024-03-31', 22, 'bank', 'interest', 20],
    ['2024-03-31', 3, 'fees', 'bank', 5],
    ['2024-04-01', 1, 'bank', 'sales', 7],
  );
  keep({ journalList }, {});
  expect(reads('profit-loss-date-wise-cogs', { ...march, groupBy: 'daily' })).toEqual([
    '4 Mar 2024 1,000.00 100.00 400.00 50.00 450.00',
    '5 Mar 2024 200.00 – 300.00 – −100.00',
    'SUB_TOT_LABEL 1,200.00 100.00 700.00 50.00 350.00',
    'OTHER_INCOME_ADDED 20.00',
    'INDIRECT_EXPENSES_TAKEN 5.00',
    'NET_PROFIT 365.00',
  ]);
  expect(reads('profit-loss/1', march)).toEqual([
    'SALES_ADDED 1,200.00 –',
    'WITHOUT_PRODUCTS 1,200.00 –',
    'SALE_RETURNS_TAKEN 100.00 –',
    'WITHOUT_PRODUCTS 100.00 –',
    'PURCHASES_TAKEN 700.00 –',
    'WITHOUT_PRODUCTS 700.00 –',
    'EXPENSES_TAKEN 50.00 –',
    'rent 50.00 –',
    'GROSS_PROFIT 350.00 –',
    'OTHER_INCOME_ADDED 20.00 –',
    'interest 20.00 –',
    'INDIRECT_EXPENSES_TAKEN 5.00 –',
    'fees 5.00 –',
    'NET_PROFIT 365.00 –',
  ]);
  const year = { duration: 3, from: '2024-01-01', to: '2024-12-31' };
  expect(reads('profit-loss/1', year), 'There were no books the year before').toContain('NET_PROFIT 372.00');
  const byStock = reads('profit-loss-date-wise-closing-stock', { ...march, groupBy: 'monthly' });
  expect(byStock[0], 'with the profit before expenses').toBe('March 2024 1,200.00 100.00 700.00 400.00 50.00 350.00');
});

test.each([
  ['profit-loss/1', 5, ['3 PURCHASES_TAKEN', '4 EXPENSES_TAKEN']],
  ['profit-loss/2', 7, ['3 PURCHASES_TAKEN', '4 EXPENSES_TAKEN', '5 OPENING_STOCK_TAKEN', '6 CLOSING_STOCK_ADDED']],
] as const)('in a workbook %s has its numbers and all of its sections', (name, next, costs) => {
  keep({}, {}, { inventoryEnable: name === 'profit-loss/2' });
  const { rows } = reportNamed(name).make(reader, { filter: usualFilter(), wording });
  const sections = rows.filter(({ place }) => place);
  expect(sections.map((row) => `${row.place} ${(row['name'] as Said).say}`)).toEqual([
    ...['1 SALES_ADDED', '2 SALE_RETURNS_TAKEN', ...costs],
    ...[`${next} OTHER_INCOME_ADDED`, `${next + 1} INDIRECT_EXPENSES_TAKEN`],
  ]);
  expect(sections.filter(({ isSpare }) => isSpare)).toMatchObject([{ place: 2 }]);
  expect(rows.filter(({ qty }) => qty)).toHaveLength(sections.length);
});

test.each<[string, RecordLists, Day]>([
  ['new books stand as they do today', {}, today()],
  [
    'others as after the last voucher',
    { journalList: vouchers(['2024-03-04', 10, 'bank', 'owner', 30]) },
    '2024-03-04',
  ],
  [
    'or after what was lost later',
    {
      journalList: vouchers(['2024-03-04', 10, 'bank', 'owner', 30]),
      reconcileList: [
        { uniqueKeyReconcileEntity: 'r', uniqueKeyProductEntity: 'shelf', createdDate: stampOf('2024-05-20') },
      ],
    },
    '2024-05-20',
  ],
])('the balance sheet of all time: %s', (_, lists, day) => {
  keep(lists, {});
  const question = { filter: usualFilter(), wording };
  expect(reportNamed('balance-sheet').make(reader, question).asOn).toBe(day);
  expect(reader.recordedDays().first, 'nobody steps back further').toBe(lists.journalList ? '2024-03-04' : '');
});

test('a month with nothing but returned goods has earned what they had cost, and the sheet balances', () => {
  keep({ journalList: vouchers(['2024-03-04', 27, 'bank', 'goods', 50], ['2024-03-04', 27, 'bank', 'tax', 9]) }, {});
  expect(reads('profit-loss/1', march)).toContain('NET_PROFIT 59.00 –');
  expect(reads('balance-sheet').filter((line) => line.startsWith('TOTAL'))).toEqual(['TOTAL 59.00', 'TOTAL 59.00']);
});

test('what the organisation shows on the other side is taken away there, and the sheet still balances', () => {
  const bank = balanceSheetSubCategory(1).find(({ nameOfSubCategoryChild: name }) => name === 'Cash/Bank')!;
  const [debts] = balanceSheetLiabilitiesCategory(1);
  const moved = { ...bank, uniqueKeyFKSubCategory: debts.uniqueKeyCategory };
  keep(
    {
      balanceSheetSubCategoryChildList: [{ ...moved }],
      journalList: vouchers(['2024-03-04', 10, 'bank', 'owner', 30]),
    },
    {},
  );
  expect(reads('balance-sheet')).toEqual([
    ...['ASSETS', 'TOTAL 0.00', 'LIABILITIES'],
    ...['CURRENT_LIABILITIES −30.00', 'CASH_BANK −30.00', 'bank −30.00'],
    ...['OWNERS_EQUITY 30.00', 'OWNERS_EQUITY 30.00', 'owner 30.00', 'TOTAL 0.00'],
  ]);
});

test('income, costs and lost taxes from before the books began are profit that was kept', () => {
  keep({}, { sales: -500, rent: 120.5, tax: 18, bank: 361.5 });
  expect(reads('balance-sheet')).toContain('PROFIT_FROM_BEFORE 361.50');
});

describe('the trial balance', () => {
  const journalList = vouchers(
    ['2024-03-04', 10, 'bank', 'owner', 30],
    ['2024-03-05', 10, 'rent', 'bank', 100],
    ['2024-03-06', 10, 'rent', 'bank', 1000],
  );

  test('counts what was posted up to its day', () => {
    keep({ journalList }, { bank: 50 });
    expect(reads('trial-balance', { asOn: '2024-03-05' })).toContain('bank 50.00 Dr 30.00 100.00 20.00 Cr');
    expect(reads('trial-balance', { asOn: '2024-03-03' })).toContain('bank 50.00 Dr – – 50.00 Dr');
  });

  test('says by how much the openings differ, the stock among them, and leads to where that is mended', () => {
    const product = { enableInvoice: true, enable: 0, createdDate: stampOf(firstDay), openingStockRate: 2.125 };
    const productList = ['shelf', 'gone'].map((key, enable) => ({
      ...{ ...product, uniqueKeyProduct: key, productName: key, openingStockQty: 1, enable },
    }));
    keep({ productList }, { bank: 50 }, { inventoryEnable: true });
    const question = { filter: { ...usualFilter(), singleMaxDate: '2024-03-05' }, wording };
    for (const name of ['trial-balance', 'balance-sheet'] as const) {
      expect(reportNamed(name).make(reader, question).remark).toMatchObject({
        of: { amount: '$ 52.12' },
        address: `/reports/${name}/fix-opening-balance`,
      });
    }
    expect(reads('trial-balance')).toContain('shelf 2.12 Dr – – 2.12 Dr');
  });
});

test('a week that the period cuts takes no profit from goods that had come before', () => {
  const line = { uniqueKeyFKProduct: 'shelf', qty: 10, baseRate: 8, total: 80 };
  const [{ ledgerEntity }] = vouchers(['2024-03-05', 2, 'goods', 'bank', 80]);
  const bought = {
    uniqueKeyPurchase: 'p',
    createDate: stampOf('2024-03-05'),
    ledgerEntity,
    purchaseProductList: [line],
  };
  const productList = [
    { uniqueKeyProduct: 'shelf', productName: 'shelf', enableInvoice: true, createdDate: stampOf(firstDay) },
  ];
  keep(
    {
      productList,
      purchaseList: [bought],
      journalList: vouchers(['2024-03-07', 1, 'bank', 'sales', 5]).map((row) => ({
        ...row,
        ledgerEntity: { ...row['ledgerEntity'], uniqueKeyLedger: 'sold' },
      })),
    },
    {},
    { inventoryEnable: true },
  );
  const cut = { duration: 7, from: '2024-03-06', to: '2024-03-31', groupBy: 'weekly' };
  expect(reads('profit-loss-date-wise-cogs', cut)[0]).toMatch(/^4\s–\s10 Mar 2024 5.00 – – 5.00$/);
  expect(reads('profit-loss/2', cut)).toContain('NET_PROFIT 5.00 –');
});

test('who has sold more than there was is told so, and goods without a record of their own keep their name', () => {
  const [{ ledgerEntity }] = vouchers(['2024-03-05', 1, 'bank', 'sales', 54]);
  const saleProductList = [
    { uniqueKeyFKProduct: 'shelf', productName: 'shelf', qty: 5, baseRate: 8, total: 40 },
    { uniqueKeyFKProduct: 'ghost', productName: 'Ghost chair', qty: 2, baseRate: 7, total: 14 },
  ];
  const productList = [
    { uniqueKeyProduct: 'shelf', productName: 'shelf', enableInvoice: true, createdDate: stampOf(firstDay) },
  ];
  const saleList = [{ uniqueKeySales: 's', createDate: stampOf('2024-03-05'), ledgerEntity, saleProductList }];
  // It was counted before it was sold.
  const counted = { uniqueKeyProductEntity: 'ghost', createdDate: stampOf('2024-03-01'), physicalStock: 3 };
  const reconcileList = [{ uniqueKeyReconcileEntity: 'r', ...counted }];
  keep({ productList, saleList, reconcileList }, {}, { inventoryEnable: true });
  expect(reads('profit-loss/1', march)).toContain('Ghost chair 2 14.00 –');
  const question = { filter: { ...usualFilter(), ...march, groupBy: 'daily' as const }, wording };
  for (const name of ['profit-loss/1', 'profit-loss-date-wise-cogs'] as const) {
    expect(reportNamed(name).make(reader, question).remark, name).toEqual({ say: 'STOCK_WAS_SHORT' });
  }
});
