import type { Route, Routes } from '@angular/router';
import { reports } from '../../../books/reports/reports.ts';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';

/** The same screen from three places, to which it leads back. Reports that do not agree have it propose what is missing. */
export const openingBalances = (path: string, back: string, proposes = false): Route => ({
  path,
  data: { back, proposes },
  title: 'Manage Opening Balance - Quirewell',
  ...asksBeforeLeaving,
  loadComponent: () => import('./opening-balances.ts').then((file) => file.ManageOpeningBalanceComponent),
});

/** Below "reports": the menu, and beside it the report that is chosen. */
export const routes: Routes = [
  openingBalances('balance-sheet/fix-opening-balance', '/reports/balance-sheet', true),
  openingBalances('trial-balance/fix-opening-balance', '/reports/trial-balance', true),
  {
    path: '',
    loadComponent: () => import('./reports-page.ts').then((file) => file.AllReportsComponent),
    children: [
      { path: '', pathMatch: 'full', redirectTo: Object.keys(reports)[0] },
      ...Object.entries(reports).map(([path, { windowTitle }]) => ({
        path,
        data: { name: path },
        title: `${windowTitle} - Quirewell`,
        loadComponent: () => import('../lists/report-frame.ts').then((file) => file.ReportFrame),
      })),
    ],
  },
];
