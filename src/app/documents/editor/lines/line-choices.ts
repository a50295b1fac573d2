import { computed, DestroyRef, inject, signal } from '@angular/core';
import type { Choice } from '../../../../../books/core/tables/choices.ts';
import type { Stray } from '../../../../../books/records/deletion.ts';
import { Books } from '../../../core/books/books.ts';
import { Lookups } from '../../../forms/lookups.ts';
import type { WrittenDocument } from '../written-document.ts';

/** What the lines of an open document can name: products, or the accounts of what is not made of goods. */
export class LineChoices {
  private readonly document: WrittenDocument;
  private readonly lookups = inject(Lookups);
  /** What was made for lines on the way. */
  private readonly made = signal<readonly Stray[]>([]);

  constructor(document: WrittenDocument) {
    this.document = document;
    const books = inject(Books);
    // Also those of a document that was never saved: what has come onto a record stays.
    inject(DestroyRef).onDestroy(() => {
      if (this.made().length) void books.save('strays', this.made());
    });
  }

  /** Those whose lines were taken off again: slips of the pen. */
  private readonly strays = computed(() => {
    const named = new Set(this.document.form().lines.map(({ product }) => product));
    return this.made().filter(({ key }) => !named.has(key));
  });

  /** Nobody wants a slip of the pen before what it was meant to be. */
  readonly all = computed((): readonly Choice[] => {
    const choices = this.named();
    const strays = this.strays().map(({ key }) => key);
    if (!strays.length) return choices;
    return [false, true].flatMap((isStray) => choices.filter(({ key }) => strays.includes(key) === isStray));
  });

  /** The system's own accounts take no part. */
  private readonly named = computed((): readonly Choice[] => {
    const { lineAccounts, rateField } = this.document.kind;
    if (!lineAccounts) return this.lookups.productChoices(rateField);
    return this.lookups
      .accountsOf(lineAccounts)
      .filter(({ key }) => !this.document.office().account(key)?.systemAccountKey)
      .sort((a, b) => a.name.localeCompare(b.name));
  });

  /** A line has named something by its own words, which is a record now. */
  noteMade(key: string, { device_modified_on }: Pick<Stray, 'device_modified_on'>): void {
    this.made.update((made) => [...made, { key, device_modified_on }]);
  }
}
