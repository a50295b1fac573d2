import { featureTitleList, shownFeatures } from '../../../books/core/features.ts';
import type { DeviceSettings } from '../../../books/core/settings.ts';
import { SRI_LANKA_COUNTRY_ID } from '../../../books/core/sri-lanka-invoice.ts';
import type { SettingsGroup } from './frame/screen.ts';

const purchases = featureTitleList().find(({ routes }) => routes === '/purchases')!.id;
const buys = (settings: DeviceSettings) => shownFeatures(settings).some(({ id }) => id === purchases);

/** The menu of the settings. The first page is the one that opens. */
export const settingsGroups: readonly SettingsGroup[] = [
  {
    titleKey: 'YOUR_BUSINESS',
    entries: [
      { address: '/settings/primary', titleKey: 'PRIMARY_SETTINGS' },
      { address: '/settings/profile', titleKey: 'USER_PROFILE' },
      { address: '/settings/numbering', titleKey: 'TRANSACTION_NO_SETTING' },
      { address: '/settings/banking-paypal.me', titleKey: 'BANKING_DETAILS_PAYPAL_ME' },
    ],
  },
  {
    titleKey: 'DOCUMENTS',
    entries: [
      { address: '/settings/invoice-theme', titleKey: 'INVOICE_THEME' },
      { address: '/settings/custom-fields', titleKey: 'MANAGE_FIELDS_IN_DOCUMENTS' },
      { address: '/settings/show-hide-fields', titleKey: 'SHOW_HIDE_FIELDS' },
      {
        address: '/settings/terms-condition',
        titleKey: 'TERMS_AND_CONDITIONS',
        isOffered: ({ fieldVisibility }) => fieldVisibility.showTermsCondition,
      },
      {
        address: '/settings/tax-invoice-setting',
        titleKey: 'TAX_INVOICE_SETTINGS',
        isOffered: ({ country }) => country.id === SRI_LANKA_COUNTRY_ID,
      },
      { address: '/settings/printer-settings', titleKey: 'PRINTER_SETTINGS' },
    ],
  },
  {
    titleKey: 'MONEY_AND_STOCK',
    entries: [
      { address: '/settings/discount-taxes', titleKey: 'DISCOUNT_AND_TAXES' },
      { address: '/settings/payments', titleKey: 'PAYMENT_TRACKING' },
      {
        address: '/settings/inventory',
        titleKey: 'INVENTORY_SETTING',
        title: 'Inventory Setting',
        screen: () => import('./inventory.ts').then((file) => file.inventorySettings),
        isOffered: buys,
      },
      { address: '/settings/product-categorization', titleKey: 'PRODUCT_CATEGORIES' },
      { address: '/settings/balance-sheet-setting', titleKey: 'BALANCE_SHEET_SETTING' },
    ],
  },
  {
    titleKey: 'THE_PROGRAM',
    entries: [
      { address: '/settings/enable-disable-feature', titleKey: 'ENABLE_DISABLE_FEATURE' },
      { address: '/settings/customize-dashboard', titleKey: 'CUSTOMIZE_DASHBOARD' },
      { address: '/settings/language', titleKey: 'LANGUAGE_SETTINGS' },
      { address: '/settings/enable-store', titleKey: 'ECOMMERCE_SETTING', tagKey: 'BETA' },
    ],
  },
  {
    titleKey: 'YOUR_DATA',
    entries: [
      { address: '/settings/merge-account/1', titleKey: 'FIX_DUPLICATE_ACCOUNT' },
      { address: '/batch-upload/client', titleKey: 'BATCH_UPLOAD' },
      { address: '/settings/reset-account', titleKey: 'RESET_DATA' },
    ],
  },
];
