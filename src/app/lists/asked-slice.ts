import { afterRenderEffect, computed, effect, inject, Injector, signal, untracked } from '@angular/core';
import { newestAnswer } from '../core/books/newest-answer.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { Questions } from './questions.ts';

/** A screen that is drawn once, with its rows, opens sooner than one that is drawn before they come. */
const patience = 150;

/** What a screen shows of a list, a ledger or whatever else. It follows what is wanted and every change of the books. */
export class AskedSlice<Answer, Wanted = unknown> {
  readonly slice = signal<Answer | null>(null);
  readonly hasFailed = signal(false);
  /** Whether there is anything to show by now: the rows, or that they take their time. */
  readonly isOpen = computed(() => !!this.slice() || this.hasFailed() || this.isLate());
  private readonly isLate = signal(false);
  /** Whether what is wanted now has yet to come. */
  private readonly isBehind = signal(false);
  private readonly injector = inject(Injector);
  private readonly questions = inject(Questions);
  private readonly tries = signal(0);

  constructor(wanted: () => Wanted, ask: (questions: Questions, wanted: Wanted) => Promise<Answer | null>) {
    setTimeout(() => this.isLate.set(true), patience);
    const askNewest = newestAnswer(
      (asked: Wanted) => ask(this.questions, asked),
      (slice) => {
        this.slice.set(slice);
        this.hasFailed.set(false);
        this.isBehind.set(false);
      },
      () => {
        this.hasFailed.set(true);
        this.isBehind.set(false);
      },
    );
    effect(() => {
      this.questions.version();
      this.questions.wording();
      this.tries();
      const asked = wanted();
      // Whoever looks at the last answer on the way would ask again after each, for as long as the screen is open.
      untracked(() => askNewest(asked));
      this.isBehind.set(true);
    });
  }

  /** Quick hands go on to what they have looked for before it is there. */
  private readonly whenThere = (goOn: () => void): void => {
    if (!this.isBehind()) return goOn();
    const waiting = afterRenderEffect(
      () => {
        if (this.isBehind()) return;
        waiting.destroy();
        untracked(goOn);
      },
      { injector: this.injector },
    );
  };

  /** From the search field into its table, which may not be there before the first rows. */
  goOnFromSearch(event: KeyboardEvent, table: () => { goOn(keys: string): void } | undefined): void {
    const keys = pressedKeys(event);
    if (!['Enter', 'ArrowDown'].includes(keys)) return;
    event.preventDefault();
    this.whenThere(() => table()?.goOn(keys));
  }

  tryAgain(): void {
    this.tries.update((count) => count + 1);
  }
}
