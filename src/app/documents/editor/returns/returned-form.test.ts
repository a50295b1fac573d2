import { expect, test } from 'vitest';
import { emptyDocument, type DocumentForm } from '../../../../../books/records/documents/document-form.ts';
import { returnedLine, type Returnable } from '../../../../../books/records/documents/returned-bill.ts';
import { officeWith } from '../../../../../books/records/testing.ts';
import { lineFrom } from '../changes.ts';
import { emptyLine, entered } from '../lines/line-draft.ts';
import { withReturned, withReturnedLine } from './returned-form.ts';

const { settings } = officeWith();
const sold: DocumentForm = {
  ...emptyDocument('sale'),
  key: 'sale',
  lines: [lineFrom(entered({ ...emptyLine('tea', []), productName: 'Tea', qty: 4, rate: 25 }), settings)],
  discount: { flat: true, value: 20 },
  taxes: [{ account: 'vat', rate: 10, inclusive: false }],
  charges: [{ account: 'delivery', name: 'Delivery', amount: 8 }],
  terms: '["Net 30"]',
};
const source: Returnable = { form: sold, total: 96, left: new Map([['tea', 4]]), leftAmount: 0, given: 0 };
const find = () => source;
const of = (qty: number, rate = 25) => ({ lines: [returnedLine(sold.lines[0], 'sale', 'back', qty, rate)] });

test('what belongs to the goods follows them, until the user says something else', () => {
  const begun = withReturned(emptyDocument('saleReturn'), of(1), find, settings);
  expect(begun).toMatchObject({
    discount: { value: 5 },
    charges: [{ amount: 2 }],
    taxes: sold.taxes,
    terms: sold.terms,
  });
  // Delivery is not paid back, and one piece was broken.
  const [line] = begun.lines;
  const cheaper = lineFrom({ ...line, discount: { flat: false, value: 50 } }, settings);
  const changed = { ...begun, charges: [], lines: [cheaper] };
  const more = withReturned(changed, of(2), find, settings);
  expect(more).toMatchObject({ discount: { value: 10 }, charges: [], lines: [{ qty: 2, total: 25 }] });
  expect(withReturned(begun, { lines: [] }, find, settings)).toMatchObject({ discount: null, taxes: [], charges: [] });
});

test('what rounding has left over follows the goods, also when other returns are gone since', () => {
  const [last, first] = [
    { given: 72.01, left: 1 },
    { given: 0, left: 4 },
  ].map(({ given, left }) => () => ({
    ...source,
    given,
    left: new Map([['tea', left]]),
  }));
  const opened = withReturned(emptyDocument('saleReturn'), of(1), last, settings);
  expect(opened.roundOff).toBe(-0.01);
  expect(withReturned(opened, of(2), first, settings).roundOff).toBe(0);
  // A broken one is worth nothing, and no less.
  const broken = lineFrom({ ...opened.lines[0], discount: { flat: false, value: 100 } }, settings);
  expect(withReturnedLine({ ...opened, charges: [], discount: null }, broken, settings).roundOff).toBe(0);
});
