import type { ActivatedRouteSnapshot } from '@angular/router';

/** The list of payments, for whoever came from there to the record that a payment belongs to. */
export const paymentsBehind = ({ queryParams }: ActivatedRouteSnapshot): string | undefined =>
  queryParams['redirectType'] === 'payment' ? `/payments/${queryParams['paymentType']}` : undefined;
