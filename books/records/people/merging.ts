import { entityOfStore } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';
import { expenseTypes } from '../../core/accounts/account-types.ts';
import type { Account } from '../../core/accounts/accounts.ts';
import { round2 } from '../../core/money/rounding.ts';
import { accountRecords, isBuiltIn, type AccountForm } from './accounts.ts';
import { balanceOf, signed } from '../money/balances.ts';
import { changed, type HeldRecord, type Office, type Saving } from '../office.ts';
import { credit, debit } from '../record-types.ts';
import { Refused } from '../money/voucher.ts';

/** The key of what goes, and that of what takes its place. */
export type Successor = readonly [from: string, to: string];

/** Replaces a key wherever it stands, also in fields that hold JSON as a text. */
export function renamed(row: Row, [from, to]: Successor): Row {
  const key = new RegExp(`(\\\\*")${from.replace(/[^\w-]/g, '\\$&')}\\1`, 'g');
  const text = JSON.stringify(row);
  const next = text.replace(key, (_, quote: string) => quote + to + quote);
  // A note may only look like it.
  return next === text ? row : JSON.parse(next);
}

/** Every record that names what goes names its successor instead. Those that are merged themselves are left out. */
export function succeeded(successors: readonly Successor[], held: readonly HeldRecord[]): Record<string, Row[]> {
  const merged = new Set(successors.flat());
  const lists: Record<string, Row[]> = {};
  const known = new Set<string>();
  for (const { store, row } of held) {
    const { key, entityName: list } = entityOfStore(store)!;
    const next = successors.reduce(renamed, row);
    if (next === row || merged.has(row[key]) || known.has(row[key])) continue;
    known.add(row[key]);
    (lists[list] ??= []).push(changed(next));
  }
  return lists;
}

/** All records that name what goes. */
export const heldBy = (successors: readonly Successor[], office: Office): HeldRecord[] =>
  successors.flatMap(([key]) => office.holding(key));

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

/** The account that goes, and with it the key of a customer or supplier. */
export function accountSuccessors({ kept: { key }, duplicate }: AccountMerge, office: Office): Successor[] {
  const accounts = [office.account(duplicate), office.account(key)] as const;
  const [gone, kept] = accounts;
  if (!kept || !gone || !canMerge(kept, gone)) throw new Refused('CANNOT_MERGE');
  const [client, successor] = accounts.map((account) => account!.clientEntity?.uniqueKeyClient);
  const isParty = client && successor && client !== successor;
  return [[duplicate, kept.uniqueKeyOfAccount], ...(isParty ? [[client, successor] as const] : [])];
}

/** Makes two accounts one, in all records at once. What was given up of either stays so: they owe as much as before. */
export function mergeRecords(merge: AccountMerge, office: Office): Saving {
  const { kept: form, duplicate: key } = merge;
  const successors = accountSuccessors(merge, office);
  const account = accountRecords({ ...form, openingBalance: round2(form.openingBalance) }, office, office.account(key));
  return {
    lists: (numbers) => {
      const { accountList, paymentLinkList: cut = [] } = account.lists(numbers);
      const lists = succeeded(successors, heldBy(successors, office));
      const links = new Map(lists['paymentLinkList']?.map((link) => [link['uniqueKeyLink'], link]));
      for (const link of cut) links.set(link['uniqueKeyLink'], successors.reduce(renamed, link));
      return { ...lists, accountList, paymentLinkList: [...links.values()] };
    },
    remove: { paymentLinkIdList: account.remove['paymentLinkIdList'], accountIdList: [key] },
  };
}
