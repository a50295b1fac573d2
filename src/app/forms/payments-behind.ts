import type { ActivatedRouteSnapshot, Params } from '@angular/router';

/** The list of payments, for whoever came from there to the record that a payment belongs to. */
export const paymentsBehind = ({ queryParams }: ActivatedRouteSnapshot): string | undefined =>
  queryParams['redirectType'] === 'payment' ? `/payments/${queryParams['paymentType']}` : undefined;

/** For the address of a payment that stands beside a record, so that it leads back there. */
export const backTo = (record: string): Params => ({ redirectType: 'record', record });

/** The record beside which it stood, for whoever came from there to a payment, or to what has paid like one. */
export const recordBehind = ({ queryParams }: ActivatedRouteSnapshot): string | undefined =>
  queryParams['redirectType'] === 'record' ? queryParams['record'] : undefined;

/** The accounts with their ledgers, for whoever came from there to what was posted. */
export const ledgerBehind = ({ queryParams }: ActivatedRouteSnapshot): string | undefined =>
  queryParams['redirectType'] === 'account-list' ? '/accounts' : undefined;

/** The ledger of a product, for whoever came from there to a document that has moved it. */
export const stockBehind = ({ queryParams }: ActivatedRouteSnapshot): string | undefined =>
  queryParams['redirectType'] === 'stock'
    ? `/inventory/inventory-status?product=${encodeURIComponent(queryParams['product'])}`
    : undefined;
