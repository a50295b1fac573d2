import { linkedSignal, type WritableSignal } from '@angular/core';

/**
 * The place of the row that the keys work on. It is the same row when somebody else's come or go before it; a place
 * behind the last one stays there, and none stays none.
 */
export function markedRow<Row>(rows: () => readonly Row[], keyOf: (row: Row) => string): WritableSignal<number> {
  return linkedSignal<readonly Row[], number>({
    source: rows,
    computation: (now, last) => {
      if (last && last.value < 0) return last.value;
      if (!last?.source.length) return 0;
      const { source: before, value: place } = last;
      if (place >= before.length) return now.length;
      const key = before[place] && keyOf(before[place]);
      const found = now.findIndex((row) => keyOf(row) === key);
      return found < 0 ? Math.max(0, Math.min(place, now.length - 1)) : found;
    },
  });
}
