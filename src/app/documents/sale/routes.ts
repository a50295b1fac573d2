import type { Data, Route, Routes } from '@angular/router';
import { asksBeforeLeaving } from '../../forms/unsaved-entries.ts';
import { firstDossier } from '../editor/open-document.ts';

/** The invoice editor; `origin` says what the invoice is made from, `from` where the user goes back to. */
const editor = (path: string, data: Data): Route => ({
  path,
  data: { pageType: 'add-edit-sale', ...data },
  resolve: { dossier: firstDossier('sale') },
  canDeactivate: [asksBeforeLeaving],
  loadComponent: () => import('./sale-editor.ts').then((file) => file.SaleAddEditComponent),
});

/** Below "sales". */
export const routes: Routes = [
  {
    path: '',
    title: 'Invoice List - Quirewell',
    loadComponent: () => import('./sale-list.ts').then((file) => file.SaleListComponent),
  },
  {
    path: ':saleInvoiceId/viewTodayInvoices',
    title: 'Invoice - Quirewell',
    data: { pageType: 'view-sale-detail' },
    loadComponent: () => import('./invoice-view.ts').then((file) => file.ViewTodaySaleComponent),
  },
  editor('add', { origin: 'new' }),
  editor(':saleInvoiceId/editInvoice', { origin: 'edit' }),
  editor(':saleInvoiceId/editAccountLedger', { origin: 'edit', from: '/accounts' }),
  editor(':saleInvoiceId/editOverdueInvoice', { origin: 'edit', from: '/sales/overdue-list' }),
  editor(':duplicateSaleId/add', { origin: 'duplicate' }),
  editor(':estimateInvoiceId/make-invoice-from-estimate', { origin: 'estimate' }),
  editor(':saleOrderInvoiceId/add-sale-order-invoice', { origin: 'order' }),
];
