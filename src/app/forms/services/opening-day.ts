import { computed, inject, type Signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoService } from '@jsverse/transloco';
import { dayOf } from '../../../../books/core/days.ts';
import { dayLabel } from '../../../../books/core/typed-day.ts';
import { Records } from './records.ts';

/** The day on which the books were opened: opening balances and opening stocks are those of that day. */
export function openingDay(): Signal<string> {
  const records = inject(Records);
  const language = toSignal(inject(TranslocoService).langChanges$, { requireSync: true });
  return computed(() => {
    const { bookKeepingStartDate, dateFormat } = records.office().settings;
    return dayLabel(dayOf(bookKeepingStartDate), dateFormat === 1, language());
  });
}
