import { inject } from '@angular/core';
import type { Chosen } from '../../../../books/core/settings/chosen.ts';
import { hasPayPalMe } from '../../../../books/core/settings/countries.ts';
import { SettingQuestions } from '../../core/setting-dialogs/setting-questions.ts';
import type { SettingsScreen } from '../frame/screen.ts';
import { PayPalHelp } from './paypal-help.ts';

const isOffered = ({ settings }: Chosen) => hasPayPalMe(settings.country.id);
const isNamed = (chosen: Chosen) => chosen.settings.bankingDetails.addPayPalMe && isOffered(chosen);

/** What invoices say about paying them. */
export const bankingSettings: SettingsScreen = {
  titleKey: 'BANKING_DETAILS_PAYPAL_ME',
  hasPaper: true,
  parts: [
    {
      noteKey: 'BANCKING_DETAILS_DESCRIPTION',
      fields: [
        { name: 'settings.bankingDetails.payableTo', labelKey: 'PAY_TO_LABEL', as: 'text' },
        {
          name: 'settings.bankingDetails.bankingDetails',
          labelKey: 'BANK_DETAIL_LABEL',
          wordKeys: ['FIND_BANK'],
          as: 'lines',
        },
        { name: 'settings.bankingDetails.otherDetails', labelKey: 'OTH_LABEL', as: 'lines' },
        { name: 'settings.bankingDetails.displayInEstimate', labelKey: 'DISPLAY_BANKING_DETAILS_IN_ESTIMATE' },
      ],
    },
    {
      titleKey: 'PAYPAL_ME',
      fields: [
        {
          name: 'settings.bankingDetails.addPayPalMe',
          labelKey: 'ADD_PAY_NOW_BUTTON_USING_PAYPAL_ME',
          wordKeys: ['FIND_PAYPAL'],
          agree: async (now) => {
            if (!now.settings.bankingDetails.addPayPalMe || isOffered(now)) return true;
            await inject(SettingQuestions).tellPayPalMeIsOff();
            return false;
          },
        },
        {
          name: 'settings.bankingDetails.myPayPalMeName',
          labelKey: 'PAYPAL_ME_NAME',
          as: 'text',
          isShown: isNamed,
          problem: ({ settings }) => (settings.bankingDetails.myPayPalMeName.trim() ? null : 'PLEASE_ENTER_YOU_NAME'),
        },
        { name: 'paypal-help', labelKey: 'WHAT_IS_PAYPAL_ME', component: PayPalHelp },
      ],
    },
  ],
};
