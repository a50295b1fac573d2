import { expect, test } from 'vitest';
import type { ReportRow } from '../../../books/core/tables/table.ts';
import { tableSheet } from './table-sheet.ts';

const wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };

test.each([
  ['four amounts stand upright', 4, 12.5, false],
  ['so does a long name beside them', 4, 'A name that goes on and on, and then goes on in a second line', false],
  ['twelve amounts lie across the page', 12, 1234567.5, true],
])('%s', (_, count, value, isWide) => {
  const fields = Array.from({ length: count }, (_, place) => `amount ${place}`);
  const columns = fields.map((field, place) => {
    const kind = place && typeof value === 'number' ? ('money' as const) : ('text' as const);
    return { field, titleKey: field, kind };
  });
  const rows: ReportRow[] = [Object.fromEntries(fields.map((field) => [field, value]))];
  const table = { name: 'Report', title: 'Report', period: '', columns, rows };
  expect(tableSheet(table, wording, (key) => key, 'Maple Row', '#077210').isWide).toBe(isWide);
});

test.each([
  ['what is short stays in one line, a long name does not', ['Sale', 'A name that goes on and on'], ['whole', 'text']],
  [
    'on a full page only days and numbers do',
    ['26 Dec 2026', ...Array<string>(10).fill('14 Mill Road, Ely')],
    ['whole', ...Array<string>(10).fill('text')],
  ],
])('%s', (_, texts, looks) => {
  const columns = texts.map((_text, place) => ({ field: `${place}`, titleKey: `${place}`, kind: 'text' as const }));
  const rows: ReportRow[] = [Object.fromEntries(texts.entries())];
  const table = { name: 'Ledger', title: 'Ledger', period: '', columns, rows };
  const { body } = tableSheet(table, wording, (key) => key, 'Maple Row', '#077210');
  expect([...body.html.matchAll(/<td class="(\w+)"/g)].map(([, look]) => look)).toEqual(looks);
});

const group = { name: 'July', look: 'group' } as const;
test.each<[string, ReportRow[], string]>([
  [
    'lines are numbered, what they come to is not',
    [{ name: 'Tea' }, { name: 'Jam' }, { ...group, look: 'result' }],
    '1,2,',
  ],
  [
    'groups with numbers leave their lines without',
    [{ ...group, place: 1 }, { name: 'Tea' }, { ...group, place: 2 }],
    '1,,2',
  ],
])('%s', (_, rows, numbers) => {
  const columns = [{ field: 'name', titleKey: 'NAME', kind: 'text' as const, isNumbered: true }];
  const table = { name: 'Report', title: 'Report', period: '', columns, rows };
  const { html } = tableSheet(table, wording, (key) => key, 'Maple Row', '#077210').body;
  expect([...html.matchAll(/<td class="place">(.*?)</g)].map(([, number]) => number).join()).toBe(numbers);
});
