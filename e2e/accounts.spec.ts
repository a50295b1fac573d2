import { paths } from '../protocol/wire.ts';
import { newAccount, newOpeningBalance, type Account } from '../books/core/accounts.ts';
import { stampOf, today } from '../books/core/days.ts';
import { balances, stored } from './ledger.ts';
import { enter, openOffice } from './office.ts';
import { expect, expectNoBarriers, test } from './quirewell.ts';
import { fillShop } from './shop.ts';

const tax = (uniqueKeyOfAccount: string, nameOfAccount: string, taxType: 1 | 2, openingBalance: number) => ({
  ...newAccount({ accountType: 8, nameOfAccount, orgId: 0, uniqueKeyOfAccount }),
  taxDetailEntity: { taxType, taxCredit: taxType === 2, defaultTaxes: '[]' },
  accountOpeningBalance: newOpeningBalance({
    uniqueKeyAccountEntity: uniqueKeyOfAccount,
    openingBalance,
    crDrType: taxType === 1 ? 2 : 1,
    createDate: stampOf(today()),
  }),
});

test('from an account to its ledger, to a voucher, and back without it', async ({ page, program }) => {
  const office = await openOffice(program);
  await fillShop(office);
  await enter(page, office);

  await page.keyboard.press('Alt+G');
  await page.getByRole('row', { name: /^Till/ }).click();
  const ledger = page.getByRole('grid', { name: 'Till' });
  await expect(ledger.getByRole('row').nth(1)).toContainText('Brought forward');
  await expect(ledger.getByRole('row').last()).toContainText('Carried forward');
  await expectNoBarriers(page);
  const paid = ledger.getByRole('row', { name: /PAY-sale-2/ });

  await paid.click();
  const voucher = page.getByRole('dialog', { name: 'Payment Received PAY-sale-2' });
  await expect(voucher.getByRole('row', { name: /Till/ })).toContainText('3.00');
  await page.keyboard.press('Delete');
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  await expect(paid).toHaveCount(0);
  expect(balances(page)['Till'], 'What came in is what went out, but for this payment').toBe(-3);

  // All that can go goes at once; a bill stays for what was returned of it, and here nothing was.
  await ledger.getByLabel('Select all').check();
  await page.getByRole('button', { name: /Delete selected/ }).click();
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  await expect(ledger.getByRole('row')).toHaveCount(3);
  expect(balances(page)['Till']).toBeUndefined();
});

test('two customers become one, an expense changes its kind, and taxes are settled', async ({ page, program }) => {
  const office = await openOffice(program);
  await fillShop(office);
  const rent = newAccount({ accountType: 5, nameOfAccount: 'Rent', orgId: 0, uniqueKeyOfAccount: 'rent' });
  const taxes = [tax('on-sales', 'VAT on sales', 1, 90), tax('on-purchases', 'VAT on purchases', 2, 40)];
  await office.post(paths.add, { accountList: [rent, ...taxes] });
  await enter(page, office);
  const go = (address: string) => page.goto(new URL(address, program.address).href);

  const before = balances(page);
  await go('/accounts/harbour-cafe/mergeAccount?accountKey=green-lane-school');
  await expect(page.getByLabel('Opening balance', { exact: true })).toHaveValue('180.00');
  await page.getByRole('button', { name: 'Merge' }).click();
  await expect(page.getByRole('heading', { name: 'Accounts' })).toBeVisible();
  const { 'Harbour Cafe': cafe, 'Green Lane School': school, ...others } = before;
  expect(balances(page)).toEqual({ ...others, 'Harbour Cafe': cafe + school });

  await page.getByLabel('Search accounts').fill('rent');
  await page.getByRole('row', { name: /^Rent/ }).click();
  await page.getByRole('button', { name: 'Actions' }).click();
  await page.getByRole('menuitem', { name: 'Make it an indirect expense' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('row', { name: 'Indirect Expenses' })).toBeVisible();
  expect(stored<Account>(page, 'account').find(({ nameOfAccount }) => nameOfAccount === 'Rent')?.accountType).toBe(9);

  await go('/accounts/tax-account');
  await page.getByRole('button', { name: 'Settle taxes' }).click();
  await page.getByRole('menuitem', { name: 'Claim tax on purchases' }).click();
  const amounts = page.getByLabel('Amount');
  await page.getByLabel('Tax on purchases that you claim').last().fill('VAT on purchases');
  await amounts.first().fill('40');
  await page.getByLabel('Tax on sales that it pays').last().fill('VAT on sales');
  await amounts.last().fill('45');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByRole('alert')).toHaveText('Both sides must come to the same amount.');
  await amounts.last().fill('40');
  await expectNoBarriers(page);
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByRole('row', { name: /VAT on purchases/ })).toContainText('0.00');

  await page.getByRole('button', { name: 'Settle taxes' }).click();
  await page.getByRole('menuitem', { name: /paid to the authority/ }).click();
  await page.getByLabel('Tax', { exact: true }).last().fill('VAT on sales');
  await amounts.fill('50');
  await page.getByLabel('Cash/Bank').last().fill('Northern Bank');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByRole('row', { name: /VAT on sales/ })).toContainText('0.00');
  expect(balances(page)).toMatchObject({ 'VAT on sales': 90, 'VAT on purchases': -40, 'Northern Bank': -50 });
});
