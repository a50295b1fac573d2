import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { Row } from '../../protocol/rows.ts';
import { newAccount, newOpeningBalance, type Account } from '../core/accounts/accounts.ts';
import { addDays, dayNumber, stampOf, type Day } from '../core/days/days.ts';
import { getDefaultAccounts } from '../core/accounts/default-accounts.ts';
import { generateUUID } from '../core/keys.ts';
import { usualFilter, type ListFilter } from '../core/tables/list-filter.ts';
import { round2 } from '../core/money/rounding.ts';
import { defaultDeviceSettings } from '../core/settings/settings.ts';
import type { ReportRow, Said } from '../core/tables/table.ts';
import { Lists } from '../lists/lists.ts';
import { everything } from '../lists/prepared-list.ts';
import type { StockRow } from '../lists/stock.ts';
import { stockLedger } from '../lists/stock-ledger.ts';
import { amounts, lineAmounts, refusalOf, sumOf, type Tax } from '../records/documents/amounts.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { deletionOf } from '../records/deletion.ts';
import { emptyDocument, type DocumentForm } from '../records/documents/document-form.ts';
import { documentKinds, type ReturnKindName } from '../records/documents/document-kinds.ts';
import { Office, type Saving } from '../records/office.ts';
import { credit, debit, opposite } from '../records/record-types.ts';
import { stockRules } from '../records/stock/stock.ts';
import { StockHistory } from '../records/stock/stock-history.ts';
import { savings } from '../records/savings.ts';
import { seededRandom } from '../records/testing.ts';
import { voucher } from '../records/money/voucher.ts';
import { StoredBooks } from '../store/stored-books.ts';
import { Reader } from '../store/reader.ts';
import { balanceSheet } from './balance-sheet-figures.ts';
import { grossOf, netProfit, periodProfits } from './period-profits.ts';
import { PreparedReport } from './prepared-report.ts';
import { profitAndLoss, profitsAndLosses, type ProfitAndLoss, type Span } from './profit-loss.ts';
import { reportNamed, type ReportName } from './reports.ts';

const random = seededRandom(20260401);
const upTo = (count: number) => Math.floor(random() * count);
const chance = (share: number) => random() < share;
const pick = <T>(rows: readonly T[]): T => rows[upTo(rows.length)];
const money = (most: number) => round2(random() * most + 0.01);

const wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
const firstDay = '2026-01-01';
const day = () => addDays(firstDay, upTo(120));
const folder = mkdtempSync(join(tmpdir(), 'quirewell-statements-'));
const opened: (StoredBooks | Reader)[] = [];
afterAll(() => {
  for (const file of opened) file.close();
  rmSync(folder, { recursive: true });
});

/** A business that begins with some balances, which may not agree, and some stock. */
class Business {
  readonly books = new StoredBooks(join(folder, `${opened.length}.db`), 1);
  readonly reader: Reader;
  private readonly accounts: Account[];
  private readonly products = ['tracked', 'also tracked', 'deleted', 'untracked'];

  constructor(byAverage: boolean) {
    const kinds = [1, 3, 5, 6, 7, 8, 8, 8, 8, 9, 12, 12, 13, 15, 16, 17, 18, 19, 20, 21];
    const taxes = [
      { taxType: 1 },
      { taxType: 2, taxCredit: 1 },
      { taxType: 2, taxCredit: 0, unclaimedTax: false },
      { taxType: 2, taxCredit: 0, unclaimedTax: 1 },
    ];
    this.accounts = kinds.map((accountType, place) => {
      const key = `${accountType} ${place}`;
      const opening = { openingBalance: money(900), crDrType: pick([debit, credit]), createDate: stampOf(firstDay) };
      return newAccount({
        accountType,
        nameOfAccount: key,
        orgId: 1,
        uniqueKeyOfAccount: key,
        ...(accountType === 8 && { taxDetailEntity: taxes.pop() }),
        ...([12, 13].includes(accountType) && {
          clientEntity: { uniqueKeyClient: key } as Account['clientEntity'],
          uniqueKeyFKOtherTable: key,
        }),
        accountOpeningBalance: chance(0.4) ? newOpeningBalance({ ...opening, uniqueKeyAccountEntity: key }) : null,
      });
    });
    const settings = {
      ...defaultDeviceSettings(0),
      bookKeepingStartDate: stampOf(firstDay),
      inventoryEnable: true,
      inventoryValuationMethod: byAverage ? 1 : 0,
      // Its year may end amid these days.
      fyYearFromDate: stampOf(pick([firstDay, '2026-03-01'])),
    };
    this.books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify(settings) }));
    this.books.storeMultipleDataToDB({
      accountList: [...getDefaultAccounts(1), ...this.accounts],
      productList: this.products.map((productName) => ({
        uniqueKeyProduct: productName,
        productName,
        enableInvoice: productName !== 'untracked',
        enable: productName === 'deleted' ? 1 : 0,
        createdDate: stampOf(firstDay),
        ...(chance(0.6) && { openingStockQty: upTo(20), openingStockRate: money(9) }),
      })),
    });
    this.reader = new Reader(this.books.path);
    this.books.onChange((_, touched) => this.reader.refresh([], touched));
    opened.push(this.reader, this.books);
  }

  /** As when the program starts on some day, even by a clock that is wrong. */
  close(): void {
    vi.useFakeTimers({ now: stampOf(day()), toFake: ['Date'] });
    while (this.books.facts.closeYear());
    vi.useRealTimers();
  }

  grow(): void {
    this.keep(
      pick([this.document, this.document, this.document, this.expense, this.count, this.journal, this.bringBack])(),
    );
  }

  shrink(): void {
    const [store, key] = pick([
      ['sale', 'uniqueKeySales'],
      ['purchase', 'uniqueKeyPurchase'],
      ['reconcile', 'uniqueKeyReconcileEntity'],
    ] as const);
    const rows = this.books.rows(store);
    if (!rows.length) return;
    this.books.deleteMultipleDataToDB(deletionOf([[store, [pick(rows)[key]]]], this.books));
  }

  private office = () => new Office(this.books);
  private keep({ lists, remove }: Saving): void {
    const saved = this.books.storeMultipleDataToDB(lists, remove);
    if (saved.status !== 200) throw saved.error;
  }
  private account = (...types: number[]) =>
    pick(this.accounts.filter(({ accountType }) => types.includes(accountType))).uniqueKeyOfAccount;

  private taxes = (): Tax[] =>
    chance(0.5) ? [{ account: this.account(8), rate: money(28), inclusive: chance(0.6) }] : [];

  private line = () => {
    const typed = { qty: pick([1, 2, 3, 0.5, 7]), rate: money(50), discount: null, taxes: this.taxes() };
    const texts = { productName: '', productCode: '', description: '', unit: '', listItemCustomField: '' };
    const figures = lineAmounts(typed, this.office().settings);
    return { key: generateUUID('Line'), ...texts, ...typed, product: pick(this.products), ...figures };
  };

  private document = (): Saving => {
    const kind = pick(['sale', 'purchase'] as const);
    const isSale = kind === 'sale';
    const form: DocumentForm = {
      ...emptyDocument(kind),
      party: this.account(isSale ? 12 : 13),
      goodsAccount: this.account(isSale ? 1 : 3),
      createDate: stampOf(day()),
      taxes: this.taxes(),
      discount: chance(0.3) ? { flat: false, value: 7.5 } : null,
      roundOff: chance(0.3) ? round2(random() - 0.5) : 0,
      paidNow: chance(0.4) ? [{ account: this.account(7), amount: 0.01, date: stampOf(day()), note: '' }] : [],
      ...(chance(0.2) ? { typedAmount: money(500) } : { lines: [this.line(), this.line(), this.line()] }),
    };
    if (refusalOf(form, amounts(form, this.office().settings))) return this.journal();
    return savings[kind](form, this.office());
  };

  private expense = (): Saving => {
    const line = { ...this.line(), product: this.account(5, 9) };
    const amount = lineAmounts({ qty: 1, rate: money(90), taxes: this.taxes() }, this.office().settings);
    const form = { ...emptyDocument('expense' as never), paidFrom: this.account(7), createDate: stampOf(day()) };
    return savings.expense({ ...form, lines: [{ ...line, ...amount }] }, this.office());
  };

  private count = (): Saving => {
    const found = { product: pick(this.products), qty: upTo(12), comment: '', date: stampOf(day()) };
    return savings.counts([{ ...found, ...(chance(0.5) && { lossReason: 'Broken' }) }], this.office());
  };

  private journal = (): Saving => {
    const amount = money(300);
    const sides = [debit, credit].map((crDrType) => ({
      uniqueKeyOfAccount: pick(this.accounts).uniqueKeyOfAccount,
      crDrType,
      amount,
    }));
    const form = {
      key: generateUUID('Journal'),
      number: null,
      date: stampOf(day()),
      notes: '',
      selectedAccounts: sides,
    };
    return savings.journal(form, this.office());
  };

  /** Goods that come back, or a mere amount. */
  private bringBack = (): Saving => {
    const name: ReturnKindName = pick(['saleReturn', 'purchaseReturn']);
    const { names, side, voucher: posts, line: lineNames } = documentKinds[name];
    const isSale = name === 'saleReturn';
    const key = generateUUID(name);
    const lines = chance(0.7)
      ? [
          { qty: pick([1, 2]), rate: money(40) },
          { qty: 1, rate: money(40) },
        ]
      : [];
    const amount = lines.length ? round2(sumOf(lines, ({ qty, rate }) => round2(qty * rate))) : money(60);
    const tax = chance(0.3) ? money(5) : 0;
    const ledgerEntity = voucher(
      { ledgerType: posts.ledgerType, transactionNo: key, createDate: stampOf(day()), narration: '', orgId: 1 },
      [
        { account: this.account(isSale ? 12 : 13), side, amount: round2(amount + tax) },
        {
          account: this.office().systemAccount(isSale ? 'AC_SALE_RET' : 'AC_PURCHASE_RET'),
          side: opposite(side),
          amount,
        },
        ...(tax ? [{ account: this.account(8), side: opposite(side), amount: tax }] : []),
      ],
    );
    const row: Row = {
      [isSale ? 'uniqueKeySalesReturn' : 'uniqueKeyPurchaseReturn']: key,
      createDate: ledgerEntity.createDate,
      amount,
      ledgerEntity,
      [names.hasLines]: lines.length > 0,
      [names.lines]: lines.map((line) => ({
        ...line,
        baseRate: line.rate,
        total: line.qty * line.rate,
        uniqueKeyFKProduct: pick(this.products),
        [lineNames.key]: generateUUID('Line'),
      })),
    };
    return { lists: () => ({ [isSale ? 'saleReturnList' : 'purchaseReturnList']: [row] }), remove: {} };
  };
}

const byStockChange = ({ sale, saleReturn, purchase, openingStock, closingStock, expense }: ProfitAndLoss) =>
  round2(sale.total - saleReturn.total - purchase.total - openingStock.total + closingStock.total - expense.total);
const byCost = ({ sale, saleReturn, cost, expense }: ProfitAndLoss) =>
  round2(sale.total - saleReturn.total - cost.tracked.total - cost.losses.total - cost.others.total - expense.total);

/** List, ledger, editor and balance sheet say the same of what is on the shelves. */
function checkStock({ reader }: Business): void {
  const whole = { wording, from: 0, to: 99 };
  const lists = new Lists(reader);
  const stocks = ['tracked', 'gone', 'untracked'].map(
    (part) => lists.rows({ list: 'stock', query: { ...everything, part }, ...whole }).rows as readonly StockRow[],
  );
  for (const { key, qty, value, received, issued } of stocks.flat()) {
    const { rows } = stockLedger(reader, { product: key, from: '', to: '', newestFirst: false, view: whole, wording });
    expect(rows.at(-1)).toMatchObject({ qty, value, received, issued });
    expect(reader.facts.sums.stockOf(key, dayNumber(stampOf(firstDay)))).toBe(qty);
  }
  const { categories } = balanceSheet(reader, { from: '', to: '' }).assets;
  const shelves = categories.flatMap(({ groups }) => groups).find(({ title }) => title === 'Current Stock');
  expect(shelves?.total ?? 0).toBe(round2(sumOf([...stocks[0], ...stocks[1]], ({ value }) => value)));
}

const sumIn = (rows: readonly ReportRow[], field: string) => round2(sumOf(rows, (row) => Number(row[field] ?? 0)));

/** Whatever way a report is read, it comes to the same, and to what the accounts and documents say. */
function checkReports({ reader }: Business, span: Span): void {
  const duration = span.from || span.to ? 7 : 1;
  const whole = { ...usualFilter(), ...span, duration, moneyAccounts: keysOf(reader, 7, 11) };
  const prepared = new PreparedReport(reader, () => undefined, reportNamed);
  const read = (report: ReportName, filter: Partial<ListFilter> = {}) =>
    prepared.part({ report, filter: { ...whole, ...filter }, wording }).rows;

  const profit = profitAndLoss(reader, span.from, span.to);
  for (const name of ['product-wise-profit-loss', 'invoice-wise-profit-loss', 'client-wise-profit-loss'] as const) {
    const rows = read(name);
    const results = rows.filter(({ look }) => look === 'result');
    if (!rows.length) continue;
    expect(results.at(-1)).toMatchObject({ profit: profit.net });
    expect(results.find(({ name }) => String((name as Said).say).startsWith('GROSS'))).toMatchObject({
      profit: profit.gross,
    });
    const own = rows.filter(({ look }) => !look);
    expect(sumIn(own, 'profit'), name).toBe(results[0]['profit']);
  }

  const fields = {
    sale: ['grossSale', 'netSale', 'payment'],
    purchase: ['grossPurchase', 'netPurchase', 'paymentReceived'],
  };
  for (const [name, by, columns] of [
    ['sale-payment-report', 'salesBy', fields.sale],
    ['purchase-report', 'purchasesBy', fields.purchase],
    ['product-sale-report', 'productsBy', ['qty', 'amount']],
    ['expense-report', 'expensesBy', ['amount']],
  ] as const) {
    const tables = ['daily', 'weekly', 'monthly'].flatMap((groupBy) =>
      ['byTime', 'otherwise'].map((shown) => read(name, { groupBy, [by]: shown })),
    );
    for (const rows of tables) {
      for (const column of columns) {
        const total = rows.at(-1)?.[column] ?? 0;
        expect(total, `${name} ${column}`).toBe(tables[0].at(-1)?.[column] ?? 0);
        expect(
          sumIn(
            rows.filter(({ look }) => look === 'group'),
            column,
          ),
        ).toBe(total);
        expect(
          sumIn(
            rows.filter(({ within }) => within),
            column,
          ),
        ).toBe(total);
      }
    }
  }

  const accounts = reader.office.rows('account') as readonly Account[];
  const moved = reader.movedBetween(reader.firstDay, span.to);
  const balances = accounts
    .filter(({ uniqueKeyOfAccount }) => whole.moneyAccounts.includes(uniqueKeyOfAccount))
    .map((account) => signed(balanceOf(account, moved.get(account.uniqueKeyOfAccount))));
  const flow = read('cash-flow-statement-report').filter(({ look }) => look);
  expect(flow.at(-1)).toMatchObject({ balance: round2(sumOf(balances, (balance) => balance)) });
  expect(sumIn(flow, 'received') - sumIn(flow, 'paid')).toBeCloseTo(
    Number(flow.at(-1)!['balance']) - Number(flow[0]['balance']),
    2,
  );

  for (const [name, store] of [
    ['invoice-aging-sales-report', 'sale'],
    ['invoice-aging-purchase-report', 'purchase'],
  ] as const) {
    const open = sumOf([...reader.records(store)], (row) => reader.restOf(row['uniqueKey']));
    expect(read(name).at(-1)?.['total'] ?? 0).toBe(round2(open));
  }

  const taxes = read('tax-report');
  for (const account of accounts.filter(({ accountType }) => accountType === 8)) {
    const { debit: up, credit: down } = reader
      .movedBetween(span.from > firstDay ? span.from : firstDay, span.to)
      .get(account.uniqueKeyOfAccount) ?? { debit: 0, credit: 0 };
    const sign = account.taxDetailEntity!['taxType'] === 1 ? -1 : 1;
    expect(sumIn(taxes, account.uniqueKeyOfAccount)).toBeCloseTo((sign * (up - down)) / 100, 2);
  }
}

const keysOf = (reader: Reader, ...types: number[]): string[] =>
  reader.office
    .rows('account')
    .filter(({ accountType }) => types.includes(accountType))
    .map(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount);

function check({ reader }: Business, cuts: readonly Day[]): void {
  const whole = profitAndLoss(reader, '', '');
  const spans = [...cuts, ''].map((to, place) => ({ from: place ? addDays(cuts[place - 1], 1) : '', to }));
  const parts = profitsAndLosses(reader, spans);
  for (const figures of [whole, ...parts]) {
    expect(byStockChange(figures)).toBe(figures.gross);
    expect(byCost(figures)).toBe(figures.gross);
  }
  expect(netProfit(reader, spans[0]) / 100).toBe(parts[0].net);
  expect(round2(sumOf(parts, ({ net }) => net))).toBe(whole.net);
  const nameOf = (date: Day) => cuts.find((cut) => date <= cut) ?? '';
  const byPeriod = new Map(periodProfits(reader, { from: '', to: '' }, nameOf).map((period) => [period.start, period]));
  for (const [place, { gross }] of parts.entries()) {
    const period = byPeriod.get(cuts[place] ?? '');
    expect(period ? grossOf(period) / 100 : 0).toBe(gross);
  }

  for (const span of [{ from: '', to: '' }, ...spans]) {
    const { assets, liabilities, difference } = balanceSheet(reader, span);
    expect(round2(assets.total - liabilities.total)).toBe(difference);
  }

  const anew = new StockHistory(reader.movements, () => stockRules(reader.office.settings));
  expect(reader.stockHistory.at(cuts)).toEqual(anew.at(cuts));

  for (const account of reader.office.rows('account') as readonly Account[]) {
    const lines = [...reader.postedOn(account.uniqueKeyOfAccount)];
    const total = sumOf(lines, ({ side, cents }) => (side === debit ? cents : -cents));
    const moved = reader.movedBetween(reader.firstDay, '').get(account.uniqueKeyOfAccount);
    expect(round2(signed(balanceOf(account, moved)) - signed(balanceOf(account)))).toBe(total / 100);
  }
}

test(
  'over thousands of businesses sheets balance, both ways to the profit meet, periods add up, and stock is one',
  { timeout: 600_000 },
  () => {
    for (let round = 0; round < 40; round++) {
      const business = new Business(chance(0.5));
      for (let step = 0; step < 50; step++) {
        if (chance(0.9)) business.grow();
        else business.shrink();
        if (chance(0.1)) business.close();
        const cut = day();
        check(business, [cut, addDays(cut, 1 + upTo(40))]);
      }
      checkStock(business);
      const from = day();
      for (const span of [
        { from: '', to: '' },
        { from, to: addDays(from, upTo(60)) },
      ])
        checkReports(business, span);
    }
  },
);
