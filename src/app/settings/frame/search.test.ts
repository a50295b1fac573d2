import '@angular/compiler';
import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { settingsGroups } from '../pages.ts';
import { findSettings, searchable } from './search.ts';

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

const texts: Record<string, Record<string, string>> = Object.assign(
  {},
  ...globSync('src/i18n/*.json').map((file) => JSON.parse(readFileSync(file, 'utf8'))),
);
const english = Object.fromEntries(Object.entries(texts).map(([key, { en }]) => [key, en]));

test.each([
  ['en', 'inventory email vat prefix footer header theme color reset import duplicate rename', 'custom field'],
  ['en', 'category valuation reminder'],
  ['es', 'inventario correo IVA prefijo encabezado plantilla reiniciar duplicado recordatorio logotipo inventory'],
  ['pt', 'inventário email ICMS prefixo rodapé modelo importar duplicado lembrete logotipo'],
  ['hi', 'इन्वेंटरी रिमाइंडर जीएसटी हेडर थीम डुप्लिकेट कैटेगरी आयात'],
])('in %s a setting is found by the words that people use: %s', async (language, words, ...more) => {
  const named = (row: Parameters<typeof searchable>[0]) => searchable(row, (key) => texts[key][language], english);
  const entries = settingsGroups.flatMap((group) => group.entries);
  const all = await Promise.all(
    entries.map(async (entry) => {
      const parts = (await entry.screen?.())?.parts ?? [];
      const fields = parts.flatMap((part) => part.fields).map((field) => ({ name: field.name, ...named(field) }));
      return { address: entry.address, ...named(entry), fields };
    }),
  );
  const unknown = [...words.split(' '), ...more].filter((word) => !findSettings(all, word).length);
  expect(unknown).toEqual([]);
});
