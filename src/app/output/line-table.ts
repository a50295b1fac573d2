import { round2 } from '../../../books/core/rounding.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import type { NamedTax, PrintedLine } from './document-figures.ts';
import { markup, type Markup } from './markup.ts';
import type { PaperWords } from './paper-words.ts';
import type { PreparedDocument } from './prepared-document.ts';

interface LineColumn {
  heading: string;
  cell: (line: PrintedLine, place: number) => Markup;
  /** Amounts stand on the right, to be added up. */
  look: 'place' | 'text' | 'figure';
}

const note = (text: string) => (text ? markup`<small>${text}</small>` : null);

/** One tax gives its name to the column; of several, each line says which ones it bears. */
function taxColumn(
  lines: readonly PrintedLine[],
  taxesOf: (line: PrintedLine) => readonly NamedTax[],
  words: PaperWords,
  mark = '',
): LineColumn {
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

/**
 * A document's lines, and what closes it in a last row: only within a table does the browser keep a line beside it on
 * the last page.
 */
export type LineTable = (document: PreparedDocument, words: PaperWords, closing: Markup) => Markup;

/** Discounts and taxes have their columns only when there are any. */
export const lineTable: LineTable = ({ lines, kind }, words, closing) => {
  const columns: (LineColumn | false)[] = [
    { heading: words.text('SR_NO'), look: 'place', cell: (_, place) => markup`${place + 1}` },
    {
      heading: kind.hasNoGoods ? words.text('SPENT_ON') : words.label('productService'),
      look: 'text',
      cell: ({ name, code, description, fields }) => markup`${name}
        ${code && note(`${words.label('productCode')} ${code}`)}
        ${note(description)}
        ${fields.map(({ key, value }) => note(`${key}: ${value}`))}`,
    },
    !kind.hasNoGoods && {
      heading: words.label('quantity'),
      look: 'figure',
      cell: ({ qty, unit }) => markup`${words.quantity(qty)} ${unit}`,
    },
    !kind.hasNoGoods && {
      heading: words.label('rate'),
      look: 'figure',
      cell: ({ rate, isRateOpen }) => markup`${isRateOpen ? '–' : words.rate(rate)}`,
    },
    lines.some((line) => line.discountAmount > 0) && {
      heading: words.label('discount'),
      look: 'figure',
      cell: ({ discountAmount, discountPercentage }) =>
        discountAmount
          ? markup`${words.figure(discountAmount)}${discountPercentage !== 0 && note(words.percent(discountPercentage))}`
          : markup`–`,
    },
    lines.some((line) => line.addedTaxes.length) && taxColumn(lines, (line) => line.addedTaxes, words),
    {
      heading: words.label('amount'),
      look: 'figure',
      cell: ({ total, isRateOpen }) => markup`${isRateOpen ? '–' : words.figure(total, 2)}`,
    },
    lines.some((line) => line.includedTaxes.length) &&
      taxColumn(lines, (line) => line.includedTaxes, words, ` (${words.text('INCLUDED')})`),
  ];
  const shown = columns.filter((column) => column !== false);
  return markup`<table>
    <thead><tr>${shown.map((column) => markup`<th class="${column.look}">${column.heading}</th>`)}</tr></thead>
    <tbody>${lines.map(
      (line, place) =>
        markup`<tr>${shown.map((column) => markup`<td class="${column.look}">${column.cell(line, place)}</td>`)}</tr>`,
    )}<tr class="closing"><td colspan="${shown.length}"><div>${closing}</div></td></tr></tbody>
  </table>`;
};
