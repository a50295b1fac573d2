/*
 * Values the stock in three reports: by batches, where the first goods in leave first, and by
 * yearly average, either product by product or for one financial year. The figures of the present
 * come from the stock history, while the details replay a product's movements through `stockSteps`
 * under the same method. For averages `averageYears` gathers those steps into years, and `yearRow`
 * writes each year out as a sum. The valuing method is set in two places, `valued` and `rulesOf`,
 * and both must agree within a report.
 */
import { dayNumber, dayNumbered, stampOf, today, unknownBeginning, type Day } from '../core/days/days.ts';
import { moneyText, numberText } from '../core/money/money-text.ts';
import { spanLabel } from '../core/days/periods.ts';
import type { Column, ReportRow, Said, Wording } from '../core/tables/table.ts';
import { dayLabel } from '../core/days/typed-day.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { movementOrder } from '../records/facts.ts';
import type { Product } from '../records/record-types.ts';
import type { Source } from '../records/source.ts';
import {
  averageYears,
  noStock,
  quantity,
  stockRules,
  stockSteps,
  type AverageYear,
  type Priced,
  type Stock,
  type StockStep,
} from '../records/stock/stock.ts';
import { financialYear } from '../core/days/years.ts';
import { linesOf } from './line-by-line.ts';
import { countedFrom } from './profit-loss.ts';
import type { Report } from './report.ts';
import { trackedByName } from './tracked-products.ts';

/**
 * `rowOf` finds the title by the order of the movement, so a further kind of movement needs its
 * title here.
 */
const titles: Record<number, string> = {
  [movementOrder.opening]: 'OPENING_STOCK',
  [movementOrder.purchase]: 'PURCHASE',
  [movementOrder.purchaseReturn]: 'PURCHASE_RETURN',
  [movementOrder.sale]: 'SALE',
  [movementOrder.saleReturn]: 'SALE_RETURN',
  [movementOrder.loss]: 'STOCK_LOSS',
  [movementOrder.count]: 'STOCK_TAKE',
};

const { opening, saleReturn } = movementOrder;
/**
 * The shape shared by the quantity columns; each adds its own field and title.
 */
const figure = { kind: 'quantity', width: 84, zero: '–' } as const;
const unit: Column = { field: 'unit', titleKey: 'MEASUREMENT_UNIT', kind: 'text', width: 60, weight: 'soft' };
const value: Column = { field: 'value', titleKey: 'STOCK_VALUE', kind: 'money', width: 110 };

/** Each report values all goods in its own way, however the balance sheet does. */
const rulesOf = (books: Source, byAverage: boolean) => ({ ...stockRules(books.office.settings), byAverage });

/** The list of what there is has no past; goods that are to come already count. */
const presentDay = ({ lastDay }: Source): Day => (lastDay > today() ? lastDay : today());

/** What came one after the other at the same price is one to whoever reads it. */
function atOnePrice(priced: readonly Priced[]): Priced[] {
  // New objects are pushed here, so adding to `last.qty` leaves the batches that were passed in as
  // they were.
  const together: Priced[] = [];
  for (const { qty, rate } of priced) {
    const last = together.at(-1);
    // Only neighbours are joined, which keeps the order of the batches: 5 at 10, 3 at 10, 2 at 12
    // and 1 at 10 become 8 at 10, 2 at 12 and 1 at 10.
    if (last?.rate === rate) last.qty += qty;
    else together.push({ qty, rate });
  }
  return together;
}

/**
 * Being below zero now outweighs having been so once: a product gets one mark at most.
 */
const shortness = ({ qty, wasShort }: Pick<Stock, 'qty' | 'wasShort'>): Partial<ReportRow> =>
  qty < 0 ? { marks: ['LESS_THAN_NONE'] } : wasShort ? { marks: ['ONCE_LESS_THAN_NONE'] } : {};

/**
 * The opening quantity is reckoned backwards from what is there: with 7 in stock, 10 received and
 * 5 issued, it was 7 - 10 + 5 = 2.
 */
const productRow = ({ uniqueKeyProduct: key, productName: name, unit }: Product, stock: Stock): ReportRow => ({
  look: 'group',
  key,
  name,
  unit,
  qty: stock.qty,
  value: stock.value,
  ...shortness(stock),
  received: stock.received,
  issued: stock.issued,
  opening: quantity(stock.qty - stock.received + stock.issued),
});

/**
 * An array, so that it can be spread behind the rows: without rows there is no total line either.
 * The sum is rounded to two places.
 */
const total = (rows: readonly ReportRow[]): ReportRow[] =>
  rows.length
    ? [
        {
          look: 'result',
          name: { say: 'SUB_TOT_LABEL' },
          value: Math.round(sumOf(rows, (row) => Number(row['value'])) * 100) / 100,
        },
      ]
    : [];

/** Every product with what there is of it and what that has cost: the goods that came first have left first. */
export const valuationByBatches: Report = {
  titleKey: 'INVENTORY_VALUATION_BY_FIFO_METHOD',
  windowTitle: 'Inventory Valuation Report',
  workbook: 'Inventory Valuation Report',
  file: 'Inventory valuation report',
  group: 'STOCK',
  needs: 'inventoryEnable',
  filters: { showDurationList: true },
  folding: 'always',
  make(books, { filter, wording }) {
    // `false` asks for batches instead of averages, matching `rulesOf(books, false)` for the steps
    // below. These stocks don't depend on the chosen period.
    const [stocks] = books.stockHistory.valued(false).at(['']);
    const rows = trackedByName(books).map((product) =>
      productRow(product, stocks.get(product.uniqueKeyProduct) ?? noStock),
    );
    // The lines within a product know only its key, so they fetch the unit from here.
    const units = new Map(rows.map((row) => [row.key, row['unit']]));
    // Writes batches as quantity times price, joined by plus signs, in the manner of 8 × 10 + 2 ×
    // 12. Without batches the text is empty.
    const batches = (priced: readonly Priced[]): string =>
      atOnePrice(priced)
        .map(({ qty, rate }) => `${numberText(quantity(qty), wording)} × ${moneyText(rate, wording, false, 2, false)}`)
        .join(' + ');
    const first = dayNumber(stampOf(countedFrom(books, filter)));
    // Without a last day the period stays open: every day is before Infinity.
    const last = filter.to ? dayNumber(stampOf(filter.to)) : Infinity;
    // Opening stock also shows when no first day was chosen, even if its own day lies outside the
    // span.
    const isIn = ({ movement: { day, order } }: StockStep) =>
      (day >= first && day <= last) || (order === opening && !filter.from);
    const rowOf = (within: string, step: StockStep): ReportRow => {
      const { movement, change, qty } = step;
      const name: Said | string = { say: titles[movement.order] };
      // What customers brought back is worth what it had cost, whatever they had paid.
      const isBought = change > 0 && movement.order !== saleReturn;
      // Goods that came in have one price, that of the movement: 4 bought at 25 read 4 × 25. Goods
      // that left may have been taken from several batches, so the step tells which.
      const own = batches(isBought ? [{ qty: change, rate: movement.rate }] : step.taken);
      // Opening stock is dated to the first day of the books, whatever day its movement has. Just
      // one of received and issued is filled, and issued without its minus: a change of -3 shows
      // as 3 issued.
      return {
        within,
        name,
        qty,
        unit: units.get(within),
        value: step.value,
        taken: own,
        left: batches(step.left),
        day: movement.order === opening ? books.firstDay : dayNumbered(movement.day),
        ...(change > 0 ? { received: change } : { issued: -change }),
      };
    };
    const period = spanLabel(filter.duration, filter.from, filter.to, wording);
    // The steps are worked out from the very first movement and only then cut down to the period,
    // since the batches left on a day depend on all that went before. Filtering the movements
    // first would give wrong costs.
    return {
      asOn: presentDay(books),
      columns: [
        { field: 'name', titleKey: 'PRODUCT_LABEL', kind: 'text', hasMarks: true },
        { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
        { ...figure, field: 'opening', titleKey: 'OPENING_STOCK' },
        { ...figure, field: 'received', titleKey: 'STOCK_IN' },
        { ...figure, field: 'issued', titleKey: 'STOCK_OUT' },
        { field: 'taken', titleKey: 'AT_WHICH_COST', kind: 'text', isWhole: true },
        { ...figure, field: 'qty', titleKey: 'IN_STOCK' },
        unit,
        { field: 'left', titleKey: 'WHAT_IS_LEFT', kind: 'text', isWhole: true },
        value,
      ],
      rows: [...rows, ...total(rows)],
      // Only what has moved is of the period that was chosen, so its name stands there.
      inside: (product) => [
        ...(period ? [{ look: 'group' as const, within: product, name: period }] : []),
        ...[...stockSteps(books.movements(product), { ...rulesOf(books, false), tellsBatches: true })]
          .filter(isIn)
          .map((step) => rowOf(product, step)),
      ],
    };
  },
};

/**
 * The columns read as a sum from left to right: opening and bought make the whole, the cost
 * together divided by the whole is the average, then comes what left and what remains. The fields
 * are those that `yearRow` fills.
 */
const averageColumns: readonly Column[] = [
  { ...figure, field: 'opening', titleKey: 'OPENING_STOCK' },
  { ...figure, field: 'bought', titleKey: 'STOCK_IN' },
  { field: 'worth', titleKey: 'COST_TOGETHER', kind: 'money', width: 110, zero: '–' },
  { ...figure, field: 'whole', titleKey: 'QUANTITY_TOGETHER' },
  { field: 'average', titleKey: 'AVERAGE_COST', kind: 'money', width: 90, zero: '–', weight: 'strong' },
  { ...figure, field: 'issued', titleKey: 'STOCK_OUT' },
  { field: 'cost', titleKey: 'COST_OF_GOODS', kind: 'money', width: 110, zero: '–' },
  { ...figure, field: 'qty', titleKey: 'IN_STOCK' },
  unit,
  value,
];

/** A year's sum, written out: what was there and came in, divided by how much that was, and what has left at that cost. */
function yearRow({ steps, brought, total: { qty, worth }, average }: AverageYear): ReportRow {
  // The last step holds what was left at the end of the year, so a year must have at least one
  // step.
  const { qty: left, value: leftWorth } = steps.at(-1)!;
  // In the year that has the opening movement, that movement is the beginning; otherwise it is
  // what the year before handed on. A shortage handed on counts as a beginning of zero.
  const started = steps[0].movement.order === opening ? steps[0].change : Math.max(0, brought.qty);
  // With 10 brought, 30 together and 12 left, 20 were bought and 18 issued. With 4 short at the
  // start, 16 together and 10 left, the 16 were all bought, and only 16 - 10 - 4 = 2 were issued:
  // the other 4 filled the shortage, which the year before had already issued.
  return {
    opening: quantity(started),
    bought: quantity(qty - started),
    whole: quantity(qty),
    worth: Math.round(worth * 100) / 100,
    average: Math.round(average * 100) / 100,
    issued: quantity(qty - left - Math.max(0, -brought.qty)),
    cost: Math.round(sumOf(steps, (step) => step.cost) * 100) / 100,
    qty: left,
    value: leftWorth,
    ...(steps.some((step) => step.qty < 0) && { marks: ['LESS_THAN_NONE'] as const }),
  };
}

/** What there was when the books began belongs to their first year, also when nothing moved in it. */
function yearsOf(books: Source, product: string): AverageYear[] {
  const rules = rulesOf(books, true);
  const { firstMonth } = rules;
  const years = [...averageYears([...stockSteps(books.movements(product), rules)], firstMonth)];
  // True when the first year holds nothing but opening stock. Without any years it is undefined,
  // and the empty list goes back as it is.
  const isBeginning = years[0]?.steps.every(({ movement }) => movement.order === opening);
  if (!isBeginning) return years;
  // Gives that year the dates of the financial year in which the books began, in place of those it
  // was grouped under.
  const first = { ...years[0], ...financialYear(firstMonth, books.firstDay) };
  // If the next year is that same financial year, the separate beginning is dropped, or the year
  // would be listed twice. Its stock still shows, because `yearRow` reads the opening from what
  // was brought.
  return years[1]?.startDate === first.startDate ? years.slice(1) : [first, ...years.slice(1)];
}

const yearLabel = ({ startDate, endDate }: Pick<AverageYear, 'startDate' | 'endDate'>, wording: Wording) => {
  // A beginning without a known date has no year to name, so it goes by the name of opening stock.
  if (startDate <= unknownBeginning) return { say: 'OPENING_STOCK' };
  const label = (day: Day) => dayLabel(day, wording.dateFormat === 1, wording.language);
  // Where the span has no label of its own, the first and last day are written out.
  return spanLabel(2, startDate, endDate, wording) || `${label(startDate)} – ${label(endDate)}`;
};

/**
 * What both reports by average have in common, the two switches between them included.
 */
const average = {
  titleKey: 'INVENTORY_VALUATION_BY_AVERAGE_METHOD',
  windowTitle: 'Inventory Valuation Report',
  workbook: 'Inventory Valuation Report',
  file: 'Inventory valuation report',
  needs: 'inventoryEnable',
  switches: [
    { name: 'inventory-valuation-report/product-wise', titleKey: 'BY_PRODUCT' },
    { name: 'inventory-valuation-report/year-wise', titleKey: 'BY_FINANCIAL_YEAR' },
  ],
} as const satisfies Partial<Report>;

/** What the goods of each financial year have cost on average, product by product. */
export const valuationByProduct: Report = {
  ...average,
  group: 'STOCK',
  filters: {},
  folding: 'always',
  make(books, { wording }) {
    const [stocks] = books.stockHistory.valued(true).at(['']);
    // The product line carries only present quantity and value. The columns of the yearly sum stay
    // empty on it and are filled by the years inside.
    const rows = trackedByName(books).map((product): ReportRow => {
      const { uniqueKeyProduct: key, productName: name, unit } = product;
      const stock = stocks.get(key) ?? noStock;
      return { look: 'group', key, name, unit, qty: stock.qty, value: stock.value, ...shortness(stock) };
    });
    const units = new Map(rows.map((row) => [row.key, row['unit']]));
    return {
      asOn: presentDay(books),
      columns: [{ field: 'name', titleKey: 'PRODUCT_LABEL', kind: 'text', hasMarks: true }, ...averageColumns],
      rows: [...rows, ...total(rows)],
      // The years are reckoned for one product at a time, from its key.
      inside: (within) =>
        yearsOf(books, within).map((year) => ({
          within,
          name: yearLabel(year, wording),
          unit: units.get(within),
          ...yearRow(year),
        })),
    };
  },
};

/** The same of one financial year, for all products at once. */
export const valuationByYear: Report = {
  ...average,
  filters: { showFinancialYearFilter: true },
  make(books, { filter }) {
    const day = filter.to || today();
    const { firstMonth } = stockRules(books.office.settings);
    // The chosen day only picks the year: stocks and movements below are taken up to the end of
    // that year, not up to the day itself.
    const { startDate, endDate } = financialYear(firstMonth, day);
    const [stocks] = books.stockHistory.valued(true).at([endDate]);
    const moved = new Set(
      books.tradedBetween(countedFrom(books, { from: startDate }), endDate).map(({ product }) => product),
    );
    const stockOf = ({ uniqueKeyProduct: key }: Product) => stocks.get(key) ?? noStock;
    // A product is listed if it was traded in the year or if its stock at the end is not zero,
    // below zero included. A year that ended before the books began lists nothing.
    const products = trackedByName(books).filter(
      (product) => endDate >= books.firstDay && (moved.has(product.uniqueKeyProduct) || stockOf(product).qty),
    );
    const rowOf = (product: Product): ReportRow => {
      const { uniqueKeyProduct: key, productName: name, unit } = product;
      // The latest year that had begun by the chosen day. It may be an earlier one, since only
      // years with movements, and the beginning, are in the list.
      const year = yearsOf(books, key).findLast((other) => other.startDate <= day)!;
      if (year.endDate >= day) return { name, unit, ...yearRow(year) };
      // Where nothing has moved since, what is left is still worth the same.
      const { qty, value } = stockOf(product);
      // Worked out from the stock itself: 6 left with a value of 150 give an average of 25. Goods
      // not traded in the year are listed only with a quantity other than zero, so there is
      // something to divide by.
      const average = Math.round((value / qty) * 100) / 100;
      // Opening, whole and remaining quantity are the same here, and bought, issued and cost stay
      // empty because nothing came or went.
      return { name, unit, opening: qty, whole: qty, worth: value, average, qty, value };
    };
    // Each product takes one line, and `rowOf` is handed over as a function of the place because
    // it replays all movements of that product. The total needs none of that: it adds the values
    // from the stocks fetched above.
    return {
      columns: [{ field: 'name', titleKey: 'PRODUCT_LABEL', kind: 'text', hasMarks: true }, ...averageColumns],
      rows: [],
      lines: linesOf(
        products.map(() => 1),
        (place) => [rowOf(products[place])],
        total(products.map((product) => ({ value: stockOf(product).value }))),
      ),
    };
  },
};
