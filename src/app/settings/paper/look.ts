import { inject } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { amountWordFormat, majorUnits, minorUnits } from '../../../../books/core/money/amount-in-words.ts';
import type { Chosen } from '../../../../books/core/settings/chosen.ts';
import {
  isSriLankaTaxInvoiceActive,
  SRI_LANKA_TEMPLATE_ID,
} from '../../../../books/core/settings/sri-lanka-invoice.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import type { SettingsScreen } from '../frame/screen.ts';
import { TemplateTiles } from './template-tiles.ts';
import { ThemeColours } from './theme-colours.ts';

const isTaxInvoice = ({ settings }: Chosen) => settings.invoiceThemeSettings.invoiceThemeId === SRI_LANKA_TEMPLATE_ID;
const inWords = ({ settings }: Chosen) => settings.invoiceThemeSettings.isShowAmountInWord;
const offered = (names: readonly string[]) => names.map((value) => ({ value }));

/** The template of all documents, its colour, and their total in words. */
export const lookSettings: SettingsScreen = {
  titleKey: 'INVOICE_THEME',
  hasPaper: true,
  parts: [
    {
      titleKey: 'TEMPLATE',
      fields: [{ name: 'template', labelKey: 'TEMPLATE', wordKeys: ['FIND_THEME'], component: TemplateTiles }],
    },
    {
      titleKey: 'COLOUR',
      // The tax invoice has none.
      isShown: (chosen) => !isTaxInvoice(chosen),
      fields: [
        { name: 'colour', labelKey: 'COLOUR', wordKeys: ['FIND_COLOUR', 'BLACK_WHITE'], component: ThemeColours },
      ],
    },
    {
      inColumns: true,
      fields: [
        {
          name: 'settings.invoiceThemeSettings.isShowAmountInWord',
          labelKey: 'SHOW_TOTAL_AMT_IN_WORDS_ON_PDF',
          wordKeys: ['FIND_IN_WORDS'],
        },
        {
          name: 'settings.invoiceThemeSettings.amountWordFormat',
          isShown: inWords,
          labelKey: 'CHOOSE_AMOUNT_IN_WORD_FORMAT',
          as: 'list',
          choices: amountWordFormat.map((row) => ({ value: row.value, labelKey: row.translation_key })),
        },
        {
          name: 'settings.invoiceThemeSettings.currencyLargeUnit',
          isShown: inWords,
          labelKey: 'CURRENCY',
          as: 'text',
          choices: offered(majorUnits),
        },
        {
          name: 'settings.invoiceThemeSettings.currencySmallerUnit',
          isShown: inWords,
          labelKey: 'FRACTIONAL_PART_IN_WORD',
          as: 'text',
          choices: offered(minorUnits),
        },
      ],
    },
  ],
  agree: (now, before) => {
    if (!isSriLankaTaxInvoiceActive(now.settings) || !isTaxInvoice(before) || isTaxInvoice(now)) return true;
    const texts = inject(TranslocoService);
    return inject(Dialogs).confirm({
      title: texts.translate('SWITCH_INVOICE_TEMPLATE_TITLE'),
      text: texts.translate('SWITCH_INVOICE_TEMPLATE_MESSAGE'),
      confirmButtonText: texts.translate('CHANGE_TEMPLATE'),
    });
  },
};
