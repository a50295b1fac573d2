import type { Row } from '../../protocol/rows.ts';
import * as types from '../core/accounts/account-types.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { addDays, type Day } from '../core/days/days.ts';
import { isCostlyTax } from '../core/accounts/tax-accounts.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { documentKind, documentKinds } from '../records/documents/document-kinds.ts';
import { movementOrder, type MovementOrder } from '../records/facts.ts';
import type { Product } from '../records/record-types.ts';
import type { Posted, Source, Sums, Traded } from '../records/source.ts';
import { noStock, quantity, type Stock } from '../records/stock/stock.ts';
import {
  centsOf,
  creditOf,
  debitOf,
  once,
  section,
  toCents,
  withRest,
  type CentsRow,
  type ProfitSection,
} from './profit-sections.ts';
import { trackedProducts } from './tracked-products.ts';

/** What was earned in a period, and how. Every section counts as what it is called, whether it adds or takes away. */
export interface ProfitAndLoss {
  sale: ProfitSection;
  saleReturn: ProfitSection;
  /** Less what went back to suppliers. */
  purchase: ProfitSection;
  expense: ProfitSection;
  /** The stock of tracked products before the period and at its end. */
  openingStock: ProfitSection;
  closingStock: ProfitSection;
  /** The same purchases and stocks seen otherwise: as what has left the shelves. */
  cost: { tracked: ProfitSection; others: ProfitSection; losses: ProfitSection; total: number };
  gross: number;
  otherIncome: ProfitSection;
  otherExpense: ProfitSection;
  net: number;
  /** The products whose stock counts. */
  tracked: ReadonlySet<string>;
  /** The products of which more has left by the end than there was. */
  short: ReadonlySet<string>;
}

/** An empty day leaves an end open. */
export interface Span {
  from: Day | '';
  to: Day | '';
}

/** The first day of a span that counts. */
export const countedFrom = (books: Pick<Source, 'firstDay'>, span: Pick<Span, 'from'>): Day =>
  span.from > books.firstDay ? span.from : books.firstDay;

/** The types of the accounts whose balances are profit or loss, beside some taxes. */
export const incomeAndCosts: readonly number[] = [
  types.sale,
  types.purchase,
  types.expense,
  types.otherIncome,
  types.indirectExpense,
];

/** Whether what an account had when the books began is profit that the business has kept, or a loss. */
export const isKeptProfit = (account: Account): boolean =>
  incomeAndCosts.includes(account.accountType) || isCostlyTax(account);

export const expenseVoucher = documentKinds.expense.voucher.ledgerType;
export const saleReturnVoucher = documentKinds.saleReturn.voucher.ledgerType;
export const goodsVouchers: readonly number[] = [
  documentKinds.purchase.voucher.ledgerType,
  documentKinds.purchaseReturn.voucher.ledgerType,
];

/** With these vouchers a tax that nobody gives back is a cost, like the goods or the expense that it was paid on. */
export const costsTaxes = (kind: number): boolean => kind === expenseVoucher || goodsVouchers.includes(kind);

const keyOf = ({ uniqueKeyOfAccount }: Account) => uniqueKeyOfAccount;

const trading = ['purchase', 'purchaseReturn', 'sale', 'saleReturn'] as const;

/** As a document calls it, for a product whose own record is missing. */
export function nameOnDocument(books: Source, product: string): string {
  for (const { order, record } of books.movements(product)) {
    const store = trading.find((name) => movementOrder[name] === order);
    if (!store) continue;
    const { names, parts } = documentKind(store);
    const lines: Row[] = books.record(store, record)?.[names.lines] ?? [];
    const line = lines.find((line) => line[parts.product] === product);
    if (line) return line['productName'];
  }
  return '';
}

type Stocks = ReadonlyMap<string, Stock>;
type Signs = Partial<Record<MovementOrder, 1 | -1>>;

/** What does not depend on the period. */
class Statements {
  private readonly books: Source;
  private readonly accounts: readonly Account[];
  private readonly taxes: readonly Account[];
  private readonly products: ReadonlyMap<string, Product>;
  private readonly tracked: ReadonlySet<string>;

  constructor(books: Source) {
    this.books = books;
    this.accounts = books.office.rows('account') as unknown as Account[];
    this.taxes = this.accounts.filter(isCostlyTax);
    const products = [...books.records('product')] as unknown as Product[];
    this.products = new Map(products.map((product) => [product.uniqueKeyProduct, product]));
    this.tracked = new Set(trackedProducts(books, products).keys());
  }

  /** Accounts tell what it all comes to. Of the products only their stock is needed, until somebody wants to see them. */
  of({ from: asked, to }: Span): ProfitAndLoss {
    const { books, tracked } = this;
    const from = countedFrom(books, { from: asked });
    const [sales, purchases] = [types.sale, types.purchase].map((type) => this.ofType(type).map(keyOf));
    const counting = this.accounts.filter(({ accountType }) => incomeAndCosts.includes(accountType));
    const posted = books.postedBetween([...counting, ...this.taxes].map(keyOf), from, to);
    const onSales = posted.filter(({ account }) => sales.includes(account));
    const onPurchases = posted.filter(({ account }) => purchases.includes(account));
    const [returns, others] = [true, false].map((isReturn) =>
      onSales.filter(({ kind }) => (kind === saleReturnVoucher) === isReturn),
    );
    const taxes = this.taxRows(posted, goodsVouchers);
    const days = [addDays(from, -1), to];
    const [begun, left] = tracked.size ? books.stockHistory.worth(days, tracked) : [0, 0];

    const traded = once(() => books.tradedBetween(from, to));
    const goods = (signs: Signs) => this.goods(traded(), signs);
    const bought = once(() => goods({ [movementOrder.purchase]: 1, [movementOrder.purchaseReturn]: -1 }));
    const purchaseRows = once(() => [...withRest(bought(), onPurchases, debitOf), ...taxes]);
    const stocks = once(() => (tracked.size ? books.stockHistory.at(days) : days.map(() => new Map())));
    const [opening, closing] = [0, 1].map((end) => once(() => this.stockRows(stocks()[end])));
    const losses = once(() => this.lossRows({ from, to }, traded()));
    const sold = { [movementOrder.sale]: 1, [movementOrder.saleReturn]: -1 } as const;

    const expenses = [...this.accountRows(types.expense, posted, debitOf), ...this.taxRows(posted, [expenseVoucher])];
    const otherIncome = this.accountRows(types.otherIncome, posted, creditOf);
    const otherExpense = this.accountRows(types.indirectExpense, posted, debitOf);
    const [sale, saleReturn] = [sumOf(others, creditOf), sumOf(returns, debitOf)];
    const purchase = sumOf(onPurchases, debitOf) + centsOf(taxes);
    const spent = purchase + begun - left;
    const gross = sale - saleReturn - spent - centsOf(expenses);
    return {
      sale: section(() => withRest(goods({ [movementOrder.sale]: 1 }), others, creditOf), sale),
      saleReturn: section(() => withRest(goods({ [movementOrder.saleReturn]: 1 }), returns, debitOf), saleReturn),
      purchase: section(purchaseRows, purchase),
      expense: section(() => expenses),
      openingStock: section(opening, begun),
      closingStock: section(closing, left),
      cost: {
        tracked: section(() => this.costRows(goods(sold), [...opening(), ...bought()], [...closing(), ...losses()])),
        others: section(() => purchaseRows().filter(({ product = '' }) => !tracked.has(product))),
        losses: section(losses),
        total: spent / 100,
      },
      gross: gross / 100,
      otherIncome: section(() => otherIncome),
      otherExpense: section(() => otherExpense),
      net: (gross + centsOf(otherIncome) - centsOf(otherExpense)) / 100,
      tracked,
      short: tracked.size ? books.stockHistory.short(to, tracked) : new Set(),
    };
  }

  private ofType = (type: number) => this.accounts.filter(({ accountType }) => accountType === type);

  private accountRows(type: number, posted: readonly Posted[], amountOf: (sums: Sums) => number): CentsRow[] {
    const sums = Map.groupBy(posted, ({ account }) => account);
    return this.ofType(type).flatMap(({ uniqueKeyOfAccount: account, nameOfAccount: name }) =>
      sums.has(account) ? [{ name, account, cents: sumOf(sums.get(account)!, amountOf) }] : [],
    );
  }

  private taxRows(posted: readonly Posted[], kinds: readonly number[]): CentsRow[] {
    return this.taxes.map(({ uniqueKeyOfAccount: account, nameOfAccount: name }) => {
      const own = posted.filter((sums) => sums.account === account && kinds.includes(sums.kind));
      return { name, account, cents: sumOf(own, debitOf) };
    });
  }

  private rowOf(product: string, qty = 0, cents = 0): CentsRow {
    const { productName: name, unit } = this.products.get(product) ?? {};
    return { name: name ?? nameOnDocument(this.books, product), unit, product, qty, cents };
  }

  private goods(traded: readonly Traded[], signs: Signs): CentsRow[] {
    const rows = new Map<string, CentsRow>();
    for (const { product, order, qty, cents } of traded) {
      const sign = signs[order];
      if (!sign) continue;
      const row = rows.get(product) ?? this.rowOf(product);
      row.qty = quantity(row.qty! + sign * Math.abs(qty));
      row.cents += sign * cents;
      rows.set(product, row);
    }
    return [...rows.values()];
  }

  private stockRows = (stocks: Stocks): CentsRow[] =>
    [...this.tracked].map((product) => {
      const { qty, value } = stocks.get(product) ?? noStock;
      return this.rowOf(product, qty, toCents(value));
    });

  private lossRows({ from, to }: Span, traded: readonly Traded[]): CentsRow[] {
    const isMissed = traded.some(({ order }) => order >= movementOrder.loss);
    if (!this.tracked.size || !isMissed) return [];
    const losses = this.books.stockHistory.losses(from, to);
    // In the order of the products, which no save changes: some have the same name.
    return [...this.tracked].flatMap((product) => {
      const { qty, value } = losses.get(product) ?? { qty: 0, value: 0 };
      return qty ? [this.rowOf(product, qty, toCents(value))] : [];
    });
  }

  /** What was there or came in and is neither there any more nor lost has gone to customers. */
  private costRows(left: readonly CentsRow[], had: readonly CentsRow[], kept: readonly CentsRow[]): CentsRow[] {
    const rows = new Map([...this.tracked].map((product) => [product, this.rowOf(product)]));
    for (const { product, qty } of left) if (rows.has(product!)) rows.get(product!)!.qty = qty;
    for (const { product, cents } of had) if (rows.has(product!)) rows.get(product!)!.cents += cents;
    for (const { product, cents } of kept) if (rows.has(product!)) rows.get(product!)!.cents -= cents;
    return [...rows.values()];
  }
}

export function profitsAndLosses(books: Source, spans: readonly Span[]): ProfitAndLoss[] {
  const statements = new Statements(books);
  return spans.map((span) => statements.of(span));
}

/** What the business has earned between two days, both included. */
export const profitAndLoss = (books: Source, from: Day | '', to: Day | ''): ProfitAndLoss =>
  profitsAndLosses(books, [{ from, to }])[0];
