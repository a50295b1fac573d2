/**
 * A record's date is a calendar day, stored as 00:00 UTC of that day. Days are written
 * "YYYY-MM-DD", so they compare as texts.
 */
export type Day = string;

/** The beginning of books that do not say when they began, after the stock that was there before all else. */
export const unknownBeginning: Day = '1970-01-02';

const msOfDay = 86_400_000;
const names = new Map<number, Day>();

function nameOf(epochDay: number): Day {
  let name = names.get(epochDay);
  if (!name) names.set(epochDay, (name = new Date(epochDay * msOfDay).toISOString().slice(0, 10)));
  return name;
}

const localEpochDay = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / msOfDay;

export const stampOf = (day: Day): number => Date.parse(`${day}T00:00:00Z`);

/**
 * The day that a record's date means. Records written elsewhere may carry local midnight of
 * another time zone: that lies in the afternoon before, or in the morning of the day itself.
 */
export const dayOf = (stamp: number): Day => nameOf(dayNumber(stamp));

/** The same day as a number: 0 for 1 January 1970. */
export function dayNumber(stamp: number): number {
  if (isWholeDay(stamp)) return stamp / msOfDay;
  const date = new Date(stamp);
  return localEpochDay(date) + (date.getHours() >= 13 ? 1 : 0);
}

/** Every other stamp means another day in another time zone. */
export const isWholeDay = (stamp: number): boolean => stamp % msOfDay === 0;

export const dayNumbered = nameOf;

/** The local day on which something happened: a creation, a change, a count made this afternoon. */
export const dayOfMoment = (time: number): Day => nameOf(localEpochDay(new Date(time)));

export const today = (): Day => dayOfMoment(Date.now());

/** The day up to which an account is told: an open end is today, or later where something is dated later. */
export function closingDay(to: Day | '', last: Day | '' = ''): Day {
  const now = today();
  return to || (last > now ? last : now);
}

export const addDays = (day: Day, days: number): Day => nameOf(stampOf(day) / msOfDay + days);
