import { inject } from '@angular/core';
import { Router, type UrlTree } from '@angular/router';
import { reports } from '../../../books/reports/reports.ts';
import { SessionCache } from '../core/caches.ts';

const lastReport = 'last_report';
const root = '/reports/';

export const keepReport = (address: string): void => SessionCache.setCache(lastReport, address.slice(root.length));

/** Leads to the report that was open last, or to the first of all. */
export function whereOneWas(): UrlTree {
  const name = SessionCache.getCache(lastReport) ?? '';
  return inject(Router).parseUrl(root + (name in reports ? name : Object.keys(reports)[0]));
}
