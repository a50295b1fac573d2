/*
 * Builds a table of taxes with a row for each period and a money column for each tax account. The
 * tax accounts are picked first, and each gets the side of a posting that counts for it: credit
 * for sales, debit for purchases. Postings on those accounts are then put into periods by their
 * day and summed per account, and the sums are divided by 100 for the rows. Settling vouchers are
 * passed over on the way.
 */
import { tax } from '../core/accounts/account-types.ts';
import type { Column, ReportRow } from '../core/tables/table.ts';
import { purchaseTax, saleTax } from '../core/accounts/tax-accounts.ts';
import { nameOf } from '../lists/ledger.ts';
import type { Posted } from '../records/source.ts';
import { groupedBy } from './choices.ts';
import { steps } from './gathered.ts';
import { countedFrom } from './profit-loss.ts';
import { creditOf, debitOf } from './profit-sections.ts';
import type { Report } from './report.ts';

/** By vouchers of these kinds taxes are settled with the authority: what is due does not change what was charged. */
const settling: readonly number[] = [11, 12, 14];
export const settlesTaxes = ({ kind }: Posted): boolean => settling.includes(kind);

/**
 * The order here is the order of the columns: taxes on sales stand before those on purchases, each
 * kind sorted by title within itself.
 */
const kinds = [
  { taxType: saleTax, over: 'TAX_ON_SALES', amountOf: creditOf },
  { taxType: purchaseTax, over: 'TAX_ON_PURCHASE', amountOf: debitOf },
];
/**
 * Numbers within names compare as numbers, so "Tax 5%" comes before "Tax 18%".
 */
const { compare } = new Intl.Collator(undefined, { numeric: true });

/** What was charged on sales and paid on purchases, tax by tax, less what went back with returns. */
export const taxReport: Report = {
  titleKey: 'TAX_REPORT',
  windowTitle: 'Tax Report',
  workbook: 'Sale-Purchase Tax Report',
  file: 'Sales-Purchase tax-report',
  group: 'BUSINESS',
  filters: { showDurationList: true, options: [groupedBy] },
  make(books, { filter, wording }) {
    const all = books.office.rows('account').filter(({ accountType }) => accountType === tax);
    const taxes = kinds.flatMap(({ taxType, over, amountOf }) =>
      all
        .filter(({ taxDetailEntity }) => taxDetailEntity?.['taxType'] === taxType)
        .map((account) => ({ account, title: nameOf(account, wording), over, amountOf }))
        .sort((a, b) => compare(a.title, b.title)),
    );
    // The keys of this map are also the accounts asked for below, which is why looking up
    // `amounts` there can do without a fallback.
    const amounts = new Map(taxes.map(({ account, amountOf }) => [account.uniqueKeyOfAccount, amountOf]));
    const { startOf, labelOf } = steps(filter.groupBy, wording);
    const periods = new Map<number, Map<string, number>>();
    const keys = [...amounts.keys()];
    // A set `enable` means that the account is switched off. Such an account keeps its column only
    // if it is noted here.
    const moved = new Set<string>();
    for (const posted of books.postedBetween(keys, countedFrom(books, filter), filter.to, true)) {
      // This comes before `moved.add`, so a settlement alone does not bring back the column of a
      // tax that was switched off.
      if (settlesTaxes(posted)) continue;
      moved.add(posted.account);
      const start = startOf(posted.day);
      const period = periods.get(start) ?? new Map<string, number>();
      periods.set(start, period);
      period.set(posted.account, (period.get(posted.account) ?? 0) + amounts.get(posted.account)!(posted));
    }
    return {
      columns: [
        { field: 'name', titleKey: filter.groupBy.toUpperCase(), kind: 'text', isWhole: true },
        // What is not charged any more was still due while it was.
        ...taxes
          .filter(({ account }) => !account.enable || moved.has(account.uniqueKeyOfAccount))
          .map(({ account, title, over }): Column => ({
            field: account.uniqueKeyOfAccount,
            titleKey: '',
            title,
            over,
            kind: 'money',
            width: 120,
            zero: '–',
          })),
      ],
      rows: [...periods]
        .sort(([a], [b]) => a - b)
        .map(([start, sums]): ReportRow => ({
          name: labelOf(start),
          ...Object.fromEntries(keys.map((key) => [key, (sums.get(key) ?? 0) / 100])),
        })),
    };
  },
};
