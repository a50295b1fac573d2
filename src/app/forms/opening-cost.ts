import { purchaseTax } from '../../../books/core/accounts/tax-accounts.ts';
import type { Office } from '../../../books/records/office.ts';
import { costOfOne } from '../../../books/records/stock/product-records.ts';
import { taxesOf, usesTaxes, usualTaxes } from './taxes/offered-taxes.ts';

/** What one of so many pieces costs at a price, when they are bought with the taxes that are usual. */
export function usualCost(qty: number, rate: number, office: Office): number {
  const accounts = usesTaxes(office.settings) ? taxesOf(office, purchaseTax) : [];
  return costOfOne({ qty, rate, taxes: usualTaxes(accounts, 1) }, usualTaxes(accounts, 0), office.settings);
}

/** What was there when the books began has cost what it costs now, as long as nobody says otherwise. */
export const proposedCost = (cost: number, before: number, now: number): number => (cost === before ? now : cost);
