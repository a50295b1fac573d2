import * as types from './account-types.ts';
import { newAccount, newOpeningBalance, type Account } from './accounts.ts';
import { readList } from '../json-text.ts';
import { generateUUID } from '../keys.ts';
import { round2 } from '../money/rounding.ts';

export const saleTax = 1;
export const purchaseTax = 2;

/** What customers were charged is owed to the state (2, credit), what suppliers charged is claimed back from it (1). */
export const usualTaxSide = (taxType: number): 1 | 2 => (taxType === purchaseTax ? 1 : 2);

export interface TaxRate {
  taxValue: number | null;
  /** The rate that documents take unless another is chosen. */
  isDefault: boolean;
}

/** A tax as it is filled in. */
export interface TaxForm {
  taxName: string;
  /** 1 on sales, 2 on purchases. */
  taxType: number;
  /** Whether what was paid on purchases can be claimed back. */
  taxCredit: boolean;
  /** Ticked on new documents. */
  initiallyChecked: boolean;
  /** 0 on the whole bill, 1 on each line. */
  taxApplicableOn: number;
  /** 0 added to the amount, 1 contained in it. */
  taxInclExcl: number;
  taxRateList: TaxRate[];
  openingBalance: number | null;
  /** 1 debit, 2 credit. */
  openingBalanceType: number;
  /** 0 in use, 1 switched off. */
  enable: number;
}

const ruleNames = [
  'taxType',
  'taxCredit',
  'initiallyChecked',
  'taxApplicableOn',
  'taxInclExcl',
  'taxRateList',
] as const;

/** How a tax is worked out, and where it is offered. */
export type TaxRules = Pick<TaxForm, (typeof ruleNames)[number]>;

export const rulesOf = (tax: TaxRules): TaxRules =>
  Object.fromEntries(ruleNames.map((name) => [name, tax[name]])) as unknown as TaxRules;

/** A tax on purchases that nobody gives back. */
export const isNotClaimed = ({ accountType, taxDetailEntity: tax }: Account): boolean =>
  accountType === types.tax && tax?.['taxType'] === purchaseTax && !tax['taxCredit'];
/** Such a tax is part of what things cost. */
export const isCostlyTax = (account: Account): boolean =>
  isNotClaimed(account) && !account.taxDetailEntity!['unclaimedTax'];

export const emptyTaxForm = (taxType: number): TaxForm => ({
  taxName: '',
  taxType,
  taxCredit: true,
  initiallyChecked: false,
  taxApplicableOn: 0,
  taxInclExcl: 0,
  taxRateList: [],
  openingBalance: null,
  openingBalanceType: usualTaxSide(taxType),
  enable: 0,
});

/** The rates that a tax offers, as they are stored. */
export const getTaxRateList = (text: unknown): TaxRate[] =>
  readList<TaxRate>(text).map((rate) => ({ ...rate, taxValue: Number(rate.taxValue) || 0 }));

export function taxFormOf({ nameOfAccount, enable, taxDetailEntity, accountOpeningBalance }: Account): TaxForm {
  const tax = taxDetailEntity as Record<string, never>;
  return {
    taxName: nameOfAccount,
    taxType: tax['taxType'],
    taxCredit: tax['taxCredit'],
    initiallyChecked: tax['initiallyChecked'],
    taxApplicableOn: tax['taxApplicableOn'],
    taxInclExcl: tax['taxInclExcl'],
    taxRateList: getTaxRateList(tax['defaultTaxes']),
    openingBalance: accountOpeningBalance?.openingBalance ?? null,
    openingBalanceType: accountOpeningBalance?.crDrType ?? usualTaxSide(tax['taxType']),
    enable,
  };
}

/** The JSON text of the rates above 0; when none is the default, the first becomes it. */
export function sortDefaultTaxes(rates: readonly TaxRate[]): string {
  const real = rates.filter(({ taxValue }) => Number(taxValue) > 0);
  const chosen = Math.max(
    0,
    real.findIndex(({ isDefault }) => isDefault),
  );
  return JSON.stringify(real.map(({ taxValue }, place) => ({ isDefault: place === chosen, taxValue })));
}

interface Place {
  orgId: number;
  /** The start of the books: opening balances carry its date. */
  openedOn: number;
  syncFlag: number;
}

/** The account of a tax, new or made anew from the one that was edited; that one keeps its keys. */
export function taxAccount(form: TaxForm, { orgId, openedOn, syncFlag }: Place, edited?: Account): Account {
  const key = edited?.uniqueKeyOfAccount ?? generateUUID('AccountsEntity');
  const openingBalance = round2(form.openingBalance);
  return newAccount({
    ...edited,
    accountType: types.tax,
    nameOfAccount: form.taxName,
    orgId,
    uniqueKeyOfAccount: key,
    enable: form.enable,
    device_modified_on: Date.now(),
    syncFlag,
    taxDetailEntity: {
      uniqueKeyTaxAccountEntity: generateUUID('TaxAccountsEntity'),
      uniqueKeyAccountEntity: key,
      unclaimedTax: false,
      ...edited?.taxDetailEntity,
      taxType: form.taxType,
      taxInclExcl: form.taxInclExcl,
      taxApplicableOn: form.taxApplicableOn,
      taxCredit: form.taxCredit,
      initiallyChecked: form.initiallyChecked,
      defaultTaxes: sortDefaultTaxes(form.taxRateList),
    },
    accountOpeningBalance: openingBalance
      ? newOpeningBalance({
          ...edited?.accountOpeningBalance,
          uniqueKeyAccountEntity: key,
          createDate: openedOn,
          openingBalance,
          crDrType: form.openingBalanceType,
        })
      : null,
  });
}

const bare = (name: string) => name.toLowerCase().replace(/\s/g, '');

/** Taxes on sales and purchases, in use or not, are told apart by their names alone. */
export const taxOfName = (accounts: readonly Account[], name: string, editedKey?: string): Account | undefined =>
  accounts.find(
    ({ taxDetailEntity, nameOfAccount, uniqueKeyOfAccount }) =>
      taxDetailEntity && uniqueKeyOfAccount !== editedKey && bare(nameOfAccount) === bare(name),
  );
