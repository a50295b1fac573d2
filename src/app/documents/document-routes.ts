import type { Data, Route, Routes } from '@angular/router';
import type { DocumentRow } from '../../../books/lists/invoices.ts';
import type { ListName } from '../../../books/lists/lists.ts';
import { documentEditors, type Editors } from '../../../books/records/documents/document-editors.ts';
import type { DocumentKindName } from '../../../books/records/documents/document-kinds.ts';
import { later } from '../core/later.ts';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';
import type { ListScreen } from '../lists/list-screen.ts';
import { DOCUMENT_SCREEN, type DocumentScreen } from './document-screen.ts';

/** The path of a place below its first step. */
const below = (place: string) => place.split('/').slice(2).join('/').replace(':', ':key');

/** What an editor has to know before it opens. */
export const firstDossier = (name: DocumentKindName) =>
  later(() => import('./editor/first-dossier.ts').then((file) => file.firstDossier(name)));

/**
 * The editor of a kind; `origin` says what the document is made from, `from` where the user goes back to, and `begunAt`
 * where only whoever gives it up does.
 */
export const editorRoute = (screen: DocumentScreen, path: string, data: Data): Route => ({
  path,
  data,
  providers: [{ provide: DOCUMENT_SCREEN, useValue: screen }],
  resolve: { dossier: firstDossier(screen.name) },
  ...asksBeforeLeaving,
  loadComponent: () => import('./editor/document-editor.ts').then((file) => file.DocumentEditor),
});

/** The list of a kind; a parameter names the part of it, and `beginning` is what another list of the same begins with. */
const listRoute = (
  screen: DocumentScreen,
  path = '',
  beginning: Partial<ListScreen<ListName, DocumentRow>> = {},
): Route => ({
  path,
  data: { beginning, opens: screen.opens },
  title: `${screen.title} List - Quirewell`,
  providers: [{ provide: DOCUMENT_SCREEN, useValue: screen }],
  loadComponent: () => import('./document-list.ts').then((file) => file.DocumentList),
});

/** What should have been paid by now, and the editor that leads back there. */
export const overdueRoutes = (screen: DocumentScreen, titleKey: string): Routes => {
  const { list } = screen.places;
  const places = { ...screen.places, edit: `${list}/:/editOverdueInvoice` };
  return [
    listRoute({ ...screen, places }, 'overdue-list', {
      part: 'overdue',
      titleKey,
      controls: { showDurationList: true, showClientList: true },
      create: undefined,
      emptyTitleKey: 'NOTHING_OVERDUE',
      emptyTextKey: 'NOTHING_OVERDUE_TEXT',
      emptyIcon: 'check_circle',
      report: { titleKey, name: `${screen.title} Overdue Report` },
    }),
    editorRoute(screen, below(places.edit), { origin: 'edit', from: `${list}/overdue-list` }),
  ];
};

/** The page on which a saved document is shown among those of today. */
const viewRoute = (screen: DocumentScreen, path: string): Route => ({
  path,
  title: `${screen.title} - Quirewell`,
  providers: [{ provide: DOCUMENT_SCREEN, useValue: screen }],
  loadComponent: () => import('./view/document-view.ts').then((file) => file.DocumentView),
});

/** Where it is chosen what of an order is delivered now. */
const chooserRoute = (screen: DocumentScreen, { place, title }: { place: string; title: string }): Route => ({
  path: below(place),
  title: `${title} - Quirewell`,
  providers: [{ provide: DOCUMENT_SCREEN, useValue: screen }],
  ...asksBeforeLeaving,
  loadComponent: () => import('./delivering/delivering.ts').then((file) => file.Delivering),
});

/**
 * The screens that every kind has: its list, its editor for new, stored and repeated documents, and the view. What comes
 * back is listed and shown with what it brings back; it begins with somebody who has bought something.
 */
export const documentRoutes = (screen: DocumentScreen): Routes => {
  const { list, new: add, edit, view } = screen.places;
  const { fromLedger, delivered }: Editors = documentEditors[screen.name];
  const chooser = screen.becomes?.chooser;
  return [
    editorRoute(screen, below(add), { origin: 'new' }),
    editorRoute(screen, below(edit), { origin: 'edit' }),
    ...(fromLedger ? [editorRoute(screen, below(fromLedger), { origin: 'edit', from: '/accounts' })] : []),
    ...(delivered
      ? [editorRoute(screen, below(delivered), { origin: 'delivered' })]
      : [
          listRoute(screen, screen.tabs ? below(list).replace(/[^/]+$/, ':part') : below(list)),
          viewRoute(screen, below(view)),
        ]),
    ...(screen.isUnique ? [] : [editorRoute(screen, `:key/${below(add)}`, { origin: 'duplicate' })]),
    ...(chooser ? [chooserRoute(screen, chooser)] : []),
  ];
};
