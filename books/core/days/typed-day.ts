import { fold } from '../tables/choices.ts';
import { addDays, stampOf, today, unknownBeginning, type Day } from './days.ts';

const namesIn = new Map<string, readonly string[]>();

/** Hindi months without their signs. "दिस" is too easily read as "दिन", days: "overdue 7 days" in place of 7 December. */
export const plainMonths = (text: string): string => text.replaceAll('दिस॰', 'दिसं').replaceAll('॰', '');

/** Asked for once a language: lists show thousands of days, and making a date format is slow. */
function monthNames(language: string): readonly string[] {
  let names = namesIn.get(language);
  if (!names) {
    const format = new Intl.DateTimeFormat(language, { month: 'short', timeZone: 'UTC' });
    const nameOf = (month: number) => format.format(Date.UTC(2000, month)).replace(/\.$/, '');
    names = Array.from({ length: 12 }, (_, month) => plainMonths(nameOf(month)));
    namesIn.set(language, names);
  }
  return names;
}

/** Where the month is a word, other languages than English put the day first, whatever the order of figures. */
const isMonthFirst = (monthFirst: boolean, language: string): boolean => monthFirst && language === 'en';

/** "18 Apr", where everybody knows the year. */
export function shortDayLabel(day: Day, monthFirst: boolean, language: string): string {
  const [, month, date] = day.split('-').map(Number);
  const name = monthNames(language)[month - 1];
  return isMonthFirst(monthFirst, language) ? `${name} ${date}` : `${date} ${name}`;
}

/** "18 Apr 2026": the month as a word, so that nobody takes it for the day. A beginning that nobody knows has no date. */
export const dayLabel = (day: Day, monthFirst: boolean, language: string): string =>
  day === unknownBeginning
    ? ''
    : shortDayLabel(day, monthFirst, language) +
      (isMonthFirst(monthFirst, language) ? ', ' : ' ') +
      Number(day.slice(0, 4));

function monthNamed(text: string, language: string): number {
  const names = [...monthNames(language), ...monthNames('en')].map(fold);
  const words = fold(text).match(/\p{L}[\p{L}\p{M}]*/gu) ?? [];
  // The day of the week stands before it, and "martes" begins as "marzo" does.
  for (const word of words.toReversed()) {
    // Some Hindi months are cut short to two letters.
    const place = names.findIndex(
      (name) => word.startsWith(name) || (word.length > 2 && name.startsWith(word.slice(0, 3))),
    );
    if (place >= 0) return (place % 12) + 1;
  }
  return 0;
}

/** The day with these numbers, if there is one. */
function dayWith(year: string, month: string, date: string): Day | undefined {
  const day = `${year}-${month.padStart(2, '0')}-${date.padStart(2, '0')}`;
  const stamp = stampOf(day);
  return !Number.isNaN(stamp) && new Date(stamp).toISOString().startsWith(day) ? day : undefined;
}

/** Where a day is typed, which decides what is meant by one without a year or a month. */
export interface TypedWhere {
  /** What is typed has happened: a date alone is the last such day. */
  isPast?: boolean;
  /** What is typed lies ahead: the next such day from here on. */
  since?: Day | null;
  /** What is typed ends a period that begins here, so that it never lies before. */
  begun?: Day | null;
  fits?: (day: Day) => boolean;
}

/**
 * How far ahead, in days, a day may lie that has no year, or no month either; others are the last such day: in January
 * papers are December's.
 */
const mostAhead = { year: 30, month: 7 };

/** The day that is meant by a date and perhaps a month. There may be none, as no 29 February in most years. */
function dayMeant(date: string, month: string | undefined, where: TypedWhere): Day | undefined {
  // Months are counted on from here, and a thirteenth would be January.
  if (month && !dayWith('2000', month, '1')) return undefined;
  const { isPast, since, begun, fits = () => true } = where;
  const [year, thisMonth] = (since ?? today()).split('-').map(Number);
  const months = year * 12 + (month ? Number(month) : thisMonth) - 1;
  const stepped = (steps: number): Day | undefined => {
    const place = months + steps * (month ? 12 : 1);
    return dayWith(String(Math.floor(place / 12)), String((place % 12) + 1), date);
  };
  const daysAt = (...steps: number[]) => steps.flatMap((count) => stepped(count) ?? []);
  if (since) return daysAt(0, 1, 2).find((day) => day >= since);
  const ahead = month ? mostAhead.year : isPast ? 0 : mostAhead.month;
  const days = daysAt(1, 0, -1).filter((day) => day <= addDays(today(), ahead));
  // On 5 March a 31 is this month's, where it can be yet: February has none.
  if (!month) days.push(...daysAt(...(isPast ? [-2] : [0, -2])));
  const meant = days.find(fits) ?? days[0];
  return begun && meant < begun ? dayMeant(date, month, { since: begun }) : meant;
}

/**
 * The day that someone means who types 18/4, 18.4.26, 180426, 18 Apr or 2026-04-18. Nothing typed is null; what is no
 * day is undefined.
 */
export function dayFromText(
  text: string,
  monthFirst: boolean,
  language = 'en',
  where: TypedWhere = {},
): Day | null | undefined {
  if (!text.trim()) return null;
  const named = monthNamed(text, language);
  let parts: string[] = text.match(/\d+/g) ?? [];
  // "March 2026" is no day.
  const isRun = !named && parts.length === 1 && /^(\d{4}|\d{6}|\d{8})$/.test(parts[0]);
  if (isRun) parts = parts[0].match(/^(..)(..)(.*)$/)!.slice(1);

  const isYearFirst = parts[0]?.length === 4;
  let [date, month, year]: (string | undefined)[] = parts;
  if (named) [date, month, year] = [parts[0], String(named), parts[1]];
  else if (isYearFirst) [year, month, date] = parts;
  else if (monthFirst && month) [date, month] = [month, date];
  const isWhole = parts.length <= 3 && [0, 2, 4].includes(year?.length ?? 0) && (named || !/\p{L}/u.test(text));
  if (!date || !isWhole) return undefined;

  // There is no month 18: whoever types it has the other order in mind.
  const isTurned = !!month && !named && !isYearFirst && Number(month) > 12;
  const [monthMeant, dateMeant] = isTurned ? [date, month!] : [month, date];
  if (!year) return dayMeant(dateMeant, monthMeant, where);
  return dayWith(year.padStart(4, today().slice(0, 2)), monthMeant!, dateMeant);
}
