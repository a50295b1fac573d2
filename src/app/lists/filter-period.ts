import { dayText } from '../../../books/core/days/date-text.ts';
import { dayOf, type Day } from '../../../books/core/days/days.ts';
import { usualFilter, type ListFilter } from '../../../books/core/tables/list-filter.ts';
import { changeDuration, hasSteps, neighbour } from '../../../books/core/days/periods.ts';
import { yearOf, type Period } from '../../../books/core/days/years.ts';
import { thisDay } from '../core/today.ts';
import type { DeviceSettings } from '../../../books/core/settings/settings.ts';

type Books = Pick<DeviceSettings, 'bookKeepingStartDate' | 'fyYearFromDate'>;

/** Durations by their codes. */
const allTime = 1;
const financial = 2;
const custom = 7;

const range = (from: Day, to: Day, pattern: string) => `${dayText(from, pattern)} - ${dayText(to, pattern)}`;
const inOneYear = (from: Day, to: Day) => yearOf(from) === yearOf(to);

/** How exports write a period, whatever the language. */
const texts: Record<number, (from: Day, to: Day) => string> = {
  [financial]: (from, to) => `FY ${dayText(from, 'YYYY')}${inOneYear(from, to) ? '' : `-${dayText(to, 'YY')}`}`,
  3: (from) => dayText(from, 'YYYY'),
  4: (from, to) => range(from, to, 'MMM YYYY'),
  5: (from) => dayText(from, 'MMM YYYY'),
  6: (from, to) => `${dayText(from, 'DD MMM')} - ${dayText(to, 'DD MMM YY')}`,
  [custom]: (from, to) => range(from, to, 'DD-MM-YYYY'),
};

export const exportedPeriod = ({ duration, from, to }: ListFilter): string =>
  (from && to && texts[duration]?.(from, to)) || '';

/** These days, whatever day it is. */
const withPeriod = (filter: ListFilter, { startDate, endDate }: Period): ListFilter => ({
  ...filter,
  isPresent: false,
  from: startDate,
  to: endDate,
});

/** The filter with the present period of a duration. `field` is the one that the duration belongs to. */
export const withDuration = (
  filter: ListFilter,
  code: number,
  { fyYearFromDate }: Books,
  field: 'duration' | 'stepDuration' = 'duration',
): ListFilter => ({
  ...withPeriod({ ...filter, [field]: code }, changeDuration(code, fyYearFromDate)),
  isPresent: true,
});

/** The same filter on another day: "Monthly" is the month that it is, and "As on" today, unless the user has chosen days. */
export function ofToday(filter: ListFilter, books: Books, field?: 'stepDuration'): ListFilter {
  const code = field ? filter.stepDuration : filter.duration;
  const present = filter.isPresent && code !== custom ? withDuration(filter, code, books, field) : filter;
  return filter.isAsOnChosen ? present : { ...present, asOn: presentDay(books) };
}

/** Today, unless the books begin later. */
function presentDay({ bookKeepingStartDate }: Books): Day {
  const start = dayOf(bookKeepingStartDate);
  return start > thisDay() ? start : thisDay();
}

/** One step on or back; nothing where no record can be any more. */
export function stepped(filter: ListFilter, code: number, by: 1 | -1, first: Day, last: Day): ListFilter | null {
  if (!filter.from || !hasSteps(code)) return null;
  const period = neighbour(code, filter.from, by);
  return period.startDate > last || period.endDate < first ? null : withPeriod(filter, period);
}

/** The filter with another first or last day; nothing when the period would end before it begins. */
export function withDay(filter: ListFilter, end: 'from' | 'to', day: Day): ListFilter | null {
  const startDate = end === 'from' ? day : filter.from;
  const endDate = end === 'to' ? day : filter.to;
  return startDate > endDate ? null : withPeriod(filter, { startDate, endDate });
}

/** With this mark a custom period is kept, too: somebody wants to see more of what he has just seen. */
export interface HandedOver extends ListFilter {
  isHandedOver: true;
}

/** What another list or report has left for this one. A custom period begins again with today. */
export function restored(stored: string | null, books: Books): ListFilter {
  const usual = usualFilter();
  const { isHandedOver, ...kept }: Partial<HandedOver> = stored ? JSON.parse(stored) : {};
  const filter = { ...usual, ...kept, metrics: { ...usual.metrics, ...kept.metrics } };
  const now = ofToday(filter, books);
  if (now.duration !== custom || isHandedOver) return now;
  const day = presentDay(books);
  return withPeriod(now, { startDate: day, endDate: day });
}

export const isAllTime = ({ duration }: Pick<ListFilter, 'duration'>) => duration === allTime;
export const isCustom = ({ duration }: Pick<ListFilter, 'duration'>) => duration === custom;
