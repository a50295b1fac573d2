import { expect, test } from 'vitest';
import { NumberTaker } from './numbering.ts';
import {
  applySriLankaInvoiceFormat,
  normalizeSriLankaInvoiceNumber,
  parseSriLankaInvoiceDetails,
} from './sri-lanka-invoice.ts';

test('each series goes on from where it stands, with its usual prefix when it has none', () => {
  const taker = new NumberTaker({ saleFormatName: 'INV-', saleFormatNo: 7, paymentReceiveFormatNo: 5 });
  const taken = [taker.take('sale'), taker.take('paymentReceive'), taker.take('paymentReceive')];
  expect(taken).toEqual(['INV-7', 'PAY-IN:5', 'PAY-IN:6']);
  expect(taker.formatNameSettings).toMatchObject({ saleFormatNo: 8, paymentReceiveFormatNo: 7, purchaseFormatNo: 1 });
});

test.each([
  ['paymentReceive', 'PAY-IN:7'],
  ['paymentGiven', 'PAY-OUT:7'],
  ['writeOff', 'WRTOF-:7'],
  ['sale', '7'],
] as const)('without a prefix, %s goes on with %s', (series, number) => {
  const settings = { [`${series}FormatName`]: '', [`${series}FormatNo`]: 7 };
  expect(new NumberTaker(settings).take(series)).toBe(number);
});

test.each([
  ['SPECIAL-9', 3],
  ['INV-2', 3],
  ['INV-3', 4],
])('a document with its own number %s leaves the series at %d', (own, saleFormatNo) => {
  const taker = new NumberTaker({ saleFormatName: 'INV-', saleFormatNo: 3 });
  expect(taker.take('sale', own)).toBe(own);
  expect(taker.formatNameSettings).toMatchObject({ saleFormatName: 'INV-', saleFormatNo });
});

test('the sale series follows the Sri Lanka tax invoice, and comes back', () => {
  const numbering = { saleFormatName: 'MRT-', saleFormatNo: 27 };
  expect(applySriLankaInvoiceFormat(numbering, { isSriLankaTaxInvoiceEnabled: true })).toBe(true);
  expect(new NumberTaker(numbering).take('sale')).toBe(normalizeSriLankaInvoiceNumber('MRT-27'));
  expect(applySriLankaInvoiceFormat(numbering, { isSriLankaTaxInvoiceEnabled: true })).toBe(false);
  expect(applySriLankaInvoiceFormat(numbering, {})).toBe(true);
  expect(new NumberTaker(numbering).take('sale')).toBe('MRT-27');
});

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
