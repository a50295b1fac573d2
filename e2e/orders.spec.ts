import type { SaleOrder } from '../books/records/record-types.ts';
import { balances, stored } from './ledger.ts';
import { enter, openOffice } from './office.ts';
import { expect, expectNoBarriers, test } from './quirewell.ts';
import { fillShop } from './shop.ts';

test('a sale order is written like an invoice, posts nothing, and is changed, printed and deleted', async ({
  page,
  program,
}) => {
  const office = await openOffice(program);
  await fillShop(office);
  await enter(page, office);
  const before = balances(page);

  await page.keyboard.press('Alt+O');
  await expect(page.getByLabel('Customer', { exact: true })).toBeFocused();
  await page.keyboard.type('lindq');
  await page.keyboard.press('Enter');
  const product = page.getByRole('combobox', { name: 'Product or service' });
  for (const [name, qty] of [
    ['oak', '4'],
    ['wax', '2'],
  ]) {
    await product.fill(name);
    await page.keyboard.press('Enter');
    await page.getByLabel('Quantity').fill(qty);
    await page.keyboard.press('Enter');
    await page.keyboard.press('Enter');
    await expect(product).toHaveValue('');
  }
  await expect(page.locator('app-document-totals .total')).toContainText('765.00');
  await expectNoBarriers(page);
  await page.keyboard.press('Control+S');
  await expect(page.getByText('Order SALEORD-1 saved')).toBeVisible();
  await expect(page.getByRole('article')).toContainText('Oak shelf, 120 cm');
  expect(balances(page)).toEqual(before);

  await page.getByRole('link', { name: 'Sale orders' }).first().click();
  const row = page.getByRole('row', { name: 'SALEORD-1' });
  await expect(row).toContainText('4 pcs Oak shelf, 120 cm');
  await row.click();
  await expect(page.getByRole('dialog')).toContainText('765.00');
  await page.keyboard.press('Escape');

  await page.keyboard.press('Control+E');
  await page.getByLabel('Reference').fill('PO 77');
  await page.keyboard.press('Control+S');
  await expect(page.getByRole('article')).toContainText('PO 77');
  expect(stored<SaleOrder>(page, 'saleOrder')).toMatchObject([{ saleOrderNumber: 'SALEORD-1', refNo: 'PO 77' }]);

  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  await expect(page).toHaveURL(/sale-order\/add/);
  expect(stored(page, 'saleOrder')).toEqual([]);
});
