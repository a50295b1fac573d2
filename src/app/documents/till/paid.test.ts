import { describe, expect, test } from 'vitest';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import {
  changedPaid,
  type Given,
  goingBack,
  keptOf,
  lowered,
  mayHaveCome,
  paidAnew,
  type SalePayments,
  unreplaced,
  withPaid,
} from './paid.ts';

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
  [39, 37.5],
  [38, 37.5],
  [34.2, 34.2],
])('of 39.00, 37.50 were paid and 1.50 given up: at a price of %d, %d stay paid', (price, stays) => {
  const agreed = [paid('cash', 37.5)];
  expect(told(keptOf({ agreed, kept: agreed }, price - 1.5, 1.5).kept)).toBe(`cash ${stays}`);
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

test.each([
  ['by which nothing had come', 50, 0, 0, 40, [50]],
  ['smaller than what had come', 20, 40, 0, 47.45, [60]],
  ['that is enough for all', 50, 40, 0, 47.45, [50, 90]],
  ['that is not, but more than what had come', 50, 40, 0, 50.45, [90, 50]],
  ['for a stored sale', 50, 40, 40, 47.45, [90]],
  ['for a stored sale, and more had counted as paid since', 50, 60.9, 57.9, 68.35, [107.9, 110.9]],
])('a note %s', (_, note, counted, sure, due, came) => expect(mayHaveCome(note, counted, sure, due)).toEqual(came));

describe('a sale of 100.00 that was paid with 60.10 in cash and 39.90 by bank is corrected', () => {
  const before = [paid('cash', 60.1, 'a'), paid('bank', 39.9, 'b')];
  const costs = (due: number) => due;
  const nothing = null as Given | null;

  test.each([
    ['a line is removed', [costs(70.05)], nothing, 'cash 60.1,bank 9.95', 29.95],
    ['so much that the cash is enough', [costs(50)], nothing, 'cash 50', 50],
    ['and was not to be removed', [costs(50), costs(100)], nothing, 'cash 60.1,bank 39.9', 0],
    ['another thing is paid in cash', [costs(107.45), paid('cash', 67.55)], nothing, 'cash 67.55,bank 39.9', 0],
    [
      'with a note of 20 beside the 60.10',
      [costs(107.45), paid('cash', 67.55)],
      { account: 'cash', amount: 80.1 },
      'cash 67.55,bank 39.9',
      12.55,
    ],
    [
      'a line is removed, then a note is typed for the cash',
      [costs(70.05), paid('cash', 0), paid('cash', 60.1)],
      { account: 'cash', amount: 70 },
      'cash 60.1,bank 9.95',
      39.85,
    ],
    [
      'a line is removed, and all of it had come by card',
      [costs(70.05), paid('bank', 0), paid('cash', 0), paid('card', 70.05)],
      nothing,
      'card 70.05',
      29.95,
    ],
    [
      'the other way round',
      [paid('bank', 0), paid('cash', 0), paid('card', 100), costs(70.05)],
      nothing,
      'card 70.05',
      29.95,
    ],
    ['the bank never paid, and the cash is enough', [paid('bank', 0), costs(60)], nothing, 'cash 60', 0.1],
  ])('%s', (_, steps, handed, kept, back) => {
    let due = 100;
    let payments: SalePayments = { agreed: before, kept: before };
    for (const step of steps) {
      if (typeof step === 'number') payments = keptOf(payments, (due = step));
      else payments = paidAnew(payments, step, accounts);
    }
    expect(told(payments.kept)).toBe(kept);
    expect(goingBack(before, payments.agreed, due, handed)).toBe(back);

    const { paidNow, gone } = changedPaid(before, payments.kept);
    const stored = new Map([...before, ...paidNow].map((payment) => [payment.key, payment.amount]));
    for (const key of gone) stored.delete(key);
    const cents = [...stored.values()].reduce((sum, amount) => sum + Math.round(amount * 100), 0);
    expect(cents, 'What is stored pays the sale to the cent').toBe(Math.round(due * 100));
  });
});
