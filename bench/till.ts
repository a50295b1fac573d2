import { go } from '../e2e/office.ts';
import { inWindow, type Device } from './device.ts';
import { busyMeter, keyToPaint, painted } from './paint.ts';
import { median, ms, percentile } from './timing.ts';

const number = `document.querySelector('app-till-panel header .btn')?.textContent.trim()`;
const isPaying = `!!document.querySelector('app-till-payment')`;

/** A queue at the counter. */
export async function measureTill(device: Device): Promise<void> {
  await inWindow(device.program, async (page) => {
    await page.getByRole('heading', { name: 'Dashboard' }).waitFor();
    await go(page, '/sales/pos-sale-add');
    await painted(page, `!!document.querySelector('.tile') && ${number}`);
    const busyWith = await busyMeter(page);
    const taps: number[] = [];
    const sales: number[] = [];
    const places = await Promise.all([...Array(8).keys()].map((tile) => page.locator('.tile').nth(tile).boundingBox()));
    for (let round = 0; round < 5; round++) {
      for (const place of places) {
        const [x, y] = [place!.x + 20, place!.y + 20];
        await page.mouse.move(x, y);
        await page.waitForTimeout(50);
        taps.push(await busyWith(() => page.mouse.click(x, y)));
      }
      const before = await page.evaluate<string>(number);
      await page.keyboard.press('Control+S');
      await painted(page, isPaying);
      await page.keyboard.press('Enter');
      await page.waitForTimeout(100);
      sales.push(await keyToPaint(page, 'Enter', `!${isPaying} && ${number} !== '${before}'`));
    }
    const note = `median ${ms(median(taps))}`;
    await device.report('a tap at the till, until its line stands', percentile(90, taps), 16, note);
    await device.report('the last tap, until the next customer', median(sales), 100);
  });
}
