import { describe, expect, test } from 'vitest';
import { amounts, baseRate, lineAmounts, refusalOf, type Bill, type Discount, type Line, type Tax } from './amounts.ts';
import { seededRandom } from '../testing.ts';

const decimals = { quantityRoundOff: 2, rateRoundOff: 2, percentRoundOff: 2 };
const added = (rate: number): Tax => ({ account: `added ${rate}`, rate, inclusive: false });
const inside = (rate: number): Tax => ({ account: `inside ${rate}`, rate, inclusive: true });
const isSaved = true as const;
const percent = (value: number): Discount => ({ flat: false, value });
const flat = (value: number): Discount => ({ flat: true, value });
const taxAmounts = ({ taxes }: { taxes: { amount: number }[] }) => taxes.map((tax) => tax.amount);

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

test('thousands of documents, up to rates of ten million, come to what exact fractions come to', () => {
  const random = seededRandom(4207);
  /** In hundredths, of every size alike. */
  const upTo = (most: number) => Math.round(100 * most ** random());
  const taxesUpTo = (count: number) =>
    Array.from({ length: Math.floor(random() * (count + 1)) }, () => ({ rate: upTo(28), inclusive: random() < 0.5 }));
  const documents = Array.from({ length: 5000 }, () => ({
    lines: [1, 2].map(() => ({ qty: upTo(100), rate: upTo(1e7), discount: upTo(99), taxes: taxesUpTo(2) })),
    discount: upTo(99),
    taxes: taxesUpTo(2),
  }));

  const half = (numerator: bigint, denominator: bigint) => {
    const [whole, rest] = [numerator / denominator, 2n * (numerator % denominator)];
    return rest > denominator || (rest === denominator && whole % 2n) ? whole + 1n : whole;
  };
  const reckoned = (gross: bigint, { discount, taxes }: Omit<(typeof documents)[0], 'lines'>) => {
    const net = gross - half(gross * BigInt(discount), 10_000n);
    const inside = taxes.reduce((sum, { rate, inclusive }) => sum + (inclusive ? rate : 0), 0);
    const parts = taxes.map((tax) => half(net * BigInt(tax.rate), 10_000n + BigInt(tax.inclusive ? inside : 0)));
    return { parts, total: parts.reduce((sum, part, place) => sum + (taxes[place].inclusive ? 0n : part), net) };
  };

  const typed = ({ discount, taxes }: Omit<(typeof documents)[0], 'lines'>) => ({
    discount: percent(discount / 100),
    taxes: taxes.map((tax) => ({ ...tax, account: '', rate: tax.rate / 100 })),
  });
  const cents = ({ taxes, total }: { taxes: { amount: number }[]; total: number }) =>
    [...taxes.map(({ amount }) => amount), total].map((amount) => Math.round(amount * 100));

  for (const document of documents) {
    const exact = document.lines.map((line) => reckoned(half(BigInt(line.qty) * BigInt(line.rate), 100n), line));
    const bill = reckoned(exact[0].total + exact[1].total, document);
    const entered = document.lines.map((line) =>
      lineAmounts({ ...typed(line), qty: line.qty / 100, rate: line.rate / 100 }, decimals),
    );
    const figures = [...entered, amounts({ ...typed(document), lines: entered }, decimals)].map(cents);
    const expected = [...exact, bill].map(({ parts, total }) => [...parts, total].map(Number));
    expect(figures, JSON.stringify(document)).toEqual(expected);
  }
});

test('a line that was not touched keeps its total, whatever the rounding is by now', () => {
  const stored = { ...lineAmounts({ qty: 1.234, rate: 10 }, { ...decimals, quantityRoundOff: 3 }), total: 12.34 };
  expect(amounts({ lines: [stored] }, decimals).total).toBe(12.34);
});

test('percentages that were saved count as they stand, whatever the rounding is by now', () => {
  const bill = { lines: lines({ qty: 1, rate: 960 }), discount: percent(2.5), taxes: [added(8.75)] };
  const saved = { ...bill, discount: { ...bill.discount, isSaved }, taxes: [{ ...bill.taxes[0], isSaved }] };
  const coarse = { ...decimals, percentRoundOff: 0 };
  expect([bill, saved].map((each) => amounts(each, coarse).total)).toEqual([1025.47, 1017.9]);
});

test('the base rate leaves out taxes, also those of the bill, but not the discount', () => {
  const bill: Bill = {
    lines: lines({ qty: 2, rate: 118, discount: percent(50), taxes: [inside(18)] }),
    taxes: [inside(5)],
  };
  const figures = amounts(bill, decimals);
  expect(taxAmounts(figures)).toEqual([5.62]);
  expect(baseRate(lines({ qty: 2, rate: 118, discount: percent(50), taxes: [inside(18)] })[0], figures)).toBe(
    (236 - 18 - 5.62) / 2,
  );
  expect(baseRate(lines({ qty: 0, rate: 7 })[0], figures)).toBe(7);
});

describe('refused', () => {
  const line = (typed: Line) => ({ ...typed, ...lineAmounts(typed, decimals) });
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

  test.each([
    ['on the bill', { lines: [], taxes: [added(180)] }],
    ['on a line', { lines: [line({ qty: 1, rate: 100, taxes: [inside(180)] })] }],
  ])('a tax above 100 percent %s', (_, bill) => {
    expect(refusalOf(bill, amounts(bill, decimals))).toBe('TAX_ABOVE_100');
  });
});
