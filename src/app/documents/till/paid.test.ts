import { expect, test } from 'vitest';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import { changedPaid, lowered, unreplaced, withPaid } from './paid.ts';

const accounts = [{ key: 'cash' }, { key: 'bank' }, { key: 'card' }];
const paid = (account: string, amount: number, key?: string): MoneyPaid => ({
  account,
  amount,
  date: 0,
  note: '',
  key,
});
const told = (payments: readonly MoneyPaid[]) => payments.map(({ account, amount }) => `${account} ${amount}`).join();

test('a cheaper sale takes from the last account first, and leaves out one that pays nothing', () => {
  const both = [paid('cash', 60), paid('bank', 40)];
  expect(told(lowered(both, 30))).toBe('cash 60,bank 10');
  expect(told(lowered(both, 55.1))).toBe('cash 44.9');
});

test.each([
  ['a new account finds its place', [paid('card', 5)], paid('cash', 10), 'cash 10,card 5'],
  [
    'another amount takes the place of the one before',
    [paid('cash', 10), paid('card', 5)],
    paid('cash', 7),
    'cash 7,card 5',
  ],
  ['nothing takes the account off', [paid('cash', 10), paid('card', 5)], paid('cash', 0), 'card 5'],
  [
    'paid twice in cash, the newer payment takes the difference',
    [paid('cash', 60), paid('cash', 40)],
    paid('cash', 90),
    'cash 60,cash 30',
  ],
  ['and goes before the older one is touched', [paid('cash', 60), paid('cash', 40)], paid('cash', 50), 'cash 50'],
])('%s', (_, payments, change, after) => expect(told(withPaid(payments, change, accounts))).toBe(after));

test('of a stored sale only payments are stored anew that were touched', () => {
  const before = [paid('cash', 60, 'a'), paid('bank', 40, 'b'), paid('card', 5, 'c')];
  const now = [before[0], { ...before[1], amount: 30 }, paid('cash', 2)];
  const { paidNow, gone } = changedPaid(before, now);
  expect([told(paidNow), gone]).toEqual(['bank 30,cash 2', ['c']]);
});

test.each([
  ['taken off', [], 'cash 60,bank 40'],
  ['paid by card, not in cash', [paid('bank', 40, 'b'), paid('card', 60)], ''],
  ['more came by bank instead of the cash', [paid('bank', 70, 'b')], ''],
  ['one of two was replaced', [paid('card', 60)], 'bank 40'],
])('whether money was paid ahead is asked only of what nothing has replaced: %s', (_, now, asked) =>
  expect(told(unreplaced([paid('cash', 60, 'a'), paid('bank', 40, 'b')], now))).toBe(asked),
);
