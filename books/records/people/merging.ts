import { entityOfStore } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';
import { expenseTypes } from '../../core/accounts/account-types.ts';
import type { Account } from '../../core/accounts/accounts.ts';
import { accountRecords, isBuiltIn, type AccountForm } from './accounts.ts';
import { balanceOf, signed } from '../money/balances.ts';
import { changed, type Office, type Saving } from '../office.ts';
import { credit, debit } from '../record-types.ts';
import { Refused } from '../money/voucher.ts';

/** The key of what goes, and that of what takes its place. */
type Successor = readonly [from: string, to: string];

/** Replaces a key wherever it stands, also in fields that hold JSON as a text. */
export function renamed(row: Row, [from, to]: Successor): Row {
  const key = new RegExp(`(\\\\*")${from.replace(/[^\w-]/g, '\\$&')}\\1`, 'g');
  return JSON.parse(JSON.stringify(row).replace(key, (_, quote: string) => quote + to + quote));
}

/** Every record that names what goes names its successor instead. Those that are merged themselves are left out. */
export function succeeded(office: Office, successors: readonly Successor[]): Record<string, Row[]> {
  const merged = new Set(successors.flat());
  const records = new Map<string, { list: string; row: Row }>();
  for (const successor of successors) {
    for (const { store, row } of office.holding(successor[0])) {
      const { key, entityName: list } = entityOfStore(store)!;
      const present = records.get(row[key])?.row ?? row;
      const next = renamed(present, successor);
      // A note may only look like it.
      const isNamed = JSON.stringify(next) !== JSON.stringify(present);
      if (isNamed && !merged.has(row[key])) records.set(row[key], { list, row: changed(next) });
    }
  }
  const lists: Record<string, Row[]> = {};
  for (const { list, row } of records.values()) (lists[list] ??= []).push(row);
  return lists;
}

const isEmpty = (value: unknown): boolean => !value || (typeof value === 'string' && !value.trim());

/** The one that stays, with what was only written for the one that goes. */
export function filledFrom<Row extends object>(kept: Row, duplicate: Row, fields: readonly (keyof Row)[]): Row {
  const missing = fields.filter((field) => isEmpty(kept[field]) && !isEmpty(duplicate[field]));
  return { ...kept, ...Object.fromEntries(missing.map((field) => [field, duplicate[field]])) };
}

/** Both opening balances together. */
export function joinedOpening(kept: Account, duplicate: Account): Pick<AccountForm, 'openingBalance' | 'balanceType'> {
  const cents = [kept, duplicate].reduce((sum, account) => sum + Math.round(signed(balanceOf(account)) * 100), 0);
  return { openingBalance: Math.abs(cents) / 100, balanceType: cents < 0 ? credit : debit };
}

/** What two accounts are that can be merged: parties, expenses, taxes on one side of business, or of one type. */
const kindOf = ({ accountType, clientEntity, taxDetailEntity }: Account) =>
  clientEntity
    ? 'party'
    : expenseTypes.includes(accountType)
      ? 'expense'
      : `${accountType} ${taxDetailEntity?.['taxType'] ?? ''}`;

export const canMerge = (kept: Account | undefined, duplicate: Account | undefined): boolean =>
  !!kept &&
  !!duplicate &&
  kept.uniqueKeyOfAccount !== duplicate.uniqueKeyOfAccount &&
  !isBuiltIn(duplicate) &&
  kindOf(kept) === kindOf(duplicate);

export interface AccountMerge {
  /** The account that stays, as it shall be. */
  kept: AccountForm;
  /** The key of the one that goes. */
  duplicate: string;
}

/** Makes two accounts one, in all records at once. What was given up of either stays so: they owe as much as before. */
export function mergeRecords({ kept: form, duplicate: key }: AccountMerge, office: Office): Saving {
  const kept = office.account(form.key);
  const duplicate = office.account(key);
  if (!kept || !duplicate || !canMerge(kept, duplicate)) throw new Refused('CANNOT_MERGE');
  const successors: Successor[] = [[key, kept.uniqueKeyOfAccount]];
  const [client, successor] = [duplicate, kept].map(({ clientEntity }) => clientEntity?.uniqueKeyClient);
  if (client && successor && client !== successor) successors.push([client, successor]);

  const account = accountRecords(form, office, duplicate);
  return {
    lists: (numbers) => {
      const { accountList, paymentLinkList: cut = [] } = account.lists(numbers);
      const lists = succeeded(office, successors);
      const links = new Map(lists['paymentLinkList']?.map((link) => [link['uniqueKeyLink'], link]));
      for (const link of cut) links.set(link['uniqueKeyLink'], successors.reduce(renamed, link));
      return { ...lists, accountList, paymentLinkList: [...links.values()] };
    },
    remove: { paymentLinkIdList: account.remove['paymentLinkIdList'], accountIdList: [key] },
  };
}
