import { afterEach, expect, test, vi } from 'vitest';
import { dayOf, stampOf } from '../../../../books/core/days/days.ts';
import { officeWith } from '../../../../books/records/testing.ts';
import { followCalendar } from '../../core/today.ts';
import { newDate } from './first-date.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('what is new is of today until somebody says another day, which stays when it has come and gone', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 30, 12) });
  vi.stubGlobal('addEventListener', vi.fn());
  followCalendar(vi.fn(), vi.fn());
  const office = officeWith({});
  const [untouched, chosen] = [newDate(() => office), newDate(() => office)];
  chosen.set(stampOf('2026-12-31'));
  const seen = [31, 32, 33].map((day) => {
    vi.setSystemTime(new Date(2026, 11, day, 12));
    vi.advanceTimersByTime(60_000);
    return [untouched, chosen].map((date) => dayOf(date()));
  });
  expect(seen).toEqual([
    ['2026-12-31', '2026-12-31'],
    ['2027-01-01', '2026-12-31'],
    ['2027-01-02', '2026-12-31'],
  ]);
});
