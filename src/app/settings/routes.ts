import { inject } from '@angular/core';
import { type Route, Router, type Routes } from '@angular/router';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';
import type { SettingsEntry } from './frame/screen.ts';
import { namesakes, settingsGroups } from './pages.ts';

const entries = settingsGroups.flatMap((group) => group.entries);

function routeOf({ address, title, screen, component }: SettingsEntry): Route[] {
  if (!screen && !component) return [];
  const page = () => import('./frame/settings-page.ts').then((file) => file.SettingsPage);
  return [
    {
      path: address.replace('/settings/', ''),
      title: `${title} - Quirewell`,
      ...asksBeforeLeaving,
      ...(screen && { resolve: { screen } }),
      loadComponent: component ?? page,
    },
  ];
}

/** Below "settings": the menu, and beside it the page that is chosen. */
export const routes: Routes = [
  {
    path: '',
    loadComponent: () => import('./frame/settings-area.ts').then((file) => file.SettingsArea),
    children: [
      { path: '', pathMatch: 'full', redirectTo: 'primary' },
      { path: 'invoice-theme-settings', redirectTo: 'invoice-theme' },
      ...entries.flatMap(routeOf),
      {
        path: 'merge-account/view-ledger',
        redirectTo: ({ queryParams }) => inject(Router).createUrlTree(['/view-ledger'], { queryParams }),
      },
      {
        path: 'merge-account/:type',
        title: 'Duplicate Accounts/Products Data - Quirewell',
        loadComponent: namesakes,
      },
    ],
  },
];
