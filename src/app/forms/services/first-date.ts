import { dayOf, stampOf, today } from '../../../../books/core/days.ts';
import type { Office } from '../../../../books/records/office.ts';

/** Today; nothing can be dated before the books begin. */
export const firstDate = ({ settings }: Office): number =>
  Math.max(stampOf(today()), stampOf(dayOf(settings.bookKeepingStartDate)));
