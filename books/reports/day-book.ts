/*
 * Builds a report that writes out ledger entries one after another, with a row for every ledger
 * line. The make method collects the postings of the span, puts them in order and hands linesOf a
 * function that finds a voucher by its index in that list, so the order must be settled before
 * rows are asked for. The totals come from the postings and need no voucher to be opened.
 */
import { dayOf } from '../core/days/days.ts';
import type { ReportRow } from '../core/tables/table.ts';
import { nameOf, titleOf } from '../lists/ledger.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { debit, type Voucher } from '../records/record-types.ts';
import type { Posting } from '../records/source.ts';
import { linesOf } from './line-by-line.ts';
import { countedFrom } from './profit-loss.ts';
import type { Report } from './report.ts';

const aDay = 8;

/** Everything that was posted on a day, in a week or a month, with both sides of each entry. */
export const dayBook: Report = {
  titleKey: 'DAY_BOOK_REPORT',
  windowTitle: 'Day Book Report',
  workbook: 'Day Book Report',
  file: 'Day book report',
  group: 'BUSINESS',
  filters: {
    groupDurationOptions: [aDay, 6, 5],
    turns: [
      {
        field: 'bookOrder',
        states: [
          { value: 'byDate', titleKey: 'DATE', icon: 'swap_vert' },
          { value: 'byType', titleKey: 'TYPE', icon: 'swap_vert' },
        ],
        // With steps of aDay, make sorts by kind whatever this turn says, so the choice would
        // change nothing.
        isOffered: ({ stepDuration }) => stepDuration !== aDay,
      },
    ],
  },
  make(books, { filter, wording }) {
    const isByType = filter.stepDuration === aDay || filter.bookOrder === 'byType';
    // The spread makes an array of its own, which the sort below can reorder in place.
    const vouchers = [...books.postingBetween(countedFrom(books, filter), filter.to)];
    // Whatever is of one kind stays in the order of its days.
    if (isByType) vouchers.sort((a, b) => a.kind - b.kind || a.day - b.day);
    // Here at is the index in vouchers and place the index of a line within its voucher. Spreading
    // false adds no fields, so an entry of three lines at index 4 shows the number 5 once, on its
    // first row, followed by two rows with account and amount alone.
    const rowsOf = ({ store, number }: Posting, at: number): ReportRow[] => {
      const voucher: Voucher = books.record(store, books.keyAt(store, number))!['ledgerEntity'];
      // Debit stands first, whatever was written first.
      return voucher.ledgerDetailList
        .toSorted((a, b) => a.drCrType - b.drCrType)
        .map((line, place) => ({
          ...(!place && {
            day: dayOf(voucher.createDate),
            type: titleOf(voucher),
            number: voucher.transactionNo ?? '',
            place: at + 1,
          }),
          account: nameOf(books.office.account(line.uniqueKeyAccount), wording),
          [line.drCrType === debit ? 'debit' : 'credit']: line.amount,
        }));
    };
    // The totals of postings are in hundredths, so 9900 shows as 99; the line amounts above go out
    // undivided.
    const result: ReportRow = {
      look: 'result',
      type: { say: 'ENTRIES_IN_ALL', of: { count: vouchers.length } },
      debit: sumOf(vouchers, (voucher) => voucher.debit) / 100,
      credit: sumOf(vouchers, (voucher) => voucher.credit) / 100,
    };
    return {
      columns: [
        { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
        { field: 'type', titleKey: 'TYPE', kind: 'text', width: 170 },
        { field: 'number', titleKey: 'TRANSACTION_NO', kind: 'text', width: 112, weight: 'soft', isWhole: true },
        { field: 'account', titleKey: 'PARTICULAR', kind: 'text' },
        { field: 'debit', titleKey: 'DEBIT', kind: 'money', width: 120 },
        { field: 'credit', titleKey: 'CREDIT', kind: 'money', width: 120 },
      ],
      rows: [],
      lines: linesOf(
        vouchers.map(({ lines }) => lines),
        (at) => rowsOf(vouchers[at], at),
        vouchers.length ? [result] : [],
      ),
    };
  },
};
