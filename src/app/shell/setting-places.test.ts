import '@angular/compiler';
import { expect, test } from 'vitest';
import { findSettings } from './setting-places.ts';

test('finds the page of a setting, and its label if it has one', async () => {
  const names = ['settings.dateFormat', 'settings.featureSetting', 'numbering.saleFormat', 'profile.org_name'];
  expect(await findSettings(names)).toMatchObject([
    { address: '/settings/primary', labelKey: 'DATES' },
    { address: '/settings/enable-disable-feature', pageKey: 'ENABLE_DISABLE_FEATURE' },
    { address: '/settings/numbering', pageKey: 'TRANSACTION_NO_SETTING' },
    { address: '/settings/profile', labelKey: 'ORGANISATION_NAME', isText: true },
  ]);
});
