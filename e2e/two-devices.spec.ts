import type { Page } from '@playwright/test';
import { paths } from '../protocol/wire.ts';
import { enter, openOffice } from './office.ts';
import { expect, test } from './quirewell.ts';

const state = (page: Page) => page.getByRole('banner').getByTitle('Synchronise now');

async function addCustomer(page: Page, name: string): Promise<void> {
  await page.getByRole('link', { name: 'Add a customer' }).first().click();
  await page.getByLabel('Name', { exact: true }).fill(name);
  await page.keyboard.press('Enter');
  await expect(page.getByRole('row', { name })).toBeVisible();
}

test('what is entered without a connection reaches the other device once there is one', async ({
  page,
  program,
  network,
  otherDevice,
}) => {
  const office = await openOffice(program);
  await enter(page, office);
  const home = await otherDevice();
  await enter(home, office);

  network.cut();
  await addCustomer(page, 'Lindqvist Interiors');
  await expect(state(page)).toContainText('Not in step');
  network.mend();

  await expect(state(page)).toContainText('just now', { timeout: 20_000 });

  const newest = ((await office.post(paths.changes, {}))['accountIds'] as string[]).at(-1);
  await state(home).click();
  await expect(async () => {
    await home.goto(new URL(`/accounts/${newest}/edit`, home.url()).href);
    await expect(home.getByLabel('Name', { exact: true })).toHaveValue('Lindqvist Interiors', { timeout: 1000 });
  }).toPass();
});
