import type { Route, Routes } from '@angular/router';
import type { AccountPart } from '../../../books/lists/accounts.ts';
import { asksBeforeLeaving } from '../forms/unsaved-entries.ts';
import type { TaxKindName } from './tax-kinds.ts';

const list = (path: string, part: AccountPart, title: string): Route => ({
  path,
  pathMatch: 'full',
  title: `${title} - Quirewell`,
  data: { part },
  loadComponent: () => import('./account-lists.ts').then((file) => file.AccountListComponent),
});

const taxForm = (path: string, kind: TaxKindName): Route => ({
  path,
  data: { kind },
  title: 'Taxes - Quirewell',
  ...asksBeforeLeaving,
  loadComponent: () => import('./tax-transaction.ts').then((file) => file.TaxTransactionComponent),
});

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
  taxForm('accounts/:editTransactionId/edit-input-credit-tax', 'inputCredit'),
  taxForm('accounts/:editTransactionId/edit-ledger-input-credit-tax', 'inputCredit'),
  taxForm('accounts/:editTransactionId/edit-payment-sale-tax', 'payment'),
  taxForm('accounts/:editTransactionId/edit-ledger-payment-sale-tax', 'payment'),
  taxForm('accounts/:editTransactionId/edit-refund-input-credit-tax-on-purchase', 'refund'),
  taxForm('accounts/:editTransactionId/edit-ledger-refund-credit-tax-on-purchase', 'refund'),
  {
    path: 'view-ledger',
    title: 'Ledger - Quirewell',
    loadComponent: () => import('./view-ledger.ts').then((file) => file.ViewLedgerComponent),
  },
];
