import { dayNumber, stampOf, type Day } from '../../core/days/days.ts';
import type { Office, PostedOn } from '../office.ts';
import { debit } from '../record-types.ts';
import { balanceOf, signed } from './balances.ts';

/** What a deposit, an investment or an asset is worth. */
export interface Worth {
  /** At the end of a day. */
  worth: number;
  /** So much can go that day without leaving less than nothing then or later. */
  free: number;
}

const cents = (posted: readonly Pick<PostedOn, 'side' | 'cents'>[]): number =>
  posted.reduce((sum, line) => sum + (line.side === debit ? line.cents : -line.cents), 0);

/** Without one record, so that it can be edited. */
export function accountWorth(key: string, day: Day, office: Office, without?: string): Worth {
  const account = office.account(key);
  if (!account) return { worth: 0, free: 0 };
  const [first, last] = [office.settings.bookKeepingStartDate, stampOf(day)].map(dayNumber);
  const posted = office.postedOn(key).filter((line) => line.record !== without && line.day >= first);
  const until = posted.filter((line) => line.day <= last);
  let balance = Math.round(signed(balanceOf(account)) * 100) + cents(until);
  const worth = balance / 100;
  let least = balance;
  const later = Map.groupBy(
    posted.filter((line) => line.day > last),
    (line) => line.day,
  );
  for (const [, lines] of [...later].sort(([one], [other]) => one - other)) {
    balance += cents(lines);
    least = Math.min(least, balance);
  }
  return { worth, free: least / 100 };
}
