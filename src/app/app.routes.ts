import type { Routes } from '@angular/router';
import { PublicLayoutComponent } from './shell/public-layout.ts';

export const routes: Routes = [
  {
    path: '',
    component: PublicLayoutComponent,
    children: [
      { path: '', loadComponent: () => import('./shell/opening.ts').then((file) => file.OpeningComponent) },
      {
        path: 'browser-not-support',
        loadComponent: () =>
          import('./shell/access/browser-not-support.ts').then((file) => file.BrowserNotSupportComponent),
      },
    ],
  },
  { path: '**', redirectTo: '' },
];
