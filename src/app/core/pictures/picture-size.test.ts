import { expect, test } from 'vitest';
import { keptSize } from './picture-size.ts';

test.each([
  [100, 50, 240, 120],
  [2000, 1500, 640, 480],
  [300, 200, 300, 200],
  [1000, 10, 640, 6],
])('a cut-out of %i x %i is kept as %i x %i', (width, height, keptWidth, keptHeight) => {
  expect(keptSize({ width, height })).toEqual({ width: keptWidth, height: keptHeight });
});
