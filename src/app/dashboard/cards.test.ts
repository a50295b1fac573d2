import { expect, test } from 'vitest';
import type { Dashboard } from '../../../books/reports/dashboard.ts';
import {
  defaultDeviceSettings,
  type DeviceSettings,
  type WidgetSetting,
} from '../../../books/core/settings/settings.ts';
import { columnsOf } from './cards.ts';

const none = { total: 0, paid: 0, unpaid: 0, pending: 0, completed: 0, count: 0 };
const emptyFigures: Dashboard = {
  sales: none,
  purchases: none,
  saleOrders: none,
  purchaseOrders: none,
  payments: { received: 0, paid: 0 },
  owed: { byCustomers: 0, toSuppliers: 0 },
  expenses: { total: 0, rows: [] },
  money: [],
  tax: { collected: 0, input: 0, settled: 0, due: 0 },
  estimates: { pending: none, approved: none },
};

const rows = (...keys: number[]): WidgetSetting[] =>
  keys.map((widgetUniqueKey, place) => ({ widgetUniqueKey, widgetSequence: place, isShow: true, isEnabled: true }));
const without = (...features: number[]) =>
  defaultDeviceSettings(0).featureSetting.map((row) => ({ ...row, isShow: !features.includes(row.widgetUniqueKey) }));

test.each<[string, Partial<DeviceSettings>, string[][]]>([
  [
    'the order is that of the settings, and a card goes where there is most room',
    { dashboardWidgetSetting: rows(3, 2, 4, 5) },
    [['EXPENSES'], ['PAYMENTS', 'WHO_OWES_WHOM', 'CASH_AND_BANK'], ['PROFIT']],
  ],
  [
    'what is switched off leaves no hole',
    { dashboardWidgetSetting: rows(1, 6, 8, 2), featureSetting: without(102, 107, 108) },
    [['SALES'], ['PAYMENTS', 'WHO_OWES_WHOM'], ['TAX', 'SALE_ORDERS']],
  ],
  [
    'an empty list means all of them; those without a card change nothing',
    { dashboardWidgetSetting: [], featureSetting: without(106, 107, 108, 110) },
    [
      ['SALES', 'PAYMENTS', 'CASH_AND_BANK'],
      ['PURCHASES', 'WHO_OWES_WHOM'],
      ['PROFIT', 'EXPENSES'],
    ],
  ],
])('%s', (_, changes, expected) => {
  const settings = { ...defaultDeviceSettings(0), ...changes };
  const columns = columnsOf({ figures: null, profit: null, isAllTime: true, settings });
  expect(columns.map((column) => column.map(({ titleKey }) => titleKey))).toEqual(expected);
});

test.each([
  ['sales of which a third is paid', 0, 100.8, 33.4, 67.4, [34, 67]],
  ['what is hardly open', 0, 100.6, 100.3, 0.3, [101, 0]],
  ['to the cent', 2, 100.8, 33.4, 67.4, [33.4, 67.4]],
  ['unless a whole amount would be another one', 0, 2012.5, 15, 1997.5, [15, 1998]],
  ['nor a tenth', 1, 2012.35, 15.1, 1997.25, [15.1, 1997.2]],
])('what is shown adds up: %s', (_, dashBoardRoundOff, total, paid, unpaid, shown) => {
  const settings = { ...defaultDeviceSettings(0), dashBoardRoundOff };
  const figures = { sales: { total, paid, unpaid } } as Dashboard;
  const profit = { net: 1.6, sales: 307.5, goods: 300.3, expenses: 5.6, otherIncome: 0, otherExpenses: 0 };
  const cards = columnsOf({ figures: { ...emptyFigures, ...figures }, profit, isAllTime: true, settings }).flat();
  const amounts = (titleKey: string) =>
    cards.find((card) => card.titleKey === titleKey)!.lines!.map((line) => line.amount);
  expect(amounts('SALES')).toEqual(shown);
  expect(amounts('PROFIT')).toEqual(dashBoardRoundOff ? [307.5, -300.3, -5.6] : [308, -300, -6]);
});

test('a figure that stands on two cards is rounded in one way; what is left over is named', () => {
  const profit = { net: 1.8, sales: 307.6, goods: 300.4, expenses: 5.4, otherIncome: 0, otherExpenses: 0 };
  const cards = columnsOf({ figures: null, profit, isAllTime: true, settings: defaultDeviceSettings(0) }).flat();
  const { lines } = cards.find(({ titleKey }) => titleKey === 'PROFIT')!;
  expect(lines!.map(({ amount }) => amount)).toEqual([308, -300, -5, -1]);
});
