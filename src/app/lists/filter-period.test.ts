import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { stampOf } from '../../../books/core/days/days.ts';
import { usualFilter } from '../../../books/core/tables/list-filter.ts';
import { neighbour, periodLabel } from '../../../books/core/days/periods.ts';
import { exportedPeriod, restored, stepped, withDay, withDuration } from './filter-period.ts';

const books = { bookKeepingStartDate: stampOf('2023-01-01'), fyYearFromDate: stampOf('2022-04-01') };
beforeAll(() => void vi.useFakeTimers({ now: new Date(2024, 2, 6, 12) }));
afterAll(() => void vi.useRealTimers());

test.each([
  ['a month back', 5, '2024-03-01', -1, '2024-02-01', '2024-02-29'],
  ['a quarter on, over the year', 4, '2023-10-01', 1, '2024-01-01', '2024-03-31'],
  ['a week back', 6, '2024-03-04', -1, '2024-02-26', '2024-03-03'],
  ['a financial year that ends on a leap day', 2, '2022-03-01', 1, '2023-03-01', '2024-02-29'],
  ['the one after it', 2, '2023-03-01', 1, '2024-03-01', '2025-02-28'],
  ['a month from a week that was left by another screen', 5, '2024-02-26', 1, '2024-03-01', '2024-03-31'],
] as const)('%s', (_, code, from, by, startDate, endDate) => {
  expect(neighbour(code, from, by)).toEqual({ startDate, endDate });
});

test.each([
  [2, 'FY 2023-24', '2023 – 2024'],
  [3, '2024', '2024'],
  [4, 'Jan 2024 - Mar 2024', 'Jan – Mar 2024'],
  [5, 'Mar 2024', 'March 2024'],
  [6, '04 Mar - 10 Mar 24', '4 – 10 Mar 2024'],
  [7, '06-03-2024 - 06-03-2024', ''],
  [1, '', ''],
])('duration %i is called "%s"', (code, exported, label) => {
  const filter = withDuration(usualFilter(), code, books);
  expect(exportedPeriod(filter)).toBe(exported);
  const shown = periodLabel(code, filter.from, filter.to, { language: 'en', dateFormat: 0 });
  expect(shown.replace(/\s/g, ' ')).toBe(label);
});

test.each([
  ['pt', '2024-03-06', '2024-03-06', '6 mar 2024'],
  ['hi', '2024-12-30', '2025-01-05', '30 दिसं 2024 – 5 जन 2025'],
])('days are written as in every list: %s', (language, from, to, label) =>
  expect(periodLabel(8, from, to, { language, dateFormat: 0 }).replace(/\s/g, ' ')).toBe(label),
);

test('steps end where no record can be', () => {
  const month = withDuration(usualFilter(), 5, books);
  expect(stepped(month, 5, 1, '2023-01-01', '2024-03-06')).toBeNull();
  expect(stepped(month, 5, 1, '2023-01-01', '2024-04-01')).toMatchObject({ from: '2024-04-01' });
  expect(stepped(month, 5, -1, '2024-03-02', '2024-03-06')).toBeNull();
});

test('a custom period may be one day, but not end before it begins', () => {
  const day = withDuration(usualFilter(), 7, books);
  expect(withDay(day, 'from', '2024-03-07')).toBeNull();
  expect(withDay(day, 'to', '2024-03-06')).toMatchObject({ from: '2024-03-06', to: '2024-03-06' });
});

test('the next screen takes over what was chosen: a month that was stepped to, or the present one', () => {
  const month = withDuration(usualFilter(), 5, books);
  const before = stepped(month, 5, -1, '2023-01-01', '2024-03-06')!;
  const days = (filter: object) => restored(JSON.stringify(filter), books);
  vi.setSystemTime(new Date(2024, 3, 2, 12));
  expect(days(month)).toMatchObject({ duration: 5, from: '2024-04-01', asOn: '2024-04-02' });
  expect(days(before)).toMatchObject({ duration: 5, from: '2024-02-01' });
  expect(days({ ...month, asOn: '2024-03-06', isAsOnChosen: true })).toMatchObject({ asOn: '2024-03-06' });
  vi.setSystemTime(new Date(2024, 2, 6, 12));

  const old = { duration: 7, from: '2023-05-01', to: '2023-06-01', metrics: { payment: false } };
  const filter = days(old);
  expect(filter).toMatchObject({ from: '2024-03-06', to: '2024-03-06' });
  expect(filter.metrics).toMatchObject({ payment: false, netSale: true });
  // Whoever follows a figure to its list wants to see that very period.
  expect(days({ ...old, isHandedOver: true })).toMatchObject({ from: '2023-05-01' });
});
