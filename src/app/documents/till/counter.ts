import { computed, inject, Injectable, signal } from '@angular/core';
import { Books } from '../../core/books/books.ts';

/** What the till remembers from one customer to the next, also when somebody looks at other screens between them. */
@Injectable({ providedIn: 'root' })
export class Counter {
  private readonly books = inject(Books);
  private readonly sold = signal<{ key: string; change: number; orgId: number | null } | null>(null);
  /** The category whose products were shown. */
  readonly tab = signal<string | null>(null);

  /** The last sale, and what its customer gets back. Whoever signs in after another one does not see what that one has sold. */
  readonly last = computed(() => {
    this.books.rows('organization');
    return this.sold()?.orgId === this.books.orgId ? this.sold() : null;
  });

  note = (key: string, change: number): void => this.sold.set({ key, change, orgId: this.books.orgId });
}
