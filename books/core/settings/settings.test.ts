import { expect, test, vi } from 'vitest';
import {
  defaultDeviceSettings,
  discountPlace,
  readDeviceSettings,
  readWebSettings,
  withDiscountPlace,
} from './settings.ts';

// No test runs into the next day.
vi.setSystemTime(new Date(2026, 3, 18, 12));
const usual = defaultDeviceSettings(Date.now());

test('digits in a text stay as they were typed', () => {
  const bankingDetails = { ...usual.bankingDetails, bankingDetails: '50100123456789012345', payableTo: '' };
  const text = JSON.stringify({ ...usual, bankingDetails, currencySymbol: '007', storeName: '{}' });
  expect(readDeviceSettings(text)).toMatchObject({ bankingDetails, currencySymbol: '007', storeName: '{}' });
});

test('fields are opened from their own texts and given their kind', () => {
  const country = { ...usual.country, id: 5 };
  const { bookKeepingStartDate } = usual;
  const texts = { country: JSON.stringify(country), currencyFormat: '1', invoicePaymentTracking: 'true' };
  const stored = { ...texts, bookKeepingStartDate: String(bookKeepingStartDate), inventoryEnable: 'true' };
  expect(readDeviceSettings(stored)).toEqual({ ...usual, country, currencyFormat: 1, inventoryEnable: true });
});

test('only empty fields of the settings themselves take their defaults; without their first day the books hide none', () => {
  const customFields = { ...usual.customFields, bankingDetails: '' };
  const settings = readDeviceSettings(JSON.stringify({ customFields, featureSetting: [], amountRoundOff: 0 }));
  expect(settings).toEqual({ ...usual, customFields, amountRoundOff: 0, bookKeepingStartDate: 86_400_000 });
});

test('a broken text is refused, so that nothing is saved over it', () =>
  expect(() => readDeviceSettings('{"country":')).toThrow());

test.each([[undefined], [''], ['null'], [{ thermalPrinterType: 0 }]])('receipts from %j are 58 mm wide', (stored) =>
  expect(readWebSettings(stored)).toMatchObject({ printSetting: 0, thermalPrinterType: 2 }),
);

test('where discounts stand is chosen for sales and for purchases by itself', () => {
  const onLines = withDiscountPlace({ discountTypeSetting: 0 }, false, 1);
  const onBills = withDiscountPlace({ discountTypeSetting: 1 }, true, 0);
  expect([onLines, onBills].map((places) => [false, true].map((side) => discountPlace(places, side)))).toEqual([
    [1, 0],
    [1, 0],
  ]);
});

test('settings read twice share nothing', () => {
  readDeviceSettings('').featureSetting.pop();
  expect(readDeviceSettings('')).toEqual(usual);
});
