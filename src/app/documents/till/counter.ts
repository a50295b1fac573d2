import { computed, inject, Injectable, signal } from '@angular/core';
import type { Row } from '../../../../protocol/rows.ts';
import { Books } from '../../core/books/books.ts';

/** What the till remembers from one customer to the next, also when somebody looks at other screens between them. */
@Injectable({ providedIn: 'root' })
export class Counter {
  private readonly books = inject(Books);
  private readonly sold = signal<Row | null>(null);
  /** The category whose products were shown. */
  readonly shelf = signal<string | null>(null);

  /** Whoever signs in after another one does not see what that one has sold. */
  readonly last = computed(() => {
    this.books.rows('organization');
    return this.sold()?.['orgId'] === this.books.orgId ? this.sold() : null;
  });

  note = (sale: Row): void => this.sold.set(sale);
}
