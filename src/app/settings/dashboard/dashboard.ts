import type { SettingsScreen } from '../frame/screen.ts';
import { CardOrder } from './card-order.ts';

/** Which cards the first screen has, and where. */
export const dashboardSettings: SettingsScreen = {
  titleKey: 'CUSTOMIZE_DASHBOARD',
  parts: [
    {
      noteKey: 'CUSTOMIZE_DASHBOARD_TAGTILE',
      fields: [
        {
          name: 'cards',
          labelKey: 'VISIBLE_WIDGETS',
          wordKeys: ['HIDDEN_WIDGETS', 'FIND_DASHBOARD'],
          component: CardOrder,
        },
      ],
    },
  ],
};
