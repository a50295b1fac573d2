/** How records hold what a document adds to its goods. */
import { readList } from '../../core/json-text.ts';
import type { AppliedTax, RoundOff, Side } from '../record-types.ts';
import type { TaxAmount } from './amounts.ts';

/** A line's taxes; a text that cannot be read holds none. */
export const readAppliedTax = (text: unknown): AppliedTax[] =>
  readList<AppliedTax>(text).map((tax) => ({
    ...tax,
    percentage: Number(tax.percentage) || 0,
    taxInclExcl: Number(tax.taxInclExcl) || 0,
    calculateTax: Number(tax.calculateTax) || 0,
  }));

export const taxOf = (tax: AppliedTax): TaxAmount => ({
  account: tax.uniqueKeyTaxAccountEntry,
  rate: tax.percentage,
  inclusive: tax.taxInclExcl === 1,
  amount: tax.calculateTax,
});

export const appliedTax = (tax: TaxAmount): AppliedTax => ({
  uniqueKeyTaxAccountEntry: tax.account,
  percentage: tax.rate,
  taxInclExcl: tax.inclusive ? 1 : 0,
  calculateTax: tax.amount,
});

/** The JSON text of a line's taxes; of those that it had before, everything else that was written about them stays. */
export function appliedTaxText(taxes: readonly TaxAmount[], before: unknown): string {
  const known = new Map(readAppliedTax(before).map((tax) => [tax.uniqueKeyTaxAccountEntry, tax]));
  return JSON.stringify(taxes.map((tax) => ({ ...known.get(tax.account), ...appliedTax(tax) })));
}

/** What was added or, below 0, taken off. */
export const roundOffOf = (roundOff: RoundOff | null, partySide: Side): number =>
  roundOff ? (roundOff.crDrType === partySide ? -roundOff.amount : roundOff.amount) : 0;
