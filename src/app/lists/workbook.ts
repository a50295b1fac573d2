import writeXlsxFile, { type Cell, type SheetData } from 'write-excel-file/universal';
import { stampOf, type Day } from '../../../books/core/days.ts';
import { cellText, type Column, type Wording } from '../../../books/lists/table.ts';

export interface Sheet<Row> {
  name: string;
  /** Above the table, over its whole width. */
  titles: readonly string[];
  headings: readonly string[];
  columns: readonly Column<Row>[];
  rows: readonly Row[];
}

const headColour = '#1889E5';
const middle = { align: 'center', alignVertical: 'center' } as const;
const inThousands = '#,##0.00';
const inLakhs = '[>=10000000]##\\,##\\,##\\,##0.00;[>=100000]##\\,##\\,##0.00;##,##0.00';

/** Amounts and days stay what they are, so that they can be added up and sorted; the format makes them look as on screen. */
function cellOf<Row>(row: Row, column: Column<Row>, wording: Wording): Cell {
  const value = row[column.field];
  switch (column.kind) {
    case 'money': {
      const format = [1, 3].includes(wording.currencyFormat) ? inLakhs : inThousands;
      return { value: Number(value), type: Number, format, align: 'right', alignVertical: 'center' };
    }
    case 'day':
      return {
        value: new Date(stampOf(value as Day)),
        type: Date,
        format: wording.dateFormat === 1 ? 'mm-dd-yyyy' : 'dd-mm-yyyy',
        ...middle,
      };
    default: {
      const text = { value: cellText(row, column, wording) || '-', type: String };
      return column.isLong ? { ...text, align: 'left', alignVertical: 'top', wrap: true } : { ...text, ...middle };
    }
  }
}

/** A table as an Excel file: titles, headings, and a numbered row for each of its rows. */
export function workbook<Row>(sheet: Sheet<Row>, wording: Wording): Promise<Blob> {
  const { columns, rows } = sheet;
  const head = { ...middle, backgroundColor: headColour };
  const data: SheetData = [
    ...sheet.titles.map((value) => [
      { value, columnSpan: columns.length + 1, fontWeight: 'bold', fontSize: 13, height: 20, ...head } as const,
      ...columns.map(() => null),
    ]),
    sheet.headings.map((value) => ({ value, ...head })),
    ...rows.map((row, place) => [
      { value: place + 1, height: 20, ...middle },
      ...columns.map((column) => cellOf(row, column, wording)),
    ]),
  ];
  const widths = [{ width: 15 }, ...columns.map(({ isLong }) => ({ width: isLong ? 40 : 30 }))];
  return writeXlsxFile(data, { sheet: sheet.name, columns: widths }).toBlob();
}
