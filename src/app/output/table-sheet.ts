import { markup } from './markup.ts';
import type { Sheet } from './sheet.ts';

/** A list or a report as it is printed; the cells are texts, as people read them. */
export interface PrintedTable {
  title: string;
  /** From when to when, in words. */
  period: string;
  columns: readonly { title: string; isFigure?: boolean }[];
  rows: readonly (readonly string[])[];
}

export function tableSheet({ title, period, columns, rows }: PrintedTable, organisation: string): Sheet {
  const look = columns.map(({ isFigure }) => (isFigure ? 'figure' : 'text'));
  return {
    name: title,
    file: `${title}_${organisation}`,
    look: 'listing',
    colour: null,
    body: markup`
      <section class="head"><p><b>${organisation}</b></p><h1>${title}</h1><p>${period}</p></section>
      <table>
        <thead><tr>${columns.map((column, place) => markup`<th class="${look[place]}">${column.title}</th>`)}</tr></thead>
        <tbody>${rows.map(
          (cells) => markup`<tr>${cells.map((cell, place) => markup`<td class="${look[place]}">${cell}</td>`)}</tr>`,
        )}</tbody>
      </table>`,
  };
}
