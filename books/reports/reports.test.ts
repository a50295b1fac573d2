/*
 * Fills books on disk for each test, makes reports of them and compares the rows as lines of text.
 * Small builders make the raw records; `keep` stores them with accounts, openings and settings and
 * then opens a reader; `reads` asks for a report through that reader and joins its cells. The
 * books and the reader are shared variables, so `keep` has to run before anything is read, and
 * what is written after it needs a refresh of the reader. Where a test looks at `asOn`, `remark`
 * or the rows of a workbook, it calls `make` of the report itself.
 */
import { DatabaseSync } from 'node:sqlite';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { entityOfStore } from '../../protocol/entities.ts';
import type { RecordLists, Row } from '../../protocol/rows.ts';
import { newAccount, newOpeningBalance, type Account } from '../core/accounts/accounts.ts';
import { balanceSheetSubCategory, builtInCategories } from '../core/accounts/balance-sheet-categories.ts';
import { addDays, stampOf, today, type Day } from '../core/days/days.ts';
import { getDefaultAccounts } from '../core/accounts/default-accounts.ts';
import { usualFilter, type ListFilter } from '../core/tables/list-filter.ts';
import { defaultDeviceSettings, type DeviceSettings } from '../core/settings/settings.ts';
import { cellText, type Said, type Wording } from '../core/tables/table.ts';
import { ledgerRows } from '../lists/ledger.ts';
import { documentKinds } from '../records/documents/document-kinds.ts';
import { credit, debit } from '../records/record-types.ts';
import type { StoredBooks } from '../store/stored-books.ts';
import type { Reader } from '../store/reader.ts';
import { PreparedReport } from './prepared-report.ts';
import { reportNamed, type ReportName } from './reports.ts';
import { booksOnDisk } from '../store/testing.ts';

// No test runs into the next day.
vi.setSystemTime(new Date(2026, 3, 18, 12));

/**
 * Only two words are translated, so every other label shows up in the expected lines as its key,
 * such as SUB_TOT_LABEL.
 */
const wording: Wording = {
  language: 'en',
  words: { DR: 'Dr', CR: 'Cr' },
  currencyFormat: 0,
  currencySymbol: '$',
  dateFormat: 0,
};
/**
 * The day on which the books begin and on which all opening balances are dated. Periods before it
 * have no books to compare with.
 */
const firstDay = '2024-01-01';
let read: () => Reader;
let books: StoredBooks;
/**
 * Set by `keep` and not before each test: until then it is still the reader of the test before.
 */
let reader: Reader;

// Vitest runs the function returned here once the test is over, so the books are closed even when
// an expectation has failed.
beforeEach(() => {
  const disk = booksOnDisk();
  ({ books, read } = disk);
  return disk.close;
});

/**
 * Found by its system key, because a voucher needs the unique key. `keep` makes the default
 * accounts once more, so both calls have to give the same keys.
 */
const salesReturned = getDefaultAccounts(1).find((row) => row.systemAccountKey === 'AC_SALE_RET')!.uniqueKeyOfAccount;
/**
 * Accounts that every test has besides the default ones. The name is also the unique key, which
 * lets vouchers say 'bank' or 'rent'. The numbers are account types, and the reports depend on
 * them: `rent` comes out as DIRECT and `fees` as INDIRECT.
 */
const types = { sales: 1, goods: 3, rent: 5, interest: 6, fees: 9, bank: 7, tax: 8, owner: 15, Anna: 12, Bert: 13 };
/**
 * With this detail the tax account counts towards profit: its opening lowers the profit from
 * before the books began, and tax on returned goods raises the profit of the month.
 */
const lost = { taxType: 2, taxCredit: 0, unclaimedTax: false };

/**
 * A party is known by two keys, that of its account and that of its client. The builders of
 * documents and payments write the same 'client …' text, and the two would not meet if one of them
 * changed.
 */
const partyAccount = (key: string, accountType: number): Partial<Account> => ({
  accountType,
  nameOfAccount: key,
  uniqueKeyOfAccount: key,
  uniqueKeyFKOtherTable: `client ${key}`,
  clientEntity: { uniqueKeyClient: `client ${key}` } as Account['clientEntity'],
});

/**
 * Stores everything a test needs. An opening above zero is a debit and one below zero a credit,
 * stored without its sign: { sales: -500 } becomes a credit of 500. An account that is not named,
 * or named with 0, has no opening balance.
 */
function keep(lists: RecordLists, openings: Record<string, number>, settings: Partial<DeviceSettings> = {}): void {
  // Spreading `false` adds nothing, so only the types 12 and 13 get the fields of a party. Type 8
  // alone gets the tax detail.
  const accounts = Object.entries(types).map(([key, accountType]) =>
    newAccount({
      accountType,
      nameOfAccount: key,
      orgId: 1,
      uniqueKeyOfAccount: key,
      ...([12, 13].includes(accountType) && partyAccount(key, accountType)),
      taxDetailEntity: accountType === 8 ? (lost as unknown as Account['taxDetailEntity']) : null,
      accountOpeningBalance: openings[key]
        ? newOpeningBalance({
            uniqueKeyAccountEntity: key,
            createDate: stampOf(firstDay),
            openingBalance: Math.abs(openings[key]),
            crDrType: openings[key] > 0 ? debit : credit,
          })
        : null,
    }),
  );
  // The settings of a test come last and win over the usual ones, the first day included.
  const deviceSettings = { ...defaultDeviceSettings(0), bookKeepingStartDate: stampOf(firstDay), ...settings };
  books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify(deviceSettings) }));
  // Accounts that a test brings along are added to the others. The list is put after the spread,
  // since `lists.accountList` alone would otherwise take its place.
  const saved = books.storeMultipleDataToDB({
    ...lists,
    accountList: [...getDefaultAccounts(1), ...accounts, ...(lists.accountList ?? [])],
  });
  expect(saved.status).toBe(200);
  // Opened only now, after everything has been stored. Tests that write again afterwards call
  // `refresh` on it.
  reader = read();
}

/** Vouchers as "day, kind, debit, credit, amount". */
const vouchers = (...rows: [Day, number, string, string, number][]): Row[] =>
  rows.map(([day, ledgerType, on, against, amount], place) => ({
    uniqueKeyJournal: `j${place}`,
    uniqueKey: `j${place}`,
    createdDate: stampOf(day),
    ledgerEntity: {
      uniqueKeyLedger: `v${place}`,
      ledgerType,
      createDate: stampOf(day),
      ledgerDetailList: [
        { uniqueKeyAccount: on, drCrType: debit, amount },
        { uniqueKeyAccount: against, drCrType: credit, amount },
      ],
    },
  }));

/** A report as it is read: every row as one line of text. */
function reads(report: ReportName, filter: Partial<ListFilter> = {}, view?: { from: number; to: number }): string[] {
  // A test names only the filters that matter to it; the rest are the usual ones. Without a view
  // the whole report is asked for.
  const question = { report, filter: { ...usualFilter(), ...filter }, wording, view };
  // Made anew for every call, so no table prepared for an earlier question can answer this one.
  // Nobody listens to what it reads.
  const { columns, rows } = new PreparedReport(reader, () => undefined, reportNamed).part(question);
  // Empty cells are dropped, so a line does not show which column a figure stands in, and a row
  // with nothing in it becomes ''. A dash is text and stays. Every kind of white space turns into
  // a plain blank, because formatted dates and figures may hold blanks that do not break.
  return rows.map((row) =>
    columns
      .map((column) => cellText(row, column, wording).replaceAll(/\s/g, ' '))
      .filter(Boolean)
      .join(' '),
  );
}
/**
 * The key is made of the kind and the day, so two documents of one kind on the same day would be
 * one and the same record. `more` comes last and can replace anything, as in `trade`, where
 * `productAmount` is 100 of 118.
 */
const document = (
  [store, party]: ['sale' | 'saleReturn' | 'purchase' | 'purchaseReturn', 'Anna' | 'Bert'],
  day: Day,
  amount: number,
  more: Row = {},
): Row => {
  const key = `${store} ${day}`;
  // Each kind has its own field names for its number and its lines. Whether it has lines follows
  // from `more`, so a test that gives none gets a document of amounts only.
  const { names } = documentKinds[store];
  return {
    [entityOfStore(store)!.key]: key,
    uniqueKey: key,
    [names.number]: key,
    createDate: stampOf(day),
    amount,
    productAmount: amount,
    uniqueKeyFKClient: `client ${party}`,
    uniqueKeyFKAccount: party,
    [names.hasLines]: !!more[names.lines],
    ...more,
  };
};
/**
 * Anna's payments are debits and those of anybody else credits, unless `more` says otherwise,
 * which `both` needs as its supplier also buys. An empty party leaves the client empty, as for
 * something paid straight from the bank.
 */
const paid = (key: string, party: string, day: Day, amount: number, more: Row = {}): Row => ({
  uniqueKeyPayment: key,
  uniqueKeyClient: party && `client ${party}`,
  dateOfPayment: stampOf(day),
  amount,
  crDrType: party === 'Anna' ? debit : credit,
  uniqueKeyFKAccount: 'bank',
  ...more,
});
/**
 * The number is the key as well. Several lines may name the same account and stay apart: E2 has
 * `rent` twice.
 */
const spent = (number: string, day: Day, ...lines: [account: string, amount: number][]): Row => ({
  uniqueKeyExpensesEntity: number,
  uniqueKey: number,
  expenseFormatNo: number,
  createDate: stampOf(day),
  expenseChildList: lines.map(([uniqueKeyExpensesAccountEntity, amount]) => ({
    uniqueKeyExpensesAccountEntity,
    amount,
  })),
});
const pen = {
  uniqueKeyProduct: 'pen',
  productName: 'Pen',
  unit: 'pcs',
  createdDate: stampOf(firstDay),
  enableInvoice: true,
};
/**
 * The rate follows from the total, 40 for 2 giving 20, unless `more` sets one. `qty` must not be
 * 0. The line key is the same each time, which is enough while a document has a single line.
 */
const pens = (qty: number, total: number, more: Row = {}): Row => ({
  uniqueKeyFKProduct: 'pen',
  uniqueKeyInvoiceProduct: 'line',
  qty,
  rate: total / qty,
  total,
  ...more,
});
/**
 * The line of an order is called after the order, 'O1 line', and `delivered` points to it by that
 * name.
 */
const ordered = (key: string, qty: number): Row => ({
  uniqueSaleOrderId: key,
  saleOrderNumber: key,
  createDate: stampOf('2024-03-04'),
  uniqueFKClient: 'client Anna',
  orderProductList: [{ uniqueKeySOProdEntity: `${key} line`, uniqueFKProduct: 'pen', qty }],
});
const delivered = (order: string, soldQuantity: number): Row => ({
  uniqueSOMappingId: `${order} sold`,
  uniqueSaleOrderId: order,
  uniqueOrderLineItemId: `${order} line`,
  soldQuantity,
});

/**
 * One sale, one payment and one return on three days of the same week. Together they make 100 − 20
 * = 80 before tax, 118 − 23.60 = 94.40 with it, and 50 paid.
 */
const trade: RecordLists = {
  saleList: [document(['sale', 'Anna'], '2024-03-04', 118, { productAmount: 100 })],
  paymentList: [paid('p', 'Anna', '2024-03-05', 50)],
  saleReturnList: [document(['saleReturn', 'Anna'], '2024-03-06', 23.6, { productAmount: 20 })],
};
const asset = { uniqueKeyCapitalTransaction: 'van', capitalTransactionType: 14, createdDate: stampOf('2024-03-05') };
/**
 * Of 650 paid, 300 was for goods, 200 for the desk bought from Bert and 150 for the van paid at
 * once from the bank. `otherUniqueKeyFK` ties a payment to its asset. Without assets the purchase
 * report shows 300; with them it shows 350 bought and 650 paid.
 */
const assets: RecordLists = {
  paymentList: [
    paid('a', 'Bert', '2024-03-04', 300),
    paid('b', 'Bert', '2024-03-04', 200, { accountType: 16, otherUniqueKeyFK: 'desk' }),
    paid('c', '', '2024-03-05', 150, { accountType: 16, transactionType: 14, otherUniqueKeyFK: 'van' }),
  ],
  capitalTransactionList: [
    { ...asset, uniqueKeyAccountTwo: 'bank', transactionAmount: 150 },
    { ...asset, uniqueKeyCapitalTransaction: 'desk', uniqueKeyAccountTwo: 'Bert', transactionAmount: 200 },
  ],
};
/**
 * Five pens sold for 118 and two back for 40 leave 3 for 78. The mapping joins the returned line
 * 'back' to the line 'line' of the sale, and through it the report of returns can show the day,
 * quantity and rate of the sale.
 */
const stock: RecordLists = {
  productList: [pen],
  saleList: [
    document(['sale', 'Anna'], '2024-03-04', 118, { saleProductList: [pens(5, 118, { baseRate: 20, rate: 20 })] }),
  ],
  saleReturnList: [
    document(['saleReturn', 'Anna'], '2024-03-06', 40, {
      saleReturnProductList: [pens(2, 40, { uniqueKeySaleReturnProduct: 'back' })],
      saleReturnMappingList: [
        {
          uniqueSalesReturnLineItemId: 'back',
          uniqueKeySales: 'sale 2024-03-04',
          uniqueSaleLineItemId: 'line',
        },
      ],
    }),
  ],
};
/**
 * The two days lie in one week, Monday 29 December to Sunday 4 January, but in different months
 * and years. In all it is 120 + 75 = 195, of which `rent` has 100 + 50 + 25 = 175.
 */
const expenses: RecordLists = {
  expenseList: [
    spent('E1', '2025-12-29', ['rent', 100], ['fees', 20]),
    spent('E2', '2026-01-02', ['rent', 50], ['rent', 25]),
  ],
};
/**
 * Still to come are 5 − 3 = 2 and 3 − 0 = 3, and 10 − 12 = −2 where more was delivered than
 * ordered. The product's line adds them up with their signs to 3 of 18.
 */
const orders: RecordLists = {
  productList: [pen],
  saleOrderList: [ordered('O1', 5), ordered('O2', 3), ordered('O3', 10)],
  orderSaleMappingList: [delivered('O1', 3), delivered('O3', 12)],
};

/**
 * In March the tax account has 10 on one side and 2.50 on the other, which makes the 7.50 of the
 * tax report. The 7.50 that reaches the bank in April comes from the authority and must not bring
 * a row for that month.
 */
const taxed = vouchers(
  ['2024-03-04', 2, 'tax', 'Bert', 10],
  ['2024-03-05', 27, 'Bert', 'tax', 2.5],
  ['2024-04-30', 14, 'bank', 'tax', 7.5],
);
/**
 * `enable` is 1 for something out of use, here this tax and further down the product `gone`.
 */
const off = newAccount({
  accountType: 8,
  nameOfAccount: 'Old tax',
  orgId: 1,
  uniqueKeyOfAccount: 'old',
  enable: 1,
});
/**
 * The old tax has an entry in March only, and the other one in May only. March therefore shows two
 * columns, '18.00 –', while May has just one, since a tax out of use gets a column only where it
 * has something to show.
 */
const taxedOnce: RecordLists = {
  accountList: [{ ...off, taxDetailEntity: { taxType: 1 } }],
  journalList: vouchers(['2024-03-04', 1, 'Anna', 'old', 18], ['2024-05-04', 2, 'tax', 'Bert', 1]),
};
/**
 * The opposite of `pens`: here the rate is given and the total follows, 2 at 100 making 200. The
 * key of the line is given too, so that a return can point at one line among several.
 */
const goods = (key: string, qty: number, rate: number, more: Row = {}): Row => ({
  uniqueKeyFKProduct: 'pen',
  uniqueKeyInvoiceProduct: key,
  qty,
  rate,
  baseRate: rate,
  total: qty * rate,
  ...more,
});
/** Two pens of one sale came back whole, though for half their price; one of another is sold. */
const broughtBack: RecordLists = {
  productList: [{ ...pen, openingStockQty: 4, openingStockRate: 5 }],
  saleList: [
    document(['sale', 'Anna'], '2024-03-04', 200, { saleProductList: [goods('a', 2, 100)] }),
    document(['sale', 'Anna'], '2024-03-05', 100, { saleProductList: [goods('b', 1, 100)] }),
  ],
  saleReturnList: [
    document(['saleReturn', 'Anna'], '2024-03-06', 100, {
      saleReturnProductList: [goods('x', 2, 50, { uniqueKeySaleReturnProduct: 'back' })],
      saleReturnMappingList: [
        {
          uniqueSalesReturnLineItemId: 'back',
          uniqueKeySales: 'sale 2024-03-04',
          uniqueSaleLineItemId: 'a',
        },
      ],
    }),
  ],
};
/** A supplier buys for 100 and pays that; he gives 40 back, and the shop something to its customer. */
const both: RecordLists = {
  saleList: [document(['sale', 'Bert'], '2024-03-04', 100)],
  paymentList: [
    paid('p', 'Bert', '2024-03-05', 100, { crDrType: debit, otherUniqueKeyFK: 'sale 2024-03-04' }),
    paid('q', 'Bert', '2024-03-06', 40, { crDrType: debit }),
    paid('r', 'Anna', '2024-03-07', 118, { crDrType: credit }),
  ],
  paymentLinkList: [
    {
      uniqueKeyLink: 'l',
      uniqueKeyFKPaymentEntity: 'p',
      uniqueKeyClientAccountEntity: 'Bert',
      amount: 100,
      uniqueKeyLinkWithAccountEntity: 'sale 2024-03-04',
      transactionLinkType: 1,
      linkType: 0,
    },
  ],
};
/**
 * Only the payment for the desk is left of `assets`, while the assets themselves stay. Bert then
 * has nothing to do with goods and may not appear as a row of noughts.
 */
const desk = { ...assets, paymentList: [assets.paymentList![1]] };
const cashedIn = vouchers(['2024-03-04', 33, 'bank', 'fees', 50])[0];
/**
 * The three lines balance although one of them is below zero: debits of −450 + 500 against a
 * credit of 50. The report has to name `owner` and `fees` as the source of the 500. The second
 * voucher moves 9 within the bank and gets a journal key of its own, as every call of `vouchers`
 * starts again at j0.
 */
const sharesSold: RecordLists = {
  journalList: [
    {
      ...cashedIn,
      ledgerEntity: {
        ...cashedIn['ledgerEntity'],
        ledgerDetailList: [
          { uniqueKeyAccount: 'owner', drCrType: debit, amount: -450 },
          { uniqueKeyAccount: 'bank', drCrType: debit, amount: 500 },
          { uniqueKeyAccount: 'fees', drCrType: credit, amount: 50 },
        ],
      },
    },
    ...vouchers(['2024-03-05', 10, 'bank', 'bank', 9]).map((row) => ({ ...row, uniqueKeyJournal: 'within' })),
  ],
};

/**
 * Out of order on purpose of the test: sorting by size has to come from the report. They add up to
 * 1,550, so the best buyer has 500 / 1,550 = 32.26 percent, and the sixth, with 50, falls under
 * OTHER at 3.23.
 */
const totals = [50, 400, 300, 200, 500, 100];
const buyers = totals.map((total) => newAccount({ orgId: 1, ...partyAccount(`buyer ${total}`, 12) } as Account));
/**
 * Each sale is a day later than the one before, because the day is part of a document's key. The
 * client and the account of Anna are both replaced.
 */
const bought = totals.map((total, place) => ({
  ...document(['sale', 'Anna'], addDays('2024-03-01', place), total),
  uniqueKeyFKClient: `client buyer ${total}`,
  uniqueKeyFKAccount: `buyer ${total}`,
}));

// Each case gives a title, a report, the records, the filters and the expected lines. A group's
// heading comes before what is in it, and the grand total at the end. The pen of `broughtBack`
// counts as 1 for 100: the two that came back are left out whole, though only half their price was
// returned. Half a cent goes to the even neighbour, so 0.125 is 0.12.
test.each<[string, ReportName, RecordLists, Partial<ListFilter>, string[]]>([
  [
    'a return counts on its day, a payment on its own',
    ...(['sale-payment-report', trade, {}] as const),
    [
      ...['4 Mar 2024 100.00 118.00 –', 'Anna 100.00 118.00 –', '5 Mar 2024 – – 50.00', 'Anna – – 50.00'],
      ...['6 Mar 2024 −20.00 −23.60 –', 'Anna −20.00 −23.60 –', 'SUB_TOT_LABEL 80.00 94.40 50.00'],
    ],
  ],
  [
    'a week, by customer',
    ...(['sale-payment-report', trade, { groupBy: 'weekly', salesBy: 'byClient' }] as const),
    ['Anna 80.00 94.40 50.00', '4 – 10 Mar 2024 80.00 94.40 50.00', 'SUB_TOT_LABEL 80.00 94.40 50.00'],
  ],
  [
    'what was paid for assets is not for goods',
    ...(['purchase-report', assets, { groupBy: 'monthly' }] as const),
    ['March 2024 – – 300.00', 'Bert – – 300.00', 'SUB_TOT_LABEL – – 300.00'],
  ],
  [
    'unless they are wanted; what was paid at once stands under the bank',
    ...(['purchase-report', assets, { groupBy: 'monthly', hasBoughtAssets: true }] as const),
    ['March 2024 – 350.00 650.00', 'bank – 150.00 150.00', 'Bert – 200.00 500.00', 'SUB_TOT_LABEL – 350.00 650.00'],
  ],
  [
    'goods that came back are taken off on their day',
    ...(['product-sale-report', stock, { productsBy: 'byProduct' }] as const),
    ['Pen 3 pcs 78.00', '4 Mar 2024 5 pcs 118.00', '6 Mar 2024 −2 pcs −40.00', 'SUB_TOT_LABEL 3 78.00'],
  ],
  [
    'a returned line tells what it comes from',
    ...(['sales-return-report', stock, {}] as const),
    ['6 Mar 2024 saleReturn 2024-03-06 Anna Pen 2 20.00 – 40.00 – 40.00 4 Mar 2024 sale 2024-03-04 5 20.00'],
  ],
  [
    'a week over the turn of the year is one',
    ...(['expense-report', expenses, { groupBy: 'weekly' }] as const),
    ['29 Dec 2025 – 4 Jan 2026 195.00', 'fees 20.00', 'rent 175.00', 'SUB_TOT_LABEL 195.00'],
  ],
  [
    'months of an expense stand in their order',
    ...(['expense-report', expenses, { groupBy: 'monthly', expensesBy: 'byExpense' }] as const),
    [
      ...['fees 20.00', 'December 2025 20.00', 'rent 175.00', 'December 2025 100.00', 'January 2026 75.00'],
      'SUB_TOT_LABEL 195.00',
    ],
  ],
  [
    'every line of an expense stands by itself',
    ...(['detailed-expense-report', expenses, { expenseDetailsBy: 'byVoucher' }] as const),
    [
      ...['E1 120.00', 'E1 29 Dec 2025 rent DIRECT 100.00', 'E1 29 Dec 2025 fees INDIRECT 20.00', 'E2 75.00'],
      ...['E2 2 Jan 2026 rent DIRECT 50.00', 'E2 2 Jan 2026 rent DIRECT 25.00', 'SUB_TOT_LABEL 195.00'],
    ],
  ],
  [
    'of an order it says what is still to come, less than nothing where there was more',
    ...(['sale-order-report', orders, {}] as const),
    [...['Pen 18 3 pcs', 'Anna O1 4 Mar 2024 5 2 pcs', 'Anna O2 4 Mar 2024 3 3 pcs'], 'Anna O3 4 Mar 2024 10 −2 pcs'],
  ],
  [
    'or all orders of a customer together',
    ...(['sale-order-report', orders, { gathersSaleOrders: true }] as const),
    ['Pen 18 3 pcs', 'Anna 18 3 pcs'],
  ],
  [
    'taxes are told without what the authority gave back',
    ...(['tax-report', { journalList: taxed }, { groupBy: 'monthly' }] as const),
    ['March 2024 7.50'],
  ],
  [
    'a day book has both sides of each entry, and counts them',
    ...(['day-book-report', { journalList: taxed }, { from: '2024-03-04', to: '2024-03-04' }] as const),
    ['4 Mar 2024 PURCHASE tax 10.00', 'Bert 10.00', 'ENTRIES_IN_ALL 10.00 10.00'],
  ],
  [
    'money says where it came from and where it went',
    ...(['cash-flow-statement-report', { journalList: taxed }, { moneyAccounts: ['bank'] as string[] }] as const),
    ['OPENING_BALANCE 0.00', '30 Apr 2024 7.50 – 7.50', 'tax → bank 7.50'],
  ],
  [
    'a tax that is not charged any more stands where it was due',
    ...(['tax-report', taxedOnce, { groupBy: 'monthly', from: '2024-03-01', to: '2024-03-31' }] as const),
    ['March 2024 18.00 –'],
  ],
  [
    'and nowhere else',
    ...(['tax-report', taxedOnce, { groupBy: 'monthly', from: '2024-05-01', to: '2024-05-31' }] as const),
    ['May 2024 1.00'],
  ],
  ['whoever was only paid for an asset has no row', 'purchase-report', desk, { purchasesBy: 'bySupplier' }, []],
  ['a line that came back is not among the best', 'sale-by-product-report', broughtBack, {}, ['Pen 1 pcs 100.00 100']],
  [
    'an investment that was cashed in is named, and what moves between the own accounts is hidden with the transfers',
    'cash-flow-statement-report',
    sharesSold,
    { moneyAccounts: ['bank'], hasTransfers: false },
    ['OPENING_BALANCE 0.00', '4 Mar 2024 500.00 – 500.00', 'owner, fees → bank 500.00'],
  ],
  [
    'half a cent goes to the even one, also where a phone has written it',
    ...(['expense-report', { expenseList: [spent('E', '2024-03-04', ['rent', 0.125])] }, {}] as const),
    ['4 Mar 2024 0.12', 'rent 0.12', 'SUB_TOT_LABEL 0.12'],
  ],
  [
    'the five best, and all others together',
    ...(['sale-by-client-report', { accountList: buyers, saleList: bought }, {}] as const),
    [
      ...['buyer 500 500.00 32.26', 'buyer 400 400.00 25.81', 'buyer 300 300.00 19.35', 'buyer 200 200.00 12.9'],
      ...['buyer 100 100.00 6.45', 'OTHER 50.00 3.23', 'buyer 50 50.00 3.23'],
    ],
  ],
])('%s', (_, name, lists, filter, lines) => {
  keep(lists, {});
  expect(reads(name, filter)).toEqual(lines);
});

// Bert is a supplier by his account but counts as a customer here, since he bought for 100 and
// paid it. The 40 he gives back and the 118 that go to Anna are no payments for sales. With
// tracking on, the link ties the payment to its sale; without it the result has to be the same.
test.each([1, 0])('who buys has paid, whoever it is; what is given back was never paid (tracking %i)', (tracking) => {
  keep(both, {}, { invoicePaymentTracking: tracking });
  expect(reads('sale-payment-report', { salesBy: 'byClient', groupBy: 'monthly' })).toEqual([
    ...['Bert 100.00 100.00 100.00', 'March 2024 100.00 100.00 100.00', 'SUB_TOT_LABEL 100.00 100.00 100.00'],
  ]);
  // His 40 must not turn up as a payment below zero among the purchases either.
  expect(reads('purchase-report')).toEqual([]);
});

const march = { duration: 5, from: '2024-03-01', to: '2024-03-31' };

test('a line says what is taxable as its invoice does, and no quantity becomes nothing with few decimals', () => {
  // 0.25 × 161.02 − 1.65 is 38.605, which would be 38.60 if halves went to the even cent. The
  // invoice says 38.61, and the report has to follow it. With no decimals for quantities, 0.25
  // would round to 0, so it is shown in full.
  const line = goods('a', 0.25, 161.02, { discountAmount: 1.65, total: 38.61 });
  const saleList = [document(['sale', 'Anna'], '2024-03-04', 38.61, { saleProductList: [line] })];
  keep({ productList: [pen], saleList }, {}, { quantityRoundOff: 0 });
  expect(reads('detailed-sales-report')).toEqual([
    '4 Mar 2024 sale 2024-03-04 Anna Pen 0.25 161.02 1.65 38.61 – 38.61',
  ]);
});

// Rows have fields that can be read without the record's text, and these have to carry the other
// reports. Only what needs the text itself may come out empty.
test('a record whose text is damaged leaves its own rows empty, and no report', () => {
  const [voucher] = vouchers(['2024-03-04', 1, 'bank', 'sales', 9]);
  const saleList = ['2024-03-04', '2024-03-05'].map((day) =>
    document(['sale', 'Anna'], day, 9, { ...voucher, saleProductList: [pens(1, 9)] }),
  );
  const saleOrderList = [{ uniqueSaleOrderId: 'o', createDate: stampOf('2024-03-04') }];
  keep({ productList: [pen], saleList, saleOrderList, expenseList: [spent('E1', '2024-03-04', ['rent', 5])] }, {});
  // A second connection writes past the store, so nothing checks or follows the change.
  const file = new DatabaseSync(books.path);
  for (const store of ['expense', 'saleOrder', 'sale']) {
    // A lone brace is not valid JSON. The expense and the order are both damaged, and of the two
    // sales only the one of 4 March.
    file.exec(`UPDATE ${store} SET record = '{' WHERE key != 'sale 2024-03-05'`);
  }
  file.close();
  // The sale that can still be read has its full row; the damaged one leaves a row without any
  // text, and the report is made all the same.
  expect(reads('detailed-sales-report')).toEqual(['5 Mar 2024 sale 2024-03-05 Anna Pen 1 9.00 – 9.00 – 9.00', '']);
  expect(reads('invoice-wise-profit-loss', march).join()).toContain('4 Mar 2024');
  expect(reads('detailed-expense-report').join()).toContain('5.00');
  expect(reads('day-book-report').join()).toContain('9.00');
  expect(reads('cash-flow-statement-report', { moneyAccounts: ['bank'] }).join()).toContain('→ bank 9.00');
  const ledger = { account: 'bank', from: '', to: '', newestFirst: true, wording, view: { from: 0, to: 9 } };
  // The damaged sale must not stop the ledger either: the bank still shows a debit of 9 under the
  // title of a sale.
  expect(ledgerRows(reader, ledger)?.rows).toContainEqual(
    expect.objectContaining({ debit: 9, title: { say: 'SALE' } }),
  );
  expect(reader.recordedDays().first).toBe('2024-03-04');
});

// The books begin with 4 pens at 5. Sales of 2 and 1 leave 1, and the return of 2 makes 3, worth
// 15. The returned pens come in at their cost of 5, not at the 50 for which they were taken back.
test('what came back is worth what it had cost, under the name of its period; the list of stock is of today', () => {
  keep(broughtBack, {}, { inventoryEnable: true });
  expect(reads('inventory-valuation-report', march)).toEqual([
    'Pen 4 2 3 3 pcs 15.00',
    'March 2024',
    'SALE 4 Mar 2024 2 2 × 5.00 2 pcs 2 × 5.00 10.00',
    'SALE 5 Mar 2024 1 1 × 5.00 1 pcs 1 × 5.00 5.00',
    'SALE_RETURN 6 Mar 2024 2 2 × 5.00 3 pcs 3 × 5.00 15.00',
    'SUB_TOT_LABEL 15.00',
  ]);
});

// The only sale is in 2025, so 2024 has no movement at all. The product must still have its row,
// with 10 × 5 = 50 at the start and at the end.
test('a year in which nothing moved has the stock that the books began with', () => {
  const saleList = [document(['sale', 'Anna'], '2025-05-01', 9, { saleProductList: [goods('a', 1, 9)] })];
  keep(
    { productList: [{ ...pen, openingStockQty: 10, openingStockRate: 5 }], saleList },
    {},
    { inventoryEnable: true },
  );
  const year = { duration: 2, from: '2024-01-01', to: '2024-12-31' };
  expect(reads('inventory-valuation-report/year-wise', year)[0]).toBe('Pen 10 – 50.00 10 5.00 – – 10 pcs 50.00');
});

// Seventy products are more than the sixty that `mostOpen` allows, so the groups start closed and
// only headings are needed. These have to agree with the ones that come from the full table.
test('the headings of a long report are the same before its rows are made', () => {
  const names = Array.from({ length: 70 }, (_, place) => `thing ${place}`);
  const lines = names.map((uniqueKeyFKProduct, place) => ({
    uniqueKeyFKProduct,
    qty: 1,
    baseRate: place,
    total: place,
  }));
  // The totals of the lines are 0 to 69, which add up to 69 × 70 / 2 = 2,415. The vouchers carry
  // the same sum, so figures by product and figures by account agree.
  const [bought, sold] = vouchers(['2024-03-04', 2, 'goods', 'bank', 2415], ['2024-03-05', 1, 'bank', 'sales', 2415]);
  keep(
    {
      productList: names.map((name) => ({ ...pen, uniqueKeyProduct: name, productName: name, openingStockQty: 1 })),
      purchaseList: [document(['purchase', 'Bert'], '2024-03-04', 2415, { ...bought, purchaseProductList: lines })],
      saleList: [document(['sale', 'Anna'], '2024-03-05', 2415, { ...sold, saleProductList: lines })],
    },
    {},
    { inventoryEnable: true },
  );
  for (const report of ['profit-loss/1', 'profit-loss/2', 'balance-sheet'] as const) {
    // One prepared report answers all three questions, so the later ones may use what the first
    // has left behind.
    const prepared = new PreparedReport(reader, () => undefined, reportNamed);
    const shown = (...turned: string[]) =>
      prepared.part({ report, filter: usualFilter(), wording, view: { from: 0, to: 99 }, turned });
    const closed = shown();
    expect(closed.found).toBeLessThan(30);
    // No group is called 'nothing', so turning it opens none, and the answer has to equal the
    // closed one in every field.
    expect(closed).toEqual(shown('nothing'));
    // '*' opens all groups, and then every one of the seventy products has a row.
    expect(shown('*').found).toBeGreaterThan(70);
  }
});

test('products of one name keep their places when one of them is changed', () => {
  // The key is made of the product alone, so a second loss of the same product replaces the first
  // and does not add to it.
  const lose = (product: string, physicalStock: number): RecordLists => ({
    reconcileList: [
      {
        uniqueKeyReconcileEntity: `loss of ${product}`,
        uniqueKeyProductEntity: product,
        createdDate: stampOf('2024-03-05'),
        type: 88,
        physicalStock,
      },
    ],
  });
  const productList = ['one', 'other'].map((key) => ({ ...pen, uniqueKeyProduct: key, openingStockQty: 9 }));
  keep({ productList }, {}, { inventoryEnable: true });
  // Both products are called Pen, and only the lost quantities, 1 and 2, tell their rows apart.
  for (const [place, product] of ['one', 'other'].entries()) books.storeMultipleDataToDB(lose(product, place + 1));
  // Pens may have rows in other sections too; the losses are taken as the last two.
  const lost = () =>
    reads('profit-loss/1')
      .filter((row) => row.startsWith('Pen'))
      .slice(-2);
  reader.refresh();
  expect(lost()).toEqual(['Pen 1 pcs 0.00', 'Pen 2 pcs 0.00']);
  books.storeMultipleDataToDB(lose('one', 3));
  // Only the changed product is named, unlike the full refresh before. Its row has to show 3 and
  // still stand first, which an order by name alone could not promise.
  reader.refresh([], ['one']);
  expect(lost()).toEqual(['Pen 3 pcs 0.00', 'Pen 2 pcs 0.00']);
});

test('profit day by day, with what was earned beside it', () => {
  // The last voucher lies one day after March. It has to stay out of every March figure and raises
  // the profit of the year from 365 to 372.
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
  // The first day makes 1,000 − 100 − 400 − 50 = 450 and the second 200 − 300 = −100. Interest and
  // fees are not in the rows of the days, only below the total: 350 + 20 − 5 = 365. Days with
  // nothing in the columns, such as 31 March, get no row.
  expect(reads('profit-loss-date-wise-cogs', { ...march, groupBy: 'daily' })).toEqual([
    '4 Mar 2024 1,000.00 100.00 400.00 50.00 450.00',
    '5 Mar 2024 200.00 – 300.00 – −100.00',
    'SUB_TOT_LABEL 1,200.00 100.00 700.00 50.00 350.00',
    'OTHER_INCOME_ADDED 20.00',
    'INDIRECT_EXPENSES_TAKEN 5.00',
    'NET_PROFIT 365.00',
  ]);
  // The same 365 as by days, this time by account. The vouchers have no lines of goods, so their
  // amounts stand under WITHOUT_PRODUCTS. The dash at the end of each line is the second column,
  // which is empty.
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
  // For a whole year the second column falls away, so the line ends with its figure and not with a
  // dash.
  const year = { duration: 3, from: '2024-01-01', to: '2024-12-31' };
  expect(reads('profit-loss/1', year), 'There were no books the year before').toContain('NET_PROFIT 372.00');
  // The view asks only for the first rows, but the last row returned still has to be the net
  // profit.
  const atGlance = reads('profit-loss/1', year, { from: 0, to: 2 });
  expect(atGlance.at(-1), 'What it all comes to is there without scrolling').toBe('NET_PROFIT 372.00');
  // This report has one column more: 1,200 − 100 − 700 = 400 before the expenses of 50, then 350.
  const byStock = reads('profit-loss-date-wise-closing-stock', { ...march, groupBy: 'monthly' });
  expect(byStock[0], 'with the profit before expenses').toBe('March 2024 1,200.00 100.00 700.00 400.00 50.00 350.00');
});

// The books are empty, so this checks that sections stay when they have nothing to show. Opening
// and closing stock take the places 5 and 6 in the second report, which moves other income from 5
// to 7.
test.each([
  ['profit-loss/1', 5, ['3 PURCHASES_TAKEN', '4 EXPENSES_TAKEN']],
  ['profit-loss/2', 7, ['3 PURCHASES_TAKEN', '4 EXPENSES_TAKEN', '5 OPENING_STOCK_TAKEN', '6 CLOSING_STOCK_ADDED']],
] as const)('in a workbook %s has its numbers and all of its sections', (name, next, costs) => {
  keep({}, {}, { inventoryEnable: name === 'profit-loss/2' });
  // Made by the report itself, as a workbook needs all rows and no view or closed groups.
  const { rows } = reportNamed(name).make(reader, { filter: usualFilter(), wording });
  const sections = rows.filter(({ place }) => place);
  expect(sections.map((row) => `${row.place} ${(row['name'] as Said).say}`)).toEqual([
    ...['1 SALES_ADDED', '2 SALE_RETURNS_TAKEN', ...costs],
    ...[`${next} OTHER_INCOME_ADDED`, `${next + 1} INDIRECT_EXPENSES_TAKEN`],
  ]);
  // Only the returns are marked as spare, and a quantity stands in the rows of sections and in no
  // others.
  expect(sections.filter(({ isSpare }) => isSpare)).toMatchObject([{ place: 2 }]);
  expect(rows.filter(({ qty }) => qty)).toHaveLength(sections.length);
});

// Without an end to its period the sheet needs a day. It is that of the last record, and a loss of
// stock counts as much as a voucher; with no records at all it is today.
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
  // The loss in May is later than the voucher, so the first day stays 4 March. In new books it is
  // ''.
  expect(reader.recordedDays().first, 'nobody steps back further').toBe(lists.journalList ? '2024-03-04' : '');
});

test('a month with nothing but returned goods has earned what they had cost, and the sheet balances', () => {
  // No sale and no purchase comes before. The 50 lower the cost of goods below zero, and the 9 of
  // tax count as well because the tax account is of the `lost` kind: 59 profit against 59 in the
  // bank.
  keep({ journalList: vouchers(['2024-03-04', 27, 'bank', 'goods', 50], ['2024-03-04', 27, 'bank', 'tax', 9]) }, {});
  expect(reads('profit-loss/1', march)).toContain('NET_PROFIT 59.00 –');
  expect(reads('balance-sheet').filter((line) => line.startsWith('TOTAL'))).toEqual(['TOTAL 59.00', 'TOTAL 59.00']);
});

test('what the organisation shows on the other side is taken away there, and the sheet still balances', () => {
  const bank = balanceSheetSubCategory(1).find(({ nameOfSubCategoryChild: name }) => name === 'Cash/Bank')!;
  const [debts] = builtInCategories(2, 1);
  // A copy with another parent, so Cash/Bank now stands below the first of the liabilities.
  const moved = { ...bank, uniqueKeyFKSubCategory: debts.uniqueKeyCategory };
  keep(
    {
      balanceSheetSubCategoryChildList: [{ ...moved }],
      journalList: vouchers(['2024-03-04', 10, 'bank', 'owner', 30]),
    },
    {},
  );
  // The bank holds 30, which is an asset and so shows as −30 among the liabilities. With the
  // owner's 30 that side comes to 0, the same as the assets that have nothing left.
  expect(reads('balance-sheet')).toEqual([
    ...['ASSETS', 'TOTAL 0.00', 'LIABILITIES'],
    ...['CURRENT_LIABILITIES −30.00', 'CASH_BANK −30.00', 'bank −30.00'],
    ...['OWNERS_EQUITY 30.00', 'OWNERS_EQUITY 30.00', 'owner 30.00', 'TOTAL 0.00'],
  ]);
});

test('income, costs and lost taxes from before the books began are profit that was kept', () => {
  // Kept from before are 500 − 120.50 − 18 = 361.50. The bank opens with just that, so the
  // openings balance and no difference gets in the way.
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
    // The bank opens with 50 and gets 30 and loses 100 by the 5th: 50 + 30 − 100 = −20, shown as
    // 20 Cr. The 1,000 of the 6th must not count yet.
    expect(reads('trial-balance', { asOn: '2024-03-05' })).toContain('bank 50.00 Dr 30.00 100.00 20.00 Cr');
    // Before the first voucher the closing balance is the opening one.
    expect(reads('trial-balance', { asOn: '2024-03-03' })).toContain('bank 50.00 Dr – – 50.00 Dr');
  });

  test('says by how much the openings differ, the stock among them, and leads to where that is mended', () => {
    const product = { enableInvoice: true, enable: 0, createdDate: stampOf(firstDay), openingStockRate: 2.125 };
    // The place in the list serves as `enable`, so `shelf` has 0 and is in use, while `gone` has 1
    // and is not.
    const productList = ['shelf', 'gone'].map((key, enable) => ({
      ...product,
      uniqueKeyProduct: key,
      productName: key,
      openingStockQty: 1,
      enable,
    }));
    keep({ productList }, { bank: 50 }, { inventoryEnable: true });
    const question = { filter: { ...usualFilter(), singleMaxDate: '2024-03-05' }, wording };
    for (const name of ['trial-balance', 'balance-sheet'] as const) {
      // 50 in the bank and one shelf at 2.125 make 52.125, told as 52.12 with the half cent going
      // to the even one. The stock of `gone` is left out; with it the sum would be 54.25.
      expect(reportNamed(name).make(reader, question).remark).toMatchObject({
        of: { amount: '$ 52.12' },
        address: `/reports/${name}/fix-opening-balance`,
      });
    }
    expect(reads('trial-balance')).toContain('shelf 2.12 Dr – – 2.12 Dr');
  });

  // The first differs by 6,665 − 200 = 6,465. The second and third have 200 less than they should:
  // 6,665 − 6,465 − 400 and 500 − 500 − 200, earlier income counting like the owner's money. In
  // the last, 300 is owed and only 100 is there, which makes 200; the owner's 50 is not part of
  // that sum.
  test.each<[string, Record<string, number>, say: string, amount: string]>([
    ['nobody has said whose it was', { bank: 6665, Bert: -200 }, 'OPENING_HAD_MORE', '6,465.00'],
    ['a debt came after the owner’s money', { bank: 6665, owner: -6465, Bert: -400 }, 'OPENING_LEFT_LESS', '200.00'],
    ['or after what was earned before', { bank: 500, sales: -500, Bert: -200 }, 'OPENING_LEFT_LESS', '200.00'],
    ['more was owed than there was', { bank: 100, owner: -50, Bert: -300 }, 'OPENING_OWED_MORE', '200.00'],
  ])('says what is missing of the openings: %s', (_, openings, say, amount) => {
    keep({}, openings);
    const question = { filter: usualFilter(), wording };
    for (const name of ['trial-balance', 'balance-sheet'] as const) {
      expect(reportNamed(name).make(reader, question).remark).toMatchObject({ say, of: { amount: `$ ${amount}` } });
    }
  });
});

test.each([
  ['what is still open, by its age', 1, ['Anna 500.00 – 70.00 570.00', 'SUB_TOT_LABEL 500.00 – 70.00 570.00']],
  ['whoever does not link payments', 0, ['Anna 1,000.00 – 70.00 1,070.00', 'SUB_TOT_LABEL 1,000.00 – 70.00 1,070.00']],
])('%s', (_, invoicePaymentTracking, lines) => {
  // Both links point to today's sale, so this key has to be written just as `document` makes it.
  const link = { uniqueKeyClientAccountEntity: 'Anna', uniqueKeyLinkWithAccountEntity: `sale ${today()}`, linkType: 0 };
  // The sale dated tomorrow is not due to anybody yet, and its 9 must not appear in either case.
  const saleList = [
    document(['sale', 'Anna'], today(), 1000),
    document(['sale', 'Anna'], addDays(today(), -60), 70),
    document(['sale', 'Anna'], addDays(today(), 1), 9),
  ];
  // One link comes from the payment and one from the return. With tracking on, today's sale has
  // 1,000 − 300 − 200 = 500 open. With it off the links are not looked at, and the full 1,000
  // stays.
  const paymentLinkList = [
    { ...link, uniqueKeyLink: 'l', uniqueKeyFKPaymentEntity: 'p', transactionLinkType: 1, amount: 300 },
    {
      ...link,
      uniqueKeyLink: 'm',
      uniqueKeyFKPaymentEntity: `saleReturn ${today()}`,
      transactionLinkType: 2,
      amount: 200,
    },
  ];
  const saleReturnList = [document(['saleReturn', 'Anna'], today(), 200)];
  const paymentList = [paid('p', 'Anna', today(), 300)];
  keep({ saleList, saleReturnList, paymentList, paymentLinkList }, {}, { invoicePaymentTracking });
  expect(reads('invoice-aging-sales-report')).toEqual(lines);
});

// In stock are 10 at 5 and then 10 at 8. Selling 12 takes the older ones first: 10 × 5 + 2 × 8 =
// 66, which leaves 180 − 66 = 114 of profit.
test('what a product has earned, with the cost of what came first', () => {
  const [bought, sold] = vouchers(['2024-01-10', 2, 'goods', 'bank', 80], ['2024-01-20', 1, 'bank', 'sales', 180]);
  // These come from a second call of `vouchers`, which numbers from v0 again like the purchase and
  // the sale, so their ledger keys are changed to keep all five apart.
  const beside = vouchers(
    ['2024-01-21', 3, 'rent', 'bank', 20],
    ['2024-01-21', 22, 'bank', 'interest', 5],
    ['2024-01-21', 3, 'fees', 'bank', 10],
  ).map((row) => ({ ...row, ledgerEntity: { ...row['ledgerEntity'], uniqueKeyLedger: `${row['uniqueKey']} beside` } }));
  const lines = (qty: number, rate: number) => [pens(qty, qty * rate, { baseRate: rate })];
  keep(
    {
      productList: [{ ...pen, openingStockQty: 10, openingStockRate: 5 }],
      purchaseList: [
        document(['purchase', 'Bert'], '2024-01-10', 80, { ...bought, purchaseProductList: lines(10, 8) }),
      ],
      saleList: [document(['sale', 'Anna'], '2024-01-20', 180, { ...sold, saleProductList: lines(12, 15) })],
      journalList: beside,
    },
    {},
    { inventoryEnable: true },
  );
  // The same ending for all three reports, whichever way the 114 is split: less 20 of rent is 94,
  // plus 5 of interest and less 10 of fees is 89.
  const ending = [
    ...['SUB_TOT_LABEL 180.00 66.00 114.00', 'EXPENSES_TAKEN 20.00', 'GROSS_PROFIT 94.00', 'OTHER_INCOME_ADDED 5.00'],
    ...['INDIRECT_EXPENSES_TAKEN 10.00', 'NET_PROFIT 89.00'],
  ];
  expect(reads('product-wise-profit-loss')).toEqual(['Pen 180.00 66.00 114.00', ...ending]);
  expect(reads('client-wise-profit-loss')).toEqual(['Anna 180.00 66.00 114.00', ...ending]);
  expect(reads('invoice-wise-profit-loss')).toEqual([
    'sale 2024-01-20 20 Jan 2024 Anna 180.00 66.00 114.00',
    ...ending,
  ]);
  // Every movement shows the layers that are left. After the sale only the newer ones remain, 8 ×
  // 8 = 64.
  expect(reads('inventory-valuation-report')).toEqual([
    'Pen 10 10 12 8 pcs 64.00',
    'OPENING_STOCK 1 Jan 2024 10 10 × 5.00 10 pcs 10 × 5.00 50.00',
    'PURCHASE 10 Jan 2024 10 10 × 8.00 20 pcs 10 × 5.00 + 10 × 8.00 130.00',
    'SALE 20 Jan 2024 12 10 × 5.00 + 2 × 8.00 8 pcs 8 × 8.00 64.00',
    'SUB_TOT_LABEL 64.00',
  ]);
  // This report goes by the average and not by what came first: (50 + 80) / 20 = 6.50, so 12 cost
  // 78 and the 8 left are worth 52, not 64.
  expect(reads('inventory-valuation-report/product-wise')).toEqual([
    'Pen 8 pcs 52.00',
    '2024 10 10 130.00 20 6.50 12 78.00 8 pcs 52.00',
    'SUB_TOT_LABEL 52.00',
  ]);
});

// The purchase of 5 March is in the same week as the sale of 7 March, but before the period begins
// on the 6th.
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
  // The sale's ledger gets a key of its own, since it would otherwise be v0 like that of the
  // purchase.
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
  // The row keeps the name of the whole week but counts from the 6th only. The 80 spent on the 5th
  // and the stock it brought must both stay out, which leaves the 5 of the sale as profit.
  expect(reads('profit-loss-date-wise-cogs', cut)[0]).toMatch(/^4\s–\s10 Mar 2024 5.00 – – 5.00$/);
  expect(reads('profit-loss/2', cut)).toContain('NET_PROFIT 5.00 –');
});

test('who has sold more than there was is told so, and goods without a record of their own keep their name', () => {
  // Its 54 is what the two lines come to, 40 for the shelves and 14 for the chairs.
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
  // Counting the chairs leaves a stock record for goods that have no product record. Their name is
  // found only in the line of the sale.
  const reconcileList = [{ uniqueKeyReconcileEntity: 'r', ...counted }];
  keep({ productList, saleList, reconcileList }, {}, { inventoryEnable: true });
  expect(reads('profit-loss/1', march)).toContain('Ghost chair 2 14.00 –');
  const question = { filter: { ...usualFilter(), ...march, groupBy: 'daily' as const }, wording };
  // Five shelves were sold and none had ever come in. Both reports have to say so, and `toEqual`
  // also makes sure that the remark has no address and nothing else beside it.
  for (const name of ['profit-loss/1', 'profit-loss-date-wise-cogs'] as const) {
    expect(reportNamed(name).make(reader, question).remark, name).toEqual({ say: 'STOCK_WAS_SHORT' });
  }
});
