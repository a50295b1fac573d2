import type { Routes } from '@angular/router';
import { reports } from '../../../books/reports/reports.ts';

/** Below "reports": the menu, and beside it the report that is chosen. */
export const routes: Routes = [
  {
    path: '',
    loadComponent: () => import('./reports-page.ts').then((file) => file.AllReportsComponent),
    children: [
      { path: '', pathMatch: 'full', redirectTo: Object.keys(reports)[0] },
      ...Object.entries(reports).map(([path, { windowTitle }]) => ({
        path,
        data: { name: path },
        title: `${windowTitle} - Quirewell`,
        loadComponent: () => import('../lists/report-frame.ts').then((file) => file.ReportFrame),
      })),
    ],
  },
];
