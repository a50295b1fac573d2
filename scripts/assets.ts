/**
 * Makes what the interface loads beside its code, in dist/assets: one sprite of the icons in use and one file
 * of texts per language. `--check` only looks for faults in the texts.
 */
import { globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { iconNames } from '../src/app/core/look/icons.ts';

const root = join(import.meta.dirname, '..');
const languages = ['en', 'es', 'hi', 'pt'] as const;

type Texts = Record<string, Partial<Record<string, string>>>;

/** All rooms' texts in one table, and what is wrong with them. */
export function mergeTexts(files: Record<string, Texts>): { texts: Texts; faults: string[] } {
  const texts: Texts = {};
  const faults: string[] = [];
  const homes = new Map<string, string>();
  for (const [file, entries] of Object.entries(files)) {
    for (const [key, text] of Object.entries(entries)) {
      const missing = languages.filter((language) => !text[language]?.trim());
      if (missing.length) faults.push(`${file}: ${key} has no text in ${missing.join(', ')}`);
      const parameters = new Set(languages.map((language) => parametersOf(text[language])));
      if (!missing.length && parameters.size > 1)
        faults.push(`${file}: ${key} names other parameters in some languages`);
      const home = homes.get(key);
      if (home && languages.some((language) => texts[key][language] !== text[language])) {
        faults.push(`${file}: ${key} has other texts than in ${home}`);
      }
      if (!home) homes.set(key, file);
      texts[key] = text;
    }
  }
  return { texts, faults };
}

const parametersOf = (text = '') =>
  [...new Set([...text.matchAll(/{{\s*(\w+)\s*(?:\|[^|}]*\|[^|}]*)?}}/g)].map(([, name]) => name))].sort().join();

/** What is written like the key of a text and is none: names that records, files and other programs give to things. */
const names = new Set(
  `ACC_DELETED BALANCE_SHEET BEGIN CGST COMMIT CURRENT_LIABILITY DDMMMYYYY DEPOSIT_AND_INVESTMENT DESC DESKTOP EACCES
  EBUSY ENOSPC EPERM FCFA FULL GSTIN IGST ISO_A4 LIST_ITEM LOANS_AND_ADVANCES_GIVEN LOANS_AND_LIABILITY NORMAL
  NOT_YET_DELETED OTHER_LIABILITY PAYABLE PAYMENT_AND_RECEIVABLE POST ROLLBACK SALE_ORDER SALE_PURCHASE_ORDER
  SE1234567 SGST SIGHUP SIGINT SIGTERM TRANSFER XLSX YYYY`.split(/\s+/),
);
const isName = (word: string) => names.has(word) || /^(AC|QWB)_|_KEY$/.test(word);

/** Short words are mostly codes, such as "USD", except where a text will stand. */
const places = [
  /([^{}"`]*)\|\s*transloco/g,
  /\btranslate\(\s*('[^']*')/g,
  /\.(?:success|error|info|warn)\(\s*('[^']*'),\s*true\)/g,
  /\b\w*(?:Key|_key):\s*('[^']*')/g,
];
const wordIn = /'(?=[0-9_]*[A-Z])([A-Z0-9][A-Z0-9_]*[A-Z0-9])'/g;

/** The keys that a source writes out, wherever their texts will stand. Parts of keys begin or end with a line. */
export function usedKeys(source: string): string[] {
  const withoutComparisons = source.replace(/[!=]==?\s*'[^']*'/g, '');
  const wordsOf = (text: string) => [...text.matchAll(wordIn)].map(([, word]) => word);
  const shown = places.flatMap((place) => [...withoutComparisons.matchAll(place)].flatMap(([, text]) => wordsOf(text)));
  const long = wordsOf(withoutComparisons).filter((word) => word.length > 3);
  return [...new Set([...long, ...shown])].filter((word) => !isName(word));
}

function readTexts(): Record<string, Texts> {
  const files = globSync('src/i18n/*.json', { cwd: root }).sort();
  return Object.fromEntries(files.map((file) => [basename(file), JSON.parse(readFileSync(join(root, file), 'utf8'))]));
}

function sprite(): string {
  const symbols = iconNames.map((name) => {
    const file = join(root, 'node_modules/@material-symbols/svg-400/outlined', `${name}.svg`);
    const shape = /<svg[^>]*>(.*)<\/svg>/s.exec(readFileSync(file, 'utf8'))![1];
    return `<symbol id="icon-${name}" viewBox="0 -960 960 960">${shape}</symbol>`;
  });
  return `<svg display="none">${symbols.join('')}</svg>`;
}

function run(): void {
  const { texts, faults } = mergeTexts(readTexts());
  const speaking = ['{src,books,protocol}/**/*.{ts,html}', 'server/{pages,*-routes,store/*}.ts'];
  for (const file of globSync(speaking, { cwd: root, exclude: ['**/*.test.ts'] })) {
    const unknown = new Set(usedKeys(readFileSync(join(root, file), 'utf8')).filter((key) => !texts[key]));
    if (unknown.size) faults.push(`${file}: no texts for ${[...unknown].join(', ')}`);
  }
  if (faults.length) {
    console.error(`Texts:\n  ${faults.join('\n  ')}`);
    process.exitCode = 1;
  }
  if (process.argv.includes('--check')) return;

  mkdirSync(join(root, 'dist/assets/i18n'), { recursive: true });
  writeFileSync(join(root, 'dist/assets/icons.svg'), sprite());
  const keys = Object.keys(texts).sort();
  for (const language of languages) {
    const table = Object.fromEntries(keys.map((key) => [key, texts[key][language]]));
    writeFileSync(join(root, 'dist/assets/i18n', `${language}.json`), JSON.stringify(table));
  }
}

if (import.meta.main) run();
