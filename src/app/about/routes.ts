import type { Route, Routes } from '@angular/router';
import type { PageName } from './text-page.ts';

const page = (path: string, name: PageName, title: string): Route => ({
  path,
  data: { name },
  title: `${title} - Quirewell`,
  loadComponent: () => import('./text-page.ts').then((file) => file.TextPage),
});

/** What anybody may read, signed in or not. */
export const routes: Routes = [
  page('about-us', 'about', 'About Us'),
  page('privacy-policy', 'privacy', 'Privacy Policy'),
  page('terms-and-conditions', 'terms', 'Terms and Conditions'),
  {
    path: 'download',
    title: 'Download - Quirewell',
    loadComponent: () => import('./download-page.ts').then((file) => file.DownloadAppComponent),
  },
];
