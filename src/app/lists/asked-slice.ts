import { computed, effect, inject, signal } from '@angular/core';
import { BooksWorker } from './books-worker.ts';
import type { ListName, Slice } from './jobs/index.ts';
import type { ListRow, Query } from './jobs/prepared-list.ts';

export interface Wanted {
  list: ListName;
  query: Query;
  from: number;
  to: number;
}

/** A screen that is drawn once, with its rows, opens sooner than one that is drawn before they come. */
const patience = 150;

/** The rows that a screen shows of a list. It follows what is wanted and every change of the books. */
export class AskedSlice<Row extends ListRow> {
  readonly slice = signal<Slice<Row> | null>(null);
  readonly hasFailed = signal(false);
  /** Whether there is anything to show by now: the rows, or that they take their time. */
  readonly isOpen = computed(() => !!this.slice() || this.hasFailed() || this.isLate());
  private readonly isLate = signal(false);
  private readonly worker = inject(BooksWorker);
  private readonly tries = signal(0);
  private turn = 0;

  constructor(wanted: () => Wanted) {
    setTimeout(() => this.isLate.set(true), patience);
    effect(() => {
      this.worker.version();
      this.tries();
      void this.ask(wanted());
    });
  }

  tryAgain(): void {
    this.tries.update((count) => count + 1);
  }

  /** Only the answer to the newest question counts. */
  private async ask(wanted: Wanted): Promise<void> {
    const turn = ++this.turn;
    try {
      const slice = await this.worker.ask<Slice<Row>>('rows', wanted);
      if (turn !== this.turn) return;
      this.slice.set(slice);
      this.hasFailed.set(false);
    } catch (error) {
      console.error(error);
      if (turn === this.turn) this.hasFailed.set(true);
    }
  }
}
