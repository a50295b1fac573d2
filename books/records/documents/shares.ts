import { round2 } from '../../core/money/rounding.ts';
import { sumOf, type Decimals, type Discount } from './amounts.ts';
import type { DocumentForm } from './document-form.ts';

/** What was sold or ordered counts as it was, however quantities and rates are rounded by now. */
export const asAgreed: Decimals = { quantityRoundOff: 6, rateRoundOff: 6, percentRoundOff: 6 };

/** How much of a flat amount belongs to a part of a document; of a charge, whose account is told, too. */
export type ShareOf = (amount: number, charge?: string) => number;

/** In proportion to the goods. */
export const inProportion =
  (part: number): ShareOf =>
  (amount) =>
    round2(amount * part);

/** A percentage is the same for every part; of a flat discount each has its share. */
export const sharedDiscount = (discount: Discount | null, share: ShareOf): Discount | null =>
  discount?.flat ? { flat: true, value: share(discount.value) } : discount;

/** What stands below a document's lines, as a part of its goods takes it along. */
export const sharedBelow = (
  { discount, charges }: Pick<DocumentForm, 'discount' | 'charges'>,
  share: ShareOf,
): Pick<DocumentForm, 'discount' | 'charges'> => ({
  discount: sharedDiscount(discount, share),
  charges: charges.map((charge) => ({ ...charge, amount: share(charge.amount, charge.account) })),
});

/** Gives each its part of an amount, so that the parts come to the amount. */
export function spread(amount: number, weights: readonly number[]): number[] {
  const all = sumOf(weights, (weight) => weight);
  let sum = 0;
  let given = 0;
  return weights.map((weight, place) => {
    sum += weight;
    const upTo = all ? round2((amount * sum) / all) : round2((amount * (place + 1)) / weights.length);
    const part = round2(upTo - given);
    given = upTo;
    return part;
  });
}
