import type { Account } from '../core/accounts.ts';
import { addDays, dayOf, type Day } from '../core/days.ts';
import type { ListFilter } from '../core/list-filter.ts';
import { round2 } from '../core/rounding.ts';
import { credit, debit, type Side, type Voucher } from './record-types.ts';

export interface Totals {
  debit: number;
  credit: number;
}

/** An amount that is never negative, and the side that it stands on; none when both are equal. */
export interface Balance {
  amount: number;
  side: Side | null;
}

export function net(totals: Totals): Balance {
  const amount = round2(totals.debit - totals.credit);
  return { amount: Math.abs(amount), side: amount > 0 ? debit : amount < 0 ? credit : null };
}

/** What all vouchers of a period move on every account, in one pass. Either end may be open. */
export function ledgerTotals(
  vouchers: readonly Voucher[],
  from: Day | '' = '',
  to: Day | '' = '',
): Map<string, Totals> {
  const totals = new Map<string, Totals>();
  for (const { createDate, ledgerDetailList } of vouchers) {
    if (from || to) {
      const day = dayOf(createDate);
      if (day < from || (to && day > to)) continue;
    }
    for (const line of ledgerDetailList) {
      let account = totals.get(line.uniqueKeyAccount);
      if (!account) totals.set(line.uniqueKeyAccount, (account = { debit: 0, credit: 0 }));
      if (line.drCrType === debit) account.debit += line.amount;
      else if (line.drCrType === credit) account.credit += line.amount;
    }
  }
  return totals;
}

const known = new WeakMap<readonly Voucher[], Map<Day | '', Map<string, Totals>>>();
const daysKept = 8;

/** The totals up to a day. A list that was added up before, such as a store's rows, is not passed again. */
function totalsUntil(vouchers: readonly Voucher[], day: Day | ''): Map<string, Totals> {
  const byDay = known.get(vouchers) ?? new Map<Day | '', Map<string, Totals>>();
  known.set(vouchers, byDay);
  const totals = byDay.get(day) ?? ledgerTotals(vouchers, '', day);
  if (byDay.size >= daysKept) byDay.clear();
  byDay.set(day, totals);
  return totals;
}

/** What an account comes to with all that has moved on it. */
export const balanceOf = (account: Account, moved: Totals): Balance => balance(account, moved, true);

function balance(account: Account, moved: Totals | undefined, withOpening: boolean): Balance {
  const { crDrType, openingBalance = 0 } = (withOpening && account.accountOpeningBalance) || {};
  return net({
    debit: (moved?.debit ?? 0) + (crDrType === debit ? openingBalance : 0),
    credit: (moved?.credit ?? 0) + (crDrType === credit ? openingBalance : 0),
  });
}

/** An account's balance at the end of a day, or of all days. */
export const balanceUntil = (account: Account, vouchers: readonly Voucher[], day: Day | '' = ''): Balance =>
  balance(account, totalsUntil(vouchers, day).get(account.uniqueKeyOfAccount), true);

/** The days that a list shows; duration 1 is all time. */
export type DayRange = Pick<ListFilter, 'duration' | 'minDate' | 'maxDate'>;

const isAllTime = ({ duration }: DayRange) => duration === 1;
const openedWithin = (account: Account, range: DayRange) =>
  isAllTime(range) ||
  !account.accountOpeningBalance ||
  dayOf(account.accountOpeningBalance.createDate) <= range.maxDate;

/** What the list begins with. `upToTheEnd` leaves out an opening balance that is dated after its last day. */
export function openingBalanceOf(account: Account, vouchers: readonly Voucher[], range: DayRange, upToTheEnd = false) {
  const before = isAllTime(range) ? undefined : totalsUntil(vouchers, addDays(range.minDate, -1));
  return balance(account, before?.get(account.uniqueKeyOfAccount), !upToTheEnd || openedWithin(account, range));
}

/** What it ends with. `upToTheEnd` counts the opening balance whatever its date. */
export function closingBalanceOf(account: Account, vouchers: readonly Voucher[], range: DayRange, upToTheEnd = false) {
  const moved = totalsUntil(vouchers, isAllTime(range) ? '' : range.maxDate);
  return balance(account, moved.get(account.uniqueKeyOfAccount), upToTheEnd || openedWithin(account, range));
}
