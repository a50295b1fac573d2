import { fillShop } from './shop.ts';
import { enter, openOffice } from './office.ts';
import { expect, test } from './quirewell.ts';

test('a number that is on another record is said to be, and can still be used', async ({ page, program }) => {
  const office = await openOffice(program);
  await fillShop(office);
  await enter(page, office);
  await page.keyboard.press('Alt+S');
  await page.getByRole('button', { name: 'Change the number' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox').fill('INV-3');
  await page.keyboard.press('Enter');
  await expect(dialog.getByRole('alert')).toContainText('INV-3 is on another record already');
  await page.keyboard.press('Enter');
  await expect(dialog).toBeHidden();
  await expect(page.locator('h1')).toContainText('INV-3');
});
