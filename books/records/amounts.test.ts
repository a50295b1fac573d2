/*
 * Reckons lines first and then the bills that are made of them, and compares totals and tax
 * amounts to the cent. The figures of a line go into a bill as they are, and the figures of the
 * bill go on to the base rate and to the check that refuses it. Nearly everything is rounded to
 * the same two decimals, so the expected numbers depend on where in the sequence the rounding
 * happens.
 */
import { describe, expect, test } from 'vitest';
import { amounts, baseRate, lineAmounts, refusalOf, type Bill, type Discount, type Line, type Tax } from './amounts.ts';

const decimals = { quantityRoundOff: 2, rateRoundOff: 2, percentRoundOff: 2 };
const added = (rate: number): Tax => ({ account: `added ${rate}`, rate, inclusive: false });
const inside = (rate: number): Tax => ({ account: `inside ${rate}`, rate, inclusive: true });
const percent = (value: number): Discount => ({ flat: false, value });
const flat = (value: number): Discount => ({ flat: true, value });
const taxAmounts = ({ taxes }: { taxes: { amount: number }[] }) => taxes.map((tax) => tax.amount);

// Expected are the total and the amount of each tax. In the mixed case 118 less 10 percent is
// 106.2: the inclusive tax is the 16.2 inside it, and the added one is 5 percent of the whole
// 106.2, not of the 90 without tax. In the last case a discount of 0.12 leaves 2.38, whose tax of
// 0.119 becomes 0.12, together 2.5; a discount of 0.13 would end at 2.49.
test.each<[string, Line, number, number[]]>([
  ['an exclusive tax is added', { qty: 1, rate: 100, taxes: [added(18)] }, 118, [18]],
  ['an inclusive tax is inside', { qty: 1, rate: 118, taxes: [inside(18)] }, 118, [18]],
  ['a discount comes before taxes', { qty: 1, rate: 100, discount: percent(10), taxes: [added(18)] }, 106.2, [16.2]],
  [
    'both kinds are reckoned on the same net',
    { qty: 2, rate: 59, discount: percent(10), taxes: [inside(18), added(5)] },
    111.51,
    [16.2, 5.31],
  ],
  ['inclusive taxes share what is inside', { qty: 1, rate: 118, taxes: [inside(9), inside(9)] }, 118, [9, 9]],
  ['ties go to the even cent', { qty: 1, rate: 2.5, discount: flat(0.125), taxes: [added(5)] }, 2.5, [0.12]],
])('line: %s', (_, line, total, taxes) => {
  const figures = lineAmounts(line, decimals);
  expect(figures.total).toBe(total);
  expect(taxAmounts(figures)).toEqual(taxes);
});

const lines = (...rows: Line[]) => rows.map((row) => lineAmounts(row, decimals));

// In the first bill the lines come to 100.05 and the discount of 10.005 goes to 10, the even cent.
// Of the 90.05 left, the two inclusive taxes share 13.74, and the added 16.21 makes 106.26. In the
// second, 50 is left and taxed with 5, and the charge of 7 is added untouched.
test.each<[string, Bill, number, number[]]>([
  [
    'the discount covers the lines, the taxes what it leaves',
    {
      lines: lines({ qty: 3, rate: 33.33 }, { qty: 1, rate: 0.06 }),
      discount: percent(10),
      taxes: [inside(9), inside(9), added(18)],
    },
    106.26,
    [6.87, 6.87, 16.21],
  ],
  [
    'charges are neither discounted nor taxed',
    { lines: lines({ qty: 1, rate: 100 }), discount: flat(50), taxes: [added(10)], charges: [{ amount: 7 }] },
    62,
    [5],
  ],
  ['a round-off is the last step', { lines: lines({ qty: 1, rate: 99.6 }), roundOff: 0.4 }, 100, []],
  ['an amount without lines is taxed alike', { lines: [], typedAmount: 200, taxes: [added(5)] }, 210, [10]],
])('bill: %s', (_, bill, total, taxes) => {
  const figures = amounts(bill, decimals);
  expect(figures.total).toBe(total);
  expect(taxAmounts(figures)).toEqual(taxes);
});

test('a line that was not touched keeps its total, whatever the rounding is by now', () => {
  // With three decimals 1.234 times 10 is 12.34; with the two used below the quantity would be
  // 1.23 and the total 12.3.
  const stored = { ...lineAmounts({ qty: 1.234, rate: 10 }, { ...decimals, quantityRoundOff: 3 }), total: 12.34 };
  expect(amounts({ lines: [stored] }, decimals).total).toBe(12.34);
});

test('the base rate leaves out taxes, also those of the bill, but not the discount', () => {
  const bill: Bill = {
    lines: lines({ qty: 2, rate: 118, discount: percent(50), taxes: [inside(18)] }),
    taxes: [inside(5)],
  };
  const figures = amounts(bill, decimals);
  expect(taxAmounts(figures)).toEqual([5.62]);
  // 236 is the price before the discount. The 18 and the 5.62 are the taxes inside the 118 that
  // the discount leaves.
  expect(baseRate(lines({ qty: 2, rate: 118, discount: percent(50), taxes: [inside(18)] })[0], figures)).toBe(
    (236 - 18 - 5.62) / 2,
  );
  // Without a quantity there is nothing to divide by, so the rate itself is the answer.
  expect(baseRate(lines({ qty: 0, rate: 7 })[0], figures)).toBe(7);
});

describe('refused', () => {
  // The check gets what was typed together with what was reckoned from it.
  const line = (typed: Line) => ({ ...typed, ...lineAmounts(typed, decimals) });
  // The columns are the discount of the bill, the discount of its line, the round-off and the
  // refusal. A round-off of -100.5 brings 100 down to -0.5.
  test.each<[string, Discount | null, Discount | null, number, string | null]>([
    ['60 off 100 is fine', flat(60), null, 0, null],
    ['101 off 100 is not', flat(101), null, 0, 'NEGATIVE_BALANCE_VALIDATION_1'],
    ['nor are 101 percent', percent(101), null, 0, 'NEGATIVE_BALANCE_VALIDATION_1'],
    ['nor on a line', null, flat(101), 0, 'NEGATIVE_BALANCE_VALIDATION_1'],
    ['a total below nothing', null, null, -100.5, 'NEGATIVE_BALANCE_VALIDATION_2'],
  ])('%s', (_, discount, lineDiscount, roundOff, refusal) => {
    const bill = { lines: [line({ qty: 1, rate: 100, discount: lineDiscount })], discount, roundOff };
    expect(refusalOf(bill, amounts(bill, decimals))).toBe(refusal);
  });

  // The first bill has neither lines nor an amount and is refused all the same: the rate counts,
  // not what it comes to.
  test.each([
    ['on the bill', { lines: [], taxes: [added(180)] }],
    ['on a line', { lines: [line({ qty: 1, rate: 100, taxes: [inside(180)] })] }],
  ])('a tax above 100 percent %s', (_, bill) => {
    expect(refusalOf(bill, amounts(bill, decimals))).toBe('TAX_ABOVE_100');
  });
});
