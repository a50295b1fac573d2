import '@angular/compiler';
import { expect, test } from 'vitest';
import { readChosen, withParts, type Chosen } from '../../../books/core/settings/chosen.ts';
import { arrangedCards, withPlaces } from '../../../books/core/settings/dashboard-widgets.ts';
import { moneyText } from '../../../books/core/money/money-text.ts';
import { changeDuration } from '../../../books/core/days/periods.ts';
import type { DeviceSettings } from '../../../books/core/settings/settings.ts';
import { lineAmounts } from '../../../books/records/documents/amounts.ts';
import { stockRules } from '../../../books/records/stock/stock.ts';
import { officeWith } from '../../../books/records/testing.ts';
import { isWanted, places } from '../core/places.ts';
import { columnsOf } from '../dashboard/cards.ts';
import { startOf } from '../documents/editor/start.ts';
import { PaperWords } from '../output/paper-words.ts';
import { reasons } from '../shell/notifications.ts';
import { discountSettings } from './discounts.ts';
import { featureSettings } from './features.ts';
import { changeField, readField, type ValueField } from './frame/named-value.ts';
import type { Value } from './frame/screen.ts';
import { inventorySettings } from './inventory.ts';
import { paymentTrackingSettings } from './payment-tracking.ts';
import { primarySettings } from './primary/primary.ts';
import { printerSettings } from './printing/printer.ts';

const fields = [primarySettings, featureSettings, discountSettings, paymentTrackingSettings, inventorySettings]
  .flatMap(({ parts }) => parts.flatMap((part) => part.fields))
  .filter((field): field is ValueField => !('component' in field));

/** A business that uses everything. */
const before: Chosen = withParts(
  readChosen(() => undefined),
  { settings: { inventoryEnable: true } },
);

function choose(name: string, value: Value): DeviceSettings {
  const field = fields.find((one) => one.name === name)!;
  return changeField(field, before, value, before).settings;
}

const menu = (settings: DeviceSettings) =>
  places.filter((place) => !place.onlyKeys && isWanted(place, settings)).map(({ titleKey }) => titleKey);
const cards = (settings: DeviceSettings) =>
  columnsOf({ figures: null, profit: null, isAllTime: true, settings })
    .flat()
    .map(({ titleKey }) => titleKey);
const gone = (list: (settings: DeviceSettings) => string[], settings: DeviceSettings) =>
  list(before.settings).filter((titleKey) => !list(settings).includes(titleKey));

const stock = ['STOCK', 'STOCK_TAKE', 'STOCK_LOSS', 'STOCK_ALERTS', 'TRACKED_PRODUCTS'];
const buying = ['PURCHASES', 'NEW_PURCHASE', 'OVERDUE_BILLS', 'NEW_PURCHASE_RETURN', 'PURCHASE_ORDERS'];

test.each<[string, Value, fromMenu: string[], fromDashboard: string[]]>([
  ['feature-101', false, ['INVOICES', 'CREATE_NEW_SALE', 'OVERDUE_INVOICES', 'NEW_SALE_RETURN'], []],
  ['feature-108', false, ['ESTIMATES'], ['ESTIMATES']],
  ['feature-106', false, ['SALE_ORDERS'], ['SALE_ORDERS']],
  ['feature-102', false, [...buying, ...stock], ['PURCHASES', 'PURCHASE_ORDERS']],
  ['feature-107', false, ['PURCHASE_ORDERS'], ['PURCHASE_ORDERS']],
  ['feature-103', false, ['EXPENSES'], []],
  ['feature-110', false, ['TAX_ACCOUNTS'], ['TAX']],
  ['feature-105', false, ['JOURNAL'], []],
  ['feature-109', false, ['CAPITAL'], []],
  ['settings.inventoryEnable', false, stock, []],
  ['settings.invoicePaymentTracking', 0, ['OVERDUE_INVOICES', 'OVERDUE_BILLS', 'FIX_PAYMENT_MAPPING_ISSUES'], []],
])('%s %s takes its screens and cards along, and nothing else', (name, value, fromMenu, fromDashboard) => {
  const settings = choose(name, value);
  expect(gone(menu, settings)).toEqual(fromMenu);
  expect(gone(cards, settings).sort()).toEqual([...fromDashboard].sort());
});

test.each([
  [2, ['PAYMENTS', 'WHO_OWES_WHOM']],
  [3, ['EXPENSES']],
  [4, ['CASH_AND_BANK']],
  [5, ['PROFIT']],
  [6, ['TAX']],
  [8, ['SALE_ORDERS', 'PURCHASE_ORDERS']],
  [9, ['ESTIMATES']],
])('card %d can be left out by itself', (key, titles) => {
  const arranged = arrangedCards(before.settings).map((card) =>
    card.widgetUniqueKey === key ? { ...card, isShow: false } : card,
  );
  const settings = { ...before.settings, dashboardWidgetSetting: withPlaces(arranged) };
  expect(gone(cards, settings).sort()).toEqual([...titles].sort());
});

const line = { qty: 1.2346, rate: 1000.1236, taxes: [{ account: 'tax', rate: 5.5557, inclusive: false }] };
const paper = (settings: DeviceSettings) => new PaperWords(settings, 'en', (key) => key);
const amount = (settings: DeviceSettings) => moneyText(1234.5, settings);
const yearOf = ({ fyYearFromDate }: DeviceSettings) => changeDuration(2, fyYearFromDate, '2026-05-09').startDate;
const warnings = (settings: DeviceSettings) =>
  reasons.filter(({ icon, isFor }) => icon === 'inventory_2' && isFor!(settings)).map(({ titleKey }) => titleKey);
const discounts = (settings: DeviceSettings) =>
  (['sale', 'purchase'] as const).map(
    (kind) => startOf(kind, { origin: 'new' }, officeWith({}, settings))!.discountOnFlag,
  );

test.each<[string, Value, (settings: DeviceSettings) => unknown, was: unknown, is: unknown]>([
  ['settings.currencySymbol', 1, amount, '$ 1,234.50', 'USD 1,234.50'],
  ['settings.currencyFormat', 3, amount, '$ 1,234.50', '$ 1.234,50'],
  ['settings.dateFormat', 1, (settings) => paper(settings).day(Date.UTC(2026, 11, 1)), '1 Dec 2026', 'Dec 1, 2026'],
  ['settings.customFields.taxId', 'VAT no.', (settings) => paper(settings).label('taxId'), 'BUSINESS_ID', 'VAT no.'],
  ['settings.amountRoundOff', 0, (settings) => paper(settings).money(1234.56), '$\u00a01,234.56', '$\u00a01,235'],
  ['settings.quantityRoundOff', 3, (settings) => lineAmounts(line, settings).qty, 1.23, 1.235],
  ['settings.rateRoundOff', 3, (settings) => lineAmounts(line, settings).rate, 1000.12, 1000.124],
  ['settings.percentRoundOff', 3, (settings) => lineAmounts(line, settings).taxes[0].amount, 68.4, 68.35],
  ['settings.fyYearFromDate', 3, yearOf, '2026-01-01', '2026-04-01'],
  ['discount', 1, discounts, [0, 0], [1, 0]],
  ['purchase-discount', 1, discounts, [0, 0], [0, 1]],
  ['settings.inventoryValuationMethod', 1, (settings) => stockRules(settings).byAverage, false, true],
  ['settings.inventoryStockAlert', true, warnings, ['NEGATIVE_STOCK'], ['STOCK_ALERTS']],
])('%s %s is seen where it belongs', (name, value, see, was, is) => {
  expect([before.settings, choose(name, value)].map(see)).toEqual([was, is]);
});

test('the width that is marked is the one on which receipts are printed', () => {
  const [width] = printerSettings.parts[1].fields as ValueField[];
  expect(readField(width, withParts(before, { printing: { printSetting: 3, thermalPrinterType: 2 } }))).toBe(3);
});
