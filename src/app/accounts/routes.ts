import type { Route, Routes } from '@angular/router';
import type { AccountPart } from '../../../books/lists/accounts.ts';
import { storedRecord } from '../forms/stored-record.ts';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';
import type { TaxKindName } from './tax-kinds.ts';

const list = (path: string, part: AccountPart, title: string): Route => ({
  path,
  pathMatch: 'full',
  title: `${title} - Quirewell`,
  data: { part },
  loadComponent: () => import('./account-lists.ts').then((file) => file.AccountListComponent),
});

const taxForm = (path: string, kind: TaxKindName, resolve?: Route['resolve']): Route => ({
  path,
  data: { kind },
  resolve,
  title: 'Taxes - Quirewell',
  ...asksBeforeLeaving,
  loadComponent: () => import('./tax-transaction.ts').then((file) => file.TaxTransactionComponent),
});

const dossier = storedRecord(() => 'taxTransaction', 'editTransactionId', '/accounts/tax-account');
const storedTax = (path: string, kind: TaxKindName): Route =>
  taxForm(`accounts/:editTransactionId/${path}`, kind, { dossier });

/** Below the root: the forms of accounts have a table of their own. */
export const routes: Routes = [
  list('accounts', 'all', 'List of Accounts'),
  list('accounts/cash-bank-balance', 'money', 'Cash / Bank Accounts'),
  list('accounts/tax-account', 'taxes', 'List Of Taxes'),
  list('accounts/receivable-payable/1', 'receivable', 'Receivable / Payable'),
  list('accounts/receivable-payable/2', 'payable', 'Receivable / Payable'),
  taxForm('accounts/add-input-credit-tax', 'inputCredit'),
  taxForm('accounts/add-payment-sale-tax', 'payment'),
  taxForm('accounts/add-refund-credit-tax-on-purchase', 'refund'),
  storedTax('edit-input-credit-tax', 'inputCredit'),
  storedTax('edit-ledger-input-credit-tax', 'inputCredit'),
  storedTax('edit-payment-sale-tax', 'payment'),
  storedTax('edit-ledger-payment-sale-tax', 'payment'),
  storedTax('edit-refund-input-credit-tax-on-purchase', 'refund'),
  storedTax('edit-ledger-refund-credit-tax-on-purchase', 'refund'),
  {
    path: 'view-ledger',
    title: 'Ledger - Quirewell',
    loadComponent: () => import('./view-ledger.ts').then((file) => file.ViewLedgerComponent),
  },
];
