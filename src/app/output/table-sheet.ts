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

/** A list or a report as it is printed. */
export function tableSheet<Row extends object>(
  { title, period, columns, rows }: TitledTable<Row>,
  wording: Wording,
  say: Say,
  organisation: string,
): Sheet {
  const kinds = columns.map((column) => (isFigure(column) ? 'figure' : 'text'));
  const written = dayLabel(today(), wording.dateFormat === 1, wording.language);
  return {
    name: title,
    file: `${title}_${organisation}`,
    look: 'listing',
    colour: null,
    body: markup`
      <section class="head"><p><b>${organisation}</b></p><h1>${title}</h1><p>${period}</p>
        <small>${say('GENERATED_ON', { day: written })}</small></section>
      <table>
        <thead><tr>${columns.map(
          (column, place) => markup`<th class="${kinds[place]}">${titleOf(column, say)}</th>`,
        )}</tr></thead>
        <tbody>${rows.map(
          (row) =>
            markup`<tr class="${placeOf(row)}">${columns.map(
              (column, place) => markup`<td class="${kinds[place]}">${cellText(row, column, wording, say)}</td>`,
            )}</tr>`,
        )}</tbody>
      </table>`,
  };
}
