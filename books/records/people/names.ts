import { parties } from '../../core/accounts/account-types.ts';
import type { Account } from '../../core/accounts/accounts.ts';
import type { Product } from '../record-types.ts';
import type { AccountForm } from './accounts.ts';

const plain = (name: string): string => name.toLowerCase().replaceAll(' ', '');

/** Names that a reader would take for the same: letter case and spaces do not tell them apart. */
export const sameName = (a: string, b: string): boolean => plain(a) === plain(b);

/** The name itself, or else the first of "Name 2", "Name 3" that is not taken. */
export function freeName(name: string, isTaken: (name: string) => boolean): string {
  let free = name;
  for (let count = 2; isTaken(free); count++) free = `${name} ${count}`;
  return free;
}

/**
 * The accounts that already bear the name of one that is entered. Customers and suppliers share their names with nobody
 * but each other. Sheets and other devices bring namesakes: who has such a name keeps it.
 */
export function accountsNamed(
  { key, accountName, accountType }: Pick<AccountForm, 'key' | 'accountName' | 'accountType'>,
  accounts: readonly Account[],
): Account[] {
  const named = accounts.filter(
    (account) =>
      (!parties.includes(accountType) || parties.includes(account.accountType)) &&
      sameName(account.nameOfAccount, accountName.trim()),
  );
  return named.some(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount === key) ? [] : named;
}

/** The product that already bears the name; one that is in use comes before one that was switched off. */
export function productNamed(products: readonly Product[], name: string, except?: string): Product | undefined {
  const named = products.filter((row) => sameName(row.productName, name));
  if (named.some(({ uniqueKeyProduct }) => uniqueKeyProduct === except)) return undefined;
  return named.find((product) => !product.enable) ?? named[0];
}

/** What bears the same name but for its letter case, in groups of two or more. */
export function namesakes<Row>(rows: readonly Row[], nameOf: (row: Row) => string): Row[][] {
  const groups = Map.groupBy(rows, (row) => nameOf(row).toLowerCase());
  return [...groups.values()]
    .filter((group) => group.length > 1)
    .map((group) => group.toSorted((a, b) => nameOf(a).localeCompare(nameOf(b))))
    .sort(([a], [b]) => nameOf(a).localeCompare(nameOf(b)));
}
