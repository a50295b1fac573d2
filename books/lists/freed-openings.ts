import type { Account } from '../core/accounts/accounts.ts';
import { worthOf } from '../records/facts.ts';
import type { OpeningsForm } from '../records/money/opening-records.ts';
import type { Source } from '../records/source.ts';

/** The names of customers and suppliers whose opening balance has settled more than it would come to. */
export const freedByOpenings = (source: Source, { accounts }: Pick<OpeningsForm, 'accounts'>): string[] =>
  accounts.flatMap(({ key, amount, side }) => {
    const stored = source.record('account', key);
    const worth = stored && worthOf('account', stored);
    // What the till, the owner or any other account began with settles nothing.
    if (!worth) return [];
    const { nameOfAccount, accountOpeningBalance: opening } = stored as Partial<Account>;
    const settled = worth.cents / 100 - source.restOf(key);
    return settled > (opening!.crDrType === side ? amount : 0) + 0.004 ? [nameOfAccount!] : [];
  });
