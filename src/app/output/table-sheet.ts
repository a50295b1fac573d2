import {
  cellText,
  headingsOver,
  isFigure,
  numbersOf,
  titleOf,
  type ReportRow,
  type Say,
  type TitledTable,
  type Wording,
} from '../../../books/core/tables/table.ts';
import { today } from '../../../books/core/days/days.ts';
import { dayLabel } from '../../../books/core/days/typed-day.ts';
import { markup } from './markup.ts';
import type { Sheet } from './sheet.ts';

const placeOf = (row: object): string => {
  const { look, within, isDeep } = row as ReportRow;
  return [look, within && 'within', isDeep && 'deep'].filter(Boolean).join(' ');
};

/** In pixels: what there is room for on an upright page and on a wide one, and what a cell takes. */
const pageWidth = 674;
const widePageWidth = 1003;
const aroundText = 12;
const letterWidth = 6.5;
const mostLetters = 20;
const numberWidth = 32;
/** As long as a day or a number. */
const fewLetters = 12;

/** A list or a report as it is printed. */
export function tableSheet<Row extends object>(
  { title, period, remark, columns, rows }: TitledTable<Row>,
  wording: Wording,
  say: Say,
  organisation: string,
  colour: string,
): Sheet {
  const written = dayLabel(today(), wording.dateFormat === 1, wording.language);
  const shown = rows.filter((row) => !(row as ReportRow).isSpare);
  const numbers = columns.some(({ isNumbered }) => isNumbered) ? numbersOf(shown) : null;
  const lines = shown.map((row) => ({ row, cells: columns.map((column) => cellText(row, column, wording, say)) }));
  const longest = columns.map((_, place) => lines.reduce((most, { cells }) => Math.max(most, cells[place].length), 0));
  const width = columns.reduce(
    (sum, column, place) => {
      const letters = isFigure(column) || column.isWhole ? longest[place] : Math.min(longest[place], mostLetters);
      const heading = titleOf(column, say).split(' ');
      return sum + aroundText + letterWidth * Math.max(letters, ...heading.map((word) => word.length));
    },
    numbers ? numberWidth : 0,
  );
  // Long names go on in a second line; figures do not, nor does what is short, if there is room for it.
  const mostWhole = width > widePageWidth ? fewLetters : mostLetters;
  const kinds = columns.map((column, place) => {
    if (isFigure(column)) return 'figure';
    return column.isWhole || longest[place] <= mostWhole ? 'whole' : 'text';
  });
  const over = headingsOver(columns);
  const head = markup`
    <section class="head"><h3>${organisation}</h3><h1>${title}</h1><p>${period}</p>${remark && markup`<p>${remark}</p>`}
      <small>${say('GENERATED_ON', { day: written })}</small></section>`;
  const headings = markup`<thead>${over.length ? markup`<tr>${numbers && markup`<th></th>`}${over.map(({ over: key, count }) => markup`<th class="over" colspan="${count}">${key && say(key)}</th>`)}</tr>` : ''}<tr>${numbers && markup`<th class="place">${say('SR_NO')}</th>`}${columns.map(
    (column, place) => markup`<th class="${kinds[place]}">${titleOf(column, say)}</th>`,
  )}</tr></thead>`;
  const rowAt = (at: number) =>
    markup`<tr class="${placeOf(lines[at].row)}">${numbers && markup`<td class="place">${numbers[at]}</td>`}${lines[
      at
    ].cells.map((text, place) => markup`<td class="${kinds[place]}">${text}</td>`)}</tr>`;
  const tableOf = (places: readonly number[]) => markup`<table>${headings}<tbody>${places.map(rowAt)}</tbody></table>`;
  const part = (from: number, to: number) => markup`${from ? '' : head}${tableOf([...lines.keys()].slice(from, to))}`;
  const longestAt = columns.map((_, place) => lines.findIndex(({ cells }) => cells[place].length === longest[place]));
  return {
    name: title,
    file: `${title}_${organisation}`,
    look: 'listing',
    isWide: width > pageWidth,
    colour,
    // Thousands of rows are only written whole for a printer.
    get body() {
      return part(0, lines.length);
    },
    listing: { count: lines.length, part, widest: tableOf([...new Set([...longestAt, lines.length - 1])]) },
  };
}
