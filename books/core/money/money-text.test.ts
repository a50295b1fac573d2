import { expect, test } from 'vitest';
import { moneyText, type Amount } from './money-text.ts';
import { cellText, type Wording } from '../tables/table.ts';

const settings = (currencyFormat = 0) => ({ currencyFormat, currencySymbol: '$' });

test.each([
  [0, '$ 1,234,567.50'],
  [1, '$ 12,34,567.50'],
  [2, '$ 1.234.567,50'],
  [3, '$ 12.34.567,50'],
  [4, '$ 1\u202f234\u202f567,50'],
])('number layout %i', (layout, text) => expect(moneyText(-1234567.5, settings(layout))).toBe(text));

test.each<[string, [Amount, boolean?, number?, boolean?], string]>([
  ['ties are shown away from zero', [0.125, false, 2, false], '0.13'],
  ['cents are never hidden', [12.345, false, 0, false], '12.35'],
  ['whole amounts stay short', [12, false, 0, false], '12'],
  ['decimals are filled up', ['12', false, 3, false], '12.000'],
  ['nothing is zero', [null], '$ 0.00'],
  ['nothing to round is nothing', [null, true], ''],
  ['rounding goes to the even neighbour', [2.5, true, 0], '$ 2'],
  ['no number', ['abc'], ''],
])('%s', (_, [value, ...options], text) => expect(moneyText(value, settings(), ...options)).toBe(text));

test.each([
  [-1.5, '1,50 Cr'],
  [0, '0,00'],
])('a balance of %d says its side, if it has one', (balance, text) => {
  const wording: Wording = { ...settings(2), language: 'en', dateFormat: 0, words: { CR: 'Cr' } };
  expect(cellText({ balance }, { field: 'balance', titleKey: '', kind: 'balance' }, wording)).toBe(text);
});

test('without settings there is no text', () => expect(moneyText(5, null)).toBe(''));
