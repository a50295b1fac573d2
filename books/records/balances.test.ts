/*
 * Adds up one account over different ranges of days and compares amount and side. The cases share
 * one list of vouchers, so totals kept for a day may serve several of them.
 */
import { expect, test } from 'vitest';
import { newAccount, newOpeningBalance } from '../core/accounts.ts';
import { stampOf } from '../core/days.ts';
import { balanceUntil, closingBalanceOf, openingBalanceOf } from './balances.ts';
import { credit, debit, type Side, type Voucher } from './record-types.ts';

const voucher = (day: string, drCrType: Side, amount: number) =>
  ({ createDate: stampOf(day), ledgerDetailList: [{ uniqueKeyAccount: 'till', drCrType, amount }] }) as Voucher;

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
/**
 * The two small credits add up to 0.30000000000000004 unless the balance is rounded.
 */
const vouchers = [
  voucher('2024-04-30', debit, 30),
  voucher('2024-05-01', debit, 50),
  voucher('2024-05-31', credit, 0.1),
  voucher('2024-05-31', credit, 0.2),
  voucher('2024-06-01', debit, 500),
];
/**
 * Any duration but 1 makes the dates count.
 */
const may = { duration: 5, minDate: '2024-05-01', maxDate: '2024-05-31' };
const always = { duration: 1, minDate: '', maxDate: '' };
const march = { duration: 5, minDate: '2024-03-01', maxDate: '2024-03-31' };

// May begins with 100 less the 30 of April. Its end adds 50 to the debits and 0.3 to the credits:
// 100.3 less 80 is 20.3. June's 500 turns the side: 580 less 100.3 is 479.7.
test.each([
  ['a month begins with the day before it', openingBalanceOf(till, vouchers, may), 70, credit],
  ['and ends with its last day', closingBalanceOf(till, vouchers, may), 20.3, credit],
  ['all time begins with the opening balance', openingBalanceOf(till, vouchers, always), 100, credit],
  ['and ends with everything', closingBalanceOf(till, vouchers, always), 479.7, debit],
  ['before the books were opened there is nothing', closingBalanceOf(till, vouchers, march), 0, null],
  ['unless it is asked for', closingBalanceOf(till, vouchers, march, true), 100, credit],
  ['on a day', balanceUntil(till, vouchers, '2024-05-01'), 20, credit],
])('%s', (_, balance, amount, side) => expect(balance).toEqual({ amount, side }));
