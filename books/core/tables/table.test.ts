import { expect, test } from 'vitest';
import { dayOf } from '../days/days.ts';
import { readDeviceSettings } from '../settings/settings.ts';
import { cellText, type Column, type Wording } from './table.ts';
import { translateName } from './translate-title.ts';

const words = { OWES_US: '# लेना है', WE_OWE: '# देना है', WE_GET_BACK: 'we get back #', WE_OWE_TAX: 'we owe #' };
const wording: Wording = { words, language: 'en', currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };

test.each<[string, object, Partial<Column<{ balance: number }>>, string]>([
  ['a customer, in a language that says it behind', { balance: 18 }, {}, '18.00 लेना है'],
  ['a tax that was collected', { balance: -18 }, { isTax: true }, 'we owe 18.00'],
  ['a tax that is claimed', { balance: 18 }, { isTax: true }, 'we get back 18.00'],
  ['a tax that nobody gives back', { balance: 18, isCost: true }, { isTax: true }, '18.00'],
])('who owes what is said in words: %s', (_, row, more, text) => {
  const column = { field: 'balance', titleKey: '', kind: 'owed', ...more } as const;
  expect(cellText(row as { balance: number }, column, wording)).toBe(text);
});

test('books that do not say when they began tell no day of it', () => {
  const { bookKeepingStartDate } = readDeviceSettings({ currencySymbol: '€' });
  const column = { field: 'day', titleKey: '', kind: 'day' } as const;
  expect(cellText({ day: dayOf(bookKeepingStartDate) }, column, wording)).toBe('');
});

test('an account that somebody has called like a kind of account keeps its name in every language', () => {
  const names = ['Bank Account', 'Bank', 'Packing'].map((name) => translateName(name, (key) => key));
  expect(names).toEqual(['BANK_ACCOUNT', 'Bank', 'PACKING']);
});
