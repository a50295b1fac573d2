import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { goesBack } from '../../../../books/records/documents/document-payments.ts';
import { credit, type Side } from '../../../../books/records/record-types.ts';

const paidAhead = {
  use: 'MANAGE_ADVANCES_INVOICE',
  before: 'AVAILABLE_ADAVNCE',
  after: 'ADVANCE_CARRY_FORWARD',
  other: 'PAID_AHEAD',
  amount: 'ADVANCE',
  rest: 'STAYS_AS_ADVANCE',
};
const otherDebt = { other: 'STILL_OWED', amount: 'AMT_LABEL', rest: 'LEFT_OPEN' };
const ourDebt = { ...otherDebt, use: 'SET_OFF_OUR_DEBT', before: 'OUR_DEBT_BEFORE', after: 'OUR_DEBT_AFTER' };
const theirDebt = { ...otherDebt, use: 'SET_OFF_THEIR_DEBT', before: 'THEIR_DEBT_BEFORE', after: 'THEIR_DEBT_AFTER' };

/**
 * How that is called which can settle a party's document. Beside what customers buy and suppliers sell, it was paid ahead;
 * beside a refund, or what is sold to a supplier, it is a debt that goes the other way.
 */
export function freeMoneyWords(party: Account | undefined, side: Side): typeof paidAhead {
  if (!party || !goesBack(party, side)) return paidAhead;
  return side === credit ? theirDebt : ourDebt;
}
