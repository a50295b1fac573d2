import { inject } from '@angular/core';
import { type CanActivateFn, type Route, Router, type Routes } from '@angular/router';
import { Books } from '../core/books/books.ts';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';

const accountPage = () => import('./account-page.ts').then((file) => file.AccountAddEditComponent);
const productPage = () => import('./product-page.ts').then((file) => file.ProductAddEditComponent);

/** What was deleted since the address was noted leads to the list. */
const exists =
  (store: 'account' | 'product', parameter: string): CanActivateFn =>
  ({ params }) =>
    Boolean(inject(Books).row(store, params[parameter])) || inject(Router).parseUrl(`/${store}s`);

const form = (route: Route): Route => ({ ...route, canDeactivate: [asksBeforeLeaving] });

/** Below the root: other screens of accounts, customers and products have their own tables. */
export const routes: Routes = [
  {
    path: 'products',
    pathMatch: 'full',
    title: 'Product List - Quirewell',
    loadComponent: () => import('./product-list.ts').then((file) => file.ProductListComponent),
  },
  {
    path: 'clients/:clientType',
    pathMatch: 'full',
    title: 'Customer / Supplier List - Quirewell',
    loadComponent: () => import('./party-list.ts').then((file) => file.ClientListComponent),
  },
  form({ path: 'accounts/add', title: 'Add Account - Quirewell', loadComponent: accountPage }),
  form({
    path: 'accounts/:accountId/edit',
    title: 'Edit Account - Quirewell',
    canActivate: [exists('account', 'accountId')],
    loadComponent: accountPage,
  }),
  form({ path: 'clients/:clientType/add', title: 'Customer / Supplier - Quirewell', loadComponent: accountPage }),
  form({ path: 'products/add', title: 'Add Product - Quirewell', loadComponent: productPage }),
  form({
    path: 'products/:productId/edit',
    title: 'Edit Product - Quirewell',
    canActivate: [exists('product', 'productId')],
    loadComponent: productPage,
  }),
];
