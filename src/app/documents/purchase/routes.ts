import type { Routes } from '@angular/router';
import { documentRoutes, editorRoute, overdueRoutes } from '../document-routes.ts';
import { purchaseScreen } from './purchase-screen.ts';

/** Below "purchases". */
export const routes: Routes = [
  ...documentRoutes(purchaseScreen),
  ...overdueRoutes(purchaseScreen, 'OVERDUE_BILLS'),
  editorRoute(purchaseScreen, ':key/editAccountLedger', { origin: 'edit', from: '/accounts' }),
  editorRoute(purchaseScreen, ':key/add-purchase-order-invoice', {
    origin: 'order',
    begunAt: '/purchase-order/list/1',
  }),
];
