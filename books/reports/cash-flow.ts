/*
 * Makes one row for each day on which money moved on the chosen accounts, with a balance that runs
 * from row to row. `make` first finds what was there before the period, then goes through the days
 * in ascending order, and `inside` gives the single postings of a day. Where transfers are hidden,
 * they are taken out of what came in and went out and out of the postings, but stay in the
 * balance. Sums are kept in cents and divided by 100 only as they go into a row.
 */
import { moneyTypes } from '../core/accounts/account-types.ts';
import { addDays, dayNumbered } from '../core/days/days.ts';
import type { ReportRow } from '../core/tables/table.ts';
import { dayLabel } from '../core/days/typed-day.ts';
import { nameOf } from '../lists/ledger.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { entriesOf } from '../records/facts.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { debit, type Voucher } from '../records/record-types.ts';
import { nothingMoved, type Posted, type PostedLine, type Source, type Sums } from '../records/source.ts';
import { countedFrom } from './profit-loss.ts';
import { debitOf, toCents } from './profit-sections.ts';
import type { Report } from './report.ts';

/** The voucher of money that only moves from one account of the business to another. */
const transfer = 4;
/**
 * The kind under which sums of journals are posted; only from these are the journal transfers
 * taken off.
 */
const journal = 10;

/** Journals can do so, too: their keys, and what they move on each account and day. */
function journalTransfers(books: Source): { keys: ReadonlySet<string>; moved: ReadonlyMap<string, Sums> } {
  const keys = new Set<string>();
  const moved = new Map<string, Sums>();
  for (const record of books.records('journal')) {
    const entries = entriesOf(record);
    // A single entry on another type of account keeps the whole journal from being a transfer. An
    // account that is not found counts as type 0.
    if (!entries.every(({ account }) => moneyTypes.includes(books.office.account(account)?.accountType ?? 0))) continue;
    keys.add(record['uniqueKeyJournal']);
    for (const { account, day, side, cents } of entries) {
      // Several journals may move the same account on the same day, so sums add up: 500 in and
      // then 300 in make a debit of 800.
      const { debit: received, credit: paid } = moved.get(placeOf({ account, day })) ?? nothingMoved;
      const isIn = side === debit;
      moved.set(placeOf({ account, day }), { debit: received + (isIn ? cents : 0), credit: paid + (isIn ? 0 : cents) });
    }
  }
  return { keys, moved };
}
/**
 * The sums are stored and looked up under this text, so both sides have to build it here.
 */
const placeOf = ({ account, day }: Pick<Posted, 'account' | 'day'>) => `${account} ${day}`;

/** What came into the till and the banks day by day, what went out, and what was there in the evening. */
export const cashFlow: Report = {
  titleKey: 'CASH_FLOW_STATEMENT',
  windowTitle: 'Cash Flow Statement',
  workbook: 'Cash Flow Statement Report',
  file: 'Cash flow statement report',
  group: 'BUSINESS',
  filters: {
    showDurationList: true,
    options: [
      {
        field: 'hasTransfers',
        titleKey: 'SHOWN_TRANSFER_ENTRIES',
        options: [
          { value: true, titleKey: 'SHOW' },
          { value: false, titleKey: 'HIDE' },
        ],
      },
    ],
    showCashBankAccountFlag: true,
  },
  folding: 'always',
  make(books, { filter, wording }) {
    const accounts = filter.moneyAccounts.flatMap((key) => books.office.account(key) ?? []);
    const keys = accounts.map((account) => account.uniqueKeyOfAccount);
    const first = countedFrom(books, filter);
    // The opening balances, and all that was posted up to the eve of the period. The first day
    // itself is left to the rows, or it would count twice.
    const opening =
      sumOf(accounts, (account) => toCents(signed(balanceOf(account)))) +
      (first > books.firstDay ? sumOf(books.postedBetween(keys, books.firstDay, addDays(first, -1)), debitOf) : 0);
    // Null also says that transfers are shown, and nothing is filtered then.
    const transfers = filter.hasTransfers ? null : journalTransfers(books);
    const withoutTransfers = (posted: readonly Posted[]): readonly Posted[] =>
      !transfers
        ? posted
        : posted
            .filter(({ kind }) => kind !== transfer)
            .map((sums) => {
              // Posted sums of journals may hold transfers and other entries together, so only the
              // transferred part is taken off: of 1000 received with 300 transferred, 700 stay.
              const own = (sums.kind === journal && transfers.moved.get(placeOf(sums))) || nothingMoved;
              return { ...sums, debit: sums.debit - own.debit, credit: sums.credit - own.credit };
            })
            .filter((sums) => sums.debit || sums.credit);
    // The same choice for single postings, where a journal can be told by the key of its record.
    const isShown = ({ kind, record }: PostedLine) => !transfers || (kind !== transfer && !transfers.keys.has(record));

    const days = Map.groupBy(books.postedBetween(keys, first, filter.to, true), ({ day }) => day);
    let balance = opening;
    const rows = [...days]
      .sort(([a], [b]) => a - b)
      .flatMap(([day, posted]): ReportRow[] => {
        // This comes before the day may be left out. With 10000 at first, a hidden transfer of
        // 3000 out gives no row, but 500 received on the next day shows 75.00.
        balance += sumOf(posted, debitOf);
        const shown = withoutTransfers(posted);
        if (!shown.length) return [];
        return [
          {
            look: 'group',
            key: dayNumbered(day),
            balance: balance / 100,
            name: dayLabel(dayNumbered(day), wording.dateFormat === 1, wording.language),
            received: sumOf(shown, (sums) => sums.debit) / 100,
            paid: sumOf(shown, (sums) => sums.credit) / 100,
          },
        ];
      });

    /** Whom it came from, or went to: the accounts on the other side of the entry. */
    const rowOf = (within: string, line: PostedLine): ReportRow => {
      // Of a damaged record nobody knows with whom it was.
      const voucher: Voucher | undefined = books.record(line.store, line.record)?.['ledgerEntity'];
      // What a gain leaves of an investment is written as a negative amount on the side of the money.
      const others = (voucher?.ledgerDetailList ?? []).filter(
        ({ drCrType, amount }) => (drCrType === line.side) === amount < 0,
      );
      // An account with several lines in the voucher is named once.
      const names = [...new Set(others.map(({ uniqueKeyAccount }) => uniqueKeyAccount))].map((key) =>
        nameOf(books.office.account(key), wording),
      );
      const own = nameOf(books.office.account(line.account), wording);
      const isIn = line.side === debit;
      return {
        within,
        name: isIn ? `${names.join(', ')} → ${own}` : `${own} → ${names.join(', ')}`,
        [isIn ? 'received' : 'paid']: line.cents / 100,
      };
    };
    const money = { kind: 'money', width: 150, isDashed: true } as const;
    return {
      columns: [
        { field: 'name', titleKey: 'DATE', kind: 'text', isNumbered: true },
        { ...money, field: 'received', titleKey: 'RECEIVED', zero: '–' },
        { ...money, field: 'paid', titleKey: 'PAID_LABEL', zero: '–' },
        { ...money, field: 'balance', titleKey: 'BALANCE', weight: 'strong' },
      ],
      rows: keys.length
        ? [{ look: 'sum' as const, name: { say: 'OPENING_BALANCE' }, balance: opening / 100 }, ...rows].map(
            (row, at) => ({
              ...row,
              place: at + 1,
            }),
          )
        : [],
      // `day` is the key of a group row, and its postings refer to it by `within`.
      inside: (day) =>
        keys.flatMap((key) =>
          books
            .postedOn(key, day, day)
            .filter(isShown)
            .map((line) => rowOf(day, line)),
        ),
    };
  },
};
