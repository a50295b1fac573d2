import { inject } from '@angular/core';
import {
  type Data,
  type Params,
  RedirectCommand,
  type ResolveFn,
  type Route,
  Router,
  type Routes,
} from '@angular/router';
import type { Dossier } from '../../../protocol/books.ts';
import { keyColumn, type StoreName } from '../../../protocol/entities.ts';
import { Books } from '../core/books/books.ts';
import { Notices } from '../core/services/notices.ts';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';
import { storeOf } from './money-questions.ts';

/** What has to be known of a stored record before its form opens; when it is gone, the list opens instead. */
const stored =
  (storeOf: (params: Params) => StoreName, parameter: string, list: string): ResolveFn<Dossier> =>
  async ({ params }) => {
    const [books, notices, router] = [inject(Books), inject(Notices), inject(Router)];
    const store = storeOf(params);
    const dossier = await books.dossier({ records: [[store, params[parameter]]] });
    if (dossier.rows[store]?.some((row) => row[keyColumn(store)!] === params[parameter])) return dossier;
    notices.error('TRANSACTION_GONE', true);
    return new RedirectCommand(router.parseUrl(list));
  };

const money = (path: string, resolve?: Route['resolve']): Route => ({
  path,
  title: `${resolve ? 'Edit ' : ''}Transaction - Quirewell`,
  ...asksBeforeLeaving,
  resolve,
  loadComponent: () => import('./money-editor.ts').then((file) => file.MoneyEditor),
});
const transfer = (path: string, resolve?: Route['resolve']): Route => ({
  path,
  title: `${resolve ? 'Edit ' : ''}Cash / Bank Transfer - Quirewell`,
  ...asksBeforeLeaving,
  resolve,
  loadComponent: () => import('./transfer-editor.ts').then((file) => file.TransferEditor),
});
const journal = (path: string, resolve?: Route['resolve'], data?: Data): Route => ({
  path,
  title: resolve ? 'Edit Journal - Quirewell' : 'Journal Entry - Quirewell',
  ...asksBeforeLeaving,
  resolve,
  data,
  loadComponent: () => import('./journal-editor.ts').then((file) => file.JournalEditor),
});
const transfers = (path: string): Route => ({
  path,
  pathMatch: 'full',
  title: 'Cash / Bank Transfer List - Quirewell',
  loadComponent: () => import('./transfer-list.ts').then((file) => file.TransferList),
});
const storedMoney = stored(({ kind }) => storeOf(kind), 'editTransactionId', '/capital-transaction');
const storedTransfer = stored(() => 'fundTransfer', 'editTransferId', '/cash-bank-transfer');
const storedJournal = { dossier: stored(() => 'journal', 'journalId', '/journal-entries') };

/** Below the root. */
export const routes: Routes = [
  {
    path: 'capital-transaction',
    pathMatch: 'full',
    title: 'Transaction List - Quirewell',
    loadComponent: () => import('./money-list.ts').then((file) => file.MoneyList),
  },
  money('capital-transaction/add-transaction'),
  money('capital-transaction/add-transaction/:kind'),
  money('capital-transaction/edit-transaction/:kind/:editTransactionId', { dossier: storedMoney }),
  transfers('cash-bank-transfer'),
  { ...transfers('cash-bank-transfer/account/:account'), pathMatch: 'prefix' },
  transfer('cash-bank-transfer/add'),
  transfer('cash-bank-transfer/:editTransferId/edit', { dossier: storedTransfer }),
  {
    path: 'journal-entries',
    pathMatch: 'full',
    title: 'Journal List - Quirewell',
    loadComponent: () => import('./journal-list.ts').then((file) => file.JournalList),
  },
  journal('journal-entries/add'),
  journal('journal-entries/:journalId/editJournal', storedJournal),
  journal('journal-entries/:journalId/editAccountLedger', storedJournal, { from: '/accounts' }),
];
