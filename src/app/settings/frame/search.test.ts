import '@angular/compiler';
import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { settingsGroups } from '../pages.ts';
import { findSettings, searchable } from './search.ts';

const pages = [
  {
    address: '/settings/primary',
    titles: ['País y formatos', 'Country and formats'],
    words: ['País y formatos', 'Country and formats'],
    fields: [{ name: 'settings.dateFormat', titles: ['Fechas', 'Dates'], words: ['Fechas', 'Dates'] }],
  },
  { address: '/settings/language', titles: ['Idioma', 'Language'], words: ['Idioma', 'Language'], fields: [] },
];

test.each([
  ['fech', ['/settings/primary settings.dateFormat |Fech|as']],
  ['DATES', ['/settings/primary settings.dateFormat Fechas']],
  ['pais', ['/settings/primary null País y formatos']],
  ['pais -', ['/settings/primary null País y formatos']],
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

async function pagesIn(language: string) {
  const named = (row: Parameters<typeof searchable>[0]) => searchable(row, (key) => texts[key][language], english);
  const entries = settingsGroups.flatMap((group) => group.entries);
  return Promise.all(
    entries.map(async (entry) => {
      const parts = (await entry.screen?.())?.parts ?? [];
      const fields = parts.flatMap((part) => part.fields).map((field) => ({ name: field.name, ...named(field) }));
      return { address: entry.address, ...named(entry), fields };
    }),
  );
}

test.each([
  [
    'en',
    'inventory email vat prefix footer header theme color reset import duplicate rename backup',
    'custom field',
    'thank you',
  ],
  ['en', 'category valuation reminder', 'invoice colour', 'due days', 'number prefix'],
  ['es', 'inventario correo IVA prefijo encabezado plantilla reiniciar duplicado recordatorio logotipo inventory'],
  ['pt', 'inventário email ICMS prefixo rodapé modelo importar duplicado lembrete logotipo'],
  ['hi', 'इन्वेंटरी रिमाइंडर जीएसटी हेडर थीम डुप्लिकेट कैटेगरी आयात फुटर प्रीफिक्स उपसर्ग करेंसी सिग्नेचर', 'कस्टम फील्ड'],
])('in %s a setting is found by the words that people use: %s', async (language, words, ...more) => {
  const all = await pagesIn(language);
  const unknown = [...words.split(' '), ...more].filter((word) => !findSettings(all, word).length);
  expect(unknown).toEqual([]);
});

test.each([
  ['discount-taxes', { en: 'tax vat discount', es: 'tax impuesto IVA descuento', pt: 'imposto ICMS', hi: 'टैक्स कर छूट' }],
  ['invoice-theme', { en: 'invoice theme', es: 'invoice factura', pt: 'fatura', hi: 'बिल' }],
  ['banking-paypal.me', { en: 'bank', es: 'banco', pt: 'banco', hi: 'बैंक' }],
  ['thermal-printer-settings', { en: 'receipt', es: 'recibo', pt: 'cupom', hi: 'रसीद' }],
  ['show-hide-fields', { en: 'header footer', es: 'encabezado', pt: 'rodapé', hi: 'हेडर' }],
  ['profile#logo', { en: 'logo', es: 'logotipo', pt: 'logo', hi: 'लोगो' }],
  ['profile#profile.display_email', { en: 'email', es: 'correo', pt: 'e-mail', hi: 'ईमेल' }],
  ['primary#settings.defaultOverdueTimePeriod', { en: 'due', es: 'vencimiento', pt: 'vencimento', hi: 'अंतिम' }],
])('%s comes first for whoever looks for it: %j', async (expected, words) => {
  for (const [language, typed] of Object.entries(words)) {
    const all = await pagesIn(language);
    const first = typed.split(' ').map((word) => {
      const { address, name } = findSettings(all, word)[0];
      return `${word}: ${address}${name ? `#${name}` : ''}`;
    });
    expect(first).toEqual(typed.split(' ').map((word) => `${word}: /settings/${expected}`));
  }
});
