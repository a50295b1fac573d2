/*
 * Checks that keys which turnAll receives late are dropped if the ticks were changed meanwhile,
 * and are kept otherwise.
 */
import { expect, test } from 'vitest';
import { Ticks } from './ticks.ts';

test.each<[string, (ticks: Ticks) => void, string[]]>([
  ['nothing more', () => undefined, ['a', 'b']],
  ['the search of other rows', (ticks) => ticks.setAll([]), []],
  ['the box once more', (ticks) => void ticks.turnAll(false, () => Promise.resolve([])), []],
  ['a tick on one row', (ticks) => ticks.set('c', true), ['c']],
])('before the keys of all rows have come: %s', async (_, act, expected) => {
  const ticks = new Ticks();
  // Not awaited yet: the box counts as marked at once, while a and b are still to come.
  const all = ticks.turnAll(true, () => Promise.resolve(['a', 'b']));
  expect(ticks.isMarked()).toBe(true);
  act(ticks);
  await all;
  expect([[...ticks.keys()], ticks.isMarked()]).toEqual([expected, expected.length === 2]);
});
