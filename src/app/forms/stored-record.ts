import { inject } from '@angular/core';
import { type Params, RedirectCommand, type ResolveFn, Router } from '@angular/router';
import type { Dossier } from '../../../protocol/books.ts';
import { keyColumn, type StoreName } from '../../../protocol/entities.ts';
import { Books } from '../core/books/books.ts';
import { Notices } from '../core/services/notices.ts';

/** What has to be known of a stored record before its form opens; when it is gone, the list opens instead. */
export const storedRecord =
  (storeOf: (params: Params) => StoreName, parameter: string, list: string): ResolveFn<Dossier> =>
  async ({ params }) => {
    const [books, notices, router] = [inject(Books), inject(Notices), inject(Router)];
    const store = storeOf(params);
    const dossier = await books.dossier({ records: [[store, params[parameter]]] });
    if (dossier.rows[store]?.some((row) => row[keyColumn(store)!] === params[parameter])) return dossier;
    notices.error('TRANSACTION_GONE', true);
    return new RedirectCommand(router.parseUrl(list));
  };
