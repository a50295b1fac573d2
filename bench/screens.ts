import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { build } from 'esbuild';
import { enter, openOffice } from '../e2e/office.ts';
import { Program } from '../e2e/program.ts';
import { median, ms, type Measure } from './timing.ts';

declare global {
  var fillWindow: (orgId: number) => Promise<void>;
  var timeOfGetAll: () => Promise<number>;
}

/** From the key press to the frame that shows what was asked for. */
async function keyToPaint(page: Page, keys: string, isThere: string): Promise<number> {
  const painted = await page.evaluateHandle((condition) => {
    const there = new Function(`return ${condition}`);
    const time = new Promise<number>((resolve, reject) => {
      let pressed = 0;
      setTimeout(() => reject(new Error(`Never painted: ${condition}`)), 10_000);
      addEventListener('keydown', (event) => (pressed ||= event.timeStamp), { capture: true });
      const look = () => {
        if (!pressed || !there()) return void requestAnimationFrame(look);
        // The frame after this one is the first that people can see.
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - pressed)));
      };
      look();
    });
    return { time };
  }, isThere);
  await page.keyboard.press(keys);
  return painted.evaluate(({ time }) => time);
}

/** The screens of a business of ten years, held against one bare read of its invoices. */
export async function measureScreens(executablePath: string): Promise<Measure[]> {
  const program = await Program.prepare();
  const running = await program.start(/key=\S+\n/);
  const profile = await mkdtemp(join(tmpdir(), 'quirewell-bench-'));
  const context = await chromium.launchPersistentContext(profile, {
    executablePath,
    viewport: { width: 1440, height: 900 },
  });
  try {
    context.setDefaultTimeout(30_000);
    const page = context.pages()[0];
    await page.goto(program.address);
    await enter(page, await openOffice(program));
    const { outputFiles } = await build({ entryPoints: ['bench/fill.ts'], bundle: true, write: false, format: 'iife' });
    await page.evaluate(outputFiles[0].text);
    const orgId = await page.evaluate(() => JSON.parse(sessionStorage['QWB_LOGGED_IN_USER']).user.orgId as number);
    await page.evaluate((id) => fillWindow(id), orgId);
    await page.reload();
    await page.getByRole('heading', { name: 'Dashboard' }).waitFor({ timeout: 120_000 });
    await page.evaluate(outputFiles[0].text);
    // The worker reads the books after the window has them.
    await page.waitForTimeout(15_000);
    const bare = await page.evaluate(() => timeOfGetAll());

    const rowShown = (text: string) =>
      `[...document.querySelectorAll('[role=row], tr')].some((row) => row.textContent.includes('${text}'))`;
    const measures: Measure[] = [];
    const measure = async (name: string, share: number, once: () => Promise<number>) => {
      const times: number[] = [];
      for (let round = 0; round < 5; round++) times.push(await once());
      const time = median(times);
      measures.push({
        name,
        ratio: time / bare,
        bound: share,
        detail: `${ms(time)} / ${ms(bare)}; first ${ms(times[0])}`,
      });
    };

    await measure('opening the invoices / getAll', 0.1, async () => {
      await page.keyboard.press('Shift+D');
      await page.getByRole('heading', { name: 'Dashboard' }).waitFor();
      return keyToPaint(page, 'Alt+Shift+S', rowShown('INV-50000'));
    });
    await measure('filtering the invoices / getAll', 0.1, async () => {
      await page.getByRole('searchbox').fill('');
      await page.waitForTimeout(500);
      await page.getByRole('searchbox').fill('INV-4217');
      return keyToPaint(page, '3', rowShown('INV-42173'));
    });
    const customer = `document.activeElement?.closest('app-document-head') && document.querySelector('h1')`;
    await measure('opening the editor / getAll', 0.1, async () => {
      await page.getByRole('link', { name: 'Dashboard' }).click();
      await page.getByRole('heading', { name: 'Dashboard' }).waitFor();
      return keyToPaint(page, 'Alt+S', customer);
    });
    await measure('saving an invoice / getAll', 0.2, async () => {
      await page.keyboard.press('Alt+S');
      const enterInto = async (label: string, text: string) => {
        await page.getByLabel(label, { exact: true }).fill(text);
        await page.keyboard.press('Enter');
      };
      await enterInto('Customer', 'Customer 77');
      await enterInto('Product or service', 'Product 9');
      await enterInto('Quantity', '2');
      return keyToPaint(
        page,
        'Control+S',
        `location.pathname.includes('viewTodayInvoices') && ${rowShown('Product 9')}`,
      );
    });
    return measures;
  } finally {
    await context.close();
    running.kill('SIGTERM');
    await once(running, 'close');
    program.clean();
    await rm(profile, { recursive: true, force: true });
  }
}
