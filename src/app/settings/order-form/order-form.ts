import type { SettingsScreen } from '../frame/screen.ts';
import { FormFields } from './form-fields.ts';

/** What visitors of the online store see of prices, and what they are asked when they order. */
export const orderFormSettings: SettingsScreen = {
  titleKey: 'OS_SITE_SETTINGS',
  parts: [
    {
      titleKey: 'SHOW/HIDE_PRICE',
      fields: [
        { name: 'store.siteSettings.hidePrice', labelKey: 'HIDE_STORE_PRICES', noteKey: 'ENABLE_STORE_PRICE_MSG' },
      ],
    },
    {
      titleKey: 'ECOM_SALE_ORDER_FORM_FIELDS',
      noteKey: 'ECOM_SALE_ORDER_FORM_SETTING_MSG',
      fields: [
        {
          name: 'store-form-fields',
          labelKey: 'ECOM_SALE_ORDER_FORM_FIELDS',
          wordKeys: ['FIND_EXTRA_FIELDS', 'DEFAULT_FIELDS', 'CUSTOM_FIELDS', 'ADD_CUSTOM_FIELD'],
          component: FormFields,
        },
      ],
    },
  ],
};
