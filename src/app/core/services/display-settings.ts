import { InjectionToken, type Signal, signal } from '@angular/core';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';

export interface DisplaySettings extends Pick<DeviceSettings, 'currencyFormat' | 'currencySymbol' | 'dateFormat'> {
  country: Pick<DeviceSettings['country'], 'id'>;
}

/** How the signed-in organisation writes amounts and days. */
export const DISPLAY_SETTINGS = new InjectionToken<Signal<DisplaySettings>>('display settings', {
  factory: () => signal({ currencyFormat: 0, currencySymbol: '$', dateFormat: 0, country: { id: 1 } }),
});
