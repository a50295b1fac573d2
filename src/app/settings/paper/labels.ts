import type { Chosen } from '../../../../books/core/settings/chosen.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import {
  isSriLankaTaxInvoiceActive,
  SRI_LANKA_TEMPLATE_ID,
  sriLankaSupportedFieldKeys,
} from '../../../../books/core/settings/sri-lanka-invoice.ts';
import { printedLabels } from '../../output/paper-words.ts';
import type { SettingField, SettingsScreen } from '../frame/screen.ts';
import { ExtraFieldLinks } from './extra-field-links.ts';

type Label = keyof DeviceSettings['customFields'];

/** The usual word says too little by itself. */
const captions: Partial<Record<Label, string>> = {
  invoiceRefNo: 'REFERENCE_ON_SALES',
  purchaseRefNo: 'REFERENCE_ON_PURCHASES',
  thankYouMessage: 'LAST_WORDS',
};

/** Only one kind of paper bears them. */
const notes: Partial<Record<Label, string>> = { thankYouMessage: 'LAST_WORDS_TXT' };

const isTaxInvoice = ({ settings }: Chosen) =>
  isSriLankaTaxInvoiceActive(settings) && settings.invoiceThemeSettings.invoiceThemeId === SRI_LANKA_TEMPLATE_ID;

const label = (name: Label): SettingField => ({
  name: `settings.customFields.${name}`,
  labelKey: captions[name] ?? printedLabels[name],
  as: 'text',
  placeholderKey: printedLabels[name],
  noteKey: notes[name],
  isPrinted: true,
  lockKey: (chosen) =>
    isTaxInvoice(chosen) && !sriLankaSupportedFieldKeys.includes(name) ? 'RENAME_NOT_SUPPORTED_FOR_TAX_INVOICE' : null,
  change: ({ settings }, word: string) => ({
    settings: { customFields: { ...settings.customFields, [name]: word.trim() && word } },
  }),
});

const renamed: readonly Label[] = [
  ...(['invoice', 'productService', 'estimate', 'purchaseRecord', 'salesOrder', 'purchaseOrder'] as const),
  ...(['invoiceRefNo', 'purchaseRefNo', 'quantity', 'rate', 'amount', 'signature', 'billTo', 'shipTo'] as const),
  ...(['purchaseFrom', 'discount', 'paid', 'balance', 'payableTo', 'bankingDetails', 'otherDetails'] as const),
  ...(['productCode', 'grandTotal', 'termsCondition', 'thankYouMessage', 'dueDate', 'receipt'] as const),
];

/** The organisation's own words for what documents say. */
export const labelSettings: SettingsScreen = {
  titleKey: 'MANAGE_FIELDS_IN_DOCUMENTS',
  hasPaper: true,
  parts: [
    { noteKey: 'RENAME_FIELDS_TXT', inColumns: true, fields: renamed.map(label) },
    {
      titleKey: 'CUSTON_FIELD_SETTING',
      fields: [
        {
          name: 'extra-fields',
          labelKey: 'CUSTON_FIELD_SETTING',
          wordKeys: ['FIND_EXTRA_FIELDS', 'INVOICES_CUSTOM_FIELD_NAME', 'LIST_ITEM_CUSTOM_FIELD_NAME'],
          component: ExtraFieldLinks,
        },
      ],
    },
  ],
};
