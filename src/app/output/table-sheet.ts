import {
  cellText,
  isFigure,
  titleOf,
  type ReportRow,
  type Say,
  type TitledTable,
  type Wording,
} from '../../../books/core/table.ts';
import { today } from '../../../books/core/days.ts';
import { dayLabel } from '../../../books/core/typed-day.ts';
import { markup } from './markup.ts';
import type { Sheet } from './sheet.ts';

const placeOf = (row: object): string => {
  const { look, within, isDeep } = row as ReportRow;
  return [look, within && 'within', isDeep && 'deep'].filter(Boolean).join(' ');
};

/** Of an upright page, in pixels: what there is room for, and what a cell takes. */
const pageWidth = 674;
const aroundText = 12;
const letterWidth = 6.5;
const mostLetters = 20;

/** A list or a report as it is printed. */
export function tableSheet<Row extends object>(
  { title, period, columns, rows }: TitledTable<Row>,
  wording: Wording,
  say: Say,
  organisation: string,
): Sheet {
  const written = dayLabel(today(), wording.dateFormat === 1, wording.language);
  const lines = rows.map((row) => ({ row, cells: columns.map((column) => cellText(row, column, wording, say)) }));
  const longest = columns.map((_, place) => lines.reduce((most, { cells }) => Math.max(most, cells[place].length), 0));
  // Long names go on in a second line; figures do not, nor does what is short.
  const kinds = columns.map((column, place) => {
    if (isFigure(column)) return 'figure';
    return column.isWhole || longest[place] <= mostLetters ? 'whole' : 'text';
  });
  const widths = columns.map((column, place) => {
    const letters = kinds[place] === 'text' ? mostLetters : longest[place];
    const heading = titleOf(column, say).split(' ');
    return aroundText + letterWidth * Math.max(letters, ...heading.map((word) => word.length));
  });
  return {
    name: title,
    file: `${title}_${organisation}`,
    look: 'listing',
    isWide: widths.reduce((sum, width) => sum + width, 0) > pageWidth,
    colour: null,
    body: markup`
      <section class="head"><p><b>${organisation}</b></p><h1>${title}</h1><p>${period}</p>
        <small>${say('GENERATED_ON', { day: written })}</small></section>
      <table>
        <thead><tr>${columns.map(
          (column, place) => markup`<th class="${kinds[place]}">${titleOf(column, say)}</th>`,
        )}</tr></thead>
        <tbody>${lines.map(
          ({ row, cells }) =>
            markup`<tr class="${placeOf(row)}">${cells.map(
              (text, place) => markup`<td class="${kinds[place]}">${text}</td>`,
            )}</tr>`,
        )}</tbody>
      </table>`,
  };
}
