import { sumOf } from '../../../../books/records/amounts.ts';
import type { DocumentForm } from '../../../../books/records/document-form.ts';
import { invoiceKinds, type InvoiceKindName } from '../../../../books/records/document-kinds.ts';
import type { Office } from '../../../../books/records/office.ts';
import type { InvoiceProduct } from '../../../../books/records/record-types.ts';
import type { Row } from '../../../../protocol/rows.ts';

/**
 * What a line may take of a product beside what is on the shelf: what the document had taken when it was stored, without
 * what its other lines take now.
 */
export function takenBefore(name: InvoiceKindName, form: DocumentForm, product: string, office: Office, line?: string) {
  const stored: InvoiceProduct[] = (office.row(name, form.key) as Row | undefined)?.[invoiceKinds[name].lines] ?? [];
  const before = sumOf(stored, (other) => (other.uniqueKeyFKProduct === product ? other.qty : 0));
  const now = sumOf(form.lines, (other) => (other.product === product && other.key !== line ? other.qty : 0));
  return before - now;
}
