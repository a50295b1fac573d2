import { expect, test } from 'vitest';
import { roundOffSuggestions } from './round-off.ts';

test.each([
  [60.97, { 60: -0.97, 61: 0.03 }],
  [1234.56, { 1234: -0.56, 1235: 0.44, 1230: -4.56, 1240: 5.44 }],
  [48_990, { 49_000: 10, 48_950: -40, 48_900: -90 }],
  [0.4, { 1: 0.6 }],
  [7, {}],
  [0, {}],
])('%d can be rounded to %j', (total, expected) => {
  const suggestions = roundOffSuggestions(total);
  expect(Object.fromEntries(suggestions.map((suggestion) => [suggestion.total, suggestion.change]))).toEqual(expected);
});
