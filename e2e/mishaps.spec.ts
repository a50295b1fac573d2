import { chromium, type BrowserContext, type Page } from '@playwright/test';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { paths } from '../protocol/wire.ts';
import type { Payment, Sale } from '../src/app/records/record-types.ts';
import { balances, stored } from './ledger.ts';
import { enter, openOffice } from './office.ts';
import { expect, test } from './quirewell.ts';

/** Everything is typed, and only the key that saves is still to be pressed. */
async function writeInvoice(page: Page): Promise<void> {
  await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
  await page.keyboard.press('Alt+S');
  await page.getByLabel('Customer', { exact: true }).fill('walk');
  await page.keyboard.press('Enter');
  await page.getByRole('combobox', { name: 'Product or service' }).fill('Oak shelf');
  await page.keyboard.press('Enter');
  await page.getByLabel('Rate', { exact: true }).fill('10');
  await page.getByRole('button', { name: 'Add a payment' }).click();
  await page.getByLabel('Amount', { exact: true }).fill('4');
  await page.keyboard.press('Enter');
}

/** As when the power fails, or the system ends the browser: no process of it gets to tidy up. */
async function kill(context: BrowserContext): Promise<void> {
  const session = await context.browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  const closed = context.waitForEvent('close');
  for (const { id } of processInfo) process.kill(id, 'SIGKILL');
  await closed;
}

test('when the browser dies, a saved invoice is there whole, and a half-saved one not at all', async ({ program }) => {
  const profile = mkdtempSync(join(tmpdir(), 'quirewell-profile-'));
  const open = async (): Promise<[BrowserContext, Page]> => {
    const executablePath = process.env['QUIREWELL_BROWSER'] ?? '/usr/bin/chromium';
    const context = await chromium.launchPersistentContext(profile, { executablePath });
    await context.pages()[0].goto(program.address);
    return [context, context.pages()[0]];
  };
  const expectOneInvoice = async (page: Page) => {
    await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
    expect(await balances(page)).toEqual({ 'Walk-In-Customer': 6, 'Sale Account': -10, 'Cash Account': 4 });
    expect((await stored<Sale>(page, 'sale')).map((sale) => sale.salesFormatNumber)).toEqual(['INV-1']);
    expect(await stored<Payment>(page, 'payment')).toHaveLength(1);
    expect((await stored<{ formatNameSettings: string }>(page, 'transactionNo'))[0].formatNameSettings).toContain(
      '"saleFormatNo":2',
    );
  };

  let [context, page] = await open();
  await enter(page, await openOffice(program));
  await writeInvoice(page);
  await page.keyboard.press('Control+S');
  await page.waitForURL(/viewTodayInvoices/);
  await kill(context);

  [context, page] = await open();
  await expectOneInvoice(page);
  await writeInvoice(page);
  // The window stops dead with the number taken and the invoice written, before its vouchers are.
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (...row) {
      if (this.name !== 'ledger') return put.apply(this, row);
      console.log('half-saved');
      for (;;);
    };
  });
  const halfSaved = page.waitForEvent('console', (message) => message.text() === 'half-saved');
  void page.keyboard.press('Control+S').catch(() => undefined);
  await halfSaved;
  await kill(context);

  [context, page] = await open();
  await expectOneInvoice(page);
  await context.close();
  rmSync(profile, { recursive: true, force: true });
});

test('a full disk is named, and what was typed can be saved once there is room', async ({ page, program }) => {
  const office = await openOffice(program);
  await expect(page.getByLabel('E-mail')).toBeVisible();
  const session = await page.context().newCDPSession(page);
  const { origin } = new URL(program.address);
  const leaveRoom = (quotaSize?: number) => session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });
  // The browser looks only now and then how much room there is: what it has counted on must be used up first.
  await leaveRoom(500_000);
  await enter(page, office);
  await page.getByRole('link', { name: 'Add a customer' }).first().click();
  await page.getByLabel('Name', { exact: true }).fill('Lindqvist Interiors');
  await page.evaluate(async () => {
    const opening = indexedDB.open('films');
    opening.onupgradeneeded = () => opening.result.createObjectStore('films', { autoIncrement: true });
    await new Promise((done) => (opening.onsuccess = done));
    for (let size = 2 ** 16; size > 32;) {
      const transaction = opening.result.transaction('films', 'readwrite');
      transaction.objectStore('films').put(crypto.getRandomValues(new Uint8Array(size)));
      await new Promise((done) => (transaction.oncomplete = transaction.onabort = done));
      if (transaction.error) size /= 2;
    }
    opening.result.close();
  });
  await leaveRoom(1);
  await page.keyboard.press('Enter');
  await expect(page.getByText('this computer has no room left')).toBeVisible();
  const another = await page.context().newPage();
  await another.goto(program.address);
  await expect(another.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
  await another.close();

  await leaveRoom();
  await page.getByLabel('Name', { exact: true }).press('Enter');
  await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
  const names = (await stored<{ nameOfAccount: string }>(page, 'account')).map((account) => account.nameOfAccount);
  expect(names.filter((name) => name === 'Lindqvist Interiors')).toHaveLength(1);
});

test('settings that cannot be read are said to be so, stay as they are, and can be fetched again', async ({
  page,
  program,
}) => {
  await enter(page, await openOffice(program));
  await expect(
    page
      .getByTitle('Synchronise now')
      .filter({ hasText: /In step/ })
      .first(),
  ).toBeVisible();
  await page.evaluate(async () => {
    const opening = indexedDB.open('Quirewell');
    await new Promise((done) => (opening.onsuccess = done));
    const store = opening.result.transaction('setting', 'readwrite').objectStore('setting');
    const reading = store.getAll();
    await new Promise((done) => (reading.onsuccess = done));
    const writing = store.put({ ...reading.result[0], deviceSettings: '{"country":' });
    await new Promise((done) => (writing.transaction!.oncomplete = done));
    opening.result.close();
  });
  const settings = async () => (await stored<{ deviceSettings: string }>(page, 'setting'))[0].deviceSettings;

  const server = `**/${paths.pullSettings}`;
  await page.route(server, (request) => request.abort());
  await page.goto(program.address);
  await expect(page.getByRole('heading', { name: 'Your settings on this device cannot be read' })).toBeVisible();
  const fetchSettings = page.getByRole('button', { name: 'Fetch my settings' });
  await fetchSettings.click();
  await expect(page.getByText('The server cannot be reached now')).toBeVisible();
  expect(await settings()).toBe('{"country":');

  await page.unroute(server);
  await fetchSettings.click();
  await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
  expect(await settings()).toContain('"countryName":"United States"');
});

test('books that cannot be read are said to be so, at sign-in and at the next start', async ({ page, program }) => {
  const office = await openOffice(program);
  await enter(page, office);
  await page.getByRole('button', { name: 'Maple Row Trading' }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await expect(page.getByLabel('E-mail')).toBeVisible();
  await page.addInitScript(() => {
    const { getAll } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.getAll = function (...range) {
      if (this.name === 'account') throw new DOMException('Failed to read large IndexedDB value', 'DataError');
      return getAll.apply(this, range);
    };
  });
  await page.reload();
  await page.getByLabel('E-mail').fill(office.email);
  await page.getByLabel('Password', { exact: true }).fill(office.password);
  await page.keyboard.press('Enter');
  const unreadable = page.getByText('Your books on this device cannot be read.');
  await expect(unreadable).toBeVisible();
  await page.reload();
  await expect(unreadable).toBeVisible();
});
