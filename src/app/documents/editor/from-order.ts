import { round2 } from '../../../../books/core/rounding.ts';
import { amounts, sumOf } from '../../../../books/records/documents/amounts.ts';
import { lineOf, type DocumentForm } from '../../../../books/records/documents/document-form.ts';
import type { DocumentKind } from '../../../../books/records/documents/document-kinds.ts';
import type { Office } from '../../../../books/records/office.ts';
import { quantity } from '../../../../books/records/stock/stock.ts';
import type { ChosenLines } from '../delivering/chosen-lines.ts';
import { lineFrom } from './changes.ts';

/** What has become of an order so far. */
export interface Delivered {
  /** How much of its lines is still to be delivered, by their keys. */
  open: ReadonlyMap<string, number>;
  /** The documents that have delivered the rest. */
  by: readonly DocumentForm[];
}

/** What a document takes of a flat amount: its share or, when it is the last one, all that the others have left. */
function shareOf(amount: number, part: number, isLast: boolean, taken: readonly number[]): number {
  const rest = Math.max(0, round2(amount - sumOf(taken, (one) => one)));
  return isLast ? rest : Math.min(rest, round2(amount * part));
}

/** How many amounts of a document are rounded by themselves. */
const roundedIn = ({ lines, taxes }: DocumentForm): number =>
  1 + taxes.length + sumOf(lines, (line) => 2 + line.taxes.length);

/**
 * With the last part all of them come to what was agreed, to the cent. What differs by more than rounding was changed by
 * hand, and stays so.
 */
function lastRoundOff(order: DocumentForm, by: readonly DocumentForm[], part: DocumentForm, office: Office): number {
  const totalOf = (document: DocumentForm) => amounts(document, office.settings).total;
  const agreed = round2(order.roundOff - sumOf(by, ({ roundOff }) => roundOff));
  const missing = round2(totalOf(order) - sumOf([...by, part], totalOf));
  const isRounding = Math.abs(missing - agreed) <= 0.01 * sumOf([order, ...by, part], roundedIn);
  return Math.max(isRounding ? missing : agreed, -totalOf(part));
}

/**
 * An order with the chosen lines only. Its flat amounts are shared among the documents that deliver it, in proportion
 * to the goods; together they come to what was agreed.
 */
export function partOf(
  order: DocumentForm,
  { selectedLineItemList }: ChosenLines,
  kind: DocumentKind,
  { open, by }: Delivered,
  office: Office,
): DocumentForm {
  const waiting = new Set(open.keys());
  const delivered = by.flatMap((document) => document.lines);
  const lines = selectedLineItemList.map((chosen) => {
    const line = lineOf(kind, chosen);
    const isLast = quantity((open.get(line.key) ?? 0) - line.qty) <= 0;
    if (isLast) waiting.delete(line.key);
    const part = line.qty / (order.lines.find(({ key }) => key === line.key)?.qty || line.qty);
    const taken = delivered.filter(({ orderLine }) => orderLine === line.key).map((other) => other.discountAmount);
    const discount = line.discount?.flat
      ? { flat: true, value: Math.min(line.gross, shareOf(line.discount.value, part, isLast, taken)) }
      : line.discount;
    return lineFrom({ ...line, orderLine: line.key, discount }, office.settings);
  });

  const isLast = !waiting.size;
  const [chosen, whole] = [lines, order.lines].map((some) => sumOf(some, ({ total }) => total));
  const share = (amount: number, takenBy: (document: DocumentForm) => number) =>
    shareOf(amount, whole && chosen / whole, isLast, by.map(takenBy));
  const { discount, charges } = order;
  const discountIn = (document: DocumentForm) => amounts(document, office.settings).discountAmount;
  const chargeIn = (wanted: string) => (document: DocumentForm) =>
    sumOf(document.charges, ({ account, amount }) => (account === wanted ? amount : 0));
  const shares = charges.map((charge) => ({ ...charge, amount: share(charge.amount, chargeIn(charge.account)) }));
  const made = {
    ...order,
    lines,
    discount: discount?.flat ? { flat: true, value: Math.min(chosen, share(discount.value, discountIn)) } : discount,
    // Freight is often billed at once: no paper says that it costs nothing afterwards.
    charges: shares.filter(({ amount }) => amount),
    roundOff: 0,
  };
  return isLast ? { ...made, roundOff: lastRoundOff(order, by, made, office) } : made;
}
