import { signal } from '@angular/core';
import { expect, test } from 'vitest';
import { markedRow } from './marked-row.ts';

test.each<[string, number, string, number]>([
  ['what others add before it moves it on', 1, 'aabc', 2],
  ['what others delete before it moves it back', 1, 'bc', 0],
  ['where it is gone there is the next one', 1, 'ac', 1],
  ['the last one is gone', 2, 'ab', 1],
  ['what stands behind them all stays there', 3, 'abcd', 4],
  ['none stays none', -1, 'xabc', -1],
])('the marked row stays the same: %s', (_, place, now, expected) => {
  const rows = signal([...'abc']);
  const marked = markedRow(rows, (row) => row);
  marked.set(place);
  rows.set([...now]);
  expect(marked()).toBe(expected);
});
