import { computed, inject, Injectable, signal } from '@angular/core';
import { Books } from '../../core/books/books.ts';

/** What the till remembers from one customer to the next, also when somebody looks at other screens between them. */
@Injectable({ providedIn: 'root' })
export class Counter {
  private readonly books = inject(Books);
  private readonly sold = signal<{ key: string; orgId: number | null } | null>(null);
  /** The category whose products were shown. */
  readonly tab = signal<string | null>(null);

  /** The key of the last sale. Whoever signs in after another one does not see what that one has sold. */
  readonly last = computed(() => {
    this.books.rows('organization');
    return this.sold()?.orgId === this.books.orgId ? this.sold()!.key : null;
  });

  note = (key: string): void => this.sold.set({ key, orgId: this.books.orgId });
}
