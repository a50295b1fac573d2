import { isMailAddress } from '../../../../books/core/mail-address.ts';
import type { SettingsScreen } from '../frame/screen.ts';
import { PictureField } from './picture-field.ts';

/** What the organisation is called, and where it can be reached. */
export const profileSettings: SettingsScreen = {
  titleKey: 'USER_PROFILE',
  hasPaper: true,
  parts: [
    {
      noteKey: 'COMPANY_STEP_WHY',
      inColumns: true,
      fields: [
        {
          name: 'profile.org_name',
          labelKey: 'ORGANISATION_NAME',
          as: 'text',
          problem: ({ profile }) => (profile.org_name?.trim() ? null : 'ORGANISATION_NAME_IS_REQUIRED'),
        },
        { name: 'profile.contact_person_name', labelKey: 'CONTACT_PERSON', as: 'text' },
        {
          name: 'profile.business_id',
          labelKey: 'TAX_ID',
          wordKeys: ['FIND_TAX_ID'],
          ownLabel: ({ settings }) => settings.customFields.taxId,
          as: 'text',
        },
        {
          name: 'profile.display_email',
          labelKey: 'EMAIL',
          as: 'text',
          problem: ({ profile: { display_email: shown } }) => (!shown || isMailAddress(shown) ? null : 'INVALID_EMAIL'),
        },
        {
          name: 'profile.org_phone_no',
          labelKey: 'PHONE',
          wordKeys: ['FIND_PHONE'],
          as: 'text',
          letters: /^[\d+()/ -]*$/,
        },
        { name: 'profile.website_link', labelKey: 'WEBSITE_LINK', as: 'text' },
        { name: 'profile.org_address_1', labelKey: 'ADDRESS', as: 'lines' },
      ],
    },
    {
      fields: [
        {
          name: 'logo',
          labelKey: 'LOGO',
          wordKeys: ['FIND_LOGO'],
          component: PictureField,
          inputs: { kind: 'logo', labelKey: 'LOGO' },
        },
        {
          name: 'signature',
          labelKey: 'SIGNATURE',
          wordKeys: ['FIND_SIGNATURE'],
          component: PictureField,
          inputs: { kind: 'signature', labelKey: 'SIGNATURE' },
        },
      ],
    },
  ],
};
