import { computed, effect, inject, signal } from '@angular/core';
import { newestAnswer } from '../core/books/newest-answer.ts';
import { ListDesk } from './list-desk.ts';
import type { Slice } from '../../../books/lists/lists.ts';
import type { ListRow } from '../../../books/lists/prepared-list.ts';

/** A screen that is drawn once, with its rows, opens sooner than one that is drawn before they come. */
const patience = 150;

/** The rows that a screen shows of a list or a ledger. It follows what is wanted and every change of the books. */
export class AskedSlice<Row extends ListRow, Answer = Slice<Row>> {
  readonly slice = signal<Answer | null>(null);
  readonly hasFailed = signal(false);
  /** Whether there is anything to show by now: the rows, or that they take their time. */
  readonly isOpen = computed(() => !!this.slice() || this.hasFailed() || this.isLate());
  private readonly isLate = signal(false);
  private readonly desk = inject(ListDesk);
  private readonly tries = signal(0);

  constructor(wanted: () => object, question = 'rows') {
    setTimeout(() => this.isLate.set(true), patience);
    const ask = newestAnswer(
      (asked: object) => this.desk.ask<Answer>(question, asked),
      (slice) => {
        this.slice.set(slice);
        this.hasFailed.set(false);
      },
      () => this.hasFailed.set(true),
    );
    effect(() => {
      this.desk.version();
      this.tries();
      ask(wanted());
    });
  }

  tryAgain(): void {
    this.tries.update((count) => count + 1);
  }
}
