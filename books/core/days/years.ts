import { dayOf, today, type Day } from './days.ts';
import { shortDayLabel } from './typed-day.ts';

/** A period as texts; empty texts mean that it has no end on that side. */
export interface Period {
  startDate: Day | '';
  endDate: Day | '';
}

export const yearOf = (day: Day): number => Number(day.slice(0, 4));
/** 0 for January. */
export const monthOf = (day: Day): number => Number(day.slice(5, 7)) - 1;
/** Months and days beyond the end run on into the next year or month; day 0 is the month's last before. */
const dayAt = (year: number, month: number, date: number): Day => dayOf(Date.UTC(year, month, date));

export const months = (year: number, first: number, count: number): Period => ({
  startDate: dayAt(year, first, 1),
  endDate: dayAt(year, first + count, 0),
});

/** The financial year that begins in the given month (0 for January) and contains the day. */
export const financialYear = (firstMonth: number, day = today()): Period =>
  months(yearOf(day) - (monthOf(day) < firstMonth ? 1 : 0), firstMonth, 12);

/** The twelve financial years, by their first month: "1 Apr – 31 Mar". */
export const yearNames = (monthFirst: boolean, language: string): string[] =>
  Array.from({ length: 12 }, (_, firstMonth) => {
    const { startDate, endDate } = financialYear(firstMonth, '2025-01-01');
    return [startDate, endDate].map((day) => shortDayLabel(day as Day, monthFirst, language)).join(' – ');
  });
