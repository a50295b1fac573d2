import { expect, test } from 'vitest';
import type { Tax } from '../../../../../books/records/documents/amounts.ts';
import { asAsset, emptyLine, hasOnlyName, madeOf } from './line-draft.ts';

const decimals = { quantityRoundOff: 2, rateRoundOff: 2, percentRoundOff: 2 };
const vat = (inclusive: boolean): Tax => ({ account: 'vat', rate: 21, inclusive });
const duty = (inclusive: boolean): Tax => ({ account: 'duty', rate: 10, inclusive });

test.each([
  ['none', [], [], 605],
  ['one inside the line', [vat(true)], [], 500],
  ['one inside the whole expense', [], [vat(true)], 500],
  ['one on top', [vat(false)], [], 605],
  ['one on top of the whole expense', [], [vat(false)], 605],
  ['one that never comes back, inside', [duty(true)], [], 605],
  ['one that never comes back, on top', [], [duty(false)], 665.5],
])('what is kept is bought at its price without taxes that come back: %s', (_, onLine, taxes, amount) => {
  const draft = { ...emptyLine('line', onLine), productName: 'Fridge', qty: 1, rate: 605, description: 'Used' };
  const form = { party: null, paidFrom: 'bank', createDate: 1, taxes };
  const along = { name: 'Fridge', amount, notes: 'Used', date: 1, party: null, money: 'bank' };
  expect(asAsset(draft, form, decimals, (tax) => tax === 'vat')).toEqual(along);
});

test('a letter typed by mistake is only a name, even if the other lines have a discount', () => {
  const draft = madeOf('s', { ...emptyLine('line', []), discount: { value: 10, flat: false } });
  expect(hasOnlyName(draft)).toBe(true);
  expect(hasOnlyName({ ...draft, rate: 5 })).toBe(false);
});
