/*
 * Checks that a count keeps the time zone in which it was made, so that afterCount finds the end
 * of its day from anywhere.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { stampOf } from '../../core/days/days.ts';
import { afterCount, countedNow } from './counts.ts';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

test.each([
  ['America/St_Johns', '2026-05-02T02:30Z'],
  ['Asia/Kolkata', '2026-05-01T18:30Z'],
])('a count goes along with the day of its own place, wherever it is read: %s', (zone, midnight) => {
  vi.setSystemTime(new Date('2026-05-01T12:00Z'));
  vi.stubEnv('TZ', zone);
  const count = { ...countedNow(14), createdDate: stampOf('2026-05-01') };
  // At this moment it is already 2 May in Auckland, so the reader's own day would give another
  // midnight.
  vi.stubEnv('TZ', 'Pacific/Auckland');
  expect(afterCount(count)).toEqual([Date.now(), Date.parse(midnight)]);
  expect(afterCount({ ...count, createdDate: stampOf('2026-04-30') })).toBeNull();
});
