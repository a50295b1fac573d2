import { describe, expect, test } from 'vitest';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { defaultDeviceSettings } from '../../../../books/core/settings/settings.ts';
import { amounts, type Discount, type Tax } from '../../../../books/records/documents/amounts.ts';
import { emptyDocument, type DocumentForm } from '../../../../books/records/documents/document-form.ts';
import type { Product } from '../../../../books/records/record-types.ts';
import {
  asBefore,
  changedLine,
  lineFrom,
  stillOffEach,
  withChangedTax,
  withDiscountOn,
  withDiscountOnEach,
  withLine,
  withoutLine,
  withTaxOnLines,
} from './changes.ts';
import {
  draftAmounts,
  emptyLine,
  entered,
  isBegun,
  lineProblem,
  ofProduct,
  renamed,
  withoutProduct,
} from './lines/line-draft.ts';

const settings = defaultDeviceSettings(0);
const tax = (account: string, rate: number, inclusive = false): Tax => ({ account, rate, inclusive });
const percent = (value: number): Discount => ({ flat: false, value });

const line = (key: string, qty: number, rate: number, discount: Discount | null, ...taxes: Tax[]) =>
  lineFrom(entered({ ...emptyLine(key, taxes), productName: key, qty, rate, discount }), settings);

const account = (key: string, kind: { taxInclExcl?: number; taxApplicableOn?: number; enable?: number }) =>
  ({
    uniqueKeyOfAccount: key,
    enable: kind.enable ?? 0,
    taxDetailEntity: { taxInclExcl: 0, taxApplicableOn: 1, ...kind },
  }) as unknown as Account;

const totals = (form: DocumentForm) => form.lines.map(({ total }) => total);

describe('a tax that is changed while a document carries it', () => {
  const form: DocumentForm = {
    ...emptyDocument('sale'),
    lines: [line('taxed', 2, 50, percent(10), tax('vat', 5), tax('other', 10)), line('free', 1, 10, null)],
    taxes: [tax('vat', 5), tax('bill', 3)],
  };
  test.each([
    ['becomes part of the price', { taxInclExcl: 1 }, [99, 10], ['vat', 'other'], ['bill']],
    ['moves to the bill', { taxApplicableOn: 0 }, [99, 10], ['other'], ['vat', 'bill']],
    ['is switched off', { enable: 1 }, [99, 10], ['other'], ['bill']],
    ['stays as it was', {}, [103.5, 10], ['vat', 'other'], ['bill']],
  ])('%s', (_, kind, expected, onLine, onBill) => {
    const after = withChangedTax(form, account('vat', kind), settings);
    expect(totals(after)).toEqual(expected);
    expect(after.lines[0].taxes.map((row) => row.account)).toEqual(onLine);
    expect(after.taxes.map((row) => row.account)).toEqual(onBill);
    expect(after.lines[1]).toBe(form.lines[1]);
  });
});

test('a tax is put on every line and taken off again; a line that bears it keeps its rate and figures', () => {
  const form = {
    ...emptyDocument('sale'),
    lines: [line('taxed', 1, 100, null, tax('vat', 5)), line('free', 1, 10, null)],
  };
  const taxed = withTaxOnLines(form, tax('vat', 20), true, settings);
  expect(totals(taxed)).toEqual([105, 12]);
  expect(taxed.lines[0]).toBe(form.lines[0]);
  expect(totals(withTaxOnLines(taxed, tax('vat', 20), false, settings))).toEqual([100, 10]);
});

test('a line keeps its figures until one of them is touched, however amounts are rounded by now', () => {
  const stored = line('oak', 1.125, 10.004, percent(33.337), tax('vat', 5));
  const wholeOnly = { ...settings, quantityRoundOff: 0 };
  const described = changedLine(stored, { ...stored, description: 'Oiled' }, wholeOnly);
  expect(described).toEqual({ ...stored, description: 'Oiled' });
  const touched = changedLine(stored, { ...stored, rate: 100 }, wholeOnly);
  expect(touched).toMatchObject({ qty: 1, discount: percent(33.34), discountAmount: 33.34, total: 69.99 });
});

test('a quantity that counts as nothing makes no line', () => {
  const draft = { ...emptyLine('tea', []), productName: 'Tea', qty: 0.004 };
  expect(lineProblem(draft, draftAmounts(draft, settings))).toBe('PRODUCT_SERVICES_QUANTITY_CANT_BE_ZERO');
});

test('what was written in a line stays when another product is chosen, and a price comes from no other one', () => {
  const product = (productName: string, rate: number) =>
    ({ uniqueKeyProduct: productName, productName, rate, description: `${productName}!` }) as Product;
  const [tea, milk] = [product('Tea', 4), product('Milk', 2)];
  const ofTea = ofProduct(tea, tea.rate, emptyLine('line', []));
  const ofNew = { ...emptyLine('line', []), productName: 'Mlik', qty: 5, rate: 3, unit: 'l' };
  for (const [before, from, after] of [
    [
      { ...ofTea, qty: 5, discount: percent(10) },
      tea,
      { qty: 5, rate: 2, discount: percent(10), description: 'Milk!' },
    ],
    [{ ...ofTea, rate: 3.5, description: 'Cold' }, tea, { qty: 1, rate: 2, description: 'Cold' }],
    [ofNew, undefined, { qty: 5, rate: 3, description: 'Milk!' }],
  ] as const) {
    expect(ofProduct(milk, milk.rate, renamed(before, from))).toMatchObject({ productName: 'Milk', ...after });
  }
  expect(isBegun(withoutProduct(ofTea, tea)), 'nothing was written').toBe(false);
  expect(withoutProduct(ofNew), 'a name that is cleared takes its price along').toMatchObject({ qty: 5, rate: null });
});

test('discounts stand on lines or on the bill, never on both', () => {
  const form = {
    ...emptyDocument('sale'),
    lines: [line('a', 1, 100, percent(10), tax('vat', 5)), line('b', 1, 7, null)],
  };
  const onBill = withDiscountOn({ ...form, discountOnFlag: 1 }, 0, settings);
  expect(totals(onBill)).toEqual([105, 7]);
  expect(onBill.lines[1]).toBe(form.lines[1]);
  const onLines = withDiscountOn({ ...onBill, discount: percent(5) }, 1, settings);
  expect(onLines).toMatchObject({ discount: null, discountOnFlag: 1 });
  const onEach = withDiscountOnEach({ ...onBill, discount: percent(5) }, settings);
  expect(totals(onEach), 'The taxes fall with the price').toEqual([99.75, 6.65]);
  expect(onEach).toMatchObject({ discount: null, discountOnFlag: 1 });
  const takenBack = onEach.lines.map((row) => ({ ...row, discount: null }));
  const linesSince = [[], [takenBack[0], onEach.lines[1]], takenBack];
  expect(linesSince.map((rows) => stillOffEach(percent(5), rows))).toEqual([percent(5), percent(5), null]);

  const lines = [33.33, 7.77, 19.99].map((rate) => line(`${rate}`, 1, rate, null, tax('vat', 18)));
  const even = { ...emptyDocument('sale'), lines, discount: percent(5), roundOff: 0.51 };
  const totalOf = (document: DocumentForm) => amounts(document, settings).total;
  expect([even, withDiscountOnEach(even, settings)].map(totalOf)).toEqual([69, 69]);
});

test('lines keep their places when they change, and an empty document uses no advances', () => {
  const [a, b] = [line('a', 1, 1, null), line('b', 1, 1, null)];
  const form = withLine(withLine({ ...emptyDocument('sale'), useAdvances: true }, a), b);
  const changed = withLine(form, { ...a, qty: 3 });
  expect(changed.lines.map(({ key, qty }) => [key, qty])).toEqual([
    ['a', 3],
    ['b', 1],
  ]);
  expect(withoutLine(changed, 'a').useAdvances).toBe(true);
  expect(withoutLine(withoutLine(changed, 'a'), 'b').useAdvances).toBe(false);
});

test('a line that is put back is the one that was taken off, and no other', () => {
  const [tea, cups] = ['tea', 'cups'].map((product) => ({ ...line(product, 1, 1, null), product }));
  const before = { ...emptyDocument('sale'), lines: [tea, cups] };
  const keyOf = (product: string) =>
    asBefore({ ...line('new', 2, 1, null), product }, withoutLine(before, 'tea'), before).key;
  expect(['tea', 'cups'].map(keyOf)).toEqual(['tea', 'new']);
});
