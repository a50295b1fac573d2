import { expect, test } from 'vitest';
import type { Column } from '../../../books/core/tables/table.ts';
import { ColumnRoom } from './column-room.ts';

const columns: Column[] = [
  { field: 'name', titleKey: 'NAME', kind: 'text' },
  { field: 'taxable', titleKey: 'TAXABLE', kind: 'money', givesWay: true },
  { field: 'amount', titleKey: 'AMT_LABEL', kind: 'money' },
];

test.each([
  ['a list leaves out what gives way', false, ['name', 'amount'], 172],
  ['a report keeps all of it, with names that can be read, and scrolls', true, ['name', 'taxable', 'amount'], 338],
])('in a narrow window %s', (_, scrolls, fields, least) => {
  const needs = { columns: { name: 150, taxable: 100, amount: 100 }, heading: () => 0, filled: new Set<string>() };
  const room = new ColumnRoom(columns, { ...needs, beside: 0, scrolls }, 300);
  expect([room.columns.map(({ field }) => field), room.least]).toEqual([fields, least]);
});
