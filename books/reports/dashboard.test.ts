/*
 * Tests the figures of the dashboard on books that are set up anew before each test. Small makers
 * build rows together with the vouchers that post them, in whole units of money and not in cents.
 * The cases of the table store some records, refresh the reader and compare a part of the
 * dashboard. The last test asks the lists for the same spans instead of naming most sums, and then
 * compares the facts that followed each change with facts made from scratch.
 */
import { beforeEach, expect, test } from 'vitest';
import type { RecordLists, Row } from '../../protocol/rows.ts';
import { newAccount, newOpeningBalance } from '../core/accounts/accounts.ts';
import { stampOf, type Day } from '../core/days/days.ts';
import { defaultDeviceSettings } from '../core/settings/settings.ts';
import type { Wording } from '../core/tables/table.ts';
import { Lists, type ListName } from '../lists/lists.ts';
import { everything } from '../lists/prepared-list.ts';
import { credit, debit, type Side } from '../records/record-types.ts';
import type { StoredBooks } from '../store/stored-books.ts';
import type { Reader } from '../store/reader.ts';
import { dashboard, profitFigures, type Dashboard } from './dashboard.ts';
import { booksOnDisk } from '../store/testing.ts';

const wording: Wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };

/**
 * The sign of `opening` chooses the side: -15 becomes a credit of 15, and 0 adds no opening
 * balance here. The key is the name as well, so expectations can say `till`. `more` comes last and
 * wins over what is before it.
 */
const account = (accountType: number, key: string, opening = 0, more: Row = {}): Row => ({
  ...newAccount({ accountType, nameOfAccount: key, orgId: 1, uniqueKeyOfAccount: key }),
  ...(opening && {
    accountOpeningBalance: newOpeningBalance({
      uniqueKeyAccountEntity: key,
      createDate: stampOf('2026-01-01'),
      openingBalance: Math.abs(opening),
      crDrType: opening > 0 ? debit : credit,
    }),
  }),
  ...more,
});

/** A voucher that moves an amount from one account to another, and whatever else. */
const posts = (day: Day, ledgerType: number, lines: [string, Side, number][]) => ({
  createDate: stampOf(day),
  ledgerEntity: {
    uniqueKeyLedger: `${day} ${JSON.stringify(lines)}`,
    createDate: stampOf(day),
    ledgerType,
    ledgerDetailList: lines.map(([uniqueKeyAccount, drCrType, amount]) => ({ uniqueKeyAccount, drCrType, amount })),
  },
});
/**
 * The customer owes the whole amount, and the tax is part of it: 118 with a tax of 18 credits 100
 * to `sales` and 18 to `vat`.
 */
const sale = (key: string, day: Day, amount: number, tax = 0): Row => ({
  uniqueKeySales: key,
  amount,
  uniqueKeyFKAccount: 'cafe',
  ...posts(day, 1, [
    ['cafe', debit, amount],
    ['vat', credit, tax],
    ['sales', credit, amount - tax],
  ]),
});
/**
 * The mirror of a sale: 140 with a tax of 33 owes the mill 140, and debits 107 to `purchases` and
 * 33 to `input vat`.
 */
const purchase = (key: string, day: Day, amount: number, tax = 0): Row => ({
  uniqueKeyPurchase: key,
  amount,
  uniqueKeyFKAccount: 'mill',
  ...posts(day, 2, [
    ['mill', credit, amount],
    ['input vat', debit, tax],
    ['purchases', debit, amount - tax],
  ]),
});
/**
 * The sign tells the direction: 150 comes from the cafe into the bank, -9 goes from the bank to
 * the mill. Record and voucher hold the amount without its sign.
 */
const payment = (key: string, day: Day, amount: number): Row => ({
  uniqueKeyPayment: key,
  amount: Math.abs(amount),
  crDrType: amount > 0 ? 1 : 2,
  dateOfPayment: stampOf(day),
  device_modified_on: 0,
  ...posts(day, 5, [
    ['bank', amount > 0 ? debit : credit, Math.abs(amount)],
    [amount > 0 ? 'cafe' : 'mill', amount > 0 ? credit : debit, Math.abs(amount)],
  ]),
});
/** Sales tax settled with tax on purchases (11), or with money (12). */
const settledTax = (key: string, day: Day, ledgerType: 11 | 12, amount: number): Row => ({
  uniqueKeyTaxTransaction: key,
  createdDate: stampOf(day),
  ...posts(day, ledgerType, [
    ['vat', debit, amount],
    [ledgerType === 11 ? 'input vat' : 'bank', credit, amount],
  ]),
});
/**
 * The key is made of both ends, so a link can be deleted by name, as `p2 s3` is below.
 */
const link = (from: string, to: string, amount: number): Row => ({
  uniqueKeyLink: `${from} ${to}`,
  uniqueKeyFKPaymentEntity: from,
  uniqueKeyLinkWithAccountEntity: to,
  amount,
});
/**
 * The till pays the sum of all lines, which keeps both sides of the voucher equal: 100, 18 and 20
 * make 138.
 */
const spent = (key: string, day: Day, lines: [string, number][]): Row => ({
  uniqueKeyExpensesEntity: key,
  amount: lines.reduce((sum, [, amount]) => sum + amount, 0),
  expenseChildList: [],
  ...posts(day, 3, [
    ...lines.map(([on, amount]): [string, Side, number] => [on, debit, amount]),
    ['till', credit, lines.reduce((sum, [, amount]) => sum + amount, 0)],
  ]),
});
/**
 * An order has one line, whose key deliveries have to repeat. `more` can replace the status of 1,
 * as for the cancelled order, whose 30 still count in the total of 180.
 */
const order = (key: string, day: Day, amount: number, qty: number, more: Row = {}): Row => ({
  uniqueSaleOrderId: key,
  createDate: stampOf(day),
  amount,
  orderStatus: 1,
  orderProductList: [{ uniqueKeySOProdEntity: `${key} line`, qty }],
  ...more,
});
/**
 * One of two delivered leaves `o1` pending, two of two complete `o2`. The key holds order and
 * quantity, so two equal deliveries of one order would share it.
 */
const delivery = (of: string, soldQuantity: number): Row => ({
  uniqueSOMappingId: `${of} ${soldQuantity}`,
  uniqueKeySales: 's1',
  uniqueSaleOrderId: of,
  soldQuantity,
  uniqueOrderLineItemId: `${of} line`,
});
/**
 * `uniqueFKSales` alone does not approve an estimate: `c` names an invoice that is not there and
 * stays pending, while `d` is found through the sale that names it.
 */
const estimate = (uniqueEstimateId: string, day: Day, amount: number, uniqueFKSales: string | null = null): Row => ({
  uniqueEstimateId,
  createDate: stampOf(day),
  amount,
  uniqueFKSales,
  productList: [],
});

/**
 * These opening balances are part of what the cases expect. After a sale of 50 and a payment of
 * 150 the cafe stands at 80 + 50 - 150 = -20, which with the 15 of the school and the 60 of the
 * mill makes the 95 owed.
 */
const accounts = [
  account(1, 'sales'),
  account(3, 'purchases'),
  account(5, 'rent'),
  account(9, 'interest'),
  account(7, 'bank', 500),
  account(11, 'till', 100),
  account(8, 'vat', -5, { taxDetailEntity: { taxType: 1 } }),
  account(8, 'input vat', 0, { taxDetailEntity: { taxType: 2, taxCredit: 1 } }),
  account(8, 'road tax', 0, { taxDetailEntity: { taxType: 2, taxCredit: 0 } }),
  account(12, 'cafe', 80),
  // Another device has deleted it; what is owed stays owed.
  account(12, 'school', -15, { enable: 1 }),
  account(13, 'mill', -60),
];

let books: StoredBooks;
/**
 * It is opened before a test stores its records, so each test refreshes it before asking.
 */
let reader: Reader;

// The function returned at the end is run by Vitest after each test and closes the disk. The books
// start on the first of January 2026, which is why a purchase of the day before does not count.
beforeEach(() => {
  const disk = booksOnDisk();
  ({ books } = disk);
  const settings = { ...defaultDeviceSettings(0), bookKeepingStartDate: stampOf('2026-01-01') };
  books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify(settings) }));
  books.storeMultipleDataToDB({ accountList: accounts });
  reader = disk.read();
  return disk.close;
});

/**
 * March leaves 326 - 145 = 181 of tax, which is paid in April, and April itself brings 8 - 2 = 6.
 * Of all time, the 5 from the opening balance are added: 339 collected, less 147 and less 181,
 * leaves 11.
 */
const settledQuarter: RecordLists = {
  saleList: [sale('s1', '2026-03-03', 1900, 326), sale('s2', '2026-04-03', 50, 8)],
  purchaseList: [purchase('b1', '2026-03-04', 900, 145), purchase('b2', '2026-04-04', 12, 2)],
  taxTransactionList: [settledTax('t1', '2026-04-20', 11, 145), settledTax('t2', '2026-04-20', 12, 181)],
};
const april = { from: '2026-04-01', to: '2026-04-30' };
/**
 * With this span taxes also take in the opening balances and what was settled; with `april` they
 * do not.
 */
const always = { from: '', to: '' } as const;

// Each case has a title, the records to store, the span and the figures it is about. In the first,
// 100 + 50.1 - 20 makes 130.1; 40 of `s1` and all of `s2` are open, so 90.1 is unpaid and 40 paid.
// The sale of the first of May is outside.
test.each<[string, RecordLists, typeof april | typeof always, Partial<Dashboard>]>([
  [
    'what came back is taken off, and what no link has settled is unpaid, by both ends of the period',
    {
      saleList: [sale('s1', '2026-04-01', 100), sale('s2', '2026-04-30', 50.1), sale('s3', '2026-05-01', 7)],
      saleReturnList: [{ uniqueKeySalesReturn: 'r1', createDate: stampOf('2026-04-12'), amount: 20 }],
      paymentList: [{ uniqueKeyPayment: 'p1', amount: 40 }],
      paymentLinkList: [link('p1', 's1', 40), link('s1', 'r1', 20)],
    },
    april,
    { sales: { total: 130.1, paid: 40, unpaid: 90.1 } },
  ],
  [
    'what is older than the books does not count',
    { purchaseList: [purchase('b1', '2025-12-31', 30), purchase('b2', '2026-01-01', 12)] },
    always,
    { purchases: { total: 12, paid: 0, unpaid: 12 } },
  ],
  [
    'money that came in and money that went out',
    {
      paymentList: [
        payment('p1', '2026-04-03', 0.1),
        payment('p2', '2026-04-03', 0.2),
        payment('p3', '2026-04-04', -9),
      ],
    },
    april,
    { payments: { received: 0.3, paid: 9 } },
  ],
  [
    'a customer who has paid ahead is owed something; what is later does not count yet',
    {
      saleList: [sale('s1', '2026-03-03', 50), sale('s2', '2026-05-01', 1000)],
      paymentList: [payment('p1', '2026-04-03', 150)],
    },
    april,
    {
      owed: { byCustomers: 0, toSuppliers: 95 },
      money: [
        { name: 'till', amount: 100 },
        { name: 'bank', amount: 650 },
      ],
    },
  ],
  [
    'a tax that nobody gives back is an expense like those it was paid on; the largest comes first',
    {
      expenseList: [
        spent('e1', '2026-04-03', [
          ['rent', 100],
          ['road tax', 18],
          ['interest', 20],
        ]),
      ],
    },
    april,
    {
      expenses: {
        total: 138,
        rows: [
          { name: 'rent', amount: 100 },
          { name: 'interest', amount: 20 },
          { name: 'road tax', amount: 18 },
        ],
      },
      tax: { collected: 0, input: 0, settled: 0, due: 0 },
    },
  ],
  [
    'of a period only its own taxes count',
    { saleList: [sale('s1', '2026-04-03', 118, 18)], purchaseList: [purchase('b1', '2026-03-03', 140, 33)] },
    april,
    { tax: { collected: 18, input: 0, settled: 0, due: 18 } },
  ],
  [
    'of all time also what was owed before; more tax paid than collected comes back',
    { saleList: [sale('s1', '2026-04-03', 118, 18)], purchaseList: [purchase('b1', '2026-03-03', 140, 33)] },
    always,
    { tax: { collected: 23, input: 33, settled: 0, due: -10 } },
  ],
  [
    'what was claimed or paid to the authority in a period is neither collected nor paid on purchases',
    settledQuarter,
    april,
    { tax: { collected: 8, input: 2, settled: 0, due: 6 } },
  ],
  [
    'of all time what was paid to the authority is no longer due',
    settledQuarter,
    always,
    { tax: { collected: 339, input: 147, settled: 181, due: 11 } },
  ],
  [
    'orders are done when every line is delivered; cancelled ones only count in the total',
    {
      saleOrderList: [
        order('o1', '2026-04-03', 100, 2),
        order('o2', '2026-04-04', 50, 2),
        order('o3', '2026-04-05', 30, 1, { orderStatus: 5 }),
        order('o4', '2026-05-01', 9, 1),
      ],
      orderSaleMappingList: [delivery('o1', 1), delivery('o2', 2)],
    },
    april,
    { saleOrders: { total: 180, pending: 1, completed: 1 } },
  ],
  [
    'an estimate is approved as long as there is an invoice that was made of it',
    {
      estimateList: [
        estimate('a', '2026-04-30', 250, 's1'),
        estimate('b', '2026-04-01', 40),
        estimate('c', '2026-04-01', 7, 'gone'),
        estimate('d', '2026-04-01', 30, 'gone'),
      ],
      saleList: [sale('s1', '2026-04-30', 250), { ...sale('s2', '2026-04-30', 30), uniqueFKEstimate: 'd' }],
    },
    april,
    { estimates: { pending: { count: 2, total: 47 }, approved: { count: 2, total: 280 } } },
  ],
])('%s', (_, records, span, expected) => {
  const saved = books.storeMultipleDataToDB(records);
  // Records that were refused would otherwise show up only as wrong figures.
  expect(saved).toMatchObject({ status: 200 });
  reader.refresh();
  // Figures that a case does not name are not compared, but a list of rows has to have the same
  // length.
  expect(dashboard(reader, { ...span, wording })).toMatchObject(expected);
});

test('each card says what the list behind it comes to, also after changes and deletions', () => {
  // The days lie on both sides of the beginning of April, within it and after it, so a span that
  // is off by one day changes the sums.
  const days = ['2026-02-10', '2026-03-31', '2026-04-01', '2026-04-17', '2026-05-02'];
  const each = <Made>(make: (day: Day, place: number) => Made) => days.map(make);
  books.storeMultipleDataToDB({
    saleList: each((day, place) => sale(`s${place}`, day, 10 * place + 0.35)),
    saleReturnList: [{ uniqueKeySalesReturn: 'r', createDate: stampOf(days[3]), amount: 7 }],
    purchaseList: each((day, place) => purchase(`b${place}`, day, 5 * place + 1)),
    paymentList: each((day, place) => payment(`p${place}`, day, place % 2 ? -3 : 8)),
    paymentLinkList: [link('p0', 's1', 8), link('p2', 's3', 2), link('p1', 'b3', 3)],
    saleOrderList: each((day, place) => order(`o${place}`, day, place, 3)),
    orderSaleMappingList: [delivery('o1', 3), delivery('o2', 1), delivery('o3', 3)],
    estimateList: each((day, place) => estimate(`e${place}`, day, 10, `s${place}`)),
  });
  // The first argument stores rows under keys that exist already, the second deletes. `s1` moves
  // from March into April, and `o1` now wants 4 of which 3 are delivered.
  books.storeMultipleDataToDB(
    { saleList: [sale('s1', '2026-04-20', 99)], saleOrderList: [order('o1', '2026-04-02', 44, 4)] },
    { saleIdList: ['s4'], paymentLinkIdList: ['p2 s3'], orderSaleMappingIdList: ['o3 3'] },
  );
  reader.refresh();

  const lists = new Lists(reader);
  for (const span of [april, always]) {
    const of = (list: ListName, part = '') =>
      lists.rows({ list, query: { ...everything, ...span, part }, wording, from: 0, to: 99 });
    const figures = dashboard(reader, { ...span, wording });
    for (const name of ['sales', 'purchases'] as const) {
      const { total, unpaid } = figures[name];
      // `toEqual` allows no further sums, so the list has to come to just these two.
      expect(of(name).sums).toEqual({ grandTotal: total, balance: unpaid });
    }
    expect(of('payments', '1').sums).toMatchObject({ amount: figures.payments.received });
    expect(of('payments', '2').sums).toMatchObject({ amount: figures.payments.paid });
    expect(of('saleOrders', '1').found).toBe(figures.saleOrders.pending);
    expect(of('saleOrders', '2').found).toBe(figures.saleOrders.completed);
    expect(of('saleOrders').sums).toEqual({ grandTotal: figures.saleOrders.total });
    // The invoice of one has gone.
    expect(of('estimates').found).toBe(figures.estimates.approved.count + figures.estimates.pending.count);
    // `e4` of the second of May was made into `s4`, which is deleted, so it is pending again, but
    // outside April.
    expect(figures.estimates.pending.count).toBe(span === april ? 0 : 1);
    const profit = profitFigures(reader, span);
    // The dashboard has in one total what the profit figures keep apart.
    expect(profit.expenses + profit.otherExpenses).toBe(figures.expenses.total);
  }
  // Taken before the facts are made anew, or there would be nothing to compare them with.
  const followed = books.facts.dump();
  books.facts.makeAnew();
  expect(books.facts.dump()).toEqual(followed);
});
