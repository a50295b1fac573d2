import type { Page } from '@playwright/test';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { OfficeServer } from './network.ts';
import { addCustomer, enter } from './office.ts';
import { Program } from './program.ts';
import { close, expect, test } from './quirewell.ts';

const maple = {
  organisation: 'Maple Row Trading',
  email: 'owner@maplerow.example',
  password: 'abacus',
  country: 'India',
};
const harbour = { organisation: 'Harbour Cafe', email: 'cafe@harbour.example', password: 'espresso', country: null };

const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true });
const inStep = (page: Page) =>
  page
    .getByTitle('Synchronise now')
    .filter({ hasText: /In step/ })
    .first();
const next = (page: Page) => page.getByRole('button', { name: 'Next' }).click();

async function signUp(page: Page, { organisation, email, password }: typeof maple | typeof harbour): Promise<void> {
  await page.getByLabel('Organisation name').fill(organisation);
  await page.getByLabel('E-mail').fill(email);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.getByLabel('Password again').fill(password);
  await page.keyboard.press('Enter');
  await page.getByRole('link', { name: 'Set up my books' }).waitFor();
}

/** From the sign-up form to the dashboard, with the address verified by the link in the mail. */
async function begin(page: Page, server: OfficeServer, office: typeof maple | typeof harbour): Promise<void> {
  const { country } = office;
  await signUp(page, office);
  const mails = [...server.said.matchAll(/Mail written to (.*)/g)];
  await page.request.get(/http\S+/.exec(readFileSync(mails.at(-1)![1], 'utf8'))![0]);
  await page.getByRole('link', { name: 'Set up my books' }).click();
  await next(page);
  if (country) {
    await page.getByRole('button', { name: 'United States' }).click();
    await page.getByRole('textbox', { name: 'Search' }).fill(country);
    await page.keyboard.press('Enter');
    await page.getByRole('button', { name: 'Yes' }).click();
  }
  await next(page);
  await next(page);
  await page.getByRole('button', { name: 'Skip the rest' }).click();
  await expect(heading(page, 'Dashboard')).toBeVisible();
  await expect(inStep(page)).toBeVisible();
}

async function leave(page: Page, { organisation }: { organisation: string }, how: string): Promise<void> {
  await page.getByRole('button', { name: organisation }).click();
  await page.getByRole('menuitem', { name: how }).click();
}

test('two businesses begin, one works without the internet and finds its books on a second device', async ({
  browser,
  server,
  network,
  otherDevice,
}) => {
  test.slow();
  const program = await Program.prepare({ QUIREWELL_SERVER: network.address });
  let running = await program.start(/key=\S+\n/);
  let page = await browser.newPage();
  await page.goto(program.address);
  await page.getByRole('link', { name: 'Create an account' }).click();
  await begin(page, server, maple);
  await close(page.context());
  running.kill('SIGTERM');
  await once(running, 'close');

  // The next day there is no internet.
  network.cut();
  running = await program.start(/key=\S+\n/);
  page = await browser.newPage();
  await page.goto(program.address);
  await expect(heading(page, 'Dashboard')).toBeVisible();
  await addCustomer(page, 'Lindqvist Interiors');
  network.mend();
  await expect(inStep(page)).toBeVisible({ timeout: 60_000 });

  const home = await otherDevice();
  await enter(home, maple);
  await home.getByRole('link', { name: 'Write your first invoice' }).click();
  await home.getByLabel('Customer', { exact: true }).fill('lindq');
  await expect(home.getByRole('option', { name: 'Lindqvist Interiors' })).toBeVisible();

  await leave(page, maple, 'Sign out');
  await page.getByRole('link', { name: 'Create an account' }).click();
  await begin(page, server, harbour);
  await leave(page, harbour, 'Switch user');
  await page.getByRole('button', { name: 'Add another account' }).click();
  await enter(page, maple);
  await leave(page, maple, 'Sign out');
  await expect(page.getByRole('button', { name: harbour.email, exact: true })).toBeVisible();
  const kept = readFileSync(join(program.folder, 'books/signed-in.json'), 'utf8');
  expect(kept, 'No token stays behind').not.toMatch(/token/i);

  await close(page.context());
  running.kill('SIGTERM');
  await once(running, 'close');
  program.clean();
});

test('the first steps read figures as they are to be written, and keep what was filled in on the way back', async ({
  page,
}) => {
  await page.getByRole('link', { name: 'Create an account' }).click();
  await signUp(page, harbour);
  await page.getByRole('link', { name: 'Set up my books' }).click();
  // With the focus nowhere, too, the button is pressed by the key that it shows.
  await page.getByText('This appears at the top of your invoices').click();
  await page.keyboard.press('Enter');
  await page.getByLabel('Figures').selectOption('1.000.000,00');
  await next(page);
  await page.getByLabel('Opening balance').fill('1.250');
  await next(page);

  await page.getByRole('button', { name: 'Add a tax' }).first().press('Enter');
  await expect(page.getByLabel('Name', { exact: true })).toBeFocused();
  await page.keyboard.type('Sales tax');
  await page.getByRole('button', { name: 'Add a rate' }).press('Enter');
  await expect(page.getByLabel('Tax Rate')).toBeFocused();
  await page.keyboard.type('9,975 %');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Next' }), 'Enter adds one more').toHaveAccessibleName('Next');
  await page.getByRole('button', { name: 'Add a tax' }).last().press('Enter');
  await expect(page.getByLabel('Name', { exact: true })).toBeFocused();
  await page.keyboard.type('Sales tax');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('textbox', { name: 'Name' })).toHaveValue('Sales tax on purchases');
  await page.keyboard.type('Input tax');
  await page.getByRole('heading', { name: 'Tax', exact: true }).click();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('row', { name: /^Input tax/ })).toBeVisible();
  // Past the tax's own two buttons: nobody skips the rest or goes back by a slip.
  for (const key of ['Tab', 'Tab', 'Tab', 'Space']) await page.keyboard.press(key);
  await expect(page.getByLabel('Rent')).toBeFocused();

  const back = page.getByRole('button', { name: 'Back' });
  await back.click();
  await back.click();
  await expect(page.getByRole('listitem').filter({ hasText: '1.250,00' })).toContainText('Bank');
  await back.click();
  await page.getByRole('button', { name: 'United States' }).click();
  await page.getByRole('textbox', { name: 'Search' }).press('Enter');
  await next(page);
  await next(page);
  await expect(page.getByRole('row', { name: /Sales tax 9,975\s%/ })).toBeVisible();
});
