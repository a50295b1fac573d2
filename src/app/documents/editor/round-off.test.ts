/*
 * Pins down which rounder totals are suggested, and in what order.
 */
import { expect, test } from 'vitest';
import { roundOffSuggestions } from './round-off.ts';

// For 7, the step 10 gives 0, which is dropped, and 10, which step 5 has already given.
test.each([
  [123.45, [123.4, 123.5, 123, 124, 120, 125, 130, 100, 150, 200]],
  [99.99, [99.9, 100, 99.5, 99, 95, 90, 50]],
  [7, [5, 10, 50]],
  [250, [200, 300]],
  [100, []],
  [0, []],
])('%s can be rounded to %j', (total, expected) => {
  expect(roundOffSuggestions(total).map((suggestion) => suggestion.total)).toEqual(expected);
});

test('tells what is added or taken off', () => {
  expect(roundOffSuggestions(7).map(({ change }) => change)).toEqual([-2, 3, 43]);
});
