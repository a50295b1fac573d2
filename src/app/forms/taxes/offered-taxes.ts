import { tax } from '../../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { getTaxRateList } from '../../../../books/core/accounts/tax-accounts.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import type { Tax } from '../../../../books/records/documents/amounts.ts';
import type { DocumentForm } from '../../../../books/records/documents/document-form.ts';
import type { Office } from '../../../../books/records/office.ts';
import type { TaxDetail } from '../../../../books/records/record-types.ts';
import { isWanted } from '../../core/places.ts';

/** Taxes stand on the bill (0) or on its lines (1). */
export type TaxScope = 0 | 1;

/** A tax as it can be ticked on a document or on one of its lines. */
export interface OfferedTax {
  account: string;
  name: string;
  inclusive: boolean;
  /** The rates that it is usually charged at, and the one of them that is proposed. */
  rates: readonly number[];
  usualRate: number;
  isTicked: boolean;
}

const detailOf = (account: Account) => account.taxDetailEntity as unknown as TaxDetail;

/** The part of the system without which documents carry no taxes. */
export const usesTaxes = (settings: DeviceSettings): boolean => isWanted({ needs: 110 }, settings);

/** The tax accounts of sales (1) or of purchases (2), the oldest first. */
export const taxesOf = (office: Office, taxType: number): Account[] =>
  office
    .rows('account')
    .filter((account) => account.accountType === tax && detailOf(account)?.taxType === taxType)
    .sort((a, b) => a.deviceCreateDate - b.deviceCreateDate);

export const scopeOf = (account: Account): TaxScope => (detailOf(account).taxApplicableOn === 1 ? 1 : 0);
export const isInclusive = (account: Account): boolean => detailOf(account).taxInclExcl === 1;

/**
 * Taxes as a document bears them: one that stands on its lines, or inside its prices, stays there whatever its account
 * says by now. Else it could be put on the whole beside them. One that is switched off since can stand on its other
 * lines, too.
 */
export function asBorne(accounts: readonly Account[], document: Pick<DocumentForm, 'lines' | 'taxes'>): Account[] {
  const onLines = document.lines.flatMap(({ taxes }) => taxes);
  return accounts.map((account) => {
    const isIt = (tax: Tax) => tax.account === account.uniqueKeyOfAccount;
    const onLine = onLines.find(isIt);
    const tax = onLine ?? document.taxes.find(isIt);
    if (!tax) return account;
    const borne = { taxApplicableOn: onLine ? 1 : 0, taxInclExcl: tax.inclusive ? 1 : 0 };
    return { ...account, enable: 0, taxDetailEntity: { ...account.taxDetailEntity, ...borne } };
  });
}

/** The same after its account was changed: only what was changed just now counts for the document. */
export function asChanged(borne: Account, before: Account, after: Account): Account {
  const kept = {
    ...(scopeOf(after) === scopeOf(before) && { taxApplicableOn: scopeOf(borne) }),
    ...(isInclusive(after) === isInclusive(before) && { taxInclExcl: isInclusive(borne) ? 1 : 0 }),
  };
  const enable = after.enable === before.enable ? borne.enable : after.enable;
  return { ...after, enable, taxDetailEntity: { ...after.taxDetailEntity, ...kept } };
}

/**
 * What can be ticked: the taxes of that scope which are in use, and whatever is carried already, also when its account
 * is gone.
 */
export function offeredTaxes(accounts: readonly Account[], scope: TaxScope, carried: readonly Tax[]): OfferedTax[] {
  const offered = accounts.flatMap((account) => {
    const tax = carried.find((row) => row.account === account.uniqueKeyOfAccount);
    if (!tax && (account.enable || scopeOf(account) !== scope)) return [];
    const rates = getTaxRateList(detailOf(account).defaultTaxes);
    return {
      account: account.uniqueKeyOfAccount,
      name: account.nameOfAccount,
      inclusive: tax?.inclusive ?? isInclusive(account),
      rates: rates.map(({ taxValue }) => taxValue ?? 0),
      usualRate: rates.findLast(({ isDefault }) => isDefault)?.taxValue ?? 0,
      isTicked: !!tax,
    };
  });
  const gone = carried.filter(({ account }) => !accounts.some((row) => row.uniqueKeyOfAccount === account));
  const nameless = { name: '', rates: [], isTicked: true };
  return [...offered, ...gone.map(({ rate, ...tax }) => ({ ...tax, ...nameless, usualRate: rate }))];
}

export const taxFrom = ({ account, inclusive, usualRate }: OfferedTax): Tax => ({
  account,
  inclusive,
  rate: usualRate,
});

/** A tax as it is reckoned where it was not carried before. */
export const freshTax = (account: Account): Tax =>
  taxFrom(offeredTaxes([{ ...account, enable: 0 }], scopeOf(account), [])[0]);

/** The taxes that a new document, or a new line, begins with, unless something else was said of one. */
export const usualTaxes = (
  accounts: readonly Account[],
  scope: TaxScope,
  said: ReadonlyMap<string, boolean> = new Map(),
): Tax[] =>
  offeredTaxes(
    accounts.filter((account) => said.get(account.uniqueKeyOfAccount) ?? detailOf(account).initiallyChecked),
    scope,
    [],
  ).map(taxFrom);
