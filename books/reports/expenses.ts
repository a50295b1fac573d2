/*
 * Makes two reports on money spent, both from the spendings that spentIn lets through. The first
 * passes them to gathered, to be grouped by time or by expense account. The second makes its own
 * groups, shows a summed row for each and works out the lines within a group only when asked for
 * them through its key. Amounts stay in cents until they are put into a row.
 */
import { expense, indirectExpense } from '../core/accounts/account-types.ts';
import { dayNumbered } from '../core/days/days.ts';
import type { Column, ReportRow, Said, Wording } from '../core/tables/table.ts';
import type { Row } from '../../protocol/rows.ts';
import { nameOf } from '../lists/ledger.ts';
import { sumOf } from '../records/documents/amounts.ts';
import type { Source, Spent } from '../records/source.ts';
import { groupedBy, shownBy } from './choices.ts';
import { firstColumn, partyName } from './dealings.ts';
import { gathered } from './gathered.ts';
import { countedFrom, type Span } from './profit-loss.ts';
import type { Report } from './report.ts';
import { dayLabel } from '../core/days/typed-day.ts';

/** Only on accounts that are there. */
const spentIn = (books: Source, span: Span): Spent[] =>
  books.spentBetween(countedFrom(books, span), span.to).filter(({ account }) => books.office.account(account));

/** What was spent, by time or by what it was for. */
export const expenseReport: Report = {
  titleKey: 'EXPENSE_REPORT',
  windowTitle: 'Expense Report',
  workbook: 'Expense Report',
  file: 'Expense report',
  group: 'PURCHASES_AND_COSTS',
  filters: {
    showDurationList: true,
    options: [groupedBy, shownBy('expensesBy', { byTime: 'BY_TIME', byExpense: 'BY_EXPENSE' })],
  },
  folding: 'always',
  // One spending becomes one happening with a single figure, and both day and account are always
  // filled in, so the function given to gathered needs no argument.
  make(books, { filter, wording }) {
    const { groupBy } = filter;
    const isByTime = filter.expensesBy === 'byTime';
    const spent = spentIn(books, filter).map(({ day, account: thing, cents }) => ({ day, thing, figures: [cents] }));
    return {
      columns: [
        firstColumn(groupBy, isByTime, 'EXPENSE'),
        { field: 'amount', titleKey: 'AMT_LABEL', kind: 'money', width: 150 },
      ],
      ...gathered(() => spent, {
        groupBy,
        isByTime,
        wording,
        figures: [{ field: 'amount' }],
        nameOf: partyName(books, wording),
      }),
    };
  },
};

/**
 * Account types other than these two show an empty text.
 */
const types: Record<number, Said> = { [expense]: { say: 'DIRECT' }, [indirectExpense]: { say: 'INDIRECT' } };
/**
 * Compares runs of digits as numbers, so EXP-2 stands before EXP-10. Days and names are sorted
 * with it as well.
 */
const { compare } = new Intl.Collator(undefined, { numeric: true });

/**
 * A spending carries just the number of its expense, which leads to the key and then to the
 * record.
 */
const voucherOf = (books: Source, { number }: Spent): Row => books.record('expense', books.keyAt('expense', number))!;

/** What makes the groups of the detailed report: their keys, by which they stand in order, and their names. */
const groupings: Record<string, { titleKey: string; of(spent: Spent, books: Source, wording: Wording): string }> = {
  byTime: { titleKey: 'DAILY', of: ({ day }) => dayNumbered(day) },
  byExpense: {
    titleKey: 'EXPENSE',
    // Groups by the name shown and not by the key, so two accounts of the same name fall into one
    // group.
    of: ({ account }, books, wording) => nameOf(books.office.account(account), wording),
  },
  byVoucher: { titleKey: 'VOUCHER', of: (spent, books) => voucherOf(books, spent)['expenseFormatNo'] ?? '' },
};

/** Every line of every expense. */
export const detailedExpenseReport: Report = {
  titleKey: 'DETAILED_EXPENSE_REPORT',
  windowTitle: 'Detailed Expense Report',
  workbook: 'Detailed Expense Report',
  file: 'Detailed expense report',
  group: 'PURCHASES_AND_COSTS',
  filters: {
    showDurationList: true,
    options: [shownBy('expenseDetailsBy', { byTime: 'BY_TIME', byExpense: 'BY_EXPENSE', byVoucher: 'BY_VOUCHER' })],
  },
  folding: 'always',
  make(books, { filter, wording }) {
    const { titleKey, of } = groupings[filter.expenseDetailsBy];
    const isByVoucher = filter.expenseDetailsBy === 'byVoucher';
    // Every account in here is known to exist, which the assertion on the account further down
    // relies on.
    const spent = spentIn(books, filter);
    // A Map keeps the order in which it was filled, so sorting the pairs first fixes the order of
    // the group rows and their running numbers.
    const groups = new Map([...Map.groupBy(spent, (one) => of(one, books, wording))].sort(([a], [b]) => compare(a, b)));
    const accountName = ({ account }: Spent) => nameOf(books.office.account(account), wording);
    // Makes a new array each time and leaves the group as it was, so own[0], from which the note
    // of a voucher group is read, stays the same line.
    const inOrder = (own: readonly Spent[]) =>
      own.toSorted((a, b) =>
        filter.expenseDetailsBy === 'byTime' ? compare(accountName(a), accountName(b)) : a.day < b.day ? -1 : 1,
      );
    // The group text itself stays a plain day, since it is also the key; only what is shown is put
    // into the reader's format and language.
    const labelOf = (group: string) =>
      filter.expenseDetailsBy === 'byTime' ? dayLabel(group, wording.dateFormat === 1, wording.language) : group;
    // Adds whole cents and divides once at the end: 10 and 20 cents give 0.3, where adding 0.1 and
    // 0.2 would give 0.30000000000000004.
    const sum = (own: readonly Spent[]) => sumOf(own, ({ cents }) => cents) / 100;
    const notes: Column = { field: 'notes', titleKey: 'NOTE', kind: 'text', weight: 'soft' };
    return {
      columns: [
        { field: 'name', titleKey, kind: 'text' },
        { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
        { field: 'account', titleKey: 'EXPENSE', kind: 'text' },
        { field: 'type', titleKey: 'TYPE', kind: 'text', width: 90, weight: 'soft' },
        { field: 'amount', titleKey: 'AMT_LABEL', kind: 'money', width: 150 },
        ...(isByVoucher ? [notes] : []),
      ],
      rows: [
        ...Array.from(groups, ([group, own], at): ReportRow => ({
          look: 'group',
          key: `${group} `,
          name: labelOf(group),
          amount: sum(own),
          place: at + 1,
          ...(isByVoucher && { notes: voucherOf(books, own[0])['narration'] ?? '' }),
        })),
        ...(spent.length ? [{ look: 'result' as const, name: { say: 'SUB_TOT_LABEL' }, amount: sum(spent) }] : []),
      ],
      // Cuts off the one space that was added to the group's key above, so 'EXP-7 ' finds 'EXP-7'.
      // Thanks to that space, expenses without a number still have a key that is not empty. Both
      // places must change together, or the group is not found.
      inside: (within) =>
        inOrder(groups.get(within.slice(0, -1))!).map((one) => {
          // One voucher can hold several spendings; place is the index of this one among its child
          // lines, and picks the note that belongs to it.
          const voucher = voucherOf(books, one);
          return {
            within,
            name: voucher['expenseFormatNo'] ?? '',
            day: dayNumbered(one.day),
            account: accountName(one),
            type: types[books.office.account(one.account)!.accountType] ?? '',
            amount: one.cents / 100,
            notes: voucher['expenseChildList']?.[one.place]['narration'] ?? '',
          };
        }),
    };
  },
};
