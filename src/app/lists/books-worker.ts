import { computed, inject, Injectable, InjectionToken, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoService } from '@jsverse/transloco';
import { getDefaultAccounts } from '../core/default-accounts.ts';
import { translateTitle } from '../core/translate-title.ts';
import { Office } from '../records/office.ts';
import { Books } from '../store-sync/books.ts';
import { JobLine } from '../store-sync/jobs.ts';
import { tagTones, type Wording } from './table.ts';

/** The resident worker; the shell starts it, because it knows the jobs of all rooms. */
export const BOOKS_WORKER = new InjectionToken<Worker>('resident worker');

const accountNames = getDefaultAccounts(0).map(({ nameOfAccount }) => nameOfAccount);
/** Changes often come in bursts, as in a synchronisation; the worker gets ready after the last one. */
const calm = 400;

/** Asks the resident worker, which works from its own copy of the books. */
@Injectable({ providedIn: 'root' })
export class BooksWorker {
  private readonly line = new JobLine(inject(BOOKS_WORKER));
  private readonly books = inject(Books);
  private readonly texts = inject(TranslocoService);
  private readonly language = toSignal(this.texts.langChanges$, { requireSync: true });
  private readonly changes = signal(0);
  private waiting = 0;

  /** Counts the changes of the worker's copy. Whoever shows something from there asks again after each. */
  readonly version = this.changes.asReadonly();

  readonly wording = computed<Wording>(() => {
    const language = this.language();
    const translate = (key: string) => this.texts.translate<string>(key, {}, language);
    const { currencyFormat, currencySymbol, dateFormat } = new Office(this.books).settings;
    const words = Object.fromEntries([
      ...accountNames.map((name) => [name, translateTitle(name, translate)]),
      ...Object.keys(tagTones).map((key) => [key, translate(key)]),
    ]);
    return { language, words, currencyFormat, currencySymbol, dateFormat };
  });

  constructor() {
    this.line.onChange(() => {
      this.changes.update((count) => count + 1);
      clearTimeout(this.waiting);
      this.waiting = window.setTimeout(() => void this.getReady(), calm);
    });
  }

  ask<Result>(job: string, request: object = {}): Promise<Result> {
    return this.line.ask(this.books.orgId!, job, { ...request, wording: this.wording() });
  }

  /** Has the worker read the books and prepare its lists, so that the first one opens at once. */
  async getReady(): Promise<void> {
    if (this.books.orgId !== null) await this.ask('getReady').catch((error) => console.error(error));
  }
}
