import { countStock } from '../../../books/core/setting-changes.ts';
import type { SettingsScreen } from '../forms/settings-page.ts';

/** Whether stock is counted, when somebody is warned, and what it is worth. */
export const inventorySettings: SettingsScreen = {
  titleKey: 'STOCK_SETTINGS',
  fields: [
    {
      field: 'inventoryEnable',
      labelKey: 'COUNT_STOCK',
      noteKey: 'COUNT_STOCK_NOTE',
      brings: (isOn) => countStock(!!isOn),
    },
    { field: 'inventoryStockAlert', labelKey: 'LOW_STOCK_ALERTS', noteKey: 'LOW_STOCK_NOTE', needs: 'inventoryEnable' },
    { field: 'negativeInvStockAlert', labelKey: 'NEGATIVE_STOCK_ALERT', needs: 'inventoryEnable' },
    {
      field: 'inventoryValuationMethod',
      labelKey: 'VALUATION_METHOD',
      needs: 'inventoryEnable',
      choices: [
        { value: 0, labelKey: 'FIRST_IN_FIRST_OUT', noteKey: 'FIRST_IN_FIRST_OUT_NOTE' },
        { value: 1, labelKey: 'AVERAGE_COST', noteKey: 'AVERAGE_COST_NOTE' },
      ],
    },
  ],
};
