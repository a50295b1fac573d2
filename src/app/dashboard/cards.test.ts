import { expect, test } from 'vitest';
import { defaultDeviceSettings, type DeviceSettings, type WidgetSetting } from '../../../books/core/settings.ts';
import { cardsOf } from './cards.ts';

const rows = (...keys: number[]): WidgetSetting[] =>
  keys.map((widgetUniqueKey, place) => ({ widgetUniqueKey, widgetSequence: place, isShow: true, isEnabled: true }));
const without = (...features: number[]) =>
  defaultDeviceSettings(0).featureSetting.map((row) => ({ ...row, isShow: !features.includes(row.widgetUniqueKey) }));

test.each<[string, Partial<DeviceSettings>, string[]]>([
  [
    'the order is that of the settings, and a card without a neighbour waits for the next one',
    { dashboardWidgetSetting: rows(3, 2, 4, 5) },
    ['EXPENSES first', 'PAYMENTS first', 'WHO_OWES_WHOM second', 'CASH_AND_BANK second', 'PROFIT side'],
  ],
  [
    'what is switched off leaves its place to the other half',
    { dashboardWidgetSetting: rows(1, 6, 8, 9), featureSetting: without(102, 106, 107, 108) },
    ['SALES whole', 'TAX side'],
  ],
  [
    'an empty list means all of them; those without a card change nothing',
    { dashboardWidgetSetting: [], featureSetting: without(106, 107, 108, 110) },
    [
      ...['SALES first', 'PURCHASES second', 'PAYMENTS first', 'WHO_OWES_WHOM second'],
      ...['EXPENSES first', 'CASH_AND_BANK second', 'PROFIT side'],
    ],
  ],
])('%s', (_, changes, expected) => {
  const settings = { ...defaultDeviceSettings(0), ...changes };
  const cards = cardsOf({ figures: null, profit: null, isAllTime: true, settings });
  expect(cards.map(({ titleKey, place }) => `${titleKey} ${place}`)).toEqual(expected);
});
