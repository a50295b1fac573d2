import type { Route, Routes } from '@angular/router';
import type { UploadKind } from '../../../books/records/uploaded-rows.ts';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';

const upload = (path: string, kind: UploadKind): Route => ({
  path,
  data: { kind },
  title: 'Batch Upload - Quirewell',
  ...asksBeforeLeaving,
  loadComponent: () => import('./upload-page.ts').then((file) => file.BatchUploadComponent),
});

export const routes: Routes = [
  upload('client', 'customer'),
  upload('supplier', 'supplier'),
  upload('product', 'product'),
];
