import { type ApplicationConfig, computed, inject, provideBrowserGlobalErrorListeners } from '@angular/core';
import { provideRouter, withComponentInputBinding } from '@angular/router';
import { routes } from './app.routes.ts';
import { provideInstallation } from './core/services/desktop-bridge.ts';
import { DISPLAY_SETTINGS } from './core/services/display-settings.ts';
import { provideTexts } from './core/services/language.ts';
import { readDeviceSettings } from './core/settings.ts';
import { Books } from './store-sync/books.ts';

export const appConfig: ApplicationConfig = {
  providers: [
    provideBrowserGlobalErrorListeners(),
    provideInstallation(),
    provideRouter(routes, withComponentInputBinding()),
    provideTexts(),
    {
      provide: DISPLAY_SETTINGS,
      useFactory: (books = inject(Books)) =>
        computed(() => readDeviceSettings(books.singleton('setting')?.['deviceSettings'])),
    },
  ],
};
