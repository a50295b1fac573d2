import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setImmediate as otherWork } from 'node:timers/promises';
import { chromium, type Page } from '@playwright/test';
import { stampOf } from '../books/core/days/days.ts';
import { StoredBooks } from '../books/store/stored-books.ts';
import { choose } from '../books/store/choices.ts';
import { findBrowser } from '../desktop/browser.ts';
import { enter, openOffice } from '../e2e/office.ts';
import type { Program } from '../e2e/program.ts';
import { business, firstDay } from './business.ts';
import { followKeys } from './paint.ts';
import { median, now, report, timed } from './timing.ts';

/** What a bare read of one invoice takes on a quiet machine, in milliseconds. */
const quietRead = 0.0031;

/** A device whose books hold ten years of business, as if they had come from the server. */
export class Device {
  readonly program: Program;
  readonly invoices: number;
  readonly orgId: number;

  private constructor(program: Program, invoices: number) {
    this.program = program;
    this.invoices = invoices;
    const signedIn = readFileSync(join(program.folder, 'books/signed-in.json'), 'utf8');
    this.orgId = JSON.parse(signedIn).login.user.orgId;
  }

  static async prepare(program: Program, invoices: number): Promise<Device> {
    await inWindow(program, async (page) => enter(page, await openOffice(program)));
    const device = new Device(program, invoices);
    await device.fill();
    return device;
  }

  /** The file with its books. */
  get path(): string {
    return join(this.program.folder, `books/${this.orgId}.db`);
  }

  /** With which the numbers of some documents begin; the next figure tells those apart. */
  get someNumbers(): number {
    return Math.min(421, Math.floor(this.invoices / 10) - 1);
  }

  /** `most` holds on a quiet machine. Elsewhere a bare read of all invoices tells how much longer everything takes. */
  async report(name: string, time: number, most: number, note?: string): Promise<void> {
    // Ctrl+C, for example, is heard between two pieces of work only.
    await otherWork();
    const file = new DatabaseSync(this.path, { readOnly: true });
    const sales = file.prepare('SELECT * FROM sale');
    const readAll = () => {
      const rows = sales.iterate();
      while (!rows.next().done);
    };
    const times: number[] = [];
    for (let round = 0; round < 5; round++) times.push(await timed(readAll));
    file.close();
    report(name, time, (most * median(times)) / (quietRead * this.invoices), { note });
  }

  private async fill(): Promise<void> {
    const books = new StoredBooks(this.path, this.orgId);
    // What lies before the books begin is not shown.
    choose(books, { settings: { bookKeepingStartDate: stampOf(firstDay), inventoryEnable: true } });
    const next = this.invoices + 1;
    choose(books, { numbering: { saleFormatNo: next, purchaseFormatNo: next, paymentReceiveFormatNo: next } });
    for (const { store, rows } of business(this.orgId, this.invoices)) {
      books.write((draft) => draft.upsert([[store, rows]]), { outlivesPowerCut: false });
      await otherWork();
    }
    // As at every start of the program.
    while (books.facts.closeYear());
    books.close();
  }
}

/** The address with the key leads on to the page itself. */
export const begun = (page: Page): Promise<void> =>
  page.waitForURL(({ protocol, pathname }) => protocol === 'http:' && pathname !== '/', { waitUntil: 'commit' });

/**
 * Starts the program, and then a window with it, for as long as `work` goes on. `since` is when the window opened; how
 * long the browser needed before that is not ours.
 */
export async function inWindow<Answer>(
  program: Program,
  work: (page: Page, since: number) => Promise<Answer>,
): Promise<Answer> {
  const running = await program.start(/key=\S+\n/);
  const context = await chromium.launchPersistentContext(join(program.folder, 'window'), {
    executablePath: findBrowser(process.env['QUIREWELL_BROWSER'] ?? null)!,
    viewport: { width: 1440, height: 900 },
    // When a screen shows its next picture is not ours, either.
    args: ['--disable-frame-rate-limit', '--disable-gpu-vsync'],
  });
  try {
    context.setDefaultTimeout(60_000);
    await context.addInitScript(followKeys);
    const [page] = context.pages();
    page.on('pageerror', (error) => console.error(error));
    const since = now();
    await page.goto(program.address, { waitUntil: 'commit' });
    await begun(page);
    return await work(page, since);
  } finally {
    await context.close();
    running.kill('SIGTERM');
    await once(running, 'close');
  }
}
