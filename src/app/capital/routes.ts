/*
 * Declares the lazily loaded pages for transactions, cash and bank transfers and journals. Small
 * factories build the editor routes, so an add address and an edit address share one component and
 * differ in title and resolver. Where a resolver is given, Angular runs it before the page opens
 * and puts its result into the route data under `dossier`.
 */
import type { Data, Route, Routes } from '@angular/router';
import { storedRecord } from '../forms/stored-record.ts';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';
import { storeOf } from './money-questions.ts';

/**
 * Whether `resolve` is given decides the title: with it the page is "Edit Transaction -
 * Quirewell", without it "Transaction - Quirewell".
 */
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
/**
 * The per-account address spreads this result and then overrides `pathMatch`, so the override has
 * to come after the spread.
 */
const transfers = (path: string): Route => ({
  path,
  pathMatch: 'full',
  title: 'Cash / Bank Transfer List - Quirewell',
  loadComponent: () => import('./transfer-list.ts').then((file) => file.TransferList),
});
/**
 * The parameter named here is the one the edit path declares, so the two must be renamed together.
 * The store depends on `kind`, while transfers and journals have a fixed one.
 */
const storedMoney = storedRecord(({ kind }) => storeOf(kind), 'editTransactionId', '/capital-transaction');
const storedTransfer = storedRecord(() => 'fundTransfer', 'editTransferId', '/cash-bank-transfer');
/**
 * Already wrapped under `dossier`, as two journal paths share it.
 */
const storedJournal = { dossier: storedRecord(() => 'journal', 'journalId', '/journal-entries') };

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
