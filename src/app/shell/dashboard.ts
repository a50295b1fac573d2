import { Component, computed, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { Account } from '../../../books/core/accounts.ts';
import { pluckClient } from '../../../books/core/accounts.ts';
import { Icon } from '../core/look/icon.ts';
import { placeNamed } from '../core/places.ts';
import { keysText } from '../core/pressed-keys.ts';
import { Books } from '../core/books/books.ts';
import { Navigation } from './navigation.ts';
import { SyncState } from './sync-state.ts';
import { SyncStatus } from './sync-status.ts';

/** What a new organisation does first, why, and how its books show that it is done. */
const firstSteps = [
  {
    place: placeNamed('NEW_CUSTOMER'),
    titleKey: 'ADD_A_CUSTOMER',
    whyKey: 'ADD_A_CUSTOMER_WHY',
    isDone: (books: Books) => pluckClient(books.rows('account') as readonly unknown[] as Account[], 1).length > 0,
  },
  {
    place: placeNamed('NEW_PRODUCT'),
    titleKey: 'ADD_A_PRODUCT',
    whyKey: 'ADD_A_PRODUCT_WHY',
    isDone: (books: Books) => books.rows('product').length > 0,
  },
  {
    place: placeNamed('CREATE_NEW_SALE'),
    titleKey: 'WRITE_AN_INVOICE',
    whyKey: 'WRITE_AN_INVOICE_WHY',
    isDone: (books: Books) => books.standing().begun.includes('sale'),
  },
  {
    place: placeNamed('NEW_EXPENSE'),
    titleKey: 'RECORD_AN_EXPENSE',
    whyKey: 'RECORD_AN_EXPENSE_WHY',
    isDone: (books: Books) => books.standing().begun.includes('expense'),
  },
];

@Component({
  selector: 'app-dashboard',
  imports: [Icon, SyncState, TranslocoPipe],
  templateUrl: './dashboard.html',
  styleUrl: './dashboard.css',
})
export class DashboardComponent {
  protected readonly keysText = keysText;
  protected readonly status = inject(SyncStatus);
  protected readonly navigation = inject(Navigation);
  private readonly books = inject(Books);

  protected readonly name = computed(() => this.books.singleton('organization')?.['org_name']);
  protected readonly steps = computed(() =>
    firstSteps
      .filter(({ place }) => this.navigation.isOpen(place))
      .map((step) => ({ ...step, isDone: step.isDone(this.books) })),
  );
}
