import { inject } from '@angular/core';
import { countStock } from '../../../books/core/settings/setting-changes.ts';
import type { Chosen } from '../../../books/core/settings/chosen.ts';
import type { SettingsScreen } from './frame/screen.ts';
import { BookQuestions } from './primary/book-questions.ts';

const countsStock = ({ settings }: Chosen) => settings.inventoryEnable;

/** Whether stock is counted, when somebody is warned, and what it is worth. */
export const inventorySettings: SettingsScreen = {
  titleKey: 'INVENTORY_SETTING',
  agree: (now, before) => inject(BookQuestions).mayValueAnew(now.settings, before.settings),
  next: (now, before) => inject(BookQuestions).leadToProducts(now.settings, before.settings),
  parts: [
    {
      fields: [
        {
          name: 'settings.inventoryEnable',
          labelKey: 'COUNT_STOCK',
          wordKeys: ['FIND_INVENTORY'],
          noteKey: 'COUNT_STOCK_NOTE',
          change: (_, isOn: boolean) => ({ settings: countStock(isOn) }),
        },
        {
          name: 'settings.inventoryStockAlert',
          labelKey: 'LOW_STOCK_ALERTS',
          wordKeys: ['FIND_LOW_STOCK'],
          noteKey: 'LOW_STOCK_NOTE',
          isShown: countsStock,
        },
        {
          name: 'settings.negativeInvStockAlert',
          labelKey: 'NEGATIVE_STOCK_ALERT',
          wordKeys: ['FIND_NEGATIVE'],
          isShown: countsStock,
        },
        {
          name: 'settings.inventoryValuationMethod',
          labelKey: 'VALUATION_METHOD',
          wordKeys: ['FIND_VALUATION'],
          as: 'radio',
          isShown: countsStock,
          choices: [
            { value: 0, labelKey: 'FIRST_IN_FIRST_OUT', noteKey: 'FIRST_IN_FIRST_OUT_NOTE' },
            { value: 1, labelKey: 'AVERAGE_COST', noteKey: 'AVERAGE_COST_NOTE' },
          ],
        },
      ],
    },
  ],
};
