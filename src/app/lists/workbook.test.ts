import { read, utils } from '@e965/xlsx';
import { expect, test } from 'vitest';
import type { Column, ReportRow } from '../../../books/core/tables/table.ts';
import { workbook } from './workbook.ts';

const words = { DR: 'Dr', CR: 'Cr', OWES_US: 'owes us #', WE_OWE: '# to pay' };

/** The cells of a table as a spreadsheet shows them in a region that writes 1,234.56, with their formats. */
async function opened(rows: readonly ReportRow[], currencyFormat = 0): Promise<{ text: string; format: string }[][]> {
  const kinds = ['text', 'money', 'balance', 'owed', 'quantity'] as const;
  const columns = kinds.map((kind): Column => ({ field: kind, titleKey: kind, kind }));
  const wording = { language: 'en', words, currencyFormat, currencySymbol: '$', dateFormat: 0 };
  const file = await workbook({ name: 'Report', title: '', period: '', columns, rows }, wording, (key) => key);
  const { Sheets, SheetNames } = read(await file.arrayBuffer(), { cellNF: true });
  const lines = utils.sheet_to_json<ReportRow[]>(Sheets[SheetNames[0]], { header: 1 }).slice(1);
  return lines.map((_, line) =>
    ['A', 'B', 'C', 'D', 'E', 'F'].map((letter) => {
      const { w = '', z = '' } = Sheets[SheetNames[0]][`${letter}${line + 2}`] ?? {};
      // This reader takes a region for a currency.
      return { text: w.replace('$', ''), format: String(z) };
    }),
  );
}

test.each([
  [0, 1234567.5, '1,234,567.50', '1,234,567.50 Dr', 'owes us 1,234,567.50'],
  [0, -1234567.5, '(-) 1,234,567.50', '1,234,567.50 Cr', '1,234,567.50 to pay'],
  [1, 1234567.5, '12,34,567.50', '12,34,567.50 Dr', 'owes us 12,34,567.50'],
  [1, -1234567.5, '(-) 12,34,567.50', '12,34,567.50 Cr', '12,34,567.50 to pay'],
  [3, -123456789, '(-) 12,34,56,789.00', '12,34,56,789.00 Cr', '12,34,56,789.00 to pay'],
  [1, -99999.5, '(-) 99,999.50', '99,999.50 Cr', '99,999.50 to pay'],
  [1, 0, '0.00', '0.00', '0.00'],
])('in layout %i a workbook shows %f as %s', async (layout, value, ...texts) => {
  const [cells] = await opened([{ text: 'Till', money: value, balance: value, owed: value, quantity: 2.125 }], layout);
  expect(cells.map(({ text }) => text)).toEqual(['1', 'Till', ...texts, '2.125']);
});

test('where there is no amount the cell is empty, so that others can reckon with it', async () => {
  const columns: Column[] = [
    { field: 'in', titleKey: 'in', kind: 'money' },
    { field: 'out', titleKey: 'out', kind: 'money', isDashed: true },
    { field: 'note', titleKey: 'note', kind: 'text' },
  ];
  const wording = { language: 'en', words, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
  const table = { name: 'Ledger', title: '', period: '', columns, rows: [{}] };
  const { Sheets } = read(await (await workbook(table, wording, (key) => key)).arrayBuffer());
  expect(utils.sheet_to_json(Sheets['Ledger'], { header: 1 })[1]).toEqual([1, , '-', '-']);
});

test.each([
  [2, '407'],
  [4, '40C'],
])('layout %i brings the region of its marks along', async (layout, region) => {
  const [[, , { format }]] = await opened([{ money: -1 }], layout);
  expect(format.split(';').map((part) => part.startsWith(`[$-${region}]`))).toEqual([true, true]);
});

test('rows are numbered, unless a report numbers its sections', async () => {
  const [group, line] = [{ look: 'group', text: 'Sales' } as const, { text: 'Shelf' }];
  const numbers = async (rows: ReportRow[]) => (await opened(rows)).map(([{ text }]) => text);
  expect(await numbers([group, line, line])).toEqual(['', '1', '2']);
  expect(await numbers([{ ...group, place: 1 }, line, { ...group, place: 2 }])).toEqual(['1', '', '2']);
  // An entry of a day book has several lines.
  expect(await numbers([{ ...line, place: 1 }, line, { ...line, place: 2 }])).toEqual(['1', '', '2']);
});

test('what stands above several columns is merged over them, and what stands above nothing is as high as both rows', async () => {
  const column = (field: string, over?: string): Column => ({ field, titleKey: field, kind: 'money', over });
  const columns = [column('month'), column('VAT', 'sales'), column('GST', 'sales'), column('input', 'purchases')];
  const table = { name: 'Taxes', title: 'Taxes', period: 'All time', columns, rows: [{ VAT: 1 }] };
  const wording = { language: 'en', words, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
  const { Sheets } = read(await (await workbook(table, wording, (key) => key)).arrayBuffer());
  const merged = Sheets['Taxes']['!merges']!.map(utils.encode_range).sort();
  expect(merged).toEqual(['A1:E1', 'A2:E2', 'A3:A4', 'B3:B4', 'C3:D3']);
  expect(utils.sheet_to_json(Sheets['Taxes'], { header: 1 })[3]).toEqual([, , 'VAT', 'GST', 'input']);
});

test('a row is as high as its notes, and a sheet bears no apostrophe at its ends', async () => {
  const columns: Column[] = [
    { field: 'name', titleKey: 'name', kind: 'text' },
    { field: 'notes', titleKey: 'notes', kind: 'text', isLong: true },
  ];
  const rows = [{ name: 'Ann' }, { name: 'Ben', notes: 'Rings twice. '.repeat(20) }];
  const wording = { language: 'en', words, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
  const file = await workbook({ name: "'Girls'", title: '', period: '', columns, rows }, wording, (key) => key);
  const { Sheets, SheetNames } = read(await file.arrayBuffer(), { cellStyles: true });
  expect(SheetNames).toEqual(['Girls']);
  const heights = Sheets['Girls']['!rows']!;
  expect([heights[1]?.hpt, heights[2]?.hpt]).toEqual([20, 105]);
});
