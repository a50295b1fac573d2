import { sumOf } from '../../../../../books/records/documents/amounts.ts';
import type { DocumentForm } from '../../../../../books/records/documents/document-form.ts';
import type { DocumentKind } from '../../../../../books/records/documents/document-kinds.ts';
import type { Office } from '../../../../../books/records/office.ts';
import { quantity } from '../../../../../books/records/stock/stock.ts';
import type { Row } from '../../../../../protocol/rows.ts';

/**
 * How much more of a product there is without a line than the books say: the document had taken some of it, or brought
 * it, when it was stored, and its other lines do so now.
 */
export function besideLine(
  { store, names, parts, movesStock = 1 }: DocumentKind,
  form: DocumentForm,
  product: string,
  office: Office,
  line?: string,
): number {
  const stored: Row[] = office.record(store, form.key)?.[names.lines] ?? [];
  const before = sumOf(stored, (other) => (other[parts.product] === product ? other.qty : 0));
  const now = sumOf(form.lines, (other) => (other.product === product && other.key !== line ? other.qty : 0));
  return movesStock * (now - before);
}

export interface ShortGoods {
  product: string;
  /** What the document takes, and what there is without it. */
  qty: number;
  inStock: number;
}

/**
 * What there is less of than the document takes. An edit is only asked about what it takes more of, and nobody twice:
 * `agreed` is how far below nothing a product may go.
 */
export function shortGoods(
  kind: DocumentKind,
  form: DocumentForm,
  stock: Readonly<Record<string, number>>,
  agreed: ReadonlyMap<string, number>,
  office: Office,
): ShortGoods[] {
  return Object.entries(stock).flatMap(([product, now]) => {
    const change = besideLine(kind, form, product, office);
    const left = quantity(now + change);
    const qty = quantity(sumOf(form.lines, (line) => (line.product === product ? line.qty : 0)));
    return change < 0 && left < Math.min(0, agreed.get(product) ?? 0) ? [{ product, qty, inStock: left + qty }] : [];
  });
}

/** How it is said what stays on the shelf after the document. */
export function stockNote(left: number, least: number): { textKey: string; amount: number; isLow: boolean } {
  if (left < 0) return { textKey: 'STOCK_MISSING_AFTER', amount: -left, isLow: true };
  const isLow = left < least;
  return { textKey: isLow ? 'BELOW_MIN_STOCK' : 'BAL_STOCK_AFTER_INVOICE', amount: left, isLow };
}
