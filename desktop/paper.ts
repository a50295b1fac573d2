import { execFile, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { PrintedReceipt, ThermalPrintRequest } from '../protocol/shell.ts';
import { browserFlags } from './browser.ts';
import { BrowserPipe } from './browser-pipe.ts';
import type { Door } from './door.ts';
import { isOnPath, pausedPrinter, printerNames } from './printers.ts';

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

/** A roll has a width but no height: the receipt is measured before it is printed. */
const fitTo = (width: number) => `(() => {
  const height = Math.ceil(document.body.getBoundingClientRect().height / 96 * 25.4) + 1;
  const page = document.createElement('style');
  page.textContent = '@page { margin: 0; size: ${width}mm ' + height + 'mm }';
  document.head.append(page);
})()`;

const printAll = `new Promise((resolve) => {
  addEventListener('afterprint', resolve, { once: true });
  print();
})`;

export const sheetPath = '/sheet/';

/** What is done with a page in a browser of its own, and how that one is started. */
interface Job<Done> {
  flags: readonly string[];
  /** Fills the browser's folder before it starts. */
  prepare?: (folder: string) => Promise<void>;
  work: (pipe: BrowserPipe, page: string) => Promise<Done>;
}

/** Turns pages into PDF files and receipts into paper, through a browser that nobody sees. */
export class Paper {
  private readonly browser: string | null;
  private readonly door: Door;
  private readonly sheets = new Map<string, string>();

  constructor(browser: string | null, door: Door) {
    this.browser = browser;
    this.door = door;
  }

  /** Each page is served once, from the shell's own address, so that it finds the interface's fonts and styles. */
  take(id: string): string | undefined {
    const sheet = this.sheets.get(id);
    this.sheets.delete(id);
    return sheet;
  }

  /** The page's CSS chooses the paper. */
  pdfOf(html: string, width?: number): Promise<Buffer> {
    const work: Job<Buffer>['work'] = async (pipe, page) => {
      if (width) await pipe.ask('Runtime.evaluate', { expression: fitTo(width) }, page);
      const options = { preferCSSPageSize: true, printBackground: true };
      const { data } = await pipe.ask<{ data: string }>('Page.printToPDF', options, page);
      return Buffer.from(data, 'base64');
    };
    return this.show(html, { flags: ['--headless', '--disable-gpu'], work });
  }

  /** Prints without a question, where there is a printer for it. */
  async printReceipt({ htmlContent, templateData }: ThermalPrintRequest): Promise<PrintedReceipt> {
    const { printer: chosen, thermalPrintSettings } = templateData;
    const width = Number(thermalPrintSettings) === 2 ? 58 : 80;
    const html = receipt(htmlContent, width);
    const known = await printerNames();
    // Where there is but one, the system may not call it the usual one.
    const printer = chosen || (known?.length === 1 ? known[0] : '');
    if (!printer && known?.length === 0) return { state: 'none', printer };
    if (printer && known?.length && !known.includes(printer)) return { state: 'gone', printer };
    if (isOnPath('lp')) {
      await printFile(await this.pdfOf(html, width), printer);
      const paused = await pausedPrinter(printer).catch(() => undefined);
      return { state: paused ? 'paused' : 'printed', printer: paused ?? printer };
    }
    // The browser would make a file where it finds no printer.
    if (!printer && !known) return { state: 'none', printer };
    await this.printItself(html, width, printer);
    return { state: 'printed', printer };
  }

  /** Where no command prints, the browser does, with a profile of its own: the window's printing keeps its dialog. */
  private printItself(html: string, width: number, printer: string): Promise<void> {
    return this.show(html, {
      flags: ['--kiosk-printing', '--window-position=-32000,-32000'],
      prepare: (folder) => choosePrinter(folder, printer),
      work: async (pipe, page) => {
        await pipe.ask('Runtime.evaluate', { expression: fitTo(width) }, page);
        await pipe.ask('Runtime.evaluate', { expression: printAll, awaitPromise: true }, page);
        // It ends once the printer has everything.
        const closed = new Promise<void>((resolve) => pipe.onEnd(resolve));
        pipe.tell('Browser.close');
        await closed;
      },
    });
  }

  private async show<Done>(html: string, job: Job<Done>): Promise<Done> {
    const browser = this.browser;
    if (!browser) throw new Error('No browser was found to print with.');
    const id = randomUUID();
    this.sheets.set(id, html);
    try {
      return await inFolder((folder) => this.showIn(browser, folder, sheetPath + id, job));
    } finally {
      this.sheets.delete(id);
    }
  }

  /** The page's address stands nowhere where others could read it, and nobody can guess it. */
  private async showIn<Done>(program: string, folder: string, path: string, job: Job<Done>): Promise<Done> {
    await job.prepare?.(folder);
    const flags = [...job.flags, `--user-data-dir=${folder}`, '--remote-debugging-pipe'];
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
      const page = this.load(pipe, this.door.address + path);
      return await Promise.race([page.then((loaded) => job.work(pipe, loaded)), failed, late]);
    } finally {
      late.catch(() => {});
      browser.kill();
      await ended;
    }
  }

  private async load(pipe: BrowserPipe, address: string): Promise<string> {
    const isLoaded = new Promise<void>((resolve) => {
      pipe.onEvent = (method) => method === 'Page.loadEventFired' && resolve();
    });
    const { targetId } = await pipe.ask<{ targetId: string }>('Target.createTarget', { url: 'about:blank' });
    const page = await pipe.enter(targetId, address);
    await isLoaded;
    await pipe.ask('Runtime.evaluate', { expression: fontsAreThere, awaitPromise: true }, page);
    return page;
  }
}

/** Without its size the system lays a receipt on the printer's usual page: a short one sideways, a long one shrunk. */
function sizeOf(pdf: Buffer): string {
  const [, ...points] = /\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/.exec(pdf.toString('latin1')) ?? [];
  return `Custom.${points.map((length) => ((Number(length) / 72) * 25.4).toFixed(1)).join('x')}mm`;
}

async function printFile(pdf: Buffer, printer: string): Promise<void> {
  await inFolder(async (folder) => {
    const file = join(folder, 'receipt.pdf');
    await writeFile(file, pdf);
    const words = ['-s', file, ...(printer ? ['-d', printer] : [])];
    // A printer that takes no such size prints on what it has.
    await run('lp', [...words, '-o', `media=${sizeOf(pdf)}`]).catch(() => run('lp', words));
  });
}

/** The browser prints with the printer that it used last. */
async function choosePrinter(folder: string, id: string): Promise<void> {
  const recentDestinations = id ? [{ id, origin: 'local', account: '' }] : [];
  const appState = JSON.stringify({ version: 2, recentDestinations });
  await mkdir(join(folder, 'Default'));
  const preferences = { printing: { print_preview_sticky_settings: { appState } } };
  await writeFile(join(folder, 'Default/Preferences'), JSON.stringify(preferences));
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

/** A receipt's markup may carry its own styles. */
const receipt = (markup: string, width: number): string => `<!doctype html><meta charset="utf-8">
<style>
  body { display: flow-root; margin: 0; width: ${width}mm; font: 12px/1.35 monospace; }
  table { width: 100%; border-collapse: collapse; }
  img { max-width: 100%; }
</style>
<body>${markup}</body>`;
