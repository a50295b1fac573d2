import { selectAccountTypeList } from '../../../../books/core/accounts/account-kinds.ts';
import { customer, expenseTypes, parties, supplier } from '../../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { featureTitleList } from '../../../../books/core/settings/features.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import { emptyTaxForm, rulesOf, saleTax } from '../../../../books/core/accounts/tax-accounts.ts';
import { getBalanceType, type AccountForm } from '../../../../books/records/people/accounts.ts';
import { canMerge } from '../../../../books/records/people/merging.ts';
import { accountsNamed } from '../../../../books/records/people/names.ts';
import { accountFormOf } from '../../../../books/records/opened-forms.ts';

export const isParty = (type: number): boolean => parties.includes(type);

/** What the form is called, which depends on what is entered in it. */
export function wordsFor(type: number) {
  if (type === customer) {
    return {
      newKey: 'NEW_CUSTOMER',
      editKey: 'EDIT_CUSTOMER',
      saveKey: 'SAVE_CUSTOMER',
      namelessKey: 'CUSTOMER_NAME_REQ',
    };
  }
  if (type === supplier) {
    return {
      newKey: 'NEW_SUPPLIER',
      editKey: 'EDIT_SUPPLIER',
      saveKey: 'SAVE_SUPPLIER',
      namelessKey: 'SUPPLIER_NAME_REQ',
    };
  }
  return { newKey: 'ADD_ACC', editKey: 'EDIT_ACC', saveKey: 'SAVE_ACC', namelessKey: 'ACCOUNT_NAME_IS_REQUIRED' };
}

/** The kinds of account that an organisation can make: not those of features that it has switched off. */
export function offeredTypes({ featureSetting }: Pick<DeviceSettings, 'featureSetting'>): number[] {
  const hidden = featureSetting.filter(({ isShow }) => !isShow).map(({ widgetUniqueKey }) => widgetUniqueKey);
  const unused = featureTitleList().flatMap(({ id, accountType }) => (hidden.includes(id) ? accountType : []));
  return selectAccountTypeList()
    .map(({ id }) => id)
    .filter((type) => !unused.includes(type));
}

/** An account stays what it is, but an expense may turn out to be an indirect one. */
export const typesFor = (stored: Account): readonly number[] =>
  expenseTypes.includes(stored.accountType) ? expenseTypes : [stored.accountType];

export const emptyAccountForm = (accountType: number, accountName = ''): AccountForm => ({
  accountName,
  accountType,
  narration: '',
  openingBalance: null,
  balanceType: getBalanceType(accountType),
  contact: {},
  tax: rulesOf(emptyTaxForm(saleTax)),
});

/** Another kind, of account or of tax, proposes its own side, until there is an amount that stands on one. */
export function ofKind(form: AccountForm, kind: Partial<Pick<AccountForm, 'accountType' | 'tax'>>): AccountForm {
  const { accountType, tax } = { ...form, ...kind };
  const isNew = accountType !== form.accountType || tax?.taxType !== form.tax?.taxType;
  const balanceType = isNew && !form.openingBalance ? getBalanceType(accountType, tax?.taxType) : form.balanceType;
  return { ...form, accountType, tax, balanceType };
}

const isGone = ({ enable }: Account): boolean => !!enable;

export interface NameProblem {
  textKey: string;
  /** Who has the name. */
  bearer?: Account;
  /** Both are one and the same, perhaps: this one can become a part of the other. */
  canJoin?: boolean;
  /** The account of this name and kind that was switched off, and could be used again instead. */
  deleted?: Account;
}

/** What is wrong with the name. */
export function nameProblem(form: AccountForm, accounts: readonly Account[]): NameProblem | null {
  const { key, accountName, accountType } = form;
  if (!accountName.trim()) return { textKey: wordsFor(accountType).namelessKey };
  const named = accountsNamed(form, accounts);
  if (!named.length) return null;
  const ofThisKind = named.filter((account) => account.accountType === accountType);
  // A deleted supplier comes back as what it was, also to somebody who was looking for a customer.
  const back = [ofThisKind, isParty(accountType) ? named : []].find((all) => all.length && all.every(isGone));
  if (!key && back) return { textKey: 'CLIENTTAG_CONFIRM_TXT', bearer: back[0], deleted: back[0] };
  const bearer = named.find((account) => !isGone(account));
  const own = accounts.find(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount === key);
  return bearer
    ? { textKey: 'NAME_BELONGS_TO', bearer, canJoin: canMerge(bearer, own) }
    : { textKey: 'NAME_BELONGS_TO_DELETED', bearer: named[0] };
}

/** A deleted account in use again: it keeps its own name, and what was not entered anew. */
export function broughtBack(deleted: Account, entered: AccountForm): AccountForm {
  const stored = accountFormOf(deleted);
  const contact = Object.fromEntries(Object.entries(entered.contact ?? {}).filter(([, text]) => text));
  return {
    ...stored,
    narration: entered.narration || stored.narration,
    contact: { ...stored.contact, ...contact },
    ...(entered.openingBalance && { openingBalance: entered.openingBalance, balanceType: entered.balanceType }),
    switchedOff: false,
  };
}
