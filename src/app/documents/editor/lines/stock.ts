import { sumOf } from '../../../../../books/records/documents/amounts.ts';
import type { DocumentForm } from '../../../../../books/records/documents/document-form.ts';
import type { DocumentKind } from '../../../../../books/records/documents/document-kinds.ts';
import type { Office } from '../../../../../books/records/office.ts';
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
  const stored: Row[] = (office.row(store as 'sale', form.key) as Row | undefined)?.[names.lines] ?? [];
  const before = sumOf(stored, (other) => (other[parts.product] === product ? other.qty : 0));
  const now = sumOf(form.lines, (other) => (other.product === product && other.key !== line ? other.qty : 0));
  return movesStock * (now - before);
}

/** How it is said what stays on the shelf after the document. */
export function stockNote(left: number, least: number): { textKey: string; amount: number; isLow: boolean } {
  if (left < 0) return { textKey: 'STOCK_MISSING_AFTER', amount: -left, isLow: true };
  const isLow = left < least;
  return { textKey: isLow ? 'BELOW_MIN_STOCK' : 'BAL_STOCK_AFTER_INVOICE', amount: left, isLow };
}
