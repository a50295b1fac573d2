import { SETTING_PLACES, type SettingPlace } from '../core/services/device-notices.ts';

/** The pages of settings that are not described as single fields, by the beginnings of their names. */
const pages: readonly (readonly [name: string, address: string])[] = [
  ['settings.featureSetting', '/settings/enable-disable-feature'],
  ['settings.dashboardWidgetSetting', '/settings/customize-dashboard'],
  ['settings.discountTypeSetting', '/settings/discount-taxes'],
  ['settings.purchaseDiscountTypeSetting', '/settings/discount-taxes'],
  ['settings.invoiceThemeSettings', '/settings/invoice-theme'],
  ['settings.userCustomFields', '/settings/custom-fields'],
  ['settings.listItemCustomField', '/settings/custom-fields'],
  ['settings', '/settings/primary'],
  ['printing', '/settings/printer-settings'],
  ['profile', '/settings/profile'],
  ['numbering', '/settings/numbering'],
  ['store', '/settings/site-setting'],
];

export async function findSettings(names: readonly string[]): Promise<SettingPlace[]> {
  const { settingsGroups } = await import('../settings/pages.ts');
  const entries = settingsGroups.flatMap((group) => group.entries);
  const fields = await Promise.all(
    entries.map(async ({ address, titleKey: pageKey, screen }) => {
      const parts = (await screen?.())?.parts ?? [];
      return parts
        .flatMap((part) => part.fields)
        .map((field) => {
          const isText = 'as' in field && (field.as === 'text' || field.as === 'lines');
          return { name: field.name, place: { address, pageKey, labelKey: field.labelKey, isText } };
        });
    }),
  );
  return names.map((name) => {
    const found = fields.flat().find((field) => field.name === name);
    if (found) return found.place;
    const [, address] = pages.find(([beginning]) => name.startsWith(beginning))!;
    return { address, pageKey: entries.find((entry) => entry.address === address)!.titleKey };
  });
}

export const provideSettingPlaces = () => ({ provide: SETTING_PLACES, useValue: findSettings });
