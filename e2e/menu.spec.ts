import type { Page } from '@playwright/test';
import { featureTitleList } from '../books/core/settings/features.ts';
import type { DeviceSettings } from '../books/core/settings/settings.ts';
import { paths } from '../protocol/wire.ts';
import { placeNamed, places } from '../src/app/core/places.ts';
import { enter, go, openOffice } from './office.ts';
import { expect, test } from './quirewell.ts';

const everything = (isOn: boolean): Partial<DeviceSettings> => ({
  inventoryEnable: isOn,
  invoicePaymentTracking: Number(isOn) as 0 | 1,
  featureSetting: featureTitleList().map(({ id }) => ({ widgetUniqueKey: id, isShow: isOn })) as never,
});

/** A screen or its first question has opened: it has a name, and says nothing that only programs understand. */
async function expectScreen(page: Page, what: string): Promise<void> {
  const dialog = page.getByRole('dialog');
  const main = page.getByRole('main');
  await expect(dialog.or(main.getByRole('heading')).or(main.locator('form')).first(), what).toBeVisible();
  // The question of a screen may open a moment after it.
  await expectRest(page, what);
  const isAsked = await dialog.isVisible();
  await expect(isAsked ? dialog : main, what).not.toContainText(/[A-Z]{2,}_[A-Z]/);
  if (isAsked) await page.keyboard.press('Escape');
}

/** Nothing is drawn any more, and so nothing asked, until somebody does something. */
async function expectRest(page: Page, what: string): Promise<void> {
  const drawn = () =>
    page.evaluate(async () => {
      const ask = requestAnimationFrame;
      let count = 0;
      window.requestAnimationFrame = (draw) => (count++, ask(draw));
      await new Promise((resolve) => setTimeout(resolve, 100));
      window.requestAnimationFrame = ask;
      return count;
    });
  await expect.poll(drawn, `${what} comes to rest`).toBeLessThan(3);
}

for (const isOn of [true, false]) {
  test(`nothing leads nowhere in a business with everything switched ${isOn ? 'on' : 'off'}`, async ({
    page,
    program,
  }) => {
    const office = await openOffice(program, undefined, undefined, everything(isOn));
    // Without one, its entries only ask whether there shall be one.
    await office.post(paths.onlineStore, { storeName: 'maple-row', enableDisableOnlineStoreApp: 1 });
    await enter(page, office);
    const menu = page.getByRole('navigation', { name: 'Menu', exact: true });
    /** Some screens take the place of the menu, which is folded when it comes back. */
    const openMenu = async () => {
      await go(page, '/dashboard');
      await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
      for (const group of await menu.locator('button[aria-expanded]').all()) {
        if ((await group.getAttribute('aria-expanded')) === 'false') await group.click();
      }
      await expect(menu.locator('button[aria-expanded=false]')).toHaveCount(0);
      return menu.getByRole('link').evaluateAll((all) => all.map((link) => link.getAttribute('href')!));
    };
    const links = await openMenu();
    expect(links.length).toBeGreaterThan(isOn ? 40 : 15);
    for (const [place, address] of links.entries()) {
      await openMenu();
      await menu.getByRole('link').nth(place).click();
      if (address !== '/dashboard') await expect(page, address).not.toHaveURL(/\/dashboard/);
      await expectScreen(page, address);
    }

    const isOff = page.getByText('This feature is switched off.');
    for (const { keys, address, titleKey } of places.filter((one) => one.keys)) {
      await go(page, placeNamed('DASHBOARD').address);
      await expect(page.getByRole('heading', { name: 'Dashboard' })).toBeVisible();
      await page.keyboard.press(keys!);
      await expect(async () => {
        const isThere = new URL(page.url()).pathname.startsWith(address);
        expect(isThere || (await isOff.count()) > 0, `${keys} ${titleKey}`).toBe(true);
      }).toPass();
      await expectScreen(page, titleKey);
    }

    for (const name of ['New customer, supplier or account', 'New']) {
      const opener = page.getByRole('button', { name, exact: true });
      const openItems = async () => {
        await go(page, '/dashboard');
        await opener.click();
        await expect(page.getByRole('menuitem').first()).toBeVisible();
        return page.getByRole('menuitem').count();
      };
      for (let place = 0; place < (await openItems()); place++) {
        await page.getByRole('menuitem').nth(place).click();
        await expect(page, `${name} ${place}`).toHaveURL(/add/);
        await expectScreen(page, `${name} ${place}`);
      }
      await page.keyboard.press('Escape');
    }
  });
}
