import type { Page } from '@playwright/test';
import { regular } from './business.ts';
import { begun, inWindow, type Device } from './device.ts';
import { busyMeter, keyToPaint, painted } from './paint.ts';
import { median, ms, percentile } from './timing.ts';

/** In any list, whatever it is made of. */
const rowShown = (text: string) =>
  `[...document.querySelectorAll('tbody tr, .today button')].some((row) => row.textContent.includes('${text}'))`;
const dashboard = `document.querySelector('h1')?.textContent === 'Dashboard'`;
export const hasFigures = `[...document.querySelectorAll('.figure')].some((figure) => /\\d/.test(figure.textContent))`;
const customer = `document.activeElement?.closest('app-document-head')`;
const saved = `location.pathname.includes('viewTodayInvoices')`;
const reportShown = `location.pathname.startsWith('/reports/') && !!document.querySelector('main td')`;
const number = (page: Page) => page.locator('h1 app-record-number').innerText();

/** Enters a text at once. Typed as quickly, it would be taken for a scanned code. */
export async function enterText(page: Page, text: string): Promise<void> {
  await page.keyboard.insertText(text);
  await page.keyboard.press('Enter');
}

/** Enters the customer and the lines of an invoice that has just been opened. */
async function writeInvoice(page: Page, lines: number): Promise<void> {
  await enterText(page, `Customer ${regular}`);
  for (let line = 1; line <= lines; line++) {
    await enterText(page, `Product ${line}0`);
    await page.keyboard.type('2\n\n');
  }
}

/** Answers when it is saved. */
async function newInvoice(page: Page): Promise<number> {
  await page.keyboard.press('Alt+S');
  await painted(page, customer);
  await writeInvoice(page, 1);
  await page.keyboard.press('Control+S');
  return painted(page, saved);
}

/** From the start of a window, with the program just started, to whatever people want first. */
async function measureStarts(device: Device): Promise<void> {
  const [screens, figures, invoices, lists]: number[][] = [[], [], [], []];
  for (let round = 0; round < 3; round++) {
    await inWindow(device.program, async (page, since) => {
      screens.push((await painted(page, dashboard)) - since);
      invoices.push((await newInvoice(page)) - since);
    });
    await inWindow(device.program, async (page, since) => figures.push((await painted(page, hasFigures)) - since));
    await inWindow(device.program, async (page, since) => {
      await painted(page, dashboard);
      await page.keyboard.press('Alt+Shift+S');
      lists.push((await painted(page, rowShown('INV-'))) - since);
    });
  }
  await device.report('from a window’s start to the first screen', median(screens), 1500);
  await device.report('... to the figures on it', median(figures), 2000);
  await device.report('... to a first new invoice, saved', median(invoices), 3000);
  await device.report('... to the whole invoice list', median(lists), 2000 + device.invoices / 50);
}

export async function measureScreens(device: Device): Promise<void> {
  await measureStarts(device);
  await inWindow(device.program, async (page) => {
    const measure = async (name: string, most: number, once: () => Promise<number>) => {
      const times: number[] = [];
      for (let round = 0; round < 5; round++) times.push(await once());
      await device.report(name, median(times), most);
    };
    await painted(page, dashboard);
    await measure('opening the invoice list', 150, async () => {
      await page.keyboard.press('Shift+D');
      await painted(page, dashboard);
      return keyToPaint(page, 'Alt+Shift+S', rowShown('INV-'));
    });
    await measure('filtering it', 50, async () => {
      const begun = `INV-${device.someNumbers}`;
      await page.getByRole('searchbox').fill(begun);
      await page.waitForTimeout(300);
      return keyToPaint(page, '7', `!${rowShown(`${begun}8`)} && ${rowShown(`${begun}7`)}`);
    });
    await measure('opening an editor', 100, async () => {
      await page.getByRole('link', { name: 'Dashboard' }).click();
      await painted(page, dashboard);
      return keyToPaint(page, 'Alt+S', customer);
    });

    await writeInvoice(page, 10);
    await page.waitForTimeout(500);
    const busyWith = await busyMeter(page);
    const strokes: number[] = [];
    const type = async (text: string) => {
      for (const key of text) {
        await page.waitForTimeout(60);
        strokes.push(await busyWith(() => page.keyboard.type(key)));
      }
    };
    for (let line = 11; line < 17; line++) {
      await type(`Product ${line}0\n2\n\n`);
      await page.getByLabel('Customer', { exact: true }).focus();
      await type(`Customer ${line}\n`);
    }
    await device.report('a key or a choice in an editor', percentile(95, strokes), 16, `median ${ms(median(strokes))}`);

    await page.keyboard.press('Control+S');
    await painted(page, saved);

    const opened = page.context().waitForEvent('page');
    // Not a tab: the browser hardly draws those that lie behind others.
    await page.evaluate((address) => void open(address, '', 'popup,noopener'), device.program.address);
    const other = await opened;
    await begun(other);
    await painted(other, dashboard);
    await other.keyboard.press('Alt+Shift+S');
    await painted(other, rowShown('INV-'));
    await measure('a save, until every list shows it', 100, async () => {
      await page.keyboard.press('Alt+S');
      await painted(page, customer);
      await writeInvoice(page, 1);
      return keyToPaint(page, 'Control+S', rowShown(await number(page)), [other]);
    });
    await other.getByRole('link', { name: 'Reports' }).click();
    await painted(other, reportShown);
    await measure('the same beside an open report', 100, async () => {
      await page.keyboard.press('Alt+S');
      await painted(page, customer);
      await writeInvoice(page, 1);
      return keyToPaint(page, 'Control+S', rowShown(await number(page)));
    });
  });
}
