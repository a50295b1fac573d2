import { round2 } from '../../../books/core/money/rounding.ts';
import type { TaxLine } from '../../../books/core/money/tax-summary.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { spread } from '../../../books/records/documents/shares.ts';
import type { PreparedDocument } from './prepared-document.ts';

const taxTotal = (taxes: readonly TaxLine[]) => sumOf(taxes, (tax) => tax.calculateTax);

/** A document's amounts without their taxes, and all taxes in one sum. */
export function taxFigures({ lines, productAmount, includedBillTaxes, addedBillTaxes }: PreparedDocument) {
  const lineTaxes = lines.map((line) => [...line.addedTaxes, ...line.includedTaxes]);
  const untaxed = lines.map(({ total }, place) => total - taxTotal(lineTaxes[place]));
  const supply = lines.length ? sumOf(untaxed, (amount) => amount) : productAmount;
  const included = taxTotal(includedBillTaxes);
  const billTaxes = [...includedBillTaxes, ...addedBillTaxes].filter((tax) => tax.calculateTax !== 0);
  const rates = new Set(lineTaxes.map((taxes) => sumOf(taxes, (tax) => tax.percentage)));
  return {
    /** Each line bears its share of the taxes that the whole document's amount holds. */
    lines: spread(round2(supply - included), untaxed),
    supply: round2(supply - included),
    tax: round2(taxTotal(lineTaxes.flat()) + taxTotal(billTaxes)),
    billTaxes,
    /** What all lines are taxed with, when that is one rate and nothing else. */
    rate: rates.size === 1 && !billTaxes.length ? [...rates][0] : 0,
  };
}
