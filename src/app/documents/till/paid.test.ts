import { expect, test } from 'vitest';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { dueOf, type Handed, total, withoutChange, withPressed, withTyped } from './paid.ts';

const entry = (account: string, amount = 0): Handed => ({ key: account, account, amount, date: 0, note: '' });
const isCash = ({ account }: { account: string }) => account === 'cash';

/** "card" presses the account, "cash 3" types an amount there, and "costs 60" changes the goods. */
function pay(steps: string, costs = 55) {
  let handed: Handed[] = [];
  let due = costs;
  const restOf = () => round2(due - total(handed));
  for (const step of steps.split(', ')) {
    const [account, amount] = step.split(' ');
    const present = handed.find(({ key }) => key === account) ?? entry(account);
    if (account === 'costs') due = +amount;
    else if (amount) handed = withTyped(handed, { ...present, amount: +amount }, due);
    else handed = withPressed(handed, present, restOf());
  }
  const rest = restOf();
  const stored = withoutChange(handed, Math.max(0, -rest), isCash);
  expect(total(stored), 'No more is stored than the sale costs').toBeLessThanOrEqual(due);
  return { rest, stored: stored.map(({ account, amount }) => `${account} ${amount}`).join(', ') };
}

test.each([
  ['card', 0, 'card 55'],
  ['card, card', 55, ''],
  ['cash 20, card', 0, 'cash 20, card 35'],
  ['cash 55.01', -0.01, 'cash 55'],
  // Pressed accounts keep what is left.
  ['card, cash 3', 0, 'card 52, cash 3'],
  ['card, cash 3, cash 30, cash 300, cash 30', 0, 'card 25, cash 30'],
  ['card, cash 100', -45, 'cash 55'],
  // Typed amounts were handed over, so the change is cash.
  ['card 15, cash 50', -10, 'card 15, cash 40'],
  ['cash 50, card 60', -55, 'card 55'],
  ['card 40, bank 30', -15, 'card 40, bank 15'],
  // Other goods change only the rest.
  ['card, costs 60', 5, 'card 55'],
  ['card, costs 60, cash 5', 0, 'card 55, cash 5'],
  ['card, cash 3, costs 60', 5, 'card 52, cash 3'],
  ['cash 100, costs 20, costs 55', -45, 'cash 55'],
  ['card, costs 50', -5, 'card 50'],
])('a sale of 55: %s', (steps, rest, stored) => {
  expect(pay(steps)).toEqual({ rest, stored });
});

test('a write-off covers what earlier payments leave open and is never paid out', () => {
  expect([40, 53, 55, 60].map((amount) => dueOf(55, [entry('cash', amount)], 5))).toEqual([50, 53, 55, 55]);
});
