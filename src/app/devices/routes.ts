import type { Route, Routes } from '@angular/router';

const devices = (path: string): Route => ({
  path,
  title: 'Devices - Quirewell',
  loadComponent: () => import('./devices.ts').then((file) => file.DevicesListComponent),
});

/** Below the root: what there is to see and to do where several devices share the same books. */
export const routes: Routes = [
  devices('device-management'),
  devices('device-management/:deviceStatus'),
  {
    path: 'unsync-records',
    title: 'Unsync-Records - Quirewell',
    loadComponent: () => import('./refused-records.ts').then((file) => file.RefusedRecords),
  },
  {
    path: 'thorough-syncing',
    title: 'Thorough Syncing - Quirewell',
    loadComponent: () => import('./thorough-sync.ts').then((file) => file.ThoroughSync),
  },
];
