import { expect, test } from 'vitest';
import { mergeTexts, usedKeys } from './assets.ts';

const everywhere = (text: string) => ({ en: text, es: text, hi: text, pt: text });

test('rooms may share a text, but not contradict each other or leave a language out', () => {
  const { texts, faults } = mergeTexts({
    'a.json': { SAVE: everywhere('Save'), DATE: everywhere('Date'), DUE: everywhere('Due {{date}}') },
    'b.json': { SAVE: everywhere('Save'), DATE: everywhere('Day'), OLD: { en: 'Old', es: 'Old', hi: ' ' } },
    'c.json': { LEFT: { ...everywhere('{{n}} left'), pt: 'Restam {{m}}' } },
    'd.json': { ROWS: { ...everywhere('{{n}} {{n|row|rows}}'), hi: '{{n}}', pt: '{{n}} {{m|linha|linhas}}' } },
  });
  expect(Object.keys(texts)).toEqual(['SAVE', 'DATE', 'DUE', 'OLD', 'LEFT', 'ROWS']);
  expect(faults).toEqual([
    'b.json: DATE has other texts than in a.json',
    'b.json: OLD has no text in hi, pt',
    'c.json: LEFT names other parameters in some languages',
    'd.json: ROWS names other parameters in some languages',
  ]);
});

test.each([
  [`{{ 'SAVE' | transloco }}`, ['SAVE']],
  [`[title]="(kind() === 'SALE' ? 'ADD' : 'EDIT') | transloco: { name }"`, ['EDIT', 'ADD']],
  [`texts.translate('10_DAYS')`, ['10_DAYS']],
  [`notices.error('NO_NAME', true); fetch(path, { method: 'POST' })`, ['NO_NAME']],
  [`{ titleKey: 'SALE', kind: 'SALE_ORDER' }`, ['SALE']],
  [`if (!day) return 'NO_DAY'; this.problem.set('NO_NAME');`, ['NO_DAY', 'NO_NAME']],
  [`{ say: isMore ? 'HAD_MORE' : 'OWED_MORE', currency: 'USD' }`, ['HAD_MORE', 'OWED_MORE']],
  ["{ titleKey: 'SHOW_' + name, noteKey: `${name}_NOTE`, length: '1234' }", []],
])('%s', (source, keys) => {
  expect(usedKeys(source)).toEqual(keys);
});
