import { expect, test } from 'vitest';
import type { PaymentLink } from '../record-types.ts';
import { allocate, keepLinks, Links, settle, statusOf } from './settlement.ts';

const amountsOf = (rows: readonly { amount: number }[]) => rows.map(({ amount }) => amount);
const held = (...amounts: number[]) => amounts.map((amount) => ({ amount }));

const link = (amount: number, created = 1, ends: Partial<PaymentLink> = {}) =>
  ({ uniqueKeyLink: `${created}`, amount, deviceCreateDate: created, linkType: 0, ...ends }) as PaymentLink;

test('money goes from one document to the next', () => {
  expect(amountsOf(allocate(held(100, 50), held(80, 90)))).toEqual([80, 20, 50]);
  expect(amountsOf(allocate(held(0.3), held(0.1, 0.1, 0.1, 0.1)))).toEqual([0.1, 0.1, 0.1]);
});

test.each([
  ['all fit', 80, [50, 30], 0],
  ['the newer one is cut', 60, [50, 10], 0],
  ['the newer one goes', 40, [40], 1],
  ['nothing is owed any more', 0, [], 2],
])('lowering what is linked: %s', (_, limit, kept, dropped) => {
  const result = keepLinks([link(30, 2), link(50, 1)], limit);
  expect(amountsOf(result.kept)).toEqual(kept);
  expect(result.dropped).toHaveLength(dropped);
});

test('advances come before money that is paid now', () => {
  const settled = settle({ total: 129, writtenOff: 0, earlier: [], advances: held(80, 30), payments: held(25) });
  expect(settled).toMatchObject({ advancesUsed: 110, paymentAgainstAmt: 19, balance: 0, carriedForward: 6 });
  expect(amountsOf(settled.fromAdvances)).toEqual([80, 30]);
});

test('what was paid earlier and is not needed any more is told, whatever is paid now', () => {
  const lowered = { total: 685.6, writtenOff: 0, earlier: [link(700), link(84, 2)], advances: [], payments: held(5) };
  expect(settle(lowered)).toMatchObject({ linked: 685.6, spare: 98.4, balance: 0, carriedForward: 5 });
});

test('what is open counts payments, opening balances and returns, and never falls below nothing', () => {
  const links = new Links([
    link(40, 1, { uniqueKeyLinkWithAccountEntity: 'invoice', uniqueKeyFKPaymentEntity: 'payment' }),
    link(30, 2, { uniqueKeyLinkWithAccountEntity: 'return', uniqueKeyFKPaymentEntity: 'invoice', linkType: 5 }),
    link(10, 3, { uniqueKeyLinkWithAccountEntity: 'invoice', uniqueKeyClientAccountEntity: 'customer', linkType: 1 }),
  ]);
  const rests = { invoice: 20, return: 70, payment: 60, customer: 90, other: 100 };
  for (const [key, rest] of Object.entries(rests)) expect(links.rest(key, 100), key).toBe(rest);
  expect(links.rest('invoice', 50)).toBe(0);
});

test.each([
  ['paid in three parts', 100.3, 100.3 - 60.1 - 40.2, null, 2],
  ['partly paid', 100, 20, null, 1],
  ['due today', 100, 20, '2024-03-05', 1],
  ['due yesterday', 100, 20, '2024-03-04', 4],
  ['untouched', 100, 100, null, 3],
  ['paid, whenever it was due', 100, 0, '2024-03-04', 2],
])('status: %s', (_, amount, open, dueDay, status) => {
  expect(statusOf(amount, new Links([]).rest('', open), dueDay, '2024-03-05')).toBe(status);
});
