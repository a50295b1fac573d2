import type { SettingsScreen } from './frame/screen.ts';

/** What the forms and views of documents offer beside the usual. */
export const visibilitySettings: SettingsScreen = {
  titleKey: 'SHOW_HIDE_FIELDS',
  parts: [
    {
      noteKey: 'SHOW_HIDE_FIELDS_TXT',
      fields: [
        { name: 'settings.fieldVisibility.showTermsCondition', labelKey: 'TERMS_AND_CONDITIONS' },
        { name: 'settings.fieldVisibility.showHeaderFooter', labelKey: 'SHOW_HEADER_FOOTER' },
        { name: 'settings.fieldVisibility.showAddRefNo', labelKey: 'SHOW_REFERENCE' },
        { name: 'settings.fieldVisibility.ShowPoNumberDate', labelKey: 'SHOW_CUSTOMER_ORDER' },
        { name: 'settings.fieldVisibility.showOtherCharge', labelKey: 'SHOW_OTHER_CHARGES' },
        { name: 'settings.fieldVisibility.showCustomField', labelKey: 'SHOW_EXTRA_FIELDS' },
        { name: 'settings.fieldVisibility.showNotes', labelKey: 'SHOW_NOTES' },
      ],
    },
  ],
};
