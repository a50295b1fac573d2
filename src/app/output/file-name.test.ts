import { expect, test } from 'vitest';
import { exportName } from './file-name.ts';

test.each([
  ['INVOICE_INV-21', new Date(2026, 11, 23, 18, 36), 'INVOICE_INV-21_23Dec2026_1836PM'],
  ['PURCHASE_A/12: "x"', new Date(2026, 0, 2, 9, 5), 'PURCHASE_A-12- -x-_02Jan2026_0905AM'],
])('%s is exported under a name that every system takes', (content, time, expected) =>
  expect(exportName(content, time)).toBe(expected),
);
