import type { ReportRow, Said } from '../core/tables/table.ts';
import { translateTitle } from '../core/tables/translate-title.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { balanceSheet, type SheetGroup, type SheetSide } from './balance-sheet-figures.ts';
import { openingRemark } from './opening-remark.ts';
import { once } from './profit-sections.ts';
import { mostOpen, type Report } from './report.ts';

/** Titles that the books brought along are said in the reader's language. */
function said(title: string): string | Said {
  const key = translateTitle(title, (found) => found);
  return key === title ? title : { say: key };
}

/** `rowsOf` makes what stands in a group, of which there is always something; without it the group is closed. */
function sideRows(
  titleKey: string,
  { categories, total }: SheetSide,
  difference: number,
  rowsOf: (group: SheetGroup, key: string) => readonly ReportRow[],
): ReportRow[] {
  return [
    { look: 'result', name: { say: titleKey } },
    ...categories.flatMap((category): ReportRow[] => [
      { look: 'group', name: category.isOwn ? category.title : said(category.title), amount: category.total },
      ...category.groups.flatMap((group): ReportRow[] => {
        const { title, total: amount } = group;
        const key = `${titleKey} ${title}`;
        const rows = rowsOf(group, key);
        return [{ look: 'sum', key, name: said(title), amount, ...(!rows.length && { isOpen: false }) }, ...rows];
      }),
    ]),
    ...(difference > 0
      ? [{ look: 'sum' as const, name: { say: 'DIFFERENCE_IN_OPENING_BALANCE' }, amount: difference }]
      : []),
    {
      look: 'result',
      name: { say: 'TOTAL' },
      amount: (Math.round(total * 100) + Math.round(Math.max(0, difference) * 100)) / 100,
    },
  ];
}

/** What the business has at the end of a period, and what it owes or has earned. */
export const balanceSheetReport: Report = {
  titleKey: 'BALANCESHEET',
  windowTitle: 'Balance Sheet',
  workbook: 'Balance-sheet-report',
  group: 'BUSINESS',
  filters: { showDurationList: true, isBalanceSheetList: true },
  folding: 'whenLong',
  arranged: { address: '/settings/balance-sheet-setting', titleKey: 'ARRANGE_HEADINGS' },
  make(books, { filter, wording }) {
    const { assets, liabilities, difference } = balanceSheet(books, { from: filter.from, to: filter.to });
    const { words } = wording;
    const rowsWith = (rowsOf: (group: SheetGroup, key: string) => ReportRow[]) => [
      ...sideRows('ASSETS', assets, -difference, rowsOf),
      ...sideRows('LIABILITIES', liabilities, difference, rowsOf),
    ];
    const all = once(() =>
      rowsWith(({ rows }, within) =>
        rows.map(({ name, amount }) => ({
          within,
          name: typeof name === 'string' ? (words[name] ?? name) : name,
          amount,
        })),
      ),
    );
    const groups = [assets, liabilities].flatMap(({ categories }) => categories.flatMap((category) => category.groups));
    const isLong = sumOf(groups, ({ rows }) => rows.length) > mostOpen;
    return {
      asOn: filter.to || books.lastDay,
      columns: [
        { field: 'name', titleKey: 'PARTICULAR', kind: 'text' },
        { field: 'amount', titleKey: 'AMT_LABEL', kind: 'money', width: 170 },
      ],
      ...(isLong ? { rows: rowsWith(() => []), all } : { rows: all() }),
      ...openingRemark(books, difference, 'balance-sheet', wording),
    };
  },
};
