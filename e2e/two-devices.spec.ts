import type { Page } from '@playwright/test';
import { paths } from '../protocol/wire.ts';
import { enter, openOffice } from './office.ts';
import { expect, test } from './quirewell.ts';

const state = (page: Page) => page.getByRole('banner').getByTitle('Synchronise now');

async function addCustomer(page: Page, name: string): Promise<void> {
  await page.getByRole('link', { name: 'Add a customer' }).first().click();
  await page.getByLabel('Name', { exact: true }).fill(name);
  await page.keyboard.press('Enter');
  await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
}

test('what is entered without a connection reaches the other device once there is one', async ({ page, program }) => {
  const office = await openOffice(program);
  await enter(page, office);
  const home = await (await page.context().browser()!.newContext()).newPage();
  await home.goto(program.address);
  await enter(home, office);

  const server = `**/{${paths.add},${paths.changes}}`;
  await page.route(server, (request) => request.abort());
  await addCustomer(page, 'Lindqvist Interiors');
  await expect(state(page)).toContainText('Not in step');
  await page.unroute(server);

  await expect(state(page)).toContainText('just now', { timeout: 20_000 });

  const newest = ((await office.post(paths.changes, {}))['accountIds'] as string[]).at(-1);
  await state(home).click();
  await expect(async () => {
    await home.goto(new URL(`/accounts/${newest}/edit`, program.address).href);
    await expect(home.getByLabel('Name', { exact: true })).toHaveValue('Lindqvist Interiors', { timeout: 1000 });
  }).toPass();
});
