import type { Row } from '../../../protocol/rows.ts';
import { round2 } from '../../core/money/rounding.ts';
import { sumOf } from './amounts.ts';
import type { DocumentKind } from './document-kinds.ts';
import { readAppliedTax, roundOffOf } from './stored-parts.ts';
import type { AppliedTax, RoundOff } from '../record-types.ts';

/** A line of a document as it is told in a report: what it comes to, and how. */
export interface ToldLine {
  /** The line of the record; of what concerns the document as a whole, its text. */
  of: Row | string;
  qty: number;
  rate: number;
  discount: number;
  taxable: number;
  tax: number;
  /** With its taxes. */
  amount: number;
}

const nothing = { qty: 0, rate: 0, discount: 0, taxable: 0, tax: 0, amount: 0 };

const taxOf = (taxes: readonly (Row | AppliedTax)[], onlyInclusive = false): number =>
  round2(sumOf(taxes, (tax) => (!onlyInclusive || tax['taxInclExcl'] === 1 ? tax['calculateTax'] : 0)));

/** What concerns a document as a whole; `own` is what its lines come to. */
export function billLines({ side }: Pick<DocumentKind, 'side'>, row: Row, own = 0): ToldLine[] {
  const taxes: Row[] = row['taxList'] ?? [];
  const discount = round2(row['discountEntity']?.calculatedDiscount ?? 0);
  const tax = taxOf(taxes);
  const taxable = round2(own - discount - taxOf(taxes, true));
  const charges: Row[] = row['otherChargeList'] ?? [];
  const roundOff: RoundOff | null = row['roundOffEntity'];
  return [
    ...(discount || tax
      ? [{ ...nothing, of: 'WHOLE_DOCUMENT', discount, taxable, tax, amount: round2(taxable + tax) }]
      : []),
    ...(charges.length
      ? [{ ...nothing, of: 'OTHER_CHARGES', amount: round2(sumOf(charges, (charge) => charge['chargeAmount'])) }]
      : []),
    ...(roundOff?.amount !== undefined
      ? [{ ...nothing, of: 'ROUND_OFF', amount: round2(roundOffOf(roundOff, side)) }]
      : []),
  ];
}

/** Everything that makes up a document, in its order; one without lines is a single amount. */
export function toldLines(kind: DocumentKind, row: Row): ToldLine[] {
  const { names } = kind;
  const own = row[names.hasLines!]
    ? ((row[names.lines] ?? []) as Row[]).map((line): ToldLine => {
        const taxes = readAppliedTax(line['appliedTax']);
        const discount: number = line['discountAmount'] ?? 0;
        const net = round2(round2(line['qty'] * line['rate']) - discount);
        return {
          of: line,
          qty: line['qty'],
          rate: line['rate'],
          discount,
          tax: taxOf(taxes),
          taxable: round2(net - taxOf(taxes, true)),
          amount: round2(line['total']),
        };
      })
    : [{ ...nothing, of: 'AMOUNT_ONLY', amount: round2(row['productAmount'] ?? 0) }];
  return [
    ...own,
    ...billLines(
      kind,
      row,
      sumOf(own, ({ amount }) => amount),
    ),
  ];
}
