/*
 * Lists the accounts by kind with opening balance, debit, credit and closing balance, and adds the
 * opening stock as a group of its own. Movements are fetched once for the whole span and joined to
 * each account by key. Empty groups fall away, and then both the group sums and the totals are
 * taken from the same remaining rows. The total of the openings also goes to `openingRemark`.
 */
import { tax } from '../core/accounts/account-types.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { accountTypeList, accountTypeOrderList } from '../core/accounts/account-kinds.ts';
import { round2 } from '../core/money/rounding.ts';
import type { ReportRow } from '../core/tables/table.ts';
import { nameOf } from '../lists/ledger.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { nothingMoved } from '../records/source.ts';
import { openingRemark } from './opening-remark.ts';
import type { Report } from './report.ts';
import { trackedByName } from './tracked-products.ts';

/**
 * Adds up the four money fields of the rows. Rounding the sum takes away what adding fractions
 * leaves behind: 0.1 + 0.2 becomes 0.3. No rows give zeros.
 */
const sumsOf = (rows: readonly ReportRow[]) =>
  Object.fromEntries(
    ['opening', 'credit', 'debit', 'closing'].map((field) => [
      field,
      round2(rows.reduce((sum, row) => sum + (row[field] as number), 0)),
    ]),
  );

/** Every account with what it began with, what has moved on it up to a day, and what it comes to. */
export const trialBalance: Report = {
  titleKey: 'TRIAL_BALANCE',
  windowTitle: 'Trial Balance',
  workbook: 'Trial-balance-report',
  group: 'BUSINESS',
  filters: { isSingleDateFilter: true, hideClearAll: true },
  folding: 'always',
  make(books, { filter, wording }) {
    const from = books.firstDay;
    const moved = books.movedBetween(from, filter.asOn);
    // Opening is the balance without any movement, closing the same balance with the sums up to
    // the day applied. Debit and credit come in hundredths: 12550 shows as 125.5.
    const rowOf = (account: Account): ReportRow => {
      const sums = moved.get(account.uniqueKeyOfAccount) ?? nothingMoved;
      return {
        name: nameOf(account, wording),
        opening: signed(balanceOf(account)),
        credit: sums.credit / 100,
        debit: sums.debit / 100,
        closing: signed(balanceOf(account, sums)),
      };
    };

    const accounts = [...books.records('account')] as unknown as Account[];
    const order = accountTypeOrderList();
    // Kinds are placed by their rank in `order`, looked up by id, so a new kind needs a rank there
    // too.
    const kinds = accountTypeList().sort((a, b) => order[a.id] - order[b.id]);
    // A set `enable` means switched off. Tax accounts are never treated as off here, so they stay
    // even with nothing but zeros. The row is built before the filter because the filter asks for
    // its figures.
    const groups = kinds.map(({ id, translated_key }) => ({
      titleKey: translated_key,
      // What was switched off still counts where something has moved on it: the sums would not agree without it.
      rows: accounts
        .filter((account) => account.accountType === id)
        .map((account) => ({ row: rowOf(account), isOff: !!account.enable && id !== tax }))
        .filter(({ row, isOff }) => !isOff || row['opening'] || row['credit'] || row['debit'])
        .map(({ row }) => row),
    }));
    // Stock stands here with what it was at the beginning: 10 pieces at 12.5 give 125 as opening
    // and as closing. Later movements of goods don't change it.
    const stock = trackedByName(books)
      .map((product) => ({ product, amount: round2(product.openingStockQty * product.openingStockRate) }))
      .filter(({ amount }) => amount > 0)
      .map(({ product, amount }) => ({
        name: product.productName,
        opening: amount,
        credit: 0,
        debit: 0,
        closing: amount,
      }));

    const shown = [...groups, { titleKey: 'INVENTORY', rows: stock }].filter(({ rows }) => rows.length);
    // Taken from the single rows and not from the group lines, which would count everything twice.
    const total = sumsOf(shown.flatMap(({ rows }) => rows));
    // Each row points to its group through `within`, which must equal the `key` of the group line.
    // Balances carry signs, so openings of 500 and -500 cancel out, and whatever remains is shown
    // as the difference.
    return {
      asOn: filter.asOn,
      columns: [
        { field: 'name', titleKey: 'PARTICULAR', kind: 'text' },
        { field: 'opening', titleKey: 'OPENING_BALANCE', kind: 'balance', width: 150, zero: '–' },
        { field: 'debit', titleKey: 'DEBIT', kind: 'money', width: 130, zero: '–' },
        { field: 'credit', titleKey: 'CREDIT', kind: 'money', width: 130, zero: '–' },
        { field: 'closing', titleKey: 'CLOSING_BALANCE', kind: 'balance', width: 150, zero: '–' },
      ],
      rows: [
        ...shown.flatMap(({ titleKey, rows }) => [
          { look: 'group' as const, key: titleKey, name: { say: titleKey }, ...sumsOf(rows) },
          ...rows.map((row) => ({ ...row, within: titleKey })),
        ]),
        { look: 'result', name: { say: 'SUB_TOT_LABEL' }, credit: total['credit'], debit: total['debit'] },
        {
          look: 'result',
          name: { say: 'DIFFERENCE_IN_OPENING_BALANCE' },
          opening: total['opening'],
          closing: total['closing'],
        },
      ],
      ...openingRemark(books, total['opening'], 'trial-balance', wording),
    };
  },
};
