import type { StoreName } from '../../../../protocol/entities.ts';
import { dayOf, type Day } from '../../core/days.ts';
import type { LocalBooks } from '../../store-sync/local-books.ts';

export interface RecordedDays {
  first: Day | '';
  last: Day | '';
  /** The last day on which something was posted. */
  lastPosted: Day | '';
}

export const datedStores: readonly StoreName[] = ['ledger', 'estimate', 'saleOrder', 'purchaseOrder'];

/** From when to when there is anything to see: lists and reports step no further. */
export function recordedDays(books: LocalBooks): RecordedDays {
  let [first, last] = [Infinity, 0];
  let lastPosted = 0;
  for (const store of datedStores) {
    for (const { createDate } of books.rows(store)) {
      if (createDate > last) last = createDate;
      if (createDate > 0 && createDate < first) first = createDate;
    }
    if (store === 'ledger') lastPosted = last;
  }
  const day = (stamp: number) => (stamp > 0 && stamp < Infinity ? dayOf(stamp) : '');
  return { first: day(first), last: day(last), lastPosted: day(lastPosted) };
}
