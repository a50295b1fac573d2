import type { Data, Route } from '@angular/router';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';
import { DOCUMENT_SCREEN, type DocumentScreen } from './document-screen.ts';
import { firstDossier } from './editor/open-document.ts';

/** The editor of a kind; `origin` says what the document is made from, `from` where the user goes back to. */
export const editorRoute = (screen: DocumentScreen, path: string, data: Data): Route => ({
  path,
  data,
  providers: [{ provide: DOCUMENT_SCREEN, useValue: screen }],
  resolve: { dossier: firstDossier(screen.name) },
  canDeactivate: [asksBeforeLeaving],
  loadComponent: () => import('./editor/document-editor.ts').then((file) => file.DocumentEditor),
});

/** The page on which a saved document is shown among those of today. */
export const viewRoute = (screen: DocumentScreen, path: string): Route => ({
  path,
  title: `${screen.title} - Quirewell`,
  providers: [{ provide: DOCUMENT_SCREEN, useValue: screen }],
  loadComponent: () => import('./view/document-view.ts').then((file) => file.DocumentView),
});
