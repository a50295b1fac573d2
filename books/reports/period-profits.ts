import { expense, indirectExpense, otherIncome, purchase, sale, tax } from '../core/accounts/account-types.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { addDays, dayNumbered, type Day } from '../core/days/days.ts';
import { isCostlyTax } from '../core/accounts/tax-accounts.ts';
import { sumOf } from '../records/documents/amounts.ts';
import type { Product } from '../records/record-types.ts';
import { nothingMoved, type Source, type Sums } from '../records/source.ts';
import {
  costsTaxes,
  countedFrom,
  expenseVoucher,
  goodsVouchers,
  incomeAndCosts,
  saleReturnVoucher,
  type Span,
} from './profit-loss.ts';
import { creditOf, debitOf } from './profit-sections.ts';
import { trackedProducts } from './tracked-products.ts';

/** What one period has earned, in cents. */
export interface PeriodProfit {
  /** Its first day; of a period that began before the span, that of the whole period. */
  start: Day;
  sale: number;
  saleReturn: number;
  purchase: number;
  expense: number;
  /** How much more the stock is worth than before. */
  stockChange: number;
}

export const grossOf = ({ sale, saleReturn, purchase, expense, stockChange }: Omit<PeriodProfit, 'start'>): number =>
  sale - saleReturn - purchase - expense + stockChange;

/** The profits of all days, weeks or months in which anything happened, in order, by the first day of each. */
export function periodProfits(
  books: Source,
  { from, to }: Span,
  startOf: (day: Day) => Day,
  tracked = trackedProducts(books),
): PeriodProfit[] {
  const first = from > books.firstDay ? from : books.firstDay;
  const starts = new Map<number, PeriodProfit>();
  const periods = new Map<Day, PeriodProfit>();
  const periodOf = (day: number): PeriodProfit => {
    let period = starts.get(day);
    if (period) return period;
    const start = startOf(dayNumbered(day));
    period = periods.get(start) ?? { start, sale: 0, saleReturn: 0, purchase: 0, expense: 0, stockChange: 0 };
    periods.set(start, period);
    starts.set(day, period);
    return period;
  };

  const accounts = books.office.rows('account') as readonly Account[];
  const types = new Map(
    accounts
      .filter((account) => [sale, purchase, expense].includes(account.accountType) || isCostlyTax(account))
      .map((account) => [account.uniqueKeyOfAccount, account.accountType]),
  );
  for (const sums of books.postedBetween([...types.keys()], first, to, true)) {
    const { account, kind } = sums;
    const type = types.get(account);
    const period = periodOf(sums.day);
    if (type === sale && kind === saleReturnVoucher) period.saleReturn += debitOf(sums);
    else if (type === sale) period.sale += creditOf(sums);
    else if (type === purchase || (type === tax && goodsVouchers.includes(kind))) period.purchase += debitOf(sums);
    else if (type === expense || kind === expenseVoucher) period.expense += debitOf(sums);
  }
  const changes = tracked.size ? books.stockHistory.changes(first, to, tracked) : [];
  for (const [day, cents] of changes) if (cents) periodOf(day).stockChange += cents;
  return [...periods.values()]
    .filter(({ start: _, ...figures }) => Object.values(figures).some(Boolean))
    .sort((a, b) => (a.start < b.start ? -1 : 1));
}

const counted = (books: Source, { from, to }: Span): Span => ({
  from: countedFrom(books, { from }),
  to,
});

const ofTypes = (books: Source, ...wanted: readonly number[]): string[] =>
  (books.office.rows('account') as readonly Account[])
    .filter(({ accountType }) => wanted.includes(accountType))
    .map(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount);

/** What a span has earned and cost beside its business, in cents. */
export function otherResult(books: Source, span: Span): { income: number; expense: number } {
  const { from, to } = counted(books, span);
  const sumOfType = (type: number, amountOf: (sums: Sums) => number) =>
    sumOf(books.postedBetween(ofTypes(books, type), from, to), amountOf);
  return { income: sumOfType(otherIncome, creditOf), expense: sumOfType(indirectExpense, debitOf) };
}

/** By how much the stock of tracked products is worth more at the end of a span than before it, in cents. */
function stockChange(books: Source, { from, to }: Span, tracked: ReadonlyMap<string, Product>): number {
  const days = tracked.size ? [addDays(from, -1), to] : [];
  const [before = 0, after = 0] = books.stockHistory.worth(days, tracked);
  return after - before;
}

/** What is left of it all in the end, without telling how: in cents. */
export function netProfit(books: Source, span: Span, tracked = trackedProducts(books)): number {
  const { from, to } = counted(books, span);
  const accounts = books.office.rows('account') as readonly Account[];
  const taxes = accounts.filter(isCostlyTax).map((account) => account.uniqueKeyOfAccount);
  const taxed = books.postedBetween(taxes, from, to).filter(({ kind }) => costsTaxes(kind));
  const moved = books.movedBetween(from, to);
  return (
    sumOf(ofTypes(books, ...incomeAndCosts), (account) => creditOf(moved.get(account) ?? nothingMoved)) -
    sumOf(taxed, debitOf) +
    stockChange(books, { from, to }, tracked)
  );
}
