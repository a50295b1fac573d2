import { expect, test } from 'vitest';
import { dayOf } from '../days/days.ts';
import { readDeviceSettings } from '../settings/settings.ts';
import { cellText, type Telling, type Wording } from './table.ts';
import { translateName } from './translate-title.ts';

const words = { OWES_US: '# लेना है', WE_OWE: '# देना है', WE_GET_BACK: '# वापस मिलेगा' };
const wording: Wording = { words, language: 'en', currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };

test.each<[string, number, Telling, string]>([
  ['a customer, in a language that says it behind', 18, { kind: 'owed' }, '18.00 लेना है'],
  ['a tax that was collected', -18, { kind: 'owed', isUnnamed: true }, '18.00 देना है'],
  ['a tax that is claimed', 18, { kind: 'owed', isUnnamed: true }, '18.00 वापस मिलेगा'],
  ['a till', -18, { kind: 'money' }, '−18.00'],
])('each row tells its balance in its own way: %s', (_, balance, told, text) => {
  expect(cellText({ balance, told }, { field: 'balance', titleKey: '', kind: 'told' }, wording)).toBe(text);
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
