import { dayText } from '../../../books/core/date-text.ts';
import { dayOf, today, type Day } from '../../../books/core/days.ts';
import { listFilterObject, type ListFilter } from '../../../books/core/list-filter.ts';
import { changeDuration, hasSteps, neighbour } from '../../../books/core/periods.ts';
import { yearOf, type Period } from '../../../books/core/years.ts';
import type { DeviceSettings } from '../../../books/core/settings.ts';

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
  8: (from) => dayText(from, 'DD MMM YYYY'),
};

function withPeriod(filter: ListFilter, code: number, { startDate, endDate }: Period): ListFilter {
  const text = startDate && endDate ? texts[code](startDate, endDate) : '';
  const period = { minDate: startDate, maxDate: endDate, minFormatDate: startDate, maxFormatDate: endDate };
  if (code === 8) return { ...filter, ...period, groupDurationFormatDateValue: text };
  const lastDay = code === custom ? range(startDate, endDate, 'DD MMM YY') : text && dayText(endDate, 'DD MMM YY');
  return {
    ...filter,
    ...period,
    formatDateValue: text,
    BSFormatDateValue: lastDay,
    ...((code === 5 || code === 6) && { groupDurationFormatDateValue: text }),
  };
}

/** The filter with the present period of a duration. `field` is the one that the duration belongs to. */
export const withDuration = (
  filter: ListFilter,
  code: number,
  { fyYearFromDate }: Books,
  field: 'duration' | 'groupDuration' = 'duration',
): ListFilter => withPeriod({ ...filter, [field]: code }, code, changeDuration(code, fyYearFromDate));

/** One step on or back; nothing where no record can be any more. */
export function stepped(filter: ListFilter, code: number, by: 1 | -1, first: Day, last: Day): ListFilter | null {
  if (!filter.minDate || !hasSteps(code)) return null;
  const period = neighbour(code, filter.minDate, by);
  return period.startDate > last || period.endDate < first ? null : withPeriod(filter, code, period);
}

/** The filter with another first or last day; nothing when the period would end before it begins. */
export function withDay(filter: ListFilter, end: 'minDate' | 'maxDate', day: Day): ListFilter | null {
  const startDate = end === 'minDate' ? day : filter.minDate;
  const endDate = end === 'maxDate' ? day : filter.maxDate;
  return startDate > endDate ? null : withPeriod(filter, custom, { startDate, endDate });
}

/** With this mark a custom period is kept, too: somebody wants to see more of what he has just seen. */
export interface HandedOver extends ListFilter {
  isHandedOver: true;
}

/** What another list or report has left for this one. A custom period begins again with today. */
export function restored(stored: string | null, books: Books): ListFilter {
  const usual = listFilterObject();
  const { isHandedOver, ...kept }: Partial<HandedOver> = stored ? JSON.parse(stored) : {};
  const filter = { ...usual, ...kept, metricsToShow: { ...usual.metricsToShow, ...kept.metricsToShow } };
  const start = dayOf(books.bookKeepingStartDate);
  const day = start > today() ? start : today();
  filter.singleMaxDate ||= day;
  filter.singleFormatDateValue = dayText(filter.singleMaxDate, 'DD MMM YY');
  filter.groupDurationFormatDateValue ||= dayText(today(), 'DD MMM YYYY');
  if (filter.duration !== custom || isHandedOver) return filter;
  return withPeriod(filter, custom, { startDate: day, endDate: day });
}

export const isAllTime = ({ duration }: Pick<ListFilter, 'duration'>) => duration === allTime;
export const isCustom = ({ duration }: Pick<ListFilter, 'duration'>) => duration === custom;
