/*
 * Three reports come from here: what products, invoices or customers have earned before expenses.
 * `profitBy` works out the statement for the span, then asks `byProduct`, `byDocument` or
 * `byCustomer` for a count, the sums and a function that gives the row at a place. What the
 * statement has beyond those sums goes into a row of its own, so that the list leads to the same
 * net profit as the statement. Figures stay in whole cents until a row is shown, and rows are put
 * together only for the places that are asked for.
 */
import { dayNumbered } from '../core/days/days.ts';
import type { Column, ReportRow, Said, Wording } from '../core/tables/table.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { documentKinds } from '../records/documents/document-kinds.ts';
import type { Source } from '../records/source.ts';
import type { Sold, SoldLine } from '../records/stock/sold.ts';
import { byName } from './by-name.ts';
import { partyName } from './dealings.ts';
import { countedFrom, profitAndLoss, type ProfitAndLoss, type Span } from './profit-loss.ts';
import { toCents, type ProfitRow } from './profit-sections.ts';
import type { Report } from './report.ts';

type Figures = Pick<SoldLine, 'sale' | 'back' | 'cost'>;

/** What something has earned before expenses, in cents. */
interface Earned extends Figures {
  name: string | Said;
  isShort?: boolean;
  /** What stands beside the figures. */
  more?: Partial<ReportRow>;
}

/** Everything that has earned something, in order: each is made when somebody gets there. */
interface AllEarned {
  count: number;
  together: Figures;
  at(place: number): Earned;
}

interface Asked {
  books: Source;
  span: Span;
  wording: Wording;
  profit: ProfitAndLoss;
}

/**
 * Returns and cost are kept as positive amounts and taken off here: a sale of 10000, returns of
 * 1000 and a cost of 6000 leave 3000 cents.
 */
const earned = ({ sale, back, cost }: Figures): number => sale - back - cost;

function inOrder(rows: readonly Earned[]): AllEarned {
  const sum = (field: keyof Figures) => sumOf(rows, (row) => row[field]);
  const together = { sale: sum('sale'), back: sum('back'), cost: sum('cost') };
  return { count: rows.length, together, at: byName(rows, ({ name }) => String(name)) };
}

/** All figures of the statement, product by product. */
function byProduct({ profit }: Asked): AllEarned {
  const products = new Map<string, Earned>();
  // Several sections can name the same product. The first to do so creates its row, and later ones
  // add to the same figures.
  const add = (rows: readonly ProfitRow[], field: keyof Figures, sign = 1) => {
    for (const { product, name, amount } of rows) {
      // Taxes, rounding and amounts without products have no product key. They are passed over
      // here and turn up in the `rest` of `make`.
      if (!product) continue;
      const row = products.get(product) ?? { name, sale: 0, back: 0, cost: 0, isShort: profit.short.has(product) };
      // Section amounts have already been divided by 100. Turning each back into whole cents
      // before adding keeps the sums exact.
      row[field] += sign * toCents(amount);
      products.set(product, row);
    }
  };
  add(profit.sale.rows, 'sale');
  add(profit.saleReturn.rows, 'back');
  // Cost is purchases plus opening stock less closing stock, as in the statement's own total:
  // 50000 + 20000 - 30000 gives 40000 cents. Without one of the three, the difference would show
  // up as belonging to no product.
  add(profit.purchase.rows, 'cost');
  add(profit.openingStock.rows, 'cost');
  add(profit.closingStock.rows, 'cost', -1);
  return inOrder([...products.values()].filter(({ sale, back, cost }) => sale || back || cost));
}

/**
 * The start is moved to the first day of the books where needed, just as the statement does it.
 * Otherwise the two would cover different days, and their totals could not be compared.
 */
const soldIn = ({ books, span, profit }: Asked, by: 'document' | 'customer'): Sold =>
  books.stockHistory.sold(by, countedFrom(books, span), span.to, profit.tracked);

function byDocument(asked: Asked): AllEarned {
  const { books, wording } = asked;
  const sold = soldIn(asked, 'document');
  const places = sold.newestFirst();
  // Record keys by place. A place that has a key also belongs to a day that is already in order,
  // which is how `at` knows whether to sort.
  const keys = new Map<number, string>();
  const kindAt = (place: number) => documentKinds[sold.at(place).isReturn ? 'saleReturn' : 'sale'];

  /** All documents of a day as soon as one of them is seen: their keys begin with the moment in which they were made. */
  function putInOrder(row: number): void {
    // Beyond either end of the list the place is undefined, which stops both loops below. They
    // rely on documents of one day standing next to each other.
    const isOfDay = (place?: number) => place !== undefined && sold.at(place).day === sold.at(places[row]).day;
    let [from, end] = [row, row + 1];
    while (isOfDay(places[from - 1])) from--;
    while (isOfDay(places[end])) end++;
    // If a day fills rows 3 to 6, a call for row 5 finds `from` 3 and `end` 7, and sorts those
    // four places together.
    const own = places.slice(from, end);
    for (const place of own) keys.set(place, books.keyAt(kindAt(place).store, sold.at(place).number));
    // The greatest key goes first, so that within a day the order is newest first too.
    own.sort((one, other) => (keys.get(one)! < keys.get(other)! ? 1 : -1));
    // As many places go in as come out, so rows of other days keep their positions and `count`
    // stays right.
    places.splice(from, own.length, ...own);
  }

  return {
    count: places.length,
    together: sold.together(),
    at(row) {
      // This has to come before the place is read, since sorting the day may bring another
      // document to this row.
      if (!keys.has(places[row])) putInOrder(row);
      const place = places[row];
      const { store, names } = kindAt(place);
      const { day, ...figures } = sold.at(place);
      const record = books.record(store, keys.get(place)!)!;
      const party = partyName(books, wording)(record['uniqueKeyFKAccount']);
      return { ...figures, name: record[names.number] ?? '', more: { day: dayNumbered(day), party } };
    },
  };
}

function byCustomer(asked: Asked): AllEarned {
  const { books, wording } = asked;
  const sold = soldIn(asked, 'customer');
  const customers = new Map<string, Earned>();
  const nameOf = partyName(books, wording);
  for (const place of sold.places()) {
    const { number, sale, back, cost } = sold.at(place);
    // Sales for which no account is found share the empty key and so end up in one row.
    const account = books.office.account(books.accountAt(number))?.uniqueKeyOfAccount ?? '';
    const known = customers.get(account) ?? { name: nameOf(account), sale: 0, back: 0, cost: 0 };
    known.sale += sale;
    known.back += back;
    known.cost += cost;
    customers.set(account, known);
  }
  // Unlike products, customers whose figures all come to zero stay in the list.
  return inOrder([...customers.values()]);
}

interface Kind {
  report: Pick<Report, 'titleKey' | 'windowTitle' | 'workbook' | 'file'>;
  nameKey: string;
  /**
   * Called once for each report made. `make` takes `at` off the result and calls it alone, so it
   * must not depend on `this`.
   */
  all(asked: Asked): AllEarned;
  columns?: readonly Column[];
}

/** What each product, invoice or customer has earned: together with what belongs to none of them, the profit of the statement. */
const profitBy = ({ report, nameKey, all, columns = [] }: Kind): Report => ({
  ...report,
  group: 'BUSINESS',
  filters: { showDurationList: true },
  make(books, { filter, wording }) {
    const span = { from: filter.from, to: filter.to };
    const profit = profitAndLoss(books, span.from, span.to);
    const { count, together, at } = all({ books, span, wording, profit });
    const [sale, back, cost] = [profit.sale.total, profit.saleReturn.total, profit.cost.total].map(toCents);
    // With sales of 100000 cents in the statement and 98000 in the rows, 2000 are left for the row
    // of what belongs to none. A difference can also be negative.
    const rest = {
      sale: sale - together.sale,
      back: back - together.back,
      cost: cost - together.cost,
    };
    const figures = (row: Figures) => ({
      sale: row.sale / 100,
      back: row.back / 100,
      cost: row.cost / 100,
      profit: earned(row) / 100,
    });
    const result = (name: string, amount: number): ReportRow => ({
      look: 'result',
      name: { say: name },
      profit: amount,
    });
    // The order is that of the sum: subtotal, less expenses, gives gross; plus other income and
    // less other expenses gives net. For example 3000 - 500 = 2500, then 2500 + 200 - 100 = 2600.
    // Steps that come to zero are left out, but the subtotal, gross and net stay.
    const last: ReportRow[] = [
      ...(rest.sale || rest.back || rest.cost ? [{ name: { say: 'BELONGS_TO_NONE' }, ...figures(rest) }] : []),
      { look: 'result', name: { say: 'SUB_TOT_LABEL' }, ...figures({ sale, back, cost }) },
      ...(profit.expense.total ? [result('EXPENSES_TAKEN', profit.expense.total)] : []),
      result(profit.gross < 0 ? 'GROSS_LOSS' : 'GROSS_PROFIT', profit.gross),
      ...(profit.otherIncome.total ? [result('OTHER_INCOME_ADDED', profit.otherIncome.total)] : []),
      ...(profit.otherExpense.total ? [result('INDIRECT_EXPENSES_TAKEN', profit.otherExpense.total)] : []),
      result(profit.net < 0 ? 'NET_LOSS' : 'NET_PROFIT', profit.net),
    ];
    const isEmpty = !count && !last.some((row) => row['profit'] || row['sale'] || row['cost']);
    // Places from `count` on belong to the closing lines: with three earners, place 4 is
    // `last[1]`.
    const rowAt = (place: number): ReportRow => {
      if (place >= count) return last[place - count];
      const { name, isShort, more, ...row } = at(place);
      // `figures` picks just the money fields, so anything else that `at` returns stays out of the
      // row unless it is in `more`.
      return { name, ...figures(row), ...more, ...(isShort && { marks: ['LESS_THAN_NONE'] as const }) };
    };
    const money = (field: string, titleKey: string): Column => ({
      field,
      titleKey,
      kind: 'money',
      width: 120,
      zero: '–',
    });
    return {
      columns: [
        { field: 'name', titleKey: nameKey, kind: 'text', hasMarks: true, isNumbered: true },
        ...columns,
        money('sale', 'SALES_ADDED'),
        ...(back ? [money('back', 'SALE_RETURNS_TAKEN')] : []),
        money('cost', books.office.settings.inventoryEnable ? 'COST_OF_GOODS_TAKEN' : 'PURCHASES_TAKEN'),
        { ...money('profit', 'PROFIT_LOSS_BEFORE_EXPENSE'), zero: undefined },
      ],
      rows: [],
      lines: {
        count: isEmpty ? 0 : count + last.length,
        // `to` is not included: from 10 to 13 makes rows 10, 11 and 12.
        rows: (from, to) => Array.from({ length: Math.max(0, to - from) }, (_, at) => rowAt(from + at)),
      },
      ...(profit.short.size && { remark: { say: 'STOCK_WAS_SHORT' } }),
    };
  },
});

export const profitByProduct = profitBy({
  report: {
    titleKey: 'PRODUCT_WISE_PROFIT_LOSS',
    windowTitle: 'Product wise Profit/Loss',
    workbook: 'Product wise Profit-Loss',
    file: 'Product wise profit-loss report',
  },
  nameKey: 'PRODUCT_SERVICES',
  all: byProduct,
});

/**
 * The fields `day` and `party` are filled from the `more` that `byDocument` adds to each row.
 */
export const profitByInvoice = profitBy({
  report: {
    titleKey: 'INVOICE_WISE_PROFIT_LOSS',
    windowTitle: 'Invoice wise Profit/Loss',
    workbook: 'Invoice wise Profit-Loss',
    file: 'Invoice wise profit-loss report',
  },
  nameKey: 'INVOICE',
  all: byDocument,
  columns: [
    { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
    { field: 'party', titleKey: 'CUSTOMER', kind: 'text' },
  ],
});

export const profitByCustomer = profitBy({
  report: {
    titleKey: 'CLIENT_WISE_PROFIT_LOSS',
    windowTitle: 'Client wise Profit/Loss',
    workbook: 'Client wise Profit-Loss',
    file: 'Client wise profit-loss report',
  },
  nameKey: 'CUSTOMER',
  all: byCustomer,
});
