import { expect, test } from 'vitest';
import { dateText } from './date-text.ts';
import { dayOf } from './days.ts';
import { countries, hasPayPalMe, india, otherCountry } from './countries.ts';
import {
  chooseCountry,
  chooseCurrency,
  chooseFinancialYear,
  firstSettings,
  usualFirstMonth,
} from './setting-changes.ts';
import { moneyText } from './money-text.ts';
import { defaultDeviceSettings } from './settings.ts';

const settings = defaultDeviceSettings(Date.UTC(2025, 1, 10));

test.each([
  ['2025-02-10', ['2024-04-01', '2025-03-31']],
  ['2025-06-10', ['2025-04-01', '2026-03-31']],
])('a business in India that begins on %s', (day, year) => {
  const indian = chooseFinancialYear(chooseCountry(settings, india), usualFirstMonth(india), day);
  expect([indian.fyYearFromDate, indian.fyYearToDate].map(dayOf)).toEqual(year);
  expect(indian.bookKeepingStartDate).toBe(indian.fyYearFromDate);
  expect(indian).toMatchObject({ currencySymbol: 'Rs', country: { currencyCode: 'Rs', textSymbol: 'INR' } });
});

test.each([
  ['United States', '12-01-2026', '$ 282,608.22'],
  ['India', '01-12-2026', 'Rs 2,82,608.22'],
  ['Germany', '01-12-2026', '€ 282.608,22'],
  ['France', '01-12-2026', '€ 282\u202f608,22'],
  ['Other', '01-12-2026', '282,608.22'],
])('%s writes the first of December and an amount as %s and %s', (name, day, amount) => {
  const { id } = countries.find(({ countryName }) => countryName === name)!;
  const there = chooseCountry(settings, id);
  expect([dateText(Date.UTC(2026, 11, 1), there), moneyText(282608.22, there).trim()]).toEqual([day, amount]);
});

test('an organisation that stays in the proposed country is written for as if it had been chosen', () => {
  const { country, dateFormat, currencyFormat, invoiceThemeSettings } = firstSettings(0);
  expect(chooseCountry(settings, country.id)).toMatchObject({ dateFormat, currencyFormat, invoiceThemeSettings });
});

test('a country without a currency of the table takes the typed one', () => {
  const other = chooseCountry(settings, otherCountry);
  expect(other).toMatchObject({ currencySymbol: '', country: { id: 0, textSymbol: '', textSymbolFlag: 2 } });
  expect(chooseCurrency(other, 2, 'Kr.')).toMatchObject({ currencySymbol: 'Kr.', country: { textSymbol: 'Kr.' } });
  // Other devices read the symbol beside the country.
  expect(chooseCurrency(settings, 1)).toMatchObject({ currencySymbol: 'USD', country: { textSymbol: 'USD' } });
});

test('every country has one number, one code and one name', () => {
  for (const column of ['id', 'countryCode', 'countryName'] as const) {
    expect(new Set(countries.map((country) => country[column])).size).toBe(countries.length);
  }
  expect([1, 3, 208, 209].map(hasPayPalMe)).toEqual([true, false, true, false]);
});
