import writeXlsxFile, { type Cell, type SheetData } from 'write-excel-file/universal';
import { stampOf, unknownBeginning, type Day } from '../../../books/core/days/days.ts';
import {
  cellText,
  hasSides,
  headingsOver,
  isFigure,
  lookOf,
  numbersOf,
  sidesOf,
  titleOf,
  valueIn,
  type Column,
  type ReportRow,
  type Say,
  type TitledTable,
  type Wording,
} from '../../../books/core/tables/table.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { amountFormat } from './amount-format.ts';

const headColour = '#1889E5';
const sumColour = '#D0D0D0';
const middle = { align: 'center', alignVertical: 'center' } as const;
/** Spreadsheet programs take no longer names, none with these signs, and no apostrophe at either end. */
const sheetName = (name: string) =>
  name
    .replace(/[\\/?*[\]:]/g, ' ')
    .slice(0, 31)
    .replace(/^'+|'+$/g, '');
/** In letters. */
const noteWidth = 40;
/** In points; the last is as high as a row can be. */
const [rowHeight, lineHeight, highest] = [20, 15, 409];

/** Not every spreadsheet program makes a row as high as its notes when it opens a file. */
function heightFor(notes: readonly string[]): number {
  const lines = notes.map((text) => sumOf(text.split('\n'), ({ length }) => Math.ceil(length / noteWidth) || 1));
  return Math.min(Math.max(rowHeight, ...lines.map((count) => count * lineHeight)), highest);
}

/** Amounts and days stay what they are, so that they can be added up and sorted; the format makes them look as on screen. */
function cellOf<Row extends object>(row: Row, column: Column<Row>, wording: Wording, say: Say): Cell {
  const value = valueIn(row, column);
  const isBlank = lookOf(row) || (row as ReportRow).isSpare || (isFigure(column) && !column.isDashed);
  const text = { value: cellText(row, column, wording, say) || (isBlank ? '' : '-'), type: String };
  if (typeof value === 'number' && isFigure(column)) {
    // A quantity has the decimals that it needs.
    const decimals = column.kind === 'quantity' ? (String(value).split('.')[1]?.length ?? 0) : 2;
    const sides = value && hasSides(column) ? sidesOf(column, wording) : undefined;
    const format = amountFormat(value, wording, decimals, sides);
    return { value, type: Number, format, align: 'right', alignVertical: 'center' };
  }
  if (column.kind === 'day' && value && value !== unknownBeginning) {
    const format = wording.dateFormat === 1 ? 'mm-dd-yyyy' : 'dd-mm-yyyy';
    return { value: new Date(stampOf(value as Day)), type: Date, format, ...middle };
  }
  return column.isLong ? { ...text, align: 'left', alignVertical: 'top', wrap: true } : { ...text, ...middle };
}

/** One row, or two where something stands above several columns: what stands above nothing is as high as both. */
function headings<Row extends object>({ columns }: TitledTable<Row>, say: Say): ({ value: string } | null)[][] {
  const over = headingsOver(columns);
  const titles = [{ value: say('SR_NO') }, ...columns.map((column) => ({ value: titleOf(column, say) }))];
  if (!over.length) return [titles];
  const above = over.flatMap(({ over: key, count }, place) =>
    Array.from({ length: count }, (_, at) => {
      if (!key) return { ...titles[1 + columnsBefore(over, place) + at], rowSpan: 2 };
      return at ? null : { value: say(key), ...(count > 1 && { columnSpan: count }) };
    }),
  );
  return [
    [{ ...titles[0], rowSpan: 2 }, ...above],
    [null, ...columns.map(({ over: key }, place) => (key ? titles[place + 1] : null))],
  ];
}
const columnsBefore = (over: readonly { count: number }[], place: number): number =>
  sumOf(over.slice(0, place), ({ count }) => count);

/** A table as an Excel file: titles, headings, and its rows, numbered if they have no numbers of their own. */
export function workbook<Row extends object>(table: TitledTable<Row>, wording: Wording, say: Say): Promise<Blob> {
  const { columns, rows } = table;
  const head = { ...middle, backgroundColor: headColour };
  const numbers = numbersOf(rows);
  const data: SheetData = [
    ...[table.title, table.period, table.remark]
      .filter(Boolean)
      .map((value) => [
        { value, columnSpan: columns.length + 1, fontWeight: 'bold', fontSize: 13, height: 20, ...head } as const,
        ...columns.map(() => null),
      ]),
    ...headings(table, say).map((row) => row.map((cell) => cell && { ...cell, ...head })),
    ...rows.map((row, index): Cell[] => {
      const cells = columns.map((column) => cellOf(row, column, wording, say));
      const notes = columns.filter(({ isLong }) => isLong).map((column) => cellText(row, column, wording, say));
      const height = heightFor(notes);
      const number = { value: numbers[index], height, ...middle };
      if (!lookOf(row)) return [number, ...cells];
      const look = { fontWeight: 'bold', backgroundColor: sumColour } as const;
      return [{ ...number, ...look }, ...cells.map((cell) => ({ ...(cell as object), ...look }) as Cell)];
    }),
  ];
  const widths = [{ width: 15 }, ...columns.map(({ isLong }) => ({ width: isLong ? noteWidth : 30 }))];
  return writeXlsxFile(data, { sheet: sheetName(table.name), columns: widths }).toBlob();
}
