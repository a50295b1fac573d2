import { inject } from '@angular/core';
import { featureTitleList, shownFeatures } from '../../../books/core/settings/features.ts';
import type { DeviceSettings } from '../../../books/core/settings/settings.ts';
import { SRI_LANKA_COUNTRY_ID } from '../../../books/core/settings/sri-lanka-invoice.ts';
import type { SettingsGroup } from './frame/screen.ts';
import { PasswordMail } from './password-mail.ts';

const purchases = featureTitleList().find(({ routes }) => routes === '/purchases')!.id;
const buys = (settings: DeviceSettings) => shownFeatures(settings).some(({ id }) => id === purchases);

export const namesakes = () => import('./duplicates/duplicate-names.ts').then((file) => file.DuplicateNames);

/** The menu of the settings. The first page is the one that opens. */
export const settingsGroups: readonly SettingsGroup[] = [
  {
    titleKey: 'YOUR_BUSINESS',
    entries: [
      {
        address: '/settings/primary',
        titleKey: 'PRIMARY_SETTINGS',
        title: 'Primary Settings',
        screen: () => import('./primary/primary.ts').then((file) => file.primarySettings),
      },
      {
        address: '/settings/profile',
        titleKey: 'USER_PROFILE',
        wordKeys: ['FIND_PROFILE'],
        title: 'Profile',
        screen: () => import('./profile/profile.ts').then((file) => file.profileSettings),
      },
      {
        address: '/settings/numbering',
        titleKey: 'TRANSACTION_NO_SETTING',
        wordKeys: ['FIND_SERIES'],
        title: 'Transaction Number Settings',
        screen: () => import('./numbering/numbering.ts').then((file) => file.numberingSettings),
      },
      {
        address: '/settings/banking-paypal.me',
        titleKey: 'BANKING_DETAILS_PAYPAL_ME',
        wordKeys: ['FIND_BANK'],
        title: 'Banking & Paypal.Me',
        screen: () => import('./paper/banking.ts').then((file) => file.bankingSettings),
      },
    ],
  },
  {
    titleKey: 'DOCUMENTS',
    entries: [
      {
        address: '/settings/invoice-theme',
        titleKey: 'INVOICE_THEME',
        wordKeys: ['FIND_THEME'],
        title: 'Invoice Theme Settings',
        screen: () => import('./paper/look.ts').then((file) => file.lookSettings),
      },
      {
        address: '/settings/custom-fields',
        titleKey: 'MANAGE_FIELDS_IN_DOCUMENTS',
        wordKeys: ['FIND_LABELS'],
        title: 'Custom Field',
        screen: () => import('./paper/labels.ts').then((file) => file.labelSettings),
      },
      {
        address: '/settings/show-hide-fields',
        titleKey: 'SHOW_HIDE_FIELDS',
        wordKeys: ['FIND_SHOWN', 'FIND_HEADER_FOOTER'],
        title: 'Show / Hide Fields',
        screen: () => import('./visibility.ts').then((file) => file.visibilitySettings),
      },
      {
        address: '/settings/terms-condition',
        titleKey: 'TERMS_AND_CONDITIONS',
        wordKeys: ['FIND_TERMS'],
        title: 'Terms and Conditions',
        component: () => import('./terms/terms-page.ts').then((file) => file.TermsPage),
        isOffered: ({ fieldVisibility }) => fieldVisibility.showTermsCondition,
      },
      {
        address: '/settings/tax-invoice-setting',
        titleKey: 'TAX_INVOICE_SETTINGS',
        wordKeys: ['FIND_TAX_INVOICE'],
        title: 'Tax Invoice Settings',
        screen: () => import('./paper/tax-invoice.ts').then((file) => file.taxInvoiceSettings),
        isOffered: ({ country }) => country.id === SRI_LANKA_COUNTRY_ID,
      },
      {
        address: '/settings/printer-settings',
        titleKey: 'PRINTER_SETTINGS',
        wordKeys: ['FIND_PRINTER'],
        title: 'Printer Settings',
        screen: () => import('./printing/printer.ts').then((file) => file.printerSettings),
      },
      {
        address: '/settings/thermal-printer-settings',
        titleKey: 'REVIEW_THERMAL_PRINTER_SETTINGS',
        wordKeys: ['FIND_RECEIPT'],
        title: 'Thermal Printer Settings',
        screen: () => import('./printing/receipt-layout.ts').then((file) => file.receiptLayoutSettings),
      },
    ],
  },
  {
    titleKey: 'MONEY_AND_STOCK',
    entries: [
      {
        address: '/settings/discount-taxes',
        titleKey: 'DISCOUNT_AND_TAXES',
        wordKeys: ['TAX', 'FIND_TAXES', 'FIND_DISCOUNT'],
        title: 'Discount and Taxes',
        screen: () => import('./discounts.ts').then((file) => file.discountSettings),
      },
      {
        address: '/settings/payments',
        titleKey: 'PAYMENT_TRACKING',
        wordKeys: ['FIND_MATCHING'],
        title: 'Payment Tracking',
        screen: () => import('./payment-tracking.ts').then((file) => file.paymentTrackingSettings),
      },
      {
        address: '/settings/inventory',
        titleKey: 'INVENTORY_SETTING',
        wordKeys: ['FIND_INVENTORY'],
        title: 'Inventory Setting',
        screen: () => import('./inventory.ts').then((file) => file.inventorySettings),
        isOffered: buys,
      },
      {
        address: '/settings/product-categorization',
        titleKey: 'PRODUCT_CATEGORIES',
        wordKeys: ['FIND_CATEGORIES'],
        title: 'Product Categorization Settings',
        component: () => import('./categories/categories-page.ts').then((file) => file.CategoriesPage),
        isForTill: true,
      },
      {
        address: '/settings/balance-sheet-setting',
        titleKey: 'BALANCE_SHEET_SETTING',
        title: 'Balance Sheet Setting',
        component: () => import('./balance-sheet/balance-sheet-page.ts').then((file) => file.BalanceSheetPage),
        wordKeys: ['FIND_BALANCE_SHEET', 'ASSETS', 'LIABILITIES'],
      },
    ],
  },
  {
    titleKey: 'THE_PROGRAM',
    entries: [
      {
        address: '/settings/enable-disable-feature',
        titleKey: 'ENABLE_DISABLE_FEATURE',
        wordKeys: ['FIND_FEATURES'],
        title: 'Enable / Disable Feature',
        screen: () => import('./features.ts').then((file) => file.featureSettings),
      },
      {
        address: '/settings/customize-dashboard',
        titleKey: 'CUSTOMIZE_DASHBOARD',
        wordKeys: ['FIND_DASHBOARD'],
        title: 'Customize Dashboard',
        screen: () => import('./dashboard/dashboard.ts').then((file) => file.dashboardSettings),
      },
      {
        address: '/settings/language',
        titleKey: 'LANGUAGE_SETTINGS',
        wordKeys: ['FIND_LANGUAGE'],
        title: 'Language Settings',
        screen: () => import('./language.ts').then((file) => file.languageSettings),
      },
      {
        address: 'password',
        titleKey: 'FORGOT_PASSWORD',
        wordKeys: ['PASSWORD'],
        run: () => inject(PasswordMail).offer(),
      },
      {
        address: '/settings/enable-store',
        titleKey: 'ECOMM_SETTINGS',
        title: 'Online Store Settings',
        component: () => import('./store/enable-store.ts').then((file) => file.EnableStoreComponent),
        tagKey: 'BETA',
        wordKeys: ['FIND_STORE', 'STORE_URL', 'SELECT_TO_ADD_LOGO'],
      },
      {
        address: '/settings/site-setting',
        titleKey: 'OS_SITE_SETTINGS',
        wordKeys: ['FIND_ORDER_FORM'],
        title: 'Online Store Order Form',
        screen: () => import('./order-form/order-form.ts').then((file) => file.orderFormSettings),
        isOffered: (_, hasStore) => hasStore,
      },
    ],
  },
  {
    titleKey: 'YOUR_DATA',
    entries: [
      {
        address: '/settings/merge-account/1',
        titleKey: 'FIX_DUPLICATE_ACCOUNT',
        wordKeys: ['FIND_DUPLICATES'],
        title: 'Duplicate Accounts/Products Data',
        component: namesakes,
      },
      { address: '/batch-upload/client', titleKey: 'BATCH_UPLOAD', wordKeys: ['FIND_IMPORT'] },
      {
        address: '/settings/reset-account',
        titleKey: 'RESET_DATA',
        wordKeys: ['FIND_RESET'],
        title: 'Reset Browser Data',
        component: () => import('./reset/reset-page.ts').then((file) => file.ResetPage),
      },
    ],
  },
];
