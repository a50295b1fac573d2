import { Component, computed, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { pluckClient, type Account } from '../../../books/core/accounts/accounts.ts';
import { Office } from '../../../books/records/office.ts';
import { Books } from '../core/books/books.ts';
import { hasScreen } from '../core/built-places.ts';
import { Icon } from '../core/look/icon.ts';
import { isWanted, placeNamed } from '../core/places.ts';
import { keysText } from '../core/keys-text.ts';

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

/** They lead a new organisation into its books, and go when all of them are done. */
@Component({
  selector: 'app-first-steps',
  imports: [Icon, RouterLink, TranslocoPipe],
  templateUrl: './first-steps.html',
  styleUrl: './first-steps.css',
})
export class FirstSteps {
  private readonly books = inject(Books);
  private readonly router = inject(Router);
  protected readonly keysText = keysText;

  protected readonly steps = computed(() => {
    const { settings } = new Office(this.books);
    const steps = firstSteps
      .filter(({ place }) => hasScreen(this.router.config, place.address) && isWanted(place, settings))
      .map((step) => ({ ...step, isDone: step.isDone(this.books) }));
    return steps.every(({ isDone }) => isDone) ? [] : steps;
  });
}
