import { expect, test } from 'vitest';
import { customer, supplier } from '../../../../books/core/accounts/account-types.ts';
import { newAccount } from '../../../../books/core/accounts/accounts.ts';
import { credit, debit, type Side } from '../../../../books/records/record-types.ts';
import { freeMoneyWords } from './free-money.ts';

test.each<[string, accountType: number, Side, use: string, before: string]>([
  ['a customer buys', customer, debit, 'MANAGE_ADVANCES_INVOICE', 'AVAILABLE_ADAVNCE'],
  ['a supplier sells', supplier, credit, 'MANAGE_ADVANCES_INVOICE', 'AVAILABLE_ADAVNCE'],
  ['a supplier buys', supplier, debit, 'SET_OFF_OUR_DEBT', 'OUR_DEBT_BEFORE'],
  ['a customer sells', customer, credit, 'SET_OFF_THEIR_DEBT', 'THEIR_DEBT_BEFORE'],
])('where %s, what can settle it is called what it is', (_, accountType, side, use, before) => {
  const party = newAccount({ accountType, nameOfAccount: 'Mill', orgId: 1, uniqueKeyOfAccount: 'mill' });
  expect(freeMoneyWords(party, side)).toMatchObject({ use, before });
});
