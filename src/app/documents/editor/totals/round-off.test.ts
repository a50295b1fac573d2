import { expect, test } from 'vitest';
import { roundOffSuggestions } from './round-off.ts';

test.each([
  [
    123.45,
    [
      [123.4, -0.05],
      [123.5, 0.05],
      [123, -0.45],
      [124, 0.55],
      [120, -3.45],
      [125, 1.55],
      [130, 6.55],
      [100, -23.45],
      [150, 26.55],
      [200, 76.55],
    ],
  ],
  [
    7,
    [
      [5, -2],
      [10, 3],
      [50, 43],
    ],
  ],
  [
    250,
    [
      [200, -50],
      [300, 50],
    ],
  ],
  [100, []],
  [0, []],
])('%d can be rounded to %j', (total, expected) => {
  expect(roundOffSuggestions(total).map((suggestion) => [suggestion.total, suggestion.change])).toEqual(expected);
});
