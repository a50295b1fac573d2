import { inject } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { withParts } from '../../../books/core/settings/chosen.ts';
import { shownFeatures } from '../../../books/core/settings/features.ts';
import { switchFeature } from '../../../books/core/settings/setting-changes.ts';
import type { DeviceSettings } from '../../../books/core/settings/settings.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { Draft } from './frame/draft.ts';
import type { SettingField, SettingsScreen } from './frame/screen.ts';

const purchases = 102;
const purchaseOrders = 107;
const isOn = (settings: DeviceSettings, feature: number) => shownFeatures(settings).some(({ id }) => id === feature);

/** In the order of the menu. */
const names: readonly (readonly [feature: number, labelKey: string])[] = [
  [101, 'SALES'],
  [108, 'ESTIMATES'],
  [106, 'SALE_ORDERS'],
  [purchases, 'PURCHASES'],
  [purchaseOrders, 'PURCHASE_ORDERS'],
  [103, 'EXPENSES'],
  [110, 'TAX_ACCOUNTS'],
  [105, 'JOURNAL'],
  [109, 'CAPITAL'],
];

const feature = ([id, labelKey]: (typeof names)[number]): SettingField => ({
  name: `feature-${id}`,
  labelKey,
  wordKeys: ['ENABLE_DISABLE_FEATURE'],
  isShown: ({ settings }) => settings.featureSetting.some(({ widgetUniqueKey }) => widgetUniqueKey === id),
  read: ({ settings }) => isOn(settings, id),
  change: ({ settings }, value: boolean, stored) => ({ settings: switchFeature(settings, id, value, stored.settings) }),
  agree: ({ settings }) => {
    if (id !== purchaseOrders || !isOn(settings, id) || isOn(settings, purchases)) return true;
    inject(Notices).error('PLEASE_ENABLE_PURCHASE_FEATURE', true);
    return false;
  },
});

/** What the menu, the lists and the dashboard offer. */
export const featureSettings: SettingsScreen = {
  titleKey: 'ENABLE_DISABLE_FEATURE',
  parts: [{ noteKey: 'CUSTOMIZE_YOUR_APPLICATION', fields: names.map(feature) }],
  agree: async (chosen, { settings: before }) => {
    const { settings: now } = chosen;
    if (isOn(now, purchases) || !isOn(before, purchases)) return true;
    const [dialogs, draft, texts] = [inject(Dialogs), inject(Draft), inject(TranslocoService)];
    const answer = await dialogs.ask({
      title: texts.translate('ALERT'),
      body: [texts.translate<string>('WITHOUT_PURCHASES_TXT')],
      buttons: [
        { text: texts.translate('NO'), result: false },
        { text: texts.translate('YES'), result: true, main: true },
      ],
    });
    if (answer === false)
      draft.take(withParts(chosen, { settings: switchFeature(now, purchases, true, before) }), chosen);
    return answer ?? false;
  },
};
