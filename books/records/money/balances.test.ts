import { expect, test } from 'vitest';
import { newAccount, newOpeningBalance } from '../../core/accounts.ts';
import { stampOf, type Day } from '../../core/days.ts';
import { balanceOf, closingBalanceOf, openingBalanceOf } from './balances.ts';
import { credit, debit, type Side } from '../record-types.ts';
import type { Sums } from '../source.ts';

const till = newAccount({
  uniqueKeyOfAccount: 'till',
  nameOfAccount: 'Till',
  accountType: 11,
  orgId: 1,
  accountOpeningBalance: newOpeningBalance({
    uniqueKeyAccountEntity: 'till',
    openingBalance: 100,
    crDrType: credit,
    createDate: stampOf('2024-04-01'),
  }),
});
const lines: [Day, Side, number][] = [
  ['2024-04-30', debit, 3000],
  ['2024-05-01', debit, 5000],
  ['2024-05-31', credit, 10],
  ['2024-05-31', credit, 20],
  ['2024-06-01', debit, 50000],
];
const sumOf = (from: Day, to: Day, side: Side) =>
  lines
    .filter(([day, other]) => other === side && day >= from && (!to || day <= to))
    .reduce((sum, [, , cents]) => sum + cents, 0);
const books = {
  movedBetween: (from: Day, to: Day): Map<string, Sums> =>
    new Map([['till', { debit: sumOf(from, to, debit), credit: sumOf(from, to, credit) }]]),
};
const may = { duration: 5, from: '2024-05-01', to: '2024-05-31' };
const always = { duration: 1, from: '', to: '' };
const march = { duration: 5, from: '2024-03-01', to: '2024-03-31' };

test.each([
  ['a month begins with the day before it', openingBalanceOf(till, books, may), 70, credit],
  ['and ends with its last day', closingBalanceOf(till, books, may), 20.3, credit],
  ['all time begins with the opening balance', openingBalanceOf(till, books, always), 100, credit],
  ['and ends with everything', closingBalanceOf(till, books, always), 479.7, debit],
  ['before the books were opened there is nothing', closingBalanceOf(till, books, march), 0, null],
  ['unless it is asked for', closingBalanceOf(till, books, march, true), 100, credit],
  ['an account on which nothing has moved is what it began with', balanceOf(till), 100, credit],
])('%s', (_, balance, amount, side) => expect(balance).toEqual({ amount, side }));
