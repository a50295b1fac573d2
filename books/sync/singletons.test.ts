import { describe, expect, test } from 'vitest';
import type { Row } from '../../protocol/rows.ts';
import { setBack } from '../core/settings/numbering.ts';
import { joinRows, withChanges } from './singletons.ts';

const settings = (choices: object, syncFlag = 3): Row => ({
  orgId: 1,
  syncFlag,
  deviceSettings: JSON.stringify(choices),
});
const asked = { theme: 'blue', currency: { sign: '$', code: 'USD' } };

describe('settings of two devices', () => {
  test.each([
    ['another choice there', asked, { ...asked, theme: 'red' }, { ...asked, theme: 'red' }, 3],
    ['another choice here', { ...asked, theme: 'red' }, asked, { ...asked, theme: 'red' }, 1],
    [
      'different choices keep both',
      { ...asked, theme: 'red' },
      { ...asked, currency: { sign: '€', code: 'EUR' } },
      { theme: 'red', currency: { sign: '€', code: 'EUR' } },
      1,
    ],
    [
      'the same choice counts as ours',
      { ...asked, theme: 'red' },
      { ...asked, theme: 'green' },
      { ...asked, theme: 'red' },
      1,
    ],
    ['a new field stays', asked, { ...asked, paper: 'A4' }, { ...asked, paper: 'A4' }, 3],
  ])('%s', (_, ours, theirs, joined, syncFlag) => {
    const row = joinRows(settings(asked), settings(ours, ours === asked ? 3 : 1), settings(theirs));
    expect(JSON.parse(row['deviceSettings'])).toEqual(joined);
    expect(row.syncFlag).toBe(syncFlag);
  });

  test.each([1, 3])('a damaged text gives way to the one of the server, with syncFlag %i', (syncFlag) => {
    const [damaged, theirs] = [{ ...settings(asked, syncFlag), deviceSettings: '{"theme":' }, settings(asked)];
    expect(joinRows(theirs, damaged, theirs)['deviceSettings']).toBe(theirs['deviceSettings']);
  });
});

test.each(['deviceSettings', 'formatNameSettings'])('a damaged %s of the server does not replace ours', (field) => {
  const [ours, damaged] = ['{"saleFormatNo":7}', '{"saleFormatNo":'].map((text): Row => ({
    syncFlag: 3,
    [field]: text,
  }));
  const row = joinRows(ours, ours, damaged);
  expect(JSON.parse(row[field])).toEqual({ saleFormatNo: 7 });
  // The others need it, too.
  expect(row.syncFlag).toBe(1);
  expect(joinRows(undefined, undefined, damaged)[field]).toBe(damaged[field]);
});

test('what is remembered of changed settings does not grow with the texts beside them, nor for ever', () => {
  const rememberedOf = (fieldsAt: (at: number) => object) => {
    const rows = Array.from({ length: 200 }, (_, at) => ({
      ...settings({ customFields: fieldsAt(at) }),
      serverUpdatedTime: at,
    }));
    return rows.reduce<Row | undefined>((known, row) => withChanges(row, known), undefined)!['changes'];
  };
  const terms = 'All goods remain ours until they are paid. '.repeat(50);
  expect(rememberedOf((at) => ({ terms, invoice: `Invoice ${at}` })).length).toBeGreaterThan(50);
  expect(JSON.stringify(rememberedOf((at) => ({ terms: terms + at }))).length).toBeLessThan(30_000);
});

test("an order form of the store that is still to be sent stays, and the next order's number is the server's", () => {
  const form = (hidePrice: boolean, transactionNumber: number, syncFlag = 3): Row => ({
    siteSettings: JSON.stringify({ hidePrice }),
    transactionNumber,
    syncFlag,
  });
  expect(joinRows(form(false, 5), form(true, 5, 1), form(false, 7))).toEqual(form(true, 7, 1));
});

describe('numbers', () => {
  const numbering = (saleFormatName: string, saleFormatNo: number, more: Row = {}): Row => ({
    formatNameSettings: JSON.stringify({ saleFormatName, saleFormatNo }),
    syncFlag: 3,
    ...more,
  });
  const taken = { syncFlag: 1 };
  test.each([
    ['the furthest counts', numbering('INV-', 9, taken), numbering('INV-', 7), ['INV-', 9]],
    ['a server that fell behind is not followed', numbering('INV-', 9), numbering('INV-', 4), ['INV-', 9]],
    ['a new prefix begins where it was set', numbering('INV-', 9, taken), numbering('26/', 1), ['26/', 1]],
    [
      'a prefix that comes back goes on behind its last number',
      numbering('26/', 3, { reached: { 'saleFormatNo INV-': 12 } }),
      numbering('INV-', 5),
      ['INV-', 12],
    ],
  ])('%s', (_, ours, theirs, [prefix, next]) => {
    const joined = JSON.parse(joinRows(numbering('INV-', 5), ours, theirs)['formatNameSettings']);
    expect([joined.saleFormatName, joined.saleFormatNo]).toEqual([prefix, next]);
  });

  test('a series that was set back stays so, whatever a device still counts that has not heard of it', () => {
    const reached = { 'saleFormatNo INV-': 1000 };
    const before = { saleFormatName: 'INV-', saleFormatNo: 1000 };
    const back = numbering('INV-', 9, { reached: setBack({ ...before, saleFormatNo: 9 }, before, reached) });
    const elsewhere = numbering('INV-', 1003, { reached: { 'saleFormatNo INV-': 1003 } });
    for (const [ours, theirs] of [
      [back, elsewhere],
      [elsewhere, back],
    ]) {
      expect(joinRows(ours, ours, theirs)['formatNameSettings']).toBe(back['formatNameSettings']);
    }
  });

  test('how far an old prefix has come is told to the others, too', () => {
    const ours = numbering('26/', 3, { reached: { 'saleFormatNo INV-': 12 } });
    expect(joinRows(ours, ours, numbering('26/', 3))).toMatchObject({ syncFlag: 1 });
  });

  test('what another program has written in its own way is not sent back', () => {
    const told = { formatNameSettings: '{ "saleFormatName": "INV-", "saleFormatNo": "7" }' };
    expect(joinRows(undefined, undefined, told)).toMatchObject({ ...told, syncFlag: 3 });
  });
});
