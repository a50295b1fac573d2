import type { Route, Routes } from '@angular/router';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';

/** The same screen from three places, to which it leads back. Reports that do not agree have it propose what is missing. */
const openingBalances = (path: string, back: string, proposes = false): Route => ({
  path,
  data: { back, proposes },
  title: 'Manage Opening Balance - Quirewell',
  ...asksBeforeLeaving,
  loadComponent: () => import('./opening-balances.ts').then((file) => file.ManageOpeningBalanceComponent),
});

/** Below the root. */
export const routes: Routes = [
  openingBalances('accounts/manage-opening-balance', '/accounts'),
  openingBalances('reports/balance-sheet/fix-opening-balance', '/reports/balance-sheet', true),
  openingBalances('reports/trial-balance/fix-opening-balance', '/reports/trial-balance', true),
  {
    path: 'transaction-list',
    title: 'Transactions Before Book Opening Date - Quirewell',
    loadComponent: () => import('./early-records.ts').then((file) => file.EarlyRecords),
  },
];
