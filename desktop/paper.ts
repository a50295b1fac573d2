import { execFile, spawn } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { ThermalPrintRequest } from '../protocol/shell.ts';
import { browserFlags } from './browser.ts';
import { BrowserPipe } from './browser-pipe.ts';
import type { Door } from './door.ts';

const run = promisify(execFile);
const longest = 60_000;

/** Some are only asked for when the one before has come and lacks the letters. */
const fontsAreThere = `(async () => {
  for (let calm = 0; calm < 3; calm++) {
    document.body.offsetHeight;
    if (document.fonts.status === 'loading') calm = 0;
    await document.fonts.ready;
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
})()`;

export const sheetPath = '/sheet/';

interface Sheet {
  html: string;
  nonce: string;
}

/** Turns pages into PDF files and receipts into paper, through a browser without a window. */
export class Paper {
  private readonly browser: string | null;
  private readonly door: Door;
  private readonly sheets = new Map<string, Sheet>();

  constructor(browser: string | null, door: Door) {
    this.browser = browser;
    this.door = door;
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
      return await inFolder((folder) => this.printIn(browser, folder, sheetPath + id));
    } finally {
      this.sheets.delete(id);
    }
  }

  /** The page's address stands nowhere where others could read it, and nobody can guess it. */
  private async printIn(program: string, folder: string, path: string): Promise<Buffer> {
    const flags = ['--headless', '--disable-gpu', `--user-data-dir=${folder}`, '--remote-debugging-pipe'];
    const browser = spawn(program, [...browserFlags, ...flags], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    });
    const ended = new Promise((resolve) => browser.once('close', resolve));
    const failed = new Promise<never>((_, reject) => browser.once('error', reject));
    const late = wait(longest, undefined, { ref: false }).then(() =>
      Promise.reject(new Error('Printing took too long.')),
    );
    const pipe = new BrowserPipe(browser);
    try {
      return await Promise.race([this.pdfFrom(pipe, this.door.address + path), failed, late]);
    } finally {
      late.catch(() => {});
      browser.kill();
      await ended;
    }
  }

  private async pdfFrom(pipe: BrowserPipe, address: string): Promise<Buffer> {
    const isLoaded = new Promise<void>((resolve) => {
      pipe.onEvent = (method) => method === 'Page.loadEventFired' && resolve();
    });
    const { targetId } = await pipe.ask<{ targetId: string }>('Target.createTarget', { url: 'about:blank' });
    const page = await pipe.enter(targetId, address);
    await isLoaded;
    await pipe.ask('Runtime.evaluate', { expression: fontsAreThere, awaitPromise: true }, page);
    const options = { preferCSSPageSize: true, printBackground: true };
    const { data } = await pipe.ask<{ data: string }>('Page.printToPDF', options, page);
    return Buffer.from(data, 'base64');
  }
}

async function inFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'quirewell-'));
  try {
    return await work(folder);
  } finally {
    // What is done is done, also when a virus scanner keeps the folder.
    await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(console.error);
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
