import { round2 } from '../../../../books/core/rounding.ts';
import { sumOf } from '../../../../books/records/amounts.ts';
import { lineOf, type DocumentForm, type DocumentLine } from '../../../../books/records/document-form.ts';
import type { DocumentKind } from '../../../../books/records/document-kinds.ts';
import type { Office } from '../../../../books/records/office.ts';
import type { Row } from '../../../../protocol/rows.ts';
import { lineFrom } from './changes.ts';

/** Lines of an order that were chosen to be delivered, with the quantities and rates of this document. */
export interface ChosenLines {
  selectedLineItemList: readonly Row[];
}

/** A flat discount of an ordered line is shared among the documents in proportion to their quantities. */
export function linesChosen(
  { selectedLineItemList }: ChosenLines,
  kind: DocumentKind,
  order: DocumentForm,
  office: Office,
): DocumentLine[] {
  return selectedLineItemList.map((chosen) => {
    const line = lineOf(kind, chosen);
    const ordered = order.lines.find(({ key }) => key === line.key)?.qty || line.qty;
    const discount = line.discount?.flat
      ? { flat: true, value: round2((line.discount.value * line.qty) / ordered) }
      : line.discount;
    return lineFrom({ ...line, orderLine: line.key, discount }, office.settings);
  });
}

/** An order with these lines only: flat amounts are shared like those of lines, a round-off fits just the whole. */
export function partOf(order: DocumentForm, lines: readonly DocumentLine[]): DocumentForm {
  const [part, whole] = [lines, order.lines].map((some) => round2(sumOf(some, ({ total }) => total)));
  const { discount, charges, roundOff } = order;
  const shareOf = (amount: number) => (part < whole ? round2((amount * part) / whole) : amount);
  return {
    ...order,
    lines,
    discount: discount?.flat ? { flat: true, value: shareOf(discount.value) } : discount,
    charges: charges.map((charge) => ({ ...charge, amount: shareOf(charge.amount) })),
    roundOff: part === whole ? roundOff : 0,
  };
}
