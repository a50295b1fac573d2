import { expect, test } from 'vitest';
import { soak } from './soak.ts';

test.each([1, 2])(
  'three devices on a bad network end with the same books, seed %i',
  async (seed) => {
    expect(await soak(300, seed)).toEqual([]);
  },
  60_000,
);
