import { expect, test } from 'vitest';
import { dayLabel } from '../days/typed-day.ts';
import { dayOf, stampOf } from '../days/days.ts';
import { countries, hasPayPalMe, india, otherCountry } from './countries.ts';
import {
  chooseCountry,
  chooseCurrency,
  chooseFinancialYear,
  firstSettings,
  issueTaxInvoices,
  moveToCountry,
  remindAt,
  switchFeature,
  usualFirstMonth,
} from './setting-changes.ts';
import { readChosen, withParts } from './chosen.ts';
import { arrangedCards, withPlaces } from './dashboard-widgets.ts';
import { moneyText } from '../money/money-text.ts';
import { defaultDeviceSettings, type DeviceSettings } from './settings.ts';
import { SRI_LANKA_COUNTRY_ID } from './sri-lanka-invoice.ts';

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
  ['2026-12-28', '2026-12-28'],
  ['2026-02-01', '2026-04-01'],
])('books that were to open on %s open on %s in a year from April on', (chosen, opening) => {
  const own = { ...settings, bookKeepingStartDate: stampOf(chosen) };
  expect(dayOf(chooseFinancialYear(own, 3, '2027-01-02').bookKeepingStartDate)).toBe(opening);
});

test.each([
  ['United States', 'Dec 1, 2026', '$ 282,608.22'],
  ['India', '1 Dec 2026', 'Rs 2,82,608.22'],
  ['Germany', '1 Dec 2026', '€ 282.608,22'],
  ['France', '1 Dec 2026', '€ 282\u202f608,22'],
  ['Other', '1 Dec 2026', '282,608.22'],
])('%s writes the first of December and an amount as %s and %s', (name, day, amount) => {
  const { id } = countries.find(({ countryName }) => countryName === name)!;
  const there = chooseCountry(settings, id);
  const written = dayLabel('2026-12-01', there.dateFormat === 1, 'en');
  expect([written, moneyText(282608.22, there)]).toEqual([day, amount]);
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

test('a business that moves takes its new currency, and leaves the tax invoices of the country behind', () => {
  const indian = { ...chooseCountry(settings, india), dateFormat: 1 };
  const chosen = readChosen((store) => (store === 'setting' ? { deviceSettings: indian } : undefined));
  const lankan = withParts(chosen, moveToCountry(chosen, SRI_LANKA_COUNTRY_ID));
  expect(lankan.settings).toMatchObject({
    currencySymbol: 'LKR',
    country: { countryName: 'Sri Lanka' },
    dateFormat: 1,
  });
  expect(lankan.settings.currencyFormat).toBe(indian.currencyFormat);

  const taxed = withParts(lankan, issueTaxInvoices(lankan, true));
  const theme = { invoiceThemeId: 9 };
  expect(taxed.settings).toMatchObject({ customFields: { taxId: 'TIN' }, invoiceThemeSettings: theme });
  expect(taxed.numbering['saleFormatName']).toBe('TAXINV-');
  const other = withParts(taxed, moveToCountry(taxed, otherCountry));
  expect(other.settings).toMatchObject({ isSriLankaTaxInvoiceEnabled: false, currencySymbol: 'LKR' });
  expect(other.settings).toMatchObject({ customFields: { taxId: 'TIN' }, invoiceThemeSettings: { invoiceThemeId: 1 } });
  expect([other.numbering['saleFormatName'], other.settings.country.textSymbol]).toEqual(['INV-', '']);
});

test('purchases take orders and stock along, and bring stock back as it was', () => {
  const shown = ({ featureSetting }: Partial<DeviceSettings>) =>
    featureSetting!.filter(({ isShow }) => isShow).map(({ widgetUniqueKey }) => widgetUniqueKey);
  const counting = { ...settings, inventoryEnable: true, inventoryStockAlert: true };
  const without = { ...counting, ...switchFeature(counting, 102, false) };
  expect(shown(without)).toEqual([101, 108, 106, 105, 109, 110, 103]);
  expect(without).toMatchObject({ inventoryEnable: false, inventoryStockAlert: false });
  const back = switchFeature(without, 102, true, counting);
  expect(back).toMatchObject({ inventoryEnable: true, inventoryStockAlert: true, negativeInvStockAlert: false });
});

test('the card of the orders goes with the last kind of them, and comes back with the first', () => {
  const card = (of: DeviceSettings) => of.dashboardWidgetSetting.find((row) => row.widgetUniqueKey === 8)?.isShow;
  const without = (of: DeviceSettings, feature: number) => ({ ...of, ...switchFeature(of, feature, false) });
  const onlyPurchaseOrders = without(settings, 106);
  const none = without(onlyPurchaseOrders, 107);
  expect([onlyPurchaseOrders, none, { ...none, ...switchFeature(none, 106, true) }].map(card)).toEqual([
    ...[true, false, true],
  ]);
});

test('cards are numbered as they are arranged: hidden ones last, and behind them those of no use', () => {
  const withoutEstimates = { ...settings, ...switchFeature(settings, 108, false) };
  const hide = (cards: ReturnType<typeof arrangedCards>, key: number) => {
    const card = cards.find(({ widgetUniqueKey }) => widgetUniqueKey === key)!;
    return [...cards.filter((other) => other !== card), { ...card, isShow: false }];
  };
  const rows = withPlaces(hide(hide(arrangedCards(withoutEstimates), 2), 5));
  expect(rows.map(({ widgetUniqueKey }) => widgetUniqueKey)).toEqual([10, 1, 3, 4, 6, 7, 8, 2, 5, 9]);
  expect(rows.map(({ widgetSequence }) => widgetSequence)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
  expect(rows.at(-1)).toMatchObject({ isEnabled: false, isShow: false });
});

test('a reminder keeps its time when its day changes, and its day when its time does', () => {
  const wednesday = new Date(2026, 0, 7, 12);
  const monday = remindAt(0, { weekday: 1 }, wednesday);
  expect(new Date(monday)).toEqual(new Date(2026, 0, 5, 10));
  expect(new Date(remindAt(monday, { time: '08:30' }, wednesday))).toEqual(new Date(2026, 0, 5, 8, 30));
});
