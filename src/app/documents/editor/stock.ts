import { sumOf } from '../../../../books/records/amounts.ts';
import type { DocumentForm } from '../../../../books/records/document-form.ts';
import type { DocumentKind } from '../../../../books/records/document-kinds.ts';
import type { Office } from '../../../../books/records/office.ts';
import type { Row } from '../../../../protocol/rows.ts';

/**
 * What a line may take of a product beside what is on the shelf: what the document had taken when it was stored, without
 * what its other lines take now.
 */
export function takenBefore(
  { store, names, parts }: DocumentKind,
  form: DocumentForm,
  product: string,
  office: Office,
  line?: string,
): number {
  const stored: Row[] = (office.row(store as 'sale', form.key) as Row | undefined)?.[names.lines] ?? [];
  const before = sumOf(stored, (other) => (other[parts.product] === product ? other.qty : 0));
  const now = sumOf(form.lines, (other) => (other.product === product && other.key !== line ? other.qty : 0));
  return before - now;
}
