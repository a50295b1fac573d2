import { saveFile } from '../core/save-file.ts';
import { cellText, type Column, type Wording } from '../../../books/lists/table.ts';

/** A list to take along: what it shows, or what is ticked in it. */
export interface ListReport<Row> {
  /** The name of the sheet, and of its file. */
  name: string;
  title: string;
  period: string;
  columns: readonly Column<Row>[];
  rows: readonly Row[];
}

/** A table as people read it, for paper. */
export interface WrittenTable {
  title: string;
  period: string;
  columns: { title: string; isFigure: boolean }[];
  rows: string[][];
}

type Say = (key: string) => string;

export async function saveWorkbook<Row>(report: ListReport<Row>, wording: Wording, say: Say): Promise<void> {
  const { name, title, period, columns, rows } = report;
  const { workbook } = await import('./workbook.ts');
  const headings = [say('SR_NO'), ...columns.map(({ titleKey }) => say(titleKey))];
  saveFile(await workbook({ name, titles: [title, period], headings, columns, rows }, wording), `${name}.xlsx`);
}

export const written = <Row>(report: ListReport<Row>, wording: Wording, say: Say): WrittenTable => ({
  title: report.title,
  period: report.period,
  columns: report.columns.map(({ titleKey, kind }) => ({ title: say(titleKey), isFigure: kind === 'money' })),
  rows: report.rows.map((row) => report.columns.map((column) => cellText(row, column, wording))),
});
