import { dayNumbered } from '../core/days/days.ts';
import type { Column, ReportRow, Said, Wording } from '../core/tables/table.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { documentKinds } from '../records/documents/document-kinds.ts';
import type { Source } from '../records/source.ts';
import type { Sold } from '../records/stock/stock-history.ts';
import { partyName } from './dealings.ts';
import { countedFrom, profitAndLoss, type ProfitAndLoss, type Span } from './profit-loss.ts';
import { toCents, type ProfitRow } from './profit-sections.ts';
import type { Report } from './report.ts';

/** What something has earned before expenses, in cents. */
interface Earned extends Partial<Sold> {
  key?: string;
  name?: string | Said;
  sale: number;
  back: number;
  cost: number;
  isShort?: boolean;
}

const earned = ({ sale, back, cost }: Pick<Earned, 'sale' | 'back' | 'cost'>): number => sale - back - cost;
const { compare } = new Intl.Collator(undefined, { numeric: true });
const byName = (a: Earned, b: Earned) => compare(String(a.name), String(b.name));

/** All figures of the statement, product by product. */
function byProduct(profit: ProfitAndLoss): Earned[] {
  const products = new Map<string, Earned>();
  const add = (rows: readonly ProfitRow[], field: 'sale' | 'back' | 'cost', sign = 1) => {
    for (const { product, name, amount } of rows) {
      if (!product) continue;
      const row = products.get(product) ?? {
        key: product,
        name,
        sale: 0,
        back: 0,
        cost: 0,
        isShort: profit.short.has(product),
      };
      row[field] += sign * toCents(amount);
      products.set(product, row);
    }
  };
  add(profit.sale.rows, 'sale');
  add(profit.saleReturn.rows, 'back');
  add(profit.purchase.rows, 'cost');
  add(profit.openingStock.rows, 'cost');
  add(profit.closingStock.rows, 'cost', -1);
  return [...products.values()].filter(({ sale, back, cost }) => sale || back || cost).sort(byName);
}

const soldIn = (books: Source, by: 'document' | 'customer', span: Span, { tracked }: ProfitAndLoss) =>
  books.stockHistory.sold(by, countedFrom(books, span), span.to, tracked);

/** The newest first. */
const byDocument = (books: Source, span: Span, _: Wording, profit: ProfitAndLoss): Earned[] =>
  soldIn(books, 'document', span, profit).sort((one, other) => other.day - one.day);

const kindOf = ({ isReturn }: Earned) => documentKinds[isReturn ? 'saleReturn' : 'sale'];

/** Those of one day, too, as soon as one of them is seen: their keys begin with the moment in which they were made. */
function putInOrder(books: Source, rows: Earned[], place: number): void {
  if (rows[place].key) return;
  const isOther = (row: Earned) => row.day !== rows[place].day;
  const from = rows.findLastIndex((row, at) => at < place && isOther(row)) + 1;
  const end = rows.findIndex((row, at) => at > place && isOther(row));
  const own = rows.slice(from, end < 0 ? rows.length : end);
  for (const row of own) row.key = books.keyAt(kindOf(row).store, row.number!);
  rows.splice(from, own.length, ...own.sort((one, other) => (one.key! < other.key! ? 1 : -1)));
}

function byCustomer(books: Source, span: Span, wording: Wording, profit: ProfitAndLoss): Earned[] {
  const customers = new Map<string, Earned>();
  const nameOf = partyName(books, wording);
  for (const { number, sale, back, cost } of soldIn(books, 'customer', span, profit)) {
    const account = books.office.account(books.accountAt(number))?.uniqueKeyOfAccount ?? '';
    const known = customers.get(account) ?? { key: account, name: nameOf(account), sale: 0, back: 0, cost: 0 };
    known.sale += sale;
    known.back += back;
    known.cost += cost;
    customers.set(account, known);
  }
  return [...customers.values()].sort(byName);
}

interface Kind {
  report: Pick<Report, 'titleKey' | 'windowTitle' | 'workbook' | 'file'>;
  nameKey: string;
  rows(books: Source, span: Span, wording: Wording, profit: ProfitAndLoss): Earned[];
  /** What only the record tells of a row: asked for those that are seen. */
  more?(books: Source, rows: Earned[], place: number, wording: Wording): Partial<ReportRow>;
  columns?: readonly Column[];
}

/** What each product, invoice or customer has earned: together with what belongs to none of them, the profit of the statement. */
const profitBy = ({ report, nameKey, rows, more, columns = [] }: Kind): Report => ({
  ...report,
  group: 'BUSINESS',
  filters: { showDurationList: true },
  make(books, { filter, wording }) {
    const span = { from: filter.from, to: filter.to };
    const profit = profitAndLoss(books, span.from, span.to);
    const known = rows(books, span, wording, profit);
    const [sale, back, cost] = [profit.sale.total, profit.saleReturn.total, profit.cost.total].map(toCents);
    const rest = {
      sale: sale - sumOf(known, (row) => row.sale),
      back: back - sumOf(known, (row) => row.back),
      cost: cost - sumOf(known, (row) => row.cost),
    };
    const figures = (row: Pick<Earned, 'sale' | 'back' | 'cost'>) => ({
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
    const last: ReportRow[] = [
      ...(rest.sale || rest.back || rest.cost ? [{ name: { say: 'BELONGS_TO_NONE' }, ...figures(rest) }] : []),
      { look: 'result', name: { say: 'SUB_TOT_LABEL' }, ...figures({ sale, back, cost }) },
      ...(profit.expense.total ? [result('EXPENSES_TAKEN', profit.expense.total)] : []),
      result(profit.gross < 0 ? 'GROSS_LOSS' : 'GROSS_PROFIT', profit.gross),
      ...(profit.otherIncome.total ? [result('OTHER_INCOME_ADDED', profit.otherIncome.total)] : []),
      ...(profit.otherExpense.total ? [result('INDIRECT_EXPENSES_TAKEN', profit.otherExpense.total)] : []),
      result(profit.net < 0 ? 'NET_LOSS' : 'NET_PROFIT', profit.net),
    ];
    const isEmpty = !known.length && !last.some((row) => row['profit'] || row['sale'] || row['cost']);
    const rowAt = (place: number): ReportRow => {
      if (place >= known.length) return last[place - known.length];
      const own = more?.(books, known, place, wording);
      const row = known[place];
      const marks = row.isShort && { marks: ['LESS_THAN_NONE'] as const };
      return { name: row.name, ...figures(row), ...own, ...marks };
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
        money('cost', 'COST_OF_GOODS_TAKEN'),
        { ...money('profit', 'PROFIT_LOSS_BEFORE_EXPENSE'), zero: undefined },
      ],
      rows: [],
      lines: {
        count: isEmpty ? 0 : known.length + last.length,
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
  rows: (_books, _span, _wording, profit) => byProduct(profit),
});

export const profitByInvoice = profitBy({
  report: {
    titleKey: 'INVOICE_WISE_PROFIT_LOSS',
    windowTitle: 'Invoice wise Profit/Loss',
    workbook: 'Invoice wise Profit-Loss',
    file: 'Invoice wise profit-loss report',
  },
  nameKey: 'INVOICE',
  rows: byDocument,
  columns: [
    { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
    { field: 'party', titleKey: 'CUSTOMER', kind: 'text' },
  ],
  more(books, rows, place, wording) {
    putInOrder(books, rows, place);
    const kind = kindOf(rows[place]);
    const record = books.record(kind.store, rows[place].key!)!;
    return {
      name: record[kind.names.number] ?? '',
      day: dayNumbered(rows[place].day!),
      party: partyName(books, wording)(record['uniqueKeyFKAccount']),
    };
  },
});

export const profitByCustomer = profitBy({
  report: {
    titleKey: 'CLIENT_WISE_PROFIT_LOSS',
    windowTitle: 'Client wise Profit/Loss',
    workbook: 'Client wise Profit-Loss',
    file: 'Client wise profit-loss report',
  },
  nameKey: 'CUSTOMER',
  rows: byCustomer,
});
