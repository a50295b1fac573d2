/*
 * Checks that a number shown beforehand is the one a save takes, that a typed number moves the
 * series on, and that switching the Sri Lanka format on and off gives the old series back.
 */
import { expect, test } from 'vitest';
import { NumberTaker, proposeNumber } from './numbering.ts';
import {
  applySriLankaInvoiceFormat,
  normalizeSriLankaInvoiceNumber,
  parseSriLankaInvoiceDetails,
} from './sri-lanka-invoice.ts';

test('a form shows the numbers that its save will take', () => {
  const settings = { saleFormatName: 'INV-', saleFormatNo: 7, paymentReceiveFormatNo: 5 };
  // Showing moves no counter, so the taker below starts from 7 and 5 as well; the 1 asks for the
  // payment number after the next.
  const shown = [
    proposeNumber(settings, 'sale'),
    proposeNumber(settings, 'paymentReceive'),
    proposeNumber(settings, 'paymentReceive', 1),
  ];
  expect(shown).toEqual(['INV-7', 'PAY-IN:5', 'PAY-IN:6']);

  const taker = new NumberTaker(settings);
  expect([taker.take('sale'), taker.take('paymentReceive'), taker.take('paymentReceive')]).toEqual(shown);
  expect(taker.formatNameSettings).toMatchObject({ saleFormatNo: 8, paymentReceiveFormatNo: 7, purchaseFormatNo: 1 });
});

// The higher of typed number and counter goes on by one: 25 at 3 gives 26, at 30 gives 31. SPECIAL
// has no digits, so all of it becomes the prefix.
test.each([
  ['INV-25', 3, 'INV-', 26],
  ['INV-25', 30, 'INV-', 31],
  ['2024/A-9', 1, '2024/A-', 10],
  ['SPECIAL', 4, 'SPECIAL', 5],
  ['12', 3, 'INV-', 13],
])('after the typed number %s at %d the series goes on', (typed, counter, saleFormatName, saleFormatNo) => {
  const taker = new NumberTaker({ saleFormatName: 'INV-', saleFormatNo: counter });
  taker.keep('sale', typed);
  expect(taker.formatNameSettings).toMatchObject({ saleFormatName, saleFormatNo });
});

test('the sale series follows the Sri Lanka tax invoice, and comes back', () => {
  const numbering = { saleFormatName: 'INV-', saleFormatNo: 27 };
  expect(applySriLankaInvoiceFormat(numbering, { isSriLankaTaxInvoiceEnabled: true })).toBe(true);
  expect(proposeNumber(numbering, 'sale')).toBe(normalizeSriLankaInvoiceNumber('INV-27'));
  // True means that the numbering was changed in place, so the same setting applied again answers
  // false.
  expect(applySriLankaInvoiceFormat(numbering, { isSriLankaTaxInvoiceEnabled: true })).toBe(false);
  expect(applySriLankaInvoiceFormat(numbering, {})).toBe(true);
  expect(proposeNumber(numbering, 'sale')).toBe('INV-27');
});

// The timestamp is midnight UTC of 17 May 2024. A 0 counts as no date, not as a day in 1970.
test.each([
  ['{"dateOfSupply":1715904000000,"additionalInfo":"By sea"}', '2024-05-17', 'By sea'],
  [{ dateOfSupply: '2024-05-17' }, '2024-05-17', ''],
  ['{"dateOfSupply":0}', '', ''],
  ['no details', '', ''],
  ['null', '', ''],
  [undefined, '', ''],
])('supply details %j', (details, dateOfSupply, additionalInfo) =>
  expect(parseSriLankaInvoiceDetails(details)).toEqual({ dateOfSupply, additionalInfo }),
);
