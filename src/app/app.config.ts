import { type ApplicationConfig, inject, provideBrowserGlobalErrorListeners } from '@angular/core';
import { REMOVE_STYLES_ON_COMPONENT_DESTROY } from '@angular/platform-browser';
import {
  provideRouter,
  RouteReuseStrategy,
  withComponentInputBinding,
  withPreloading,
  withRouterConfig,
} from '@angular/router';
import { routes } from './app.routes.ts';
import { provideKeptPlace } from './core/look/kept-place.ts';
import { provideListKeys } from './core/look/list-keys.ts';
import { provideMenuKeys } from './core/look/menu-keys.ts';
import { DISPLAY_SETTINGS } from './core/services/display-settings.ts';
import { provideTexts } from './core/services/language.ts';
import { FetchAhead } from './shell/fetch-ahead.ts';
import { FormReuse } from './shell/form-reuse.ts';
import { provideFeedbackDesk } from './shell/help.ts';
import { Navigation } from './shell/navigation.ts';
import { provideQuickCreate } from './shell/lazy-quick-create.ts';
import { provideQuickHands } from './shell/quick-hands.ts';
import { provideSettingPlaces } from './shell/setting-places.ts';
import { provideStartUp } from './shell/start-up.ts';

export const appConfig: ApplicationConfig = {
  providers: [
    provideBrowserGlobalErrorListeners(),
    // Styles that come and go make the browser style the whole screen anew, whenever something opens again.
    { provide: REMOVE_STYLES_ON_COMPONENT_DESTROY, useValue: false },
    provideTexts(),
    provideRouter(
      routes,
      withComponentInputBinding(),
      withPreloading(FetchAhead),
      // Who goes back and then stays with a form finds the screens before it where they were.
      withRouterConfig({ canceledNavigationResolution: 'computed' }),
    ),
    { provide: RouteReuseStrategy, useClass: FormReuse },
    provideStartUp(),
    provideFeedbackDesk(),
    provideSettingPlaces(),
    provideQuickCreate(),
    provideQuickHands(),
    provideListKeys(),
    provideMenuKeys(),
    provideKeptPlace(),
    { provide: DISPLAY_SETTINGS, useFactory: () => inject(Navigation).settings },
  ],
};
