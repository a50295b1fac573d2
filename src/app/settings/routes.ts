import type { Route, Routes } from '@angular/router';
import type { SettingsScreen } from '../forms/settings-page.ts';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';
import { inventorySettings } from './inventory.ts';

const page = (path: string, title: string, screen: SettingsScreen): Route => ({
  path,
  title: `${title} - Quirewell`,
  data: { screen },
  ...asksBeforeLeaving,
  loadComponent: () => import('../forms/settings-page.ts').then((file) => file.SettingsPage),
});

export const routes: Routes = [page('inventory', 'Inventory Setting', inventorySettings)];
