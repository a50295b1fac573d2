import type { Routes } from '@angular/router';
import { reports } from '../../../books/reports/reports.ts';
import { whereOneWas } from './last-report.ts';

const loadComponent = () => import('../lists/report-frame.ts').then((file) => file.ReportFrame);

/** Below "reports": the menu, and beside it the report that is chosen. */
export const routes: Routes = [
  {
    path: '',
    loadComponent: () => import('./reports-page.ts').then((file) => file.AllReportsComponent),
    children: [
      // A screen by itself, so that the menu knows that there is one.
      { path: '', pathMatch: 'full', canActivate: [whereOneWas], loadComponent },
      ...Object.entries(reports).map(([path, { windowTitle }]) => ({
        path,
        data: { name: path },
        title: `${windowTitle} - Quirewell`,
        loadComponent,
      })),
    ],
  },
];
