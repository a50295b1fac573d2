import type { Routes } from '@angular/router';

/** Below the root. */
export const routes: Routes = ['device-management', 'device-management/:deviceStatus'].map((path) => ({
  path,
  title: 'Devices - Quirewell',
  loadComponent: () => import('./devices.ts').then((file) => file.DevicesListComponent),
}));
