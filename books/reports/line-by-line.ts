import type { Row } from '../../protocol/rows.ts';
import { dayOf } from '../core/days/days.ts';
import { roundToEven } from '../core/money/rounding.ts';
import type { Turn } from '../core/tables/filter-controls.ts';
import type { Column, ReportRow, Wording } from '../core/tables/table.ts';
import { toldLines, type ToldLine } from '../records/documents/bill-lines.ts';
import {
  documentKind,
  type DocumentKind,
  type InvoiceKindName,
  type ReturnKindName,
} from '../records/documents/document-kinds.ts';
import type { DocumentFact, Source } from '../records/source.ts';
import { partyName } from './dealings.ts';
import { countedFrom } from './profit-loss.ts';
import type { Report, ReportAnswer } from './report.ts';

interface Detailed {
  report: Pick<Report, 'titleKey' | 'windowTitle' | 'workbook' | 'file' | 'group'>;
  name: InvoiceKindName | ReturnKindName;
  numberKey: string;
  partyKey: string;
  qtyKey?: string;
  rateKey?: string;
}

/** Whether returned lines say what they come from. */
const withDocuments: Turn = {
  field: 'hasDocuments',
  states: [
    { value: true, titleKey: 'HIDE_INV_DETAIL', icon: 'visibility_off' },
    { value: false, titleKey: 'SHOW_INVOICE_DETAIL', icon: 'visibility' },
  ],
};

/** What a returned line, or a return without lines, comes from. */
function sourceOf(books: Source, kind: DocumentKind, record: Row, of: ToldLine['of']): Partial<ReportRow> {
  const { returns, line: own } = kind;
  if (!returns) return {};
  const mapping =
    typeof of === 'object' &&
    ((record[returns.mappings] ?? []) as Row[]).find((row) => row[returns.mappedLine] === of[own.key]);
  const delivered = documentKind(returns.kind);
  const key = mapping ? mapping[returns.document] : of === 'AMOUNT_ONLY' ? record[returns.whole] : '';
  const source = key ? books.record(delivered.store, key) : undefined;
  // What is from before the books began is not there.
  if (!source || dayOf(source['createDate']) < books.firstDay) return { sourceDay: '', sourceNumber: '' };
  const line =
    mapping &&
    ((source[delivered.names.lines] ?? []) as Row[]).find(
      (row) => row[delivered.line.key] === mapping[returns.sourceLine],
    );
  return {
    sourceDay: dayOf(source['createDate']),
    sourceNumber: source[delivered.names.number],
    ...(line && { sourceQty: line['qty'], sourceRate: line['rate'] }),
  };
}

function rowsOf(books: Source, kind: DocumentKind, { store, key }: DocumentFact, wording: Wording): ReportRow[] {
  const record = books.record(store, key)!;
  const { quantityRoundOff, rateRoundOff } = books.office.settings;
  const common = {
    day: dayOf(record['createDate']),
    number: record[kind.names.number] ?? '',
    party: partyName(books, wording)(record['uniqueKeyFKAccount']),
  };
  // So that one document is told from the next, whose number is mostly one more.
  const isShaded = Number(/\d+/.exec(common.number)?.[0] ?? 1) % 2 === 0;
  return toldLines(kind, record).map(({ of, qty, rate, ...amounts }): ReportRow => {
    const isWhole = typeof of === 'string' && of !== 'AMOUNT_ONLY';
    const product = typeof of === 'object' ? books.record('product', of['uniqueKeyFKProduct']) : undefined;
    return {
      ...common,
      isShaded,
      ...(isWhole && { look: 'sum' as const }),
      product: typeof of === 'string' ? { say: of } : (product?.['productName'] ?? of['productName'] ?? ''),
      // What would be nothing with so few decimals stands as on its document.
      qty: roundToEven(qty, quantityRoundOff) || qty,
      rate: roundToEven(rate, rateRoundOff) || rate,
      ...amounts,
      ...sourceOf(books, kind, record, of),
    };
  });
}

/** The rows of many records, of which only those in view are read; each is known to have so many, even a broken one. */
export function linesOf(
  counts: readonly number[],
  rowsAt: (place: number) => readonly ReportRow[],
  last: readonly ReportRow[] = [],
): NonNullable<ReportAnswer['lines']> {
  /** The place of the first row of each record. */
  const places = new Int32Array(counts.length + 1);
  for (const [at, count] of counts.entries()) places[at + 1] = places[at] + count;
  const rowsOrNothing = (at: number): readonly ReportRow[] => {
    try {
      return rowsAt(at);
    } catch (error) {
      console.error('A record is left empty in its report:', error);
      return Array.from({ length: counts[at] }, () => ({}));
    }
  };
  return {
    count: places[counts.length] + last.length,
    rows(from, to) {
      const rows: ReportRow[] = [];
      let at = places.findLastIndex((place) => place <= from);
      const skipped = from - places[at];
      for (; at < counts.length && places[at] < to; at++) rows.push(...rowsOrNothing(at));
      return [...rows, ...last].slice(skipped, skipped + to - from);
    },
  };
}

/** Every line of every document, and what concerns each as a whole. */
const lineByLine = ({ report, name, numberKey, partyKey, qtyKey, rateKey }: Detailed): Report => {
  const kind = documentKind(name);
  const money = (field: string, titleKey: string): Column => ({ field, titleKey, kind: 'money', width: 56, zero: '–' });
  const source: Column[] = [
    { field: 'sourceDay', titleKey: 'DATE', kind: 'day', width: 90, zero: '–' },
    { field: 'sourceNumber', titleKey: 'TRANSACTION_NO', kind: 'text', width: 80, isWhole: true, zero: '–' },
    { field: 'sourceQty', titleKey: 'QUANTITY', kind: 'quantity', width: 50 },
    money('sourceRate', 'RATE_LABEL'),
  ];
  return {
    ...report,
    filters: { showDurationList: true, ...(kind.returns && { turns: [withDocuments] }) },
    make(books, { filter, wording }) {
      const documents = books.documentsBetween([kind.store], countedFrom(books, filter), filter.to);
      return {
        columns: [
          { field: 'day', titleKey: 'DATE', kind: 'day', width: 90, weight: 'soft' },
          { field: 'number', titleKey: numberKey, kind: 'text', width: 80, isWhole: true },
          { field: 'party', titleKey: partyKey, kind: 'text' },
          { field: 'product', titleKey: 'PRODUCT_LABEL', kind: 'text' },
          { field: 'qty', titleKey: qtyKey ?? 'QUANTITY', kind: 'quantity', width: 50, zero: '–' },
          money('rate', rateKey ?? 'RATE_LABEL'),
          money('discount', 'DIS_LABEL'),
          money('taxable', 'TAXABLE'),
          money('tax', 'TAX'),
          money('amount', 'AMT_INC_TAX_LABLE'),
          ...(kind.returns && filter.hasDocuments
            ? source.map((column) => ({ ...column, over: kind.returns!.kind === 'sale' ? 'SALE' : 'PURCHASE' }))
            : []),
        ],
        rows: [],
        lines: linesOf(
          documents.map(({ lines }) => lines),
          (at) => rowsOf(books, kind, documents[at], wording),
        ),
      };
    },
  };
};

export const everySale = lineByLine({
  report: {
    titleKey: 'DETAILED_SALES_REPORT',
    windowTitle: 'Detailed Sales Report',
    workbook: 'Detailed Sales Report',
    file: 'Detailed-sales-report',
    group: 'SALES',
  },
  name: 'sale',
  numberKey: 'INVOICE',
  partyKey: 'CUSTOMER',
});

export const everyPurchase = lineByLine({
  report: {
    titleKey: 'DETAILED_PURCHASE_REPORT',
    windowTitle: 'Detailed Purchase Report',
    workbook: 'Detailed Purchase Report',
    file: 'Detailed-purchase-report',
    group: 'PURCHASES_AND_COSTS',
  },
  name: 'purchase',
  numberKey: 'PURCHASE',
  partyKey: 'SUPPLIER',
});

export const everySaleReturn = lineByLine({
  report: {
    titleKey: 'SALES_RETURN_REPORT',
    windowTitle: 'Sales Return Report',
    workbook: 'Sales Return Report',
    file: 'Sales-return-report',
    group: 'SALES',
  },
  name: 'saleReturn',
  numberKey: 'SALE_RETURN',
  partyKey: 'CUSTOMER',
});

export const everyPurchaseReturn = lineByLine({
  report: {
    titleKey: 'PURCHASE_RETURN_REPORT',
    windowTitle: 'Purchase Return Report',
    workbook: 'Purchase Return Report',
    file: 'Purchase-return-report',
    group: 'PURCHASES_AND_COSTS',
  },
  name: 'purchaseReturn',
  numberKey: 'PURCHASE_RETURN',
  partyKey: 'SUPPLIER',
});
