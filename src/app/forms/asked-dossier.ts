import { computed, effect, inject, signal } from '@angular/core';
import type { Dossier, DossierQuestion } from '../../../protocol/books.ts';
import { HeldBooks } from '../../../books/records/held-books.ts';
import { nothingMoved } from '../../../books/records/source.ts';
import { Books, withDossier } from '../core/books/books.ts';
import { newestAnswer } from '../core/books/newest-answer.ts';

const nothing: Dossier = { rows: {}, moved: nothingMoved, balances: {}, stock: {}, countedOn: {}, numbers: {} };

/** What a screen needs to know around its documents. It follows what is asked and every change of the books. */
export class AskedDossier {
  private readonly kept = inject(Books);
  readonly dossier = signal(nothing);
  /** Whether anything is known by now. */
  readonly isThere = computed(() => this.dossier() !== nothing);
  /** These documents and all that every window has, as if they were whole books. */
  readonly books = computed(() => withDossier(this.kept, new HeldBooks(null, this.dossier().rows)));

  /** For quick hands, who do not wait until the answer has come. */
  readonly renew: () => Promise<void>;

  constructor(question: () => DossierQuestion, first?: Dossier) {
    if (first) this.dossier.set(first);
    const ask = newestAnswer(this.kept.dossier, (dossier) => this.dossier.set(dossier));
    // The question may be made of the answer, and of forms that change with every key: only another one is asked.
    const asked = computed(question, { equal: (one, other) => JSON.stringify(one) === JSON.stringify(other) });
    this.renew = async () => this.dossier.set(await this.kept.dossier(asked()));
    effect(() => {
      this.kept.version();
      ask(asked());
    });
  }
}
