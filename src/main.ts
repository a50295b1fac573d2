/*
 * Starts the root component in the browser; a failed start is logged.
 */
import { bootstrapApplication } from '@angular/platform-browser';
import { RootComponent } from './app/shell/root.ts';
import { appConfig } from './app/app.config.ts';

bootstrapApplication(RootComponent, appConfig).catch((error) => console.error(error));
