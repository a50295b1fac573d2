import { expect, test } from 'vitest';
import { nothingTyped, typedWith } from './scanned-keys.ts';

test.each([
  ['a scanner', 'C101', [5], 'C101'],
  ['a slow one without a cable', '4006381333931', [30], '4006381333931'],
  ['one that stumbles', '4006381333931', [5, 5, 5, 5, 5, 120, 5], '4006381333931'],
  ['one that comes right after a hand', '2C101', [0, 80, 5], 'C101'],
  ['a quick hand', 'mug', [70], undefined],
  ['a hand with two quick fingers', 'there', [0, 20, 120, 60, 90], undefined],
  ['an amount and Enter, pressed together', '5', [5], undefined],
])('%s', (_, keys, pauses, code) => {
  let at = 1000;
  const run = [...keys, 'Enter'].reduce((typed, key, place) => {
    at += pauses[Math.min(place, pauses.length - 1)];
    return typedWith(typed, key, at);
  }, nothingTyped);
  expect(run.code).toBe(code);
});
