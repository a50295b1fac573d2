import { expect, test } from 'vitest';
import { withPlurals } from './plurals.ts';

test.each([
  ['en', 0, 'several'],
  ['en', 1, 'one'],
  ['pt', 0, 'one'],
  ['hi', 0, 'one'],
  ['es', 0, 'several'],
  ['es', 1_000_000, 'several'],
  ['en', '1', 'one'],
  ['pt', '1.021', 'several'],
])('%s: %s is %s', (language, count, word) => {
  expect(withPlurals('{{count}} {{count|one|several}}', { count }, language)).toBe(`{{count}} ${word}`);
});
