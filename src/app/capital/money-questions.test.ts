import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { findElsewhere, findHappenings } from './money-questions.ts';

const texts: Record<string, Record<string, string>> = Object.assign(
  {},
  ...globSync('src/i18n/{core,capital,shell}.json').map((file) => JSON.parse(readFileSync(file, 'utf8'))),
);

const things = ['purchase-fixed-asset', 'sale-fixed-asset', 'depreciation'];
test.each([
  ['en', 'fridge', things],
  ['en', 'Laptop  bought', ['purchase-fixed-asset']],
  ['en', 'van', things],
  ['es', 'frigorifico', things],
  ['hi', 'फ्रिज', things],
  ['hi', 'laptop', things],
  ['pt', 'geladeira', things],
  ['en', 'mortgage', ['new-loan-liabilities', 'paid-interest-principal', 'payment-principal', 'interest-accrued']],
  ['es', 'retir', ['owner-withdraw-money']],
  ['es', 'depreciación', ['depreciation']],
  ['pt', 'aport', ['owner-add-money']],
  ['en', 'elephant', []],
])('in %s, %j is found among what happens to money', (language, typed, expected) => {
  const found = findHappenings(typed, (key) => texts[key][language]);
  expect(found.flatMap(({ kinds }) => kinds)).toEqual(expected);
});

test.each([
  ['es', 'IVA', ['/accounts/tax-account']],
  ['es', 'impuesto', ['/accounts/tax-account']],
  ['en', 'tax office', ['/accounts/tax-account']],
  ['en', 'wages', ['/expenses']],
  ['pt', 'aluguel', ['/expenses']],
  ['en', ' ', []],
])('in %s, %j leads where it is entered', (language, typed, expected) => {
  const found = findElsewhere(typed, (key) => texts[key][language]);
  expect(found.map(({ address }) => address)).toEqual(expected);
});
