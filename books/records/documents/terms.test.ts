import { expect, test } from 'vitest';
import { readTerms, termsText } from './terms.ts';

test.each([
  ['["Net 30","No returns"]', ['Net 30', 'No returns']],
  ['["Net 30","Pay to "ACME" bank"]', ['Net 30', 'Pay to "ACME" bank']],
  ['["Line one\\nline two", "C:\\\\new"]', ['Line one\nline two', 'C:\\new']],
  ['["Pay "now"\\nplease"]', ['Pay "now"\nplease']],
  ['Net 30', ['Net 30']],
  ['null', []],
  ['', []],
])('%s', (stored, terms) => {
  expect(readTerms(stored)).toEqual(terms);
});

test('each text is kept once', () => {
  expect(termsText(['a', 'b', 'a'])).toBe('["a","b"]');
  expect(termsText([])).toBe('');
});
