import type { Page } from '@playwright/test';
import { inWindow, type Device } from './device.ts';
import { keyToPaint, painted } from './paint.ts';
import { median, ms } from './timing.ts';

const titled = (title: string) => `document.querySelector('h1')?.textContent.trim() === '${title}'`;
/** On the page below its title, in tables and cards alike. */
const says = (text: string) => `document.querySelector('main')?.textContent.includes('${text}')`;
const hasFigures = `[...document.querySelectorAll('.figure')].some((figure) => /\\d/.test(figure.textContent))`;

/** Whatever else people open: its keys, what stands there then, and the most that it may take. */
const places: [name: string, keys: string, shown: string, most: number][] = [
  ['the dashboard', 'Shift+D', `${titled('Dashboard')} && ${hasFigures}`, 300],
  ['the purchase list', 'Alt+Shift+P', says('PRCS-'), 100],
  ['the payment list', 'Alt+Shift+K', says('PAY-IN:'), 100],
  ['cash and bank', 'Alt+G', `${titled('Cash and bank')} && ${says('Carried forward')}`, 200],
  ['who owes whom', 'Alt+Shift+N', `${titled('Who owes whom')} && ${says('Customer')}`, 200],
  ['the stock list with values', 'Shift+I', `${titled('Stock on hand')} && ${says('Product 1')}`, 200],
  ['profit and loss', 'Shift+R', says('Gross'), 300],
];
const reports = ['Balance sheet', 'Trial balance'];

/** Their first time counts as well: the books may have to work something out. */
export async function measurePlaces(device: Device): Promise<void> {
  const scale = Math.max(1, device.invoices / 50_000);
  await inWindow(device.program, async (page) => {
    await painted(page, titled('Dashboard'));
    const measure = async (name: string, most: number, open: (page: Page) => Promise<number>) => {
      const times: number[] = [];
      for (let round = 0; round < 5; round++) {
        await page.keyboard.press('Alt+Shift+I');
        await painted(page, titled('Products'));
        times.push(await open(page));
      }
      await device.report(`opening ${name}`, median(times), most * scale, `the first time ${ms(times[0])}`);
    };
    for (const [name, keys, shown, most] of places) await measure(name, most, () => keyToPaint(page, keys, shown));
    await measure('the busiest ledger', 200, async () => {
      await page.keyboard.press('Alt+G');
      await page
        .getByRole('row', { name: /^Bank Account/ })
        .last()
        .focus();
      return keyToPaint(page, 'Enter', says('PAY-IN:'));
    });
    for (const title of reports) {
      await measure(title.toLowerCase(), 300, async () => {
        await page.keyboard.press('Shift+R');
        await page.getByRole('link', { name: title }).focus();
        return keyToPaint(page, 'Enter', `${titled(title)} && ${says('otal')}`);
      });
    }
  });
}
