/*
 * Maps the inventory addresses to pages that are loaded when first visited. Stock take and loss
 * share one page and differ in the work that is resolved for it; the two alert lists share another
 * and differ in `data.part`. Addresses for editing a count or a loss lead to the product's ledger
 * instead.
 */
import { inject } from '@angular/core';
import { type Route, Router, type Routes } from '@angular/router';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';
import type { ShelfWork } from './shelf-work.ts';

/**
 * The resolver loads the work before the page is activated, under the name of the page's required
 * input `work`.
 */
const atTheShelves = (path: string, title: string, work: () => Promise<ShelfWork>): Route => ({
  path,
  title: `${title} - Quirewell`,
  ...asksBeforeLeaving,
  resolve: { work },
  loadComponent: () => import('./shelf-page.ts').then((file) => file.ShelfPage),
});

/** The ledger of its product shows a count or a loss among everything else, and opens it there. */
const inLedger = (path: string): Route => ({
  path: `:product/:record/${path}`,
  // For product p1 and record r7 this gives /inventory/inventory-status?product=p1&record=r7, the
  // two names that StockPage takes as inputs.
  redirectTo: ({ params: { product, record } }) =>
    inject(Router).createUrlTree(['/inventory/inventory-status'], { queryParams: { product, record } }),
});

export const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'inventory-status' },
  {
    path: 'inventory-status',
    title: 'Inventory Status - Quirewell',
    loadComponent: () => import('./stock-page.ts').then((file) => file.StockPage),
  },
  atTheShelves('physical-stock-take', 'Physical Stock Take', () =>
    import('./shelf-work.ts').then((file) => file.stockTake),
  ),
  atTheShelves('record-inventory-loss', 'Record Inventory Loss', () =>
    import('./shelf-work.ts').then((file) => file.stockLoss),
  ),
  inLedger('edit-physical-stock-take'),
  inLedger('edit-record-inventory-loss'),
  {
    path: 'stock-alerts',
    title: 'Inventory Level Alerts - Quirewell',
    data: { part: 'low' },
    loadComponent: () => import('./stock-alerts.ts').then((file) => file.StockAlerts),
  },
  {
    path: 'negative-stock',
    title: 'Negative Stock - Quirewell',
    data: { part: 'short' },
    // The same component as for the alerts; 'short' in place of 'low' picks the other list.
    loadComponent: () => import('./stock-alerts.ts').then((file) => file.StockAlerts),
  },
  {
    path: 'manage-inventory',
    title: 'Enable / Disable Products - Quirewell',
    ...asksBeforeLeaving,
    loadComponent: () => import('./tracked-products.ts').then((file) => file.TrackedProducts),
  },
];
