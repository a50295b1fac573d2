import type { Routes } from '@angular/router';
import { documentRoutes, editorRoute, overdueRoutes } from '../document-routes.ts';
import { tillRoutes } from '../till/till-routes.ts';
import { saleScreen } from './sale-screen.ts';

/** Below "sales". */
export const routes: Routes = [
  ...tillRoutes,
  ...documentRoutes(saleScreen),
  ...overdueRoutes(saleScreen, 'OVERDUE_INVOICES'),
  editorRoute(saleScreen, ':key/editAccountLedger', { origin: 'edit', from: '/accounts' }),
  editorRoute(saleScreen, ':key/make-invoice-from-estimate', { origin: 'estimate', begunAt: '/estimates' }),
  editorRoute(saleScreen, ':key/add-sale-order-invoice', { origin: 'order', begunAt: '/sale-order/list/1' }),
];
