import { expect, test } from 'vitest';
import { longFigure } from './long-figure.ts';

const decimals = { quantityRoundOff: 2, rateRoundOff: 0, percentRoundOff: 2 };
const plain = { qty: 4.35, rate: null, discount: null, taxes: [] };
const tax = { account: 'tax', inclusive: false, rate: 9.975 };

test.each([
  ['nothing is lost', plain, undefined],
  ['a weight', { ...plain, qty: 1.255 }, { kind: 'quantityRoundOff', entered: 1.255, counted: 1.26 }],
  ['a price', { ...plain, rate: 10.5 }, { kind: 'rateRoundOff', entered: 10.5, counted: 10 }],
  ['a flat discount has its cents', { ...plain, discount: { flat: true, value: 0.125 } }, undefined],
  ['a tax', { discount: null, taxes: [tax] }, { kind: 'percentRoundOff', entered: 9.975, counted: 9.98 }],
])('%s', (_, entered, expected) => expect(longFigure(entered, decimals)).toEqual(expected));
