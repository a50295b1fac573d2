import { computed, effect, inject, signal } from '@angular/core';
import type { Dossier, DossierQuestion } from '../../../protocol/books.ts';
import { HeldBooks } from '../../../books/records/held-books.ts';
import { Books, withDossier } from '../core/books/books.ts';
import { newestAnswer } from '../core/books/newest-answer.ts';

const nothing: Dossier = { rows: {}, moved: { debit: 0, credit: 0 }, stock: {}, numbers: {} };

/** What a screen needs to know around its documents. It follows what is asked and every change of the books. */
export class AskedDossier {
  private readonly kept = inject(Books);
  readonly dossier = signal(nothing);
  /** Whether anything is known by now. */
  readonly isThere = computed(() => this.dossier() !== nothing);
  /** These documents and all that every window has, as if they were whole books. */
  readonly books = computed(() => withDossier(this.kept, new HeldBooks(null, this.dossier().rows)));

  constructor(question: () => DossierQuestion, first?: Dossier) {
    if (first) this.dossier.set(first);
    const ask = newestAnswer(this.kept.dossier, (dossier) => this.dossier.set(dossier));
    effect(() => {
      this.kept.version();
      ask(question());
    });
  }
}
