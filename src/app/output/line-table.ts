import { round2 } from '../../../books/core/money/rounding.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import type { NamedTax, PrintedLine } from './document-figures.ts';
import { markup, type Markup } from './markup.ts';
import type { PaperWords } from './paper-words.ts';
import type { PreparedDocument } from './prepared-document.ts';

interface ShownColumn {
  heading: string;
  cell: (line: PrintedLine, place: number) => Markup;
  /** Amounts stand on the right, to be added up; what is "whole" never breaks. */
  look: 'place' | 'text' | 'whole' | 'figure';
}

/** A column of a document's lines; none when they have nothing to say in it. */
export type LineColumn = (document: PreparedDocument, words: PaperWords) => ShownColumn | false;

const note = (text: string) => (text ? markup`<small>${text}</small>` : null);

/** What is known of a line besides its name, one after the other: each line more takes from what fits a page. */
export const lineNotes = ({ description, fields }: PrintedLine, code = '') =>
  note([code, description, ...fields.map(({ key, value }) => `${key}: ${value}`)].filter(Boolean).join(' · '));

/** One tax gives its name to the column; of several, each line says which ones it bears. */
function taxColumn(
  lines: readonly PrintedLine[],
  taxesOf: (line: PrintedLine) => readonly NamedTax[],
  words: PaperWords,
  mark = '',
): ShownColumn | false {
  if (!lines.some((line) => taxesOf(line).length)) return false;
  const names = [...new Set(lines.flatMap(taxesOf).map((tax) => words.tax(tax.name)))];
  const label = ({ name, percentage }: NamedTax) =>
    (names.length > 1 ? `${words.tax(name)}: ` : '') + words.percent(percentage);
  return {
    heading: (names.length > 1 ? words.text('TAX') : names[0]) + mark,
    look: 'figure',
    cell: (line) => {
      const taxes = taxesOf(line);
      if (!taxes.length) return markup`–`;
      const amount = round2(sumOf(taxes, (tax) => tax.calculateTax));
      return markup`${words.figure(amount)}${taxes.map((tax) => note(label(tax)))}`;
    },
  };
}

export const place: LineColumn = (_, words) => ({
  heading: words.text('SR_NO'),
  look: 'place',
  cell: (_, place) => markup`${place + 1}`,
});

const item: LineColumn = ({ kind }, words) => ({
  heading: kind.hasNoGoods ? words.text('SPENT_ON') : words.label('productService'),
  look: 'text',
  cell: (line) => {
    const name = kind.hasNoGoods ? words.name(line.name) : line.name;
    return markup`${name}${lineNotes(line, line.code && `${words.label('productCode')} ${line.code}`)}`;
  },
});

export const quantity: LineColumn = ({ kind }, words) =>
  !kind.hasNoGoods && {
    heading: words.label('quantity'),
    look: 'figure',
    cell: ({ qty, unit }) => markup`${words.quantity(qty)} ${unit}`,
  };

export const rate: LineColumn = ({ kind }, words) =>
  !kind.hasNoGoods && {
    heading: words.label('rate'),
    look: 'figure',
    cell: ({ rate, isRateOpen }) => markup`${isRateOpen ? '–' : words.rate(rate)}`,
  };

export const discount: LineColumn = ({ lines }, words) =>
  lines.some((line) => line.discountAmount > 0) && {
    heading: words.label('discount'),
    look: 'figure',
    cell: ({ discountAmount, discountPercentage }) =>
      discountAmount
        ? markup`${words.figure(discountAmount)}${discountPercentage !== 0 && note(words.percent(discountPercentage))}`
        : markup`–`,
  };

export const addedTaxes: LineColumn = ({ lines }, words) => taxColumn(lines, (line) => line.addedTaxes, words);

export const includedTaxes: LineColumn = ({ lines }, words) =>
  taxColumn(lines, (line) => line.includedTaxes, words, ` (${words.text('INCLUDED')})`);

const amount: LineColumn = (_, words) => ({
  heading: words.label('amount'),
  look: 'figure',
  cell: ({ total, isRateOpen }) => markup`${isRateOpen ? '–' : words.figure(total, 2)}`,
});

/**
 * A document's lines, and what closes it in a last row: only within a table does the browser keep a line beside it on
 * the last page.
 */
export type LineTable = (document: PreparedDocument, words: PaperWords, closing: Markup) => Markup;

export const tableOf =
  (...columns: readonly LineColumn[]): LineTable =>
  (document, words, closing) => {
    const shown = columns.map((column) => column(document, words)).filter((column) => column !== false);
    return markup`<table>
    <thead><tr>${shown.map((column) => markup`<th class="${column.look}">${column.heading}</th>`)}</tr></thead>
    <tbody>${document.lines.map(
      (line, place) =>
        markup`<tr>${shown.map((column) => markup`<td class="${column.look}">${column.cell(line, place)}</td>`)}</tr>`,
    )}<tr class="closing"><td colspan="${shown.length}"><div>${closing}</div></td></tr></tbody>
  </table>`;
  };

export const lineTable = tableOf(place, item, quantity, rate, discount, addedTaxes, amount, includedTaxes);
