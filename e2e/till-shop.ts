import type { Page } from '@playwright/test';
import { paths } from '../protocol/wire.ts';
import { newAccount } from '../books/core/accounts/accounts.ts';
import { emptyTaxForm, saleTax, taxAccount } from '../books/core/accounts/tax-accounts.ts';
import type { Office } from './office.ts';
import { inChromium } from './quirewell.ts';

const stamp = Date.now();

export const tillTax = (taxName: string, rate: number, more: object) =>
  taxAccount(
    { ...emptyTaxForm(saleTax), taxName, taxRateList: [{ taxValue: rate, isDefault: true }], ...more },
    { orgId: 0, openedOn: 0, syncFlag: 1 },
  );

const category = (productCategoryName: string) => ({
  uniqueKeyProductCategory: productCategoryName.toLowerCase(),
  productCategoryName,
  unit: 'pcs',
  unitForgedFlag: 0,
  deviceCreatedDate: stamp,
  orgId: 0,
  syncFlag: 0,
  serverUpdatedTime: 0,
  rejectedFor: 0,
});

export const tillProduct = (productName: string, rate: number, uniqueFKCategory: string, more: object = {}) => ({
  uniqueKeyProduct: productName.toLowerCase().replaceAll(' ', '-'),
  productName,
  productCode: '',
  unit: 'pcs',
  description: '',
  rate,
  purchaseRate: rate / 2,
  uniqueFKCategory,
  enable: 0,
  enableInvoice: true,
  minStockQty: 0,
  openingStockQty: 20,
  openingStockRate: rate / 2,
  createdDate: stamp - 864e5,
  deviceCreatedDate: stamp,
  device_modified_on: stamp,
  orgId: 0,
  syncFlag: 0,
  ...more,
});

/** A shop with a counter: its shelves, a tax on the whole bill, and where money can go. */
export async function fillCounter(office: Office): Promise<void> {
  await office.post(paths.add, {
    productCategoryList: ['Kitchen', 'Candles'].map(category),
    productList: [
      tillProduct('Stoneware mug', 13.5, 'kitchen', { productCode: '4006381333931' }),
      tillProduct('Linen tea towel', 11.5, 'kitchen'),
      tillProduct('Olive wood spoon', 9, 'kitchen'),
      tillProduct('चाय की केतली', 24, 'kitchen'),
      tillProduct('Beeswax candle', 6.5, 'candles'),
      tillProduct('Gift wrap', 1.25, '', { enableInvoice: false }),
    ],
    accountList: [
      {
        ...newAccount({
          accountType: 7,
          nameOfAccount: 'Northern Bank',
          orgId: 0,
          uniqueKeyOfAccount: 'northern-bank',
        }),
        deviceCreateDate: stamp + 1e6,
      },
      tillTax('Sales tax', 7, { initiallyChecked: true }),
    ],
  });
}

/** Brings back the last sale, and waits for it: until then the buttons are those of the next one. */
export async function editLast(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByRole('heading', { name: 'Edit sale' }).waitFor();
}

/**
 * Types as a scanner does: a key every 5 ms, whether the window keeps up or not. On a busy machine all but the first may
 * come late.
 */
export async function scan(page: Page, code: string, lateBy = 0): Promise<void> {
  if (!inChromium(page)) return page.keyboard.type(`${code}\n`, { delay: 0 });
  const scanner = await page.context().newCDPSession(page);
  const begun = Date.now() / 1000;
  const keys = [...code].map((text) => ({ key: text, text }));
  const enter = { key: 'Enter', text: '\r', windowsVirtualKeyCode: 13 };
  const press = async (key: (typeof keys)[number], place: number) => {
    if (place && lateBy) await page.waitForTimeout(lateBy);
    const pressed = { ...key, timestamp: begun + place * 0.005 };
    await Promise.all([
      scanner.send('Input.dispatchKeyEvent', { ...pressed, type: 'keyDown' }),
      scanner.send('Input.dispatchKeyEvent', { ...pressed, type: 'keyUp' }),
    ]);
  };
  await Promise.all([...keys, enter].map(press));
  await scanner.detach();
}
