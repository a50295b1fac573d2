import { expect, test } from 'vitest';
import { findSettings } from './search.ts';

const pages = [
  {
    address: '/settings/primary',
    title: 'País y formatos',
    words: ['País y formatos', 'Country and formats'],
    fields: [{ name: 'settings.dateFormat', title: 'Fechas', words: ['Fechas', 'Dates'] }],
  },
  { address: '/settings/language', title: 'Idioma', words: ['Idioma', 'Language'], fields: [] },
];

test.each([
  ['fech', ['/settings/primary settings.dateFormat |Fech|as']],
  ['DATES', ['/settings/primary settings.dateFormat Fechas']],
  ['pais', ['/settings/primary null País y formatos']],
  ['lang', ['/settings/language null Idioma']],
  ['  ', ['/settings/primary null País y formatos', '/settings/language null Idioma']],
  ['(.*', []],
])('%j finds %j', (typed, expected) => {
  const found = findSettings(pages, typed);
  expect(found.map(({ address, name, pieces }) => `${address} ${name} ${pieces.join('|')}`)).toEqual(expected);
});
