import type { Routes } from '@angular/router';
import { documentRoutes, editorRoute } from '../document-routes.ts';
import { expenseScreen } from './expense-screen.ts';

/** Below "expenses". */
export const routes: Routes = [
  ...documentRoutes(expenseScreen),
  editorRoute(expenseScreen, ':key/editAccountLedger', { origin: 'edit', from: '/accounts' }),
];
