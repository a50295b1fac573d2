import { expect, test } from 'vitest';
import { joinEdits } from './joining.ts';

const base = { amount: 100, lines: [{ qty: 1 }], notes: '', poNumber: null, device_modified_on: 1 };
const voucher = (amount: number, modifiedDate: number) => ({ ledgerEntity: { lines: [amount], modifiedDate } });
const asha = { name: 'Asha', clientEntity: { phone: '1', address: 'Quay', modifiedDate: 1 }, device_modified_on: 1 };

test.each([
  [
    'a note joins another amount, whichever came later',
    { ...base, ...voucher(100, 1) },
    { notes: 'Ring twice', ...voucher(100, 9), device_modified_on: 9 },
    { amount: 250, ...voucher(250, 5), device_modified_on: 5 },
    { notes: 'Ring twice', amount: 250, ...voucher(250, 5) },
    null,
  ],
  [
    'what makes up the money is never mixed',
    base,
    { lines: [{ qty: 2 }], device_modified_on: 9 },
    { amount: 90, device_modified_on: 5 },
    { lines: [{ qty: 2 }], amount: 100 },
    'theirs',
  ],
  [
    'the earlier edit gives way, but only where both changed the same',
    base,
    { notes: 'ours', poNumber: '7', device_modified_on: 5 },
    { notes: 'theirs', device_modified_on: 9 },
    { notes: 'theirs', poNumber: '7' },
    'ours',
  ],
  ['the same change on both sides is one', base, { amount: 1 }, { amount: 1 }, { amount: 1 }, null],
  [
    "a customer's telephone number and address are two things",
    asha,
    { clientEntity: { phone: '2', address: 'Quay', modifiedDate: 9 } },
    { clientEntity: { phone: '1', address: 'Pier', modifiedDate: 5 } },
    { clientEntity: { phone: '2', address: 'Pier', modifiedDate: 5 } },
    null,
  ],
])('%s', (_, before, ours, theirs, expected, yielded) => {
  const joined = joinEdits(before, { ...before, ...ours }, { ...before, ...theirs });
  expect(joined.row).toMatchObject(expected);
  expect(joined.yielded).toBe(yielded);
});
