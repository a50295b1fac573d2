import type { Page } from '@playwright/test';
import { inWindow, type Device } from './device.ts';
import { canMeasureMemory, memoryOf } from './memory.ts';
import { keyToPaint, painted } from './paint.ts';
import { enterText, hasFigures } from './screens.ts';
import { median, ms, report } from './timing.ts';

const titled = (title: string) => `document.querySelector('h1')?.textContent.trim() === '${title}'`;
/** On the page below its title, in tables and cards alike. */
const says = (text: string) => `document.querySelector('main')?.textContent.includes('${text}')`;

/** Whatever else people open: its keys, what stands there then, and the most that it may take. */
const places: [name: string, keys: string, shown: string, most: number][] = [
  ['the dashboard', 'Shift+D', `${titled('Dashboard')} && ${hasFigures}`, 300],
  ['the purchase list', 'Alt+Shift+P', says('PRCS-'), 150],
  ['the payment list', 'Alt+Shift+K', says('PAY-IN:'), 150],
  ['cash and bank', 'Alt+G', `${titled('Cash and bank')} && ${says('Carried forward')}`, 200],
  ['who owes whom', 'Alt+Shift+N', `${titled('Who owes whom')} && ${says('Customer')}`, 200],
  ['the stock list with values', 'Shift+I', `${titled('Stock on hand')} && ${says('Product 1')}`, 200],
  ['profit and loss', 'Shift+R', says('Gross'), 300],
];
const reports = ['Balance sheet', 'Trial balance'];

const slowest = (times: readonly number[]): number => Math.max(...times);

/** The slowest time counts, mostly the first: the books may have to work something out. Of saves it is the usual one. */
export async function measurePlaces(device: Device): Promise<void> {
  const scale = Math.max(1, device.invoices / 50_000);
  await inWindow(device.program, async (page) => {
    await painted(page, titled('Dashboard'));
    // Whoever has just started looks around for a moment; the books make their long lists meanwhile.
    await page.waitForTimeout(4000 * scale);
    const memory = (1 + device.invoices / 100_000) / 3;
    const say = (value: number) => `${value.toFixed(2)} GB`;
    if (canMeasureMemory)
      report('memory of the window and the books', await memoryOf(device.program, page), memory, { say });
    const measure = async (name: string, most: number, open: (page: Page) => Promise<number>, counting = slowest) => {
      const times: number[] = [];
      for (let round = 0; round < 5; round++) {
        await page.keyboard.press('Alt+Shift+I');
        await painted(page, titled('Products'));
        times.push(await open(page));
      }
      const note = `median ${ms(median(times))}, slowest ${ms(slowest(times))}`;
      await device.report(name, counting(times), most * scale, note);
    };
    for (const [name, keys, shown, most] of places)
      await measure(`opening ${name}`, most, () => keyToPaint(page, keys, shown));
    const isWhole = `[...document.querySelectorAll('.figure')].every((figure) => /\\d/.test(figure.textContent))`;
    const again = () => keyToPaint(page, 'Shift+D', `${titled('Dashboard')} && ${hasFigures} && ${isWhole}`);
    await measure('coming back to the dashboard', 100, again, median);
    await measure('filtering the purchase list', 50, async () => {
      await page.keyboard.press('Alt+Shift+P');
      const begun = `PRCS-${device.someNumbers}`;
      await page.getByRole('searchbox').fill(begun);
      await page.waitForTimeout(300);
      return keyToPaint(page, '7', `!${says(`${begun}8`)} && ${says(`${begun}7`)}`);
    });
    const saveBill = async () => {
      await page.keyboard.press('Alt+P');
      await painted(page, `document.activeElement?.closest('app-document-head')`);
      await enterText(page, 'Supplier 4');
      await enterText(page, 'Product 10');
      await page.keyboard.type('2\n\n');
      return keyToPaint(page, 'Control+S', `location.pathname.includes('viewTodayInvoices') && ${says('PRCS-')}`);
    };
    await measure('saving a bill, until its list shows it', 100, saveBill, median);
    await measure('opening the list of overdue invoices', 100, async () => {
      await page.keyboard.press('Alt+Shift+S');
      await page.getByRole('link', { name: 'Overdue', exact: false }).first().focus();
      return keyToPaint(page, 'Enter', `${titled('Overdue invoices')} && ${says('INV')}`);
    });
    await measure('opening the busiest ledger', 200, async () => {
      await page.keyboard.press('Alt+G');
      await page
        .getByRole('row', { name: /^Bank Account/ })
        .last()
        .focus();
      return keyToPaint(page, 'Enter', says('PAY-IN:'));
    });
    for (const title of reports) {
      await measure(`opening the ${title.toLowerCase()}`, 300, async () => {
        await page.keyboard.press('Shift+R');
        // Reports open where one was.
        await page.getByRole('link', { name: 'Profit and loss' }).click();
        await painted(page, titled('Profit and loss'));
        await page.getByRole('link', { name: title, exact: true }).focus();
        return keyToPaint(page, 'Enter', `${titled(title)} && ${says('otal')}`);
      });
    }
  });
}
