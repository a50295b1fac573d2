import { featureTitleList, shownFeatures } from '../../../books/core/settings/features.ts';
import { discountPlace, withDiscountPlace } from '../../../books/core/settings/settings.ts';
import type { SettingField, SettingsScreen } from './frame/screen.ts';
import { TaxLists } from './taxes/tax-lists.ts';

const place = (name: string, labelKey: string, isPurchase: boolean): SettingField => ({
  name,
  labelKey,
  wordKeys: ['DIS_LABEL', 'FIND_DISCOUNT'],
  as: 'radio',
  choices: [
    { value: 0, labelKey: 'ON_OVERALL_INV' },
    { value: 1, labelKey: 'ON_ITEM' },
  ],
  read: ({ settings }) => discountPlace(settings, isPurchase),
  change: ({ settings }, chosen: number) => ({ settings: withDiscountPlace(settings, isPurchase, chosen) }),
});

const taxes = featureTitleList().find(({ routes }) => routes === '/accounts/tax-account')!.id;

/** Where a new document has its discount, and which taxes it can have. */
export const discountSettings: SettingsScreen = {
  titleKey: 'DISCOUNT_AND_TAXES',
  parts: [
    {
      titleKey: 'WHERE_DISCOUNTS_STAND',
      inColumns: true,
      fields: [
        place('discount', 'DISCOUNT_ON_SALES', false),
        place('purchase-discount', 'DISCOUNT_ON_PURCHASES', true),
      ],
    },
    {
      isShown: ({ settings }) => shownFeatures(settings).some(({ id }) => id === taxes),
      fields: [
        {
          name: 'taxes',
          labelKey: 'TAXES_STEP',
          wordKeys: ['TAX', 'FIND_TAXES', 'ADD_SALES_TAX', 'ADD_PURCHASE_TAX', 'ADD_NEW_TAX'],
          component: TaxLists,
        },
      ],
    },
  ],
};
