import { expect, test } from 'vitest';
import { keepShop } from './shop.ts';
import { soak } from './soak.ts';

test.each([1, 2])(
  'three devices on a bad network end with the same books, seed %i',
  async (seed) => {
    expect(await soak(300, seed)).toEqual([]);
  },
  60_000,
);

test.each([1, 2])(
  'one shop, kept on three devices with the real forms, is the same everywhere and balances, seed %i',
  async (seed) => {
    expect(await keepShop(400, seed)).toEqual([]);
  },
  60_000,
);
