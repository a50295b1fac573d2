import type { Routes } from '@angular/router';
import { routes as aboutRoutes } from './about/routes.ts';
import { routes as accountsRoutes } from './accounts/routes.ts';
import { routes as capitalRoutes } from './capital/routes.ts';
import { askAhead, DashboardComponent } from './dashboard/dashboard.ts';
import { routes as devicesRoutes } from './devices/routes.ts';
import { routes as documentRoutes } from './documents/routes.ts';
import { asksAboutDialogs } from './forms/unsaved-entries.ts';
import { routes as inventoryRoutes } from './inventory/routes.ts';
import { routes as mastersRoutes } from './masters/routes.ts';
import { routes as openingBalancesRoutes } from './opening-balances/routes.ts';
import { routes as paymentsRoutes } from './payments/routes.ts';
import { routes as reportsRoutes } from './reports/routes.ts';
import { routes as settingsRoutes } from './settings/routes.ts';
import { PrivateLayoutComponent } from './shell/frame.ts';
import { LoggedInGuard, PublicPageGuard } from './shell/guards.ts';
import { PublicLayoutComponent } from './shell/public-layout.ts';
import { onboardingRoutes, signInRoutes } from './shell/sign-in/routes.ts';
import { routes as storeOrdersRoutes } from './store/orders/routes.ts';
import { routes as storeRoutes } from './store/routes.ts';
import { routes as uploadsRoutes } from './uploads/routes.ts';

/** The screens inside the frame. A feature has a table of its own; the menu shows what it finds here. */
const features: Routes = [
  // The first screen of most people: nothing is waited for on the way to it.
  { path: 'dashboard', title: 'Dashboard - Quirewell', component: DashboardComponent, canActivate: [askAhead] },
  ...documentRoutes,
  { path: 'inventory', children: inventoryRoutes },
  { path: '', children: openingBalancesRoutes },
  { path: 'reports', children: reportsRoutes },
  { path: '', children: devicesRoutes },
  { path: 'settings', children: settingsRoutes },
  { path: 'batch-upload', children: uploadsRoutes },
  { path: 'ecom-sale-order', children: storeOrdersRoutes },
  { path: '', children: mastersRoutes },
  { path: '', children: paymentsRoutes },
  { path: '', children: accountsRoutes },
  { path: '', children: capitalRoutes },
  { path: '', children: storeRoutes },
];

export const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'home/login' },
  {
    path: '',
    component: PublicLayoutComponent,
    ...asksAboutDialogs,
    children: [
      { path: '', children: aboutRoutes },
      {
        path: 'browser-not-support',
        loadComponent: () =>
          import('./shell/access/browser-not-support.ts').then((file) => file.BrowserNotSupportComponent),
      },
      {
        path: 'unauthorize',
        loadComponent: () => import('./shell/access/not-access.ts').then((file) => file.NotAccessComponent),
      },
      {
        path: 'settings-damaged',
        loadComponent: () => import('./shell/access/settings-damaged.ts').then((file) => file.SettingsDamagedComponent),
      },
      {
        path: '',
        canActivateChild: [PublicPageGuard],
        children: [
          ...signInRoutes,
          {
            path: 'unauthorize-user',
            loadComponent: () =>
              import('./shell/access/unauthorize-user.ts').then((file) => file.UnauthorizeUserComponent),
          },
        ],
      },
    ],
  },
  { path: '', canActivateChild: [PublicPageGuard], ...asksAboutDialogs, children: onboardingRoutes },
  {
    path: '',
    canActivateChild: [LoggedInGuard],
    ...asksAboutDialogs,
    children: [
      {
        path: 'syncing',
        title: 'Synchronisation - Quirewell',
        loadComponent: () => import('./shell/syncing.ts').then((file) => file.SyncingComponent),
      },
      {
        path: '',
        component: PrivateLayoutComponent,
        children: features,
      },
    ],
  },
  // What is not built yet leads to what is.
  { path: '**', redirectTo: 'dashboard' },
];
