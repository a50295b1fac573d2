import { expense, indirectExpense } from '../../../books/core/accounts/account-types.ts';

/** What belongs to each type of expense account, in plain words. */
export const kindsOfCost: Readonly<Record<number, string>> = {
  [expense]: 'COST_OF_WHAT_IS_SOLD',
  [indirectExpense]: 'COST_OF_RUNNING',
};
