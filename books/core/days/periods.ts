import { addDays, dayOf, today, type Day } from './days.ts';
import { financialYear, monthOf, months, yearOf, type Period } from './years.ts';
import type { Wording } from '../tables/table.ts';
import { dayLabel, plainMonths } from './typed-day.ts';

function week(day: Day): Period {
  const sinceMonday = (new Date(day).getUTCDay() + 6) % 7;
  return { startDate: addDays(day, -sinceMonday), endDate: addDays(day, 6 - sinceMonday) };
}

/** The period around a day that a duration code stands for; the year's first day tells the financial year. */
export function changeDuration(code: number, fyYearFromDate: number, day = today()): Period {
  const [year, month] = [yearOf(day), monthOf(day)];
  switch (code) {
    case 2:
      return financialYear(monthOf(dayOf(fyYearFromDate)), day);
    case 3:
      return months(year, 0, 12);
    case 4:
      return months(year, month - (month % 3), 3);
    case 5:
      return months(year, month, 1);
    case 6:
      return week(day);
    case 7:
    case 8:
      return { startDate: day, endDate: day };
    default:
      return { startDate: '', endDate: '' };
  }
}

/** By how many months or days the durations step, by their codes. */
const financialYearCode = 2;
const monthsOf: Record<number, number> = { [financialYearCode]: 12, 3: 12, 4: 3, 5: 1 };
const daysOf: Record<number, number> = { 6: 7, 8: 1 };

export const hasSteps = (code: number): boolean => code in monthsOf || code in daysOf;

/** The whole period before or after the one that begins on a day. */
export function neighbour(code: number, start: Day, by: 1 | -1): Period {
  if (daysOf[code]) {
    const startDate = addDays(start, by * daysOf[code]);
    return { startDate, endDate: addDays(startDate, daysOf[code] - 1) };
  }
  const count = monthsOf[code];
  const first = code === financialYearCode ? monthOf(start) : monthOf(start) - (monthOf(start) % count);
  return months(yearOf(start), first + by * count, count);
}

const partsShown: Record<number, Intl.DateTimeFormatOptions> = {
  [financialYearCode]: { year: 'numeric' },
  3: { year: 'numeric' },
  4: { month: 'short', year: 'numeric' },
  5: { month: 'long', year: 'numeric' },
  6: { day: 'numeric', month: 'short', year: 'numeric' },
  8: { day: 'numeric', month: 'short', year: 'numeric' },
};

const formats = new Map<string, Intl.DateTimeFormat>();

type DayWording = Pick<Wording, 'language' | 'dateFormat'>;

/** The period on screen, in the user's language: "April 2026". */
export function periodLabel(code: number, from: Day | '', to: Day | '', { language, dateFormat }: DayWording): string {
  if (!from || !partsShown[code]) return '';
  if (from === to) return dayLabel(from, dateFormat === 1, language);
  const locale = language === 'en' && !dateFormat ? 'en-GB' : language;
  const name = `${code} ${locale}`;
  let format = formats.get(name);
  if (!format) formats.set(name, (format = new Intl.DateTimeFormat(locale, { ...partsShown[code], timeZone: 'UTC' })));
  return plainMonths(format.formatRange(new Date(from), new Date(to)));
}

/** The same also for periods that somebody has chosen day by day. */
export const spanLabel = (code: number, from: Day | '', to: Day | '', wording: DayWording): string =>
  periodLabel(code === 7 ? 8 : code, from, to, wording);

const durations = [
  { id: 1, key: 'all-time', title: 'All Time', translatedKey: 'TIME_FILTER_KEY_ALL' },
  { id: 2, key: 'financial-year', title: 'Financial Year', translatedKey: 'TIME_FILTER_KEY_FINANCIAL_YEAR' },
  { id: 3, key: 'yearly', title: 'Yearly', translatedKey: 'TIME_FILTER_KEY_YEARLY' },
  { id: 4, key: 'quarterly', title: 'Quarterly', translatedKey: 'TIME_FILTER_KEY_QUARTERLY' },
  { id: 5, key: 'monthly', title: 'Monthly', translatedKey: 'TIME_FILTER_KEY_MONTHLY' },
  { id: 6, key: 'weekly', title: 'Weekly', translatedKey: 'TIME_FILTER_KEY_WEEKLY' },
  { id: 7, key: 'custom', title: 'Custom Date', translatedKey: 'TIME_FILTER_KEY_CUSTOM_DATE' },
  { id: 8, key: 'daily', title: 'Daily', translatedKey: 'TIME_FILTER_KEY_DAILY' },
];

const choose = (ids: number[]) => durations.filter(({ id }) => ids.includes(id)).map((row) => ({ ...row }));

/** The periods that a list or report can be narrowed to. */
export const filterDurations = () => choose([1, 2, 3, 4, 5, 6, 7]);
/** The steps by which a report can gather its rows. */
export const groupFilterDurations = () => choose([5, 6, 8]);

/** How long a customer may take to pay: the choices for a document's due date. */
const paymentTerms = [
  { id: 0, title: 'No Due Date', translatedKey: 'NO_DUE_DATE' },
  { id: 1, title: 'Immediate', translatedKey: 'DUE_IMMEDIATELY', days: 0 },
  { id: 2, title: 'Custom Date', translatedKey: 'TIME_FILTER_KEY_CUSTOM_DATE' },
  { id: 3, title: '7 Days', translatedKey: '7_DAYS', days: 7 },
  { id: 4, title: '10 Days', translatedKey: '10_DAYS', days: 10 },
  { id: 5, title: '15 Days', translatedKey: '15_DAYS', days: 15 },
  { id: 6, title: '30 Days', translatedKey: '30_DAYS', days: 30 },
  { id: 7, title: '45 Days', translatedKey: '45_DAYS', days: 45 },
  { id: 8, title: '60 Days', translatedKey: '60_DAYS', days: 60 },
  { id: 9, title: '90 Days', translatedKey: '90_DAYS', days: 90 },
];

export const invoiceDueDateOption = () =>
  paymentTerms.map(({ id, title, translatedKey }) => ({ id, title, translatedKey }));

/** The day on which a document falls due, for the terms that tell one. */
export function getDueDate(date: Day, termCode: number): Day | null {
  const days = paymentTerms.find(({ id }) => id === termCode)?.days;
  return days === undefined ? null : addDays(date, days);
}
