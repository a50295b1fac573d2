import type { Routes } from '@angular/router';
import { editorRoute, viewRoute } from '../document-routes.ts';
import { saleScreen } from './sale-screen.ts';

/** Below "sales". */
export const routes: Routes = [
  {
    path: '',
    title: 'Invoice List - Quirewell',
    loadComponent: () => import('./sale-list.ts').then((file) => file.SaleListComponent),
  },
  viewRoute(saleScreen, ':saleInvoiceId/viewTodayInvoices'),
  editorRoute(saleScreen, 'add', { origin: 'new' }),
  editorRoute(saleScreen, ':saleInvoiceId/editInvoice', { origin: 'edit' }),
  editorRoute(saleScreen, ':saleInvoiceId/editAccountLedger', { origin: 'edit', from: '/accounts' }),
  editorRoute(saleScreen, ':saleInvoiceId/editOverdueInvoice', { origin: 'edit', from: '/sales/overdue-list' }),
  editorRoute(saleScreen, ':duplicateSaleId/add', { origin: 'duplicate' }),
  editorRoute(saleScreen, ':estimateInvoiceId/make-invoice-from-estimate', { origin: 'estimate' }),
  editorRoute(saleScreen, ':saleOrderInvoiceId/add-sale-order-invoice', { origin: 'order' }),
];
