import { execFile } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { ThermalPrintRequest } from '../protocol/shell.ts';
import { browserFlags } from './browser.ts';

const run = promisify(execFile);
export const sheetPath = '/sheet/';

interface Sheet {
  html: string;
  nonce: string;
}

/** Turns pages into PDF files and receipts into paper, through a browser without a window. */
export class Paper {
  private readonly browser: string | null;
  private readonly address: string;
  private readonly sheets = new Map<string, Sheet>();

  constructor(browser: string | null, address: string) {
    this.browser = browser;
    this.address = address;
  }

  /** Each page is served once, from the shell's own address, so that it finds the interface's fonts and styles. */
  take(id: string): Sheet | undefined {
    const sheet = this.sheets.get(id);
    this.sheets.delete(id);
    return sheet;
  }

  /** The page's CSS chooses the paper. */
  pdfOf(html: string): Promise<Buffer> {
    return this.print({ html, nonce: '' });
  }

  async printReceipt({ htmlContent, templateData }: ThermalPrintRequest): Promise<void> {
    if (process.platform === 'win32') throw new Error('Receipts cannot be printed from this system yet.');
    const pdf = await this.print(receipt(htmlContent, Number(templateData.thermalPrintSettings) === 2 ? 58 : 80));
    await inFolder(async (folder) => {
      const file = join(folder, 'receipt.pdf');
      await writeFile(file, pdf);
      await run('lp', ['-s', file]);
    });
  }

  private async print(sheet: Sheet): Promise<Buffer> {
    const browser = this.browser;
    if (!browser) throw new Error('No browser was found to print with.');
    const id = randomUUID();
    this.sheets.set(id, sheet);
    try {
      return await inFolder(async (folder) => {
        const file = join(folder, 'sheet.pdf');
        const flags = ['--headless', '--disable-gpu', `--user-data-dir=${folder}`, '--no-pdf-header-footer'];
        // This clock stands still while anything is being fetched: text whose font is missing would not be printed.
        flags.push('--virtual-time-budget=200');
        await run(browser, [...browserFlags, ...flags, `--print-to-pdf=${file}`, this.address + sheetPath + id], {
          timeout: 60_000,
        });
        if (this.sheets.has(id)) throw new Error('The browser did not print the page.');
        return readFile(file);
      });
    } finally {
      this.sheets.delete(id);
    }
  }
}

async function inFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'quirewell-'));
  try {
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** A roll has a width but no height: the receipt measures itself before it is printed. */
function receipt(markup: string, width: number): Sheet {
  const nonce = randomBytes(16).toString('base64');
  const html = `<!doctype html><meta charset="utf-8">
<style>
  body { margin: 0; padding: 2mm; width: ${width - 4}mm; font: 12px/1.35 monospace; }
  table { width: 100%; border-collapse: collapse; }
  img { max-width: 100%; }
</style>
<body>${markup}</body>
<script nonce="${nonce}">
  const height = Math.ceil(document.body.getBoundingClientRect().height / 96 * 25.4) + 1;
  const page = document.createElement('style');
  page.textContent = '@page { margin: 0; size: ${width}mm ' + height + 'mm }';
  document.head.append(page);
</script>`;
  return { html, nonce };
}
