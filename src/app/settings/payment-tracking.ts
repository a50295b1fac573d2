import type { SettingsScreen } from './frame/screen.ts';

/** Whether payments settle documents, or count for the customer or supplier as a whole. */
export const paymentTrackingSettings: SettingsScreen = {
  titleKey: 'PAYMENT_TRACKING',
  parts: [
    {
      noteKey: 'PAYMENT_TRACKING_TXT',
      fields: [
        {
          name: 'settings.invoicePaymentTracking',
          labelKey: 'INVOICE_WISE_PAYMENT_TRACKING',
          as: 'radio',
          choices: [
            { value: 1, labelKey: 'TRACKING_ENABLED', noteKey: 'PAYMENT_TRACKING_ENABLED_TXT' },
            { value: 0, labelKey: 'TRACKING_DISABLED', noteKey: 'PAYMENT_TRACKING_DISABLED_TXT' },
          ],
        },
      ],
    },
  ],
};
