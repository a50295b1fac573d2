import { dayOf, stampOf, today, type Day } from '../../../../books/core/days.ts';
import type { Office } from '../../../../books/records/office.ts';

/** Nothing can be dated before the books begin. */
export const earliestDay = ({ settings }: Office): Day => dayOf(settings.bookKeepingStartDate);

/** Today, unless the books begin later. */
export const firstDate = (office: Office): number => Math.max(stampOf(today()), stampOf(earliestDay(office)));

/** For what has happened: nobody knows what will be there tomorrow. */
export function pastDay(day: Day, office: Office): Day {
  const [first, last] = [earliestDay(office), dayOf(firstDate(office))];
  return day < first ? first : day > last ? last : day;
}
