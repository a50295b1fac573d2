import { customer, moneyTypes, supplier, tax } from '../core/accounts/account-types.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { isNotClaimed, purchaseTax } from '../core/accounts/tax-accounts.ts';
import { accountTypeList, accountTypeOrderList } from '../core/accounts/account-kinds.ts';
import { fold } from '../core/tables/choices.ts';
import type { Day } from '../core/days/days.ts';
import { featureTitleList, shownFeatures } from '../core/settings/features.ts';
import type { DeviceSettings } from '../core/settings/settings.ts';
import type { Column, Telling, Wording } from '../core/tables/table.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import type { Source } from '../records/source.ts';
import { nameOf, tellingOf } from './ledger.ts';

/** An account with what it comes to: positive in debit. */
export interface AccountRow {
  key: string;
  name: string;
  /** Its group, by the key of that name. */
  group: string;
  /** The telephone number of a customer or supplier. */
  number: string;
  balance: number;
  told: Telling;
}

export interface WantedAccounts {
  part: AccountPart;
  /** The last day that counts; an empty one leaves the end open. */
  to: Day | '';
  wording: Wording;
}

/** A part of the accounts that has a screen of its own. */
interface Part {
  types?: readonly number[];
  /** Those that were switched off as well, whatever they come to. */
  withOff?: true;
  /** The place of an account's group, and its name; without it they stand by their types. */
  groupOf?: (account: Account) => readonly [number, string];
  fits?: (balance: number, account: Account) => boolean;
  /** Whether its figures are those of the period that is shown. */
  isOfPeriod?: true;
  /** On which side its amounts are plain ones: 1 debit, -1 credit. Without one each amount tells its side. */
  sign?: 1 | -1;
}

/** Tax that a business pays on its purchases it may claim back, or not. */
function taxGroup(account: Account): readonly [number, string] {
  if (isNotClaimed(account)) return [3, 'TAX_NOT_CLAIMED'];
  return account.taxDetailEntity?.['taxType'] === purchaseTax ? [2, 'TAX_ON_PURCHASE'] : [1, 'TAX_ON_SALES'];
}

const parts = {
  all: {},
  money: { types: moneyTypes, sign: 1 },
  taxes: {
    types: [tax],
    withOff: true,
    isOfPeriod: true,
    groupOf: taxGroup,
  },
  // Whoever owes nothing stands where he usually does.
  receivable: {
    types: [customer, supplier],
    isOfPeriod: true,
    groupOf: () => [0, ''],
    sign: 1,
    fits: (balance, { accountType }) => balance > 0 || (!balance && accountType === customer),
  },
  payable: {
    types: [customer, supplier],
    isOfPeriod: true,
    groupOf: () => [0, ''],
    sign: -1,
    fits: (balance, { accountType }) => balance < 0 || (!balance && accountType === supplier),
  },
} satisfies Record<string, Part>;
export type AccountPart = keyof typeof parts;
export const accountPart = (name: AccountPart): Part => parts[name];

const titles = new Map(accountTypeList().map(({ id, translated_key }) => [id, translated_key]));
const order = accountTypeOrderList();
const byType = ({ accountType }: Account) => [order[accountType] ?? Infinity, titles.get(accountType) ?? ''] as const;

/** Accounts of features that the organisation has put away are not shown. */
function isUsed(settings: DeviceSettings): (account: Account) => boolean {
  const shown = shownFeatures(settings).map(({ id }) => id);
  const away = featureTitleList().flatMap(({ id, accountType }) => (shown.includes(id) ? [] : accountType));
  return ({ accountType }) => !away.includes(accountType);
}

/**
 * The accounts of a part in their groups, each with its balance, by name. What is owed stays owed, also when another
 * device has deleted who owes it.
 */
export function accountRows(source: Source, { part, to, wording }: WantedAccounts): AccountRow[] {
  const { types, withOff, groupOf = byType, fits, isOfPeriod } = accountPart(part);
  const moved = source.movedBetween(source.firstDay, isOfPeriod ? to : '');
  const isShown = types ? ({ accountType }: Account) => types.includes(accountType) : isUsed(source.office.settings);
  return source.office
    .rows('account')
    .filter(isShown)
    .map((account) => ({ account, balance: signed(balanceOf(account, moved.get(account.uniqueKeyOfAccount))) }))
    .filter(({ account, balance }) => withOff || !account.enable || balance)
    .filter(({ account, balance }) => !fits || fits(balance, account))
    .map(({ account, balance }) => {
      const [place, group] = groupOf(account);
      const name = nameOf(account, wording);
      const number = account.clientEntity?.number ?? '';
      const row = { key: account.uniqueKeyOfAccount, name, group, number, balance, told: tellingOf(account) };
      return { place, folded: fold(name), row };
    })
    .sort((a, b) => a.place - b.place || (a.folded < b.folded ? -1 : 1))
    .map(({ row }) => row);
}

/** An account as it stands in a workbook or on paper. */
export interface PrintedAccount extends AccountRow {
  opening: number;
  address: string;
  email: string;
  notes: string;
}

/** Both its amounts stand on the side of its list. */
export const printed = (row: AccountRow, account: Account | undefined, { sign = 1 }: Part): PrintedAccount => ({
  ...row,
  opening: account ? sign * signed(balanceOf(account)) : 0,
  address: account?.clientEntity?.address ?? '',
  email: account?.clientEntity?.email ?? '',
  notes: account?.narration ?? '',
});

const name = { field: 'name', titleKey: 'ACCOUNT', kind: 'text' } as const;
const opening = { field: 'opening', titleKey: 'OPENING_BALANCE', kind: 'balance' } as const;

/** The accounts of a business need their notes, people an address. */
export const printedColumns: Record<'accounts' | 'people', readonly Column<PrintedAccount>[]> = {
  accounts: [
    name,
    opening,
    { field: 'balance', titleKey: 'CLOSING_BALANCE', kind: 'balance' },
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
  ],
  people: [
    name,
    { field: 'address', titleKey: 'ADDRESS', kind: 'text', isLong: true },
    { field: 'number', titleKey: 'NUMBER', kind: 'text' },
    { field: 'email', titleKey: 'EMAIL', kind: 'text' },
    { ...opening, kind: 'money' },
    { field: 'balance', titleKey: 'AMT_LABEL', kind: 'money' },
  ],
};
