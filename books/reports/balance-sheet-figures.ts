import { parties, tax } from '../core/accounts/account-types.ts';
import type { Account } from '../core/accounts/accounts.ts';
import {
  balanceSheetSections,
  groupKey,
  type BalanceSheetCategory,
  type BalanceSheetChildCategory,
} from '../core/accounts/balance-sheet-categories.ts';
import { addDays, type Day } from '../core/days/days.ts';
import type { Said } from '../core/tables/table.ts';
import { isCostlyTax } from '../core/accounts/tax-accounts.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { nothingMoved, type Source } from '../records/source.ts';
import { netProfit } from './period-profits.ts';
import { costsTaxes, incomeAndCosts, isKeptProfit, type Span } from './profit-loss.ts';
import { debitOf, toCents } from './profit-sections.ts';
import { trackedByName, trackedProducts } from './tracked-products.ts';

export interface SheetRow {
  name: string | Said;
  amount: number;
}
export interface SheetGroup {
  /** The title that the group has in the books. */
  title: string;
  total: number;
  rows: readonly SheetRow[];
}
export interface SheetCategory {
  title: string;
  /** Named by the organisation itself. */
  isOwn: boolean;
  total: number;
  groups: readonly SheetGroup[];
}
export interface SheetSide {
  total: number;
  categories: readonly SheetCategory[];
}

/** What the business has, and where that came from. */
export interface BalanceSheet {
  assets: SheetSide;
  liabilities: SheetSide;
  /** By how much the opening balances in debit, and the opening stock, exceed those in credit. */
  difference: number;
}

/** In which built-in group an account type stands. */
const groupOfType: Record<number, string> = {
  7: 'CASH_BANK',
  11: 'CASH_BANK',
  15: 'OWNERS_EQUITY',
  16: 'FIXED_ASSETS',
  17: 'LOANS_AND_LIABILITY',
  18: 'DEPOSITS',
  19: 'CURRENT_ASSET',
  20: 'INVESTMENTS',
  21: 'LOANS_AND_ADVANCES_GIVEN',
};

/** Customers who have paid ahead are owed something, whatever they are called. */
function groupFor({ accountType, taxDetailEntity }: Account, cents: number): string {
  if (parties.includes(accountType)) return cents > 0 ? 'RECEIVABLE' : 'PAYABLE';
  if (accountType === tax) return taxDetailEntity?.['taxType'] === 2 ? 'TAX_INPUT_RECEIVABLE' : 'SALES_TAX_COLLECTED';
  return groupOfType[accountType];
}

const openingOf = (account: Account) => toCents(signed(balanceOf(account)));

/** Everything that has an amount, in cents that are positive for what the business has. */
interface Item {
  group: string;
  name: string | Said;
  cents: number;
}

function accountItems(books: Source, accounts: readonly Account[], to: Day | ''): Item[] {
  const moved = books.movedBetween(books.firstDay, to);
  const costly = accounts.filter(isCostlyTax).map((account) => account.uniqueKeyOfAccount);
  const taxes = books.postedBetween(costly, books.firstDay, to).filter(({ kind }) => !costsTaxes(kind));
  return accounts
    .filter(({ accountType }) => !incomeAndCosts.includes(accountType))
    .map((account) => {
      const { uniqueKeyOfAccount: key, nameOfAccount: name } = account;
      // What such a tax was paid on has cost as much, and stands in the profit.
      const cents = costly.includes(key)
        ? sumOf(taxes, (sums) => (sums.account === key ? debitOf(sums) : 0))
        : openingOf(account) + debitOf(moved.get(key) ?? nothingMoved);
      return { group: groupFor(account, cents), name, cents };
    });
}

/** The state at the end of a period, and what the period has earned. */
export function balanceSheet(books: Source, { from, to }: Span): BalanceSheet {
  const accounts = books.office.rows('account') as readonly Account[];
  const products = trackedProducts(books);
  const earned = netProfit(books, { from, to }, products);
  const earnedInAll = from > books.firstDay ? netProfit(books, { from: '', to }, products) : earned;
  // Income and costs from before the books began are profit that the business has kept.
  const kept = accounts.filter(isKeptProfit);
  const tracked = trackedByName(books, products);
  const [now] = tracked.length ? books.stockHistory.at([to]) : [];
  const [begun] = tracked.length ? books.stockHistory.worth([addDays(books.firstDay, -1)], products) : [0];
  const profit = (say: string, cents: number): Item => ({ group: 'PROFIT_AND_LOSS', name: { say }, cents: -cents });
  const items: Item[] = [
    ...accountItems(books, accounts, to),
    ...tracked.map(({ uniqueKeyProduct: key, productName: name }) => ({
      group: 'INVENTORY',
      name,
      cents: toCents(now.get(key)?.value ?? 0),
    })),
    profit('PROFIT_OF_PERIOD', earned),
    profit('PROFIT_FROM_BEFORE', earnedInAll - earned - sumOf(kept, openingOf)),
  ];

  const stored = <Row>(store: 'balanceSheetCategory' | 'balanceSheetChildCategory') =>
    [...books.records(store)] as unknown as Row[];
  const sections = balanceSheetSections(
    books.office.orgId,
    stored<BalanceSheetCategory>('balanceSheetCategory'),
    stored<BalanceSheetChildCategory>('balanceSheetChildCategory'),
  );
  const side = (categories: typeof sections.assets, sign: 1 | -1): SheetSide => {
    const filled = categories.map(({ nameOfCategory, isDefault, balanceSheetSubCategoryChildEntity: groups }) => {
      const shown = groups.map(({ nameOfSubCategoryChild, uniqueKeySubCategoryChild: key }) => {
        const own = items.filter(({ group, cents }) => groupKey(group) === key && cents);
        return {
          title: nameOfSubCategoryChild,
          total: (sign * sumOf(own, ({ cents }) => cents)) / 100,
          rows: own.map(({ name, cents }) => ({ name, amount: (sign * cents) / 100 })),
        };
      });
      return {
        title: nameOfCategory,
        isOwn: isDefault === 1,
        total: sumOf(shown, ({ total }) => toCents(total)) / 100,
        groups: shown.filter(({ rows }) => rows.length),
      };
    });
    return {
      total: sumOf(filled, ({ total }) => toCents(total)) / 100,
      categories: filled.filter(({ groups }) => groups.length),
    };
  };
  return {
    assets: side(sections.assets, 1),
    liabilities: side(sections.liabilities, -1),
    difference: (sumOf(accounts, openingOf) + begun) / 100,
  };
}
