import type { Routes } from '@angular/router';
import { editorRoute, viewRoute } from '../document-routes.ts';
import { purchaseScreen } from './purchase-screen.ts';

/** Below "purchases". */
export const routes: Routes = [
  {
    path: '',
    title: 'Purchase List - Quirewell',
    loadComponent: () => import('./purchase-list.ts').then((file) => file.PurchaseListComponent),
  },
  viewRoute(purchaseScreen, ':purchaseInvoiceId/viewTodayInvoices'),
  editorRoute(purchaseScreen, 'add', { origin: 'new' }),
  editorRoute(purchaseScreen, ':purchaseInvoiceId/editInvoice', { origin: 'edit' }),
  editorRoute(purchaseScreen, ':purchaseInvoiceId/editAccountLedger', { origin: 'edit', from: '/accounts' }),
  editorRoute(purchaseScreen, ':duplicatePurchaseId/add', { origin: 'duplicate' }),
  editorRoute(purchaseScreen, ':purchaseOrderInvoiceId/add-purchase-order-invoice', { origin: 'order' }),
];
