import { capital } from '../core/accounts/account-types.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { round2 } from '../core/money/rounding.ts';
import { moneyText } from '../core/money/money-text.ts';
import type { Wording } from '../core/tables/table.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import type { Source } from '../records/source.ts';
import { isKeptProfit } from './profit-loss.ts';
import type { ReportAnswer } from './report.ts';

/** What the owner had put in and left in the business is nothing that it owed to others. */
const isOwners = (account: Account) => account.accountType === capital || isKeptProfit(account);

/**
 * Says what is missing of what the business began with, and leads to where it is entered. Whoever has counted bank, till
 * and stock has seldom thought of what the owner had brought in, and whoever remembers a debt later not of what that
 * leaves to the owner.
 */
export function openingRemark(
  { office }: Source,
  difference: number,
  report: string,
  wording: Wording,
): Pick<ReportAnswer, 'remark'> {
  if (!difference) return {};
  const accounts = office.rows('account') as readonly Account[];
  const owners = -sumOf(accounts.filter(isOwners), (account) => signed(balanceOf(account)));
  /** What the business had, less what it owed. */
  const left = round2(difference + owners);
  const [say, amount, linkKey] =
    difference > 0
      ? ['OPENING_HAD_MORE', difference, 'ENTER_WHAT_OWNER_PUT_IN']
      : left < 0
        ? ['OPENING_OWED_MORE', -left, 'FIX_OPENING_BALANCE']
        : ['OPENING_LEFT_LESS', -difference, 'FIX_OPENING_BALANCE'];
  return {
    remark: {
      say,
      of: { amount: moneyText(amount, wording) },
      linkKey,
      address: `/reports/${report}/fix-opening-balance`,
    },
  };
}
