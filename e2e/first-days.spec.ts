import { chromium, type BrowserContext, type Page } from '@playwright/test';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { stored } from './ledger.ts';
import { enter } from './office.ts';
import { Program } from './program.ts';
import { expect, test } from './quirewell.ts';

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
async function begin(page: Page, program: Program, office: typeof maple | typeof harbour): Promise<void> {
  const { country } = office;
  await signUp(page, office);
  const mails = [...program.said.matchAll(/Mail written to (.*)/g)];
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

async function addCustomer(page: Page, name: string): Promise<void> {
  await page.getByRole('link', { name: 'Add a customer' }).first().click();
  await page.getByLabel('Name', { exact: true }).fill(name);
  await page.keyboard.press('Enter');
  await expect(heading(page, 'Dashboard')).toBeVisible();
}

async function leave(page: Page, { organisation }: { organisation: string }, how: string): Promise<void> {
  await page.getByRole('button', { name: organisation }).click();
  await page.getByRole('menuitem', { name: how }).click();
}

test('two businesses begin, one works without the internet and finds its books on a second device', async ({
  browser,
}) => {
  test.slow();
  const program = await Program.prepare();
  let running = await program.start(/key=\S+\n/);
  const profile = mkdtempSync(join(tmpdir(), 'quirewell-profile-'));
  const openWindow = async (): Promise<[BrowserContext, Page]> => {
    const context = await chromium.launchPersistentContext(profile, {
      executablePath: process.env['QUIREWELL_BROWSER'] ?? '/usr/bin/chromium',
    });
    return [context, context.pages()[0]];
  };

  let [context, page] = await openWindow();
  await page.goto(program.address);
  await page.getByRole('link', { name: 'Create an account' }).click();
  await begin(page, program, maple);
  await context.close();
  running.kill('SIGTERM');
  await once(running, 'close');

  // The next day there is no internet.
  running = await program.start(/key=\S+\n/);
  [context, page] = await openWindow();
  const { baseUrl } = await (await page.request.get(new URL('/config.json', program.address).href)).json();
  await context.route(`${baseUrl}**`, (request) => request.abort('internetdisconnected'));
  await page.goto(program.address);
  await expect(heading(page, 'Dashboard')).toBeVisible();
  await addCustomer(page, 'Lindqvist Interiors');
  await context.unroute(`${baseUrl}**`);
  await expect(inStep(page)).toBeVisible({ timeout: 40_000 });

  const home = await browser.newPage();
  await home.goto(program.address);
  await enter(home, maple);
  await home.getByRole('link', { name: 'Write your first invoice' }).click();
  await home.getByLabel('Customer', { exact: true }).fill('lindq');
  await expect(home.getByRole('option', { name: 'Lindqvist Interiors' })).toBeVisible();

  await leave(page, maple, 'Sign out');
  await page.getByRole('link', { name: 'Create an account' }).click();
  await begin(page, program, harbour);
  await leave(page, harbour, 'Switch user');
  await page.getByRole('button', { name: 'Add User' }).click();
  await enter(page, maple);
  await leave(page, maple, 'Sign out');
  await expect(page.getByRole('button', { name: harbour.email, exact: true })).toBeVisible();
  expect(JSON.stringify(await stored(page, 'user')), 'No token stays behind').not.toMatch(/token/i);

  await context.close();
  running.kill('SIGTERM');
  await once(running, 'close');
  program.clean();
  rmSync(profile, { recursive: true, force: true });
});

test('the first steps read figures as they are to be written, and keep what was filled in on the way back', async ({
  page,
}) => {
  await page.getByRole('link', { name: 'Create an account' }).click();
  await signUp(page, harbour);
  await page.getByRole('link', { name: 'Set up my books' }).click();
  await next(page);
  await page.getByLabel('Figures').selectOption('1.000.000,00');
  await next(page);
  await page.getByLabel('Opening balance').fill('1.250');
  await next(page);

  await page.getByRole('button', { name: 'Add New Tax' }).first().press('Enter');
  await expect(page.getByLabel('Account Name')).toBeFocused();
  await page.keyboard.type('Sales tax');
  await page.getByRole('button', { name: 'Add a rate' }).press('Enter');
  await expect(page.getByLabel('Tax Rate')).toBeFocused();
  await page.keyboard.type('9,975');
  await page.keyboard.press('Enter');

  const back = page.getByRole('button', { name: 'Back' });
  await back.click();
  await expect(page.getByRole('listitem').filter({ hasText: '1.250,00' })).toContainText('Bank');
  await back.click();
  await page.getByRole('button', { name: 'United States' }).click();
  await page.getByRole('textbox', { name: 'Search' }).press('Enter');
  await next(page);
  await next(page);
  await expect(page.getByRole('row', { name: /Sales tax 9,975%/ })).toBeVisible();
});
