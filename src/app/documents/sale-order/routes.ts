import type { Routes } from '@angular/router';
import { editorRoute, viewRoute } from '../document-routes.ts';
import { saleOrderScreen } from './sale-order-screen.ts';

/** Below "sale-order". */
export const routes: Routes = [
  {
    path: 'list/:saleOrderStatus',
    title: 'Sale Order List - Quirewell',
    loadComponent: () => import('./sale-order-list.ts').then((file) => file.SaleOrderListComponent),
  },
  viewRoute(saleOrderScreen, ':saleOrderId/viewTodaySaleOrder'),
  editorRoute(saleOrderScreen, 'add', { origin: 'new' }),
  editorRoute(saleOrderScreen, ':saleOrderId/editOrder', { origin: 'edit' }),
  editorRoute(saleOrderScreen, ':duplicateSaleOrderId/add', { origin: 'duplicate' }),
];
