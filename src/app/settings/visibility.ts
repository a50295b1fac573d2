import type { SettingsScreen } from './frame/screen.ts';

/** What the forms and views of documents offer beside the usual. */
export const visibilitySettings: SettingsScreen = {
  titleKey: 'SHOW_HIDE_FIELDS',
  parts: [
    {
      noteKey: 'SHOW_HIDE_FIELDS_TXT',
      fields: [
        {
          name: 'settings.fieldVisibility.showTermsCondition',
          labelKey: 'TERMS_AND_CONDITIONS',
          wordKeys: ['FIND_TERMS'],
        },
        {
          name: 'settings.fieldVisibility.showHeaderFooter',
          labelKey: 'SHOW_HEADER_FOOTER',
          noteKey: 'WRITTEN_IN_EACH_DOCUMENT',
          wordKeys: ['FIND_HEADER_FOOTER'],
        },
        { name: 'settings.fieldVisibility.showAddRefNo', labelKey: 'SHOW_REFERENCE' },
        {
          name: 'settings.fieldVisibility.ShowPoNumberDate',
          labelKey: 'SHOW_CUSTOMER_ORDER',
          wordKeys: ['FIND_ORDER_NUMBER'],
        },
        {
          name: 'settings.fieldVisibility.showOtherCharge',
          labelKey: 'SHOW_OTHER_CHARGES',
          wordKeys: ['FIND_CHARGES'],
        },
        {
          name: 'settings.fieldVisibility.showCustomField',
          labelKey: 'SHOW_EXTRA_FIELDS',
          wordKeys: ['FIND_EXTRA_FIELDS'],
        },
        { name: 'settings.fieldVisibility.showNotes', labelKey: 'SHOW_NOTES', wordKeys: ['FIND_NOTES'] },
      ],
    },
  ],
};
