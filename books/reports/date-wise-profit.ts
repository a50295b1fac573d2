/*
 * Makes two reports of the profit by day, week or month from one function: one with the cost of
 * goods, the other with purchases and the change in stock apart. `make` picks a list of figures,
 * each a title key with a function of a period, and this one list gives the columns, the rows, the
 * subtotal and the choice of periods to show. Other income and expenses belong to no period and
 * follow below the subtotal.
 */
import { changeDuration, periodLabel } from '../core/days/periods.ts';
import type { Column, ReportRow } from '../core/tables/table.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { groupedBy } from './choices.ts';
import { stepCodes } from './gathered.ts';
import { grossOf, otherResult, periodProfits, type PeriodProfit } from './period-profits.ts';
import type { Report } from './report.ts';
import { trackedProducts } from './tracked-products.ts';

/**
 * The title key is also the field of the column, so no two figures of a report may share one.
 */
const figure = (titleKey: string, of: (period: PeriodProfit) => number, isLong?: true) => ({ titleKey, of, isLong });
const sale = figure('SALES_ADDED', (period) => period.sale);
const saleReturn = figure('SALE_RETURNS_TAKEN', (period) => period.saleReturn);
/**
 * What was bought but is still in stock has cost nothing yet: 500 bought while the stock grows by
 * 200 gives 300.
 */
const cost = figure('COST_OF_GOODS_TAKEN', (period) => period.purchase - period.stockChange);
const purchase = figure('PURCHASES_TAKEN', (period) => period.purchase);
const stockChange = figure('CHANGE_IN_STOCK_ADDED', (period) => period.stockChange);
/**
 * Puts the expenses back onto the gross profit: 300 after expenses of 50 were 350 before.
 */
const beforeExpenses = figure('PROFIT_LOSS_BEFORE_EXPENSE', (period) => grossOf(period) + period.expense, true);
const expense = figure('EXPENSES_TAKEN', (period) => period.expense);
const gross = figure('GROSS_PROFIT', grossOf);

/** What every day, week or month has earned. */
const dateWise = (byCost: boolean): Report => ({
  titleKey: 'PROFIT_BY_PERIOD',
  workbook: 'Profit-loss report',
  windowTitle: byCost ? 'Profit & Loss COGS' : 'Profit & Loss Change in Stock',
  ...(byCost && { group: 'BUSINESS' }),
  filters: { showDurationList: true, options: [groupedBy] },
  switches: [
    { name: 'profit-loss-date-wise-cogs', titleKey: 'COST_OF_GOODS' },
    { name: 'profit-loss-date-wise-closing-stock', titleKey: 'OPENING_CLOSING_BALANCE' },
  ],
  make(books, { filter, wording }) {
    const { settings } = books.office;
    const code = stepCodes[filter.groupBy];
    // The same function gathers days into periods and later finds the end of a period for its
    // label, so both agree.
    const around = (day: string) => changeDuration(code, settings.fyYearFromDate, day);
    const span = { from: filter.from, to: filter.to };
    const tracked = trackedProducts(books);
    const periods = periodProfits(books, span, (day) => around(day).startDate, tracked);
    const { income, expense: otherExpense } = otherResult(books, span);

    const tracks = settings.inventoryEnable;
    // Without tracked stock purchases stand in for the cost, and there is no column for its
    // change.
    const goods = byCost ? [tracks ? cost : purchase] : [purchase, ...(tracks ? [stockChange] : []), beforeExpenses];
    const returns = periods.some((period) => period.saleReturn) ? [saleReturn] : [];
    const figures = [sale, ...returns, ...goods, expense, gross];
    // Goods that were bought and are still there have earned and cost nothing yet.
    const shown = periods.filter((period) => figures.some(({ of }) => of(period)));
    const rowOf = (amountOf: (of: (period: PeriodProfit) => number) => number): ReportRow =>
      Object.fromEntries(figures.map(({ titleKey, of }) => [titleKey, amountOf(of) / 100]));
    // Adds up the periods that are left out, too; as all their figures are 0, the subtotal still
    // matches the rows.
    const total = rowOf((of) => sumOf(periods, of));
    const net = (sumOf(periods, grossOf) + income - otherExpense) / 100;
    const last = (name: string, amount: number): ReportRow => ({
      look: 'result',
      name: { say: name },
      [gross.titleKey]: amount,
    });
    // Without tracked products the history is not asked, and the 0 adds no remark.
    const wasStockShort = tracked.size && books.stockHistory.short(filter.to, tracked).size;
    return {
      columns: [
        { field: 'name', titleKey: filter.groupBy.toUpperCase(), kind: 'text', isWhole: true },
        ...figures.map(({ titleKey, isLong }): Column => ({
          field: titleKey,
          titleKey,
          kind: 'money',
          width: 108,
          zero: '–',
          isLong,
        })),
      ],
      rows: [
        ...shown.map((period): ReportRow => {
          const { startDate, endDate } = around(period.start);
          return { name: periodLabel(code, startDate, endDate, wording), ...rowOf((of) => of(period)) };
        }),
        ...(periods.length ? [{ ...total, look: 'result' as const, name: { say: 'SUB_TOT_LABEL' } }] : []),
        ...(income ? [last('OTHER_INCOME_ADDED', income / 100)] : []),
        ...(otherExpense ? [last('INDIRECT_EXPENSES_TAKEN', otherExpense / 100)] : []),
        ...(income || otherExpense ? [last(net < 0 ? 'NET_LOSS' : 'NET_PROFIT', net)] : []),
      ],
      ...(wasStockShort && { remark: { say: 'STOCK_WAS_SHORT' } }),
    };
  },
});

export const profitByPeriodAndCost = dateWise(true);
export const profitByPeriodAndStock = dateWise(false);
