import { chmodSync, copyFileSync, globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { findCups } from '../scripts/ensure-cups.ts';
import { findBrowser } from './browser.ts';
import { Paper } from './paper.ts';
import { TrialShell } from './testing.ts';
import { TrialPrinter } from '../scripts/throwaway-cups.ts';

const shell = new TrialShell();
const link = shell.link();
const fonts = join(import.meta.dirname, '../node_modules/@fontsource');
beforeAll(() => {
  for (const [font, script] of Object.entries({ inter: 'latin', 'noto-sans-devanagari': 'devanagari' })) {
    copyFileSync(
      join(fonts, font, `files/${font}-${script}-400-normal.woff2`),
      join(shell.folder, `pages/${script}.woff2`),
    );
  }
  return shell.start();
});
/** Each browser start takes a second, on a busy machine several. */
vi.setConfig({ testTimeout: 60_000 });
afterEach(() => void vi.unstubAllEnvs());
afterAll(async () => {
  await shell.stop();
  shell.clean();
});

/** Width and height of each page in millimetres. */
const sizes = (pdf: Buffer) =>
  [...pdf.toString('latin1').matchAll(/\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/g)].map(([, ...size]) =>
    size.map((points) => Math.round((Number(points) / 72) * 25.4)),
  );

test('a page becomes a PDF on the paper that it asks for, and its scripts stay text', async () => {
  const html = `<style>@page { size: A5 } p { break-before: page }</style>
    <p>One<p>Two<img src="x" onerror="document.body.innerHTML = ''"><script>document.body.innerHTML = ''</script>`;
  const pdf = Buffer.from(await link.ask('page-to-pdf', { html }), 'base64');
  expect(sizes(pdf)).toEqual([
    [148, 210],
    [148, 210],
  ]);
});

test('whoever asks for a printed page once more finds nothing', async () => {
  const take = vi.spyOn(Paper.prototype, 'take');
  const html = '<p>Anna owes 185.00<img src="?">';
  await link.ask('page-to-pdf', { html });
  expect(take.mock.results.map(({ value }) => value)).toEqual([html, undefined]);
  take.mockRestore();
});

test('no text is missing because its font comes late', async () => {
  // Each font is asked for when the one before it has come and lacks the letters.
  const files = [...Array.from({ length: 6 }, (_, place) => `latin.woff2?${place}`), 'devanagari.woff2'];
  const faces = files.map((file, place) => `@font-face { font-family: f${place}; src: url(/${file}) }`);
  const html = `<style>${faces.join('')} p { font-family: ${files.map((_, place) => `f${place}`)} }</style><p>नमस्ते`;
  const pdf = Buffer.from(await link.ask('page-to-pdf', { html }), 'base64');
  expect(pdf.toString('latin1')).toContain('NotoSansDevanagari');
});

test.skipIf(process.platform === 'win32')(
  'a receipt is as wide as its roll and as long as its text, and comes from the chosen printer',
  async () => {
    // Stands in for the system's printing command and keeps what it was given.
    const script = `#!/bin/sh\ncp "$2" '${shell.folder}/printed.pdf'\necho "$3 $4" > '${shell.folder}/printer'\n`;
    writeFileSync(join(shell.folder, 'lp'), script);
    chmodSync(join(shell.folder, 'lp'), 0o755);
    vi.stubEnv('PATH', shell.folder + delimiter + process.env['PATH']);
    const print = async (thermalPrintSettings: number, lines: number) => {
      const htmlContent = '<p>Tea 2.50'.repeat(lines);
      await link.ask('thermal-print', { htmlContent, templateData: { thermalPrintSettings, printer: 'Counter' } });
      return sizes(readFileSync(join(shell.folder, 'printed.pdf')));
    };
    const [short, long] = [await print(2, 3), await print(3, 60)];
    expect([short, long]).toEqual([[[58, expect.any(Number)]], [[80, expect.any(Number)]]]);
    expect(long[0][1] / short[0][1]).toBeGreaterThan(10);
    expect(readFileSync(join(shell.folder, 'printer'), 'utf8')).toBe('-d Counter\n');
  },
);

test.skipIf(!findCups())(
  'a real printer takes receipts as they are, says when it is paused, and is missed',
  async () => {
    const printer = new TrialPrinter();
    await printer.start();
    onTestFinished(() => printer.stop());
    vi.stubEnv('CUPS_SERVER', printer.socket);
    const print = (name: string, lines: number) =>
      link.ask('thermal-print', {
        htmlContent: '<p>Tea 2.50'.repeat(lines),
        templateData: { thermalPrintSettings: 3, printer: name },
      });
    expect(await print('Counter', 2)).toEqual({ state: 'printed', printer: 'Counter' });
    const [width, length] = await printer.printed();
    expect(width).toBe(80);
    expect(length).toBeLessThan(80);
    // Nobody has to choose the only one.
    expect(await print('', 80)).toEqual({ state: 'printed', printer: 'Counter' });
    expect((await printer.printed())[1]).toBeGreaterThan(297);
    printer.pause();
    expect(await print('Counter', 2)).toEqual({ state: 'paused', printer: 'Counter' });
    expect(await print('Old counter', 2)).toEqual({ state: 'gone', printer: 'Old counter' });
  },
);

test.skipIf(process.platform !== 'linux')('where no command prints, the browser prints without a dialog', async () => {
  // The browser's own printer makes a file among the downloads of whoever is at home here.
  const home = join(shell.folder, 'home');
  mkdirSync(join(home, 'Downloads'), { recursive: true });
  const found = findBrowser(process.env['QUIREWELL_BROWSER'] ?? null);
  const script = `#!/bin/sh\nexport PATH=/usr/bin:/bin HOME='${home}'\nexec '${found}' --ozone-platform=headless "$@"\n`;
  writeFileSync(join(shell.folder, 'browser'), script);
  chmodSync(join(shell.folder, 'browser'), 0o755);
  vi.stubEnv('PATH', '/nowhere');
  const paper = new Paper(join(shell.folder, 'browser'), shell.door);
  const receipt = { htmlContent: '<p>Tea 2.50', templateData: { thermalPrintSettings: 2, printer: 'Save as PDF' } };
  expect(await paper.printReceipt(receipt)).toMatchObject({ state: 'printed' });
  expect(globSync('**/*.pdf', { cwd: home })).toHaveLength(1);
  // Nobody wants a file in the place of a receipt.
  expect(await paper.printReceipt({ ...receipt, templateData: {} })).toMatchObject({ state: 'none' });
});
