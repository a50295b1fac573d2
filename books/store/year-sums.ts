import { dayNumber, dayNumbered, stampOf, today, type Day } from '../core/days/days.ts';
import { financialYear, months, yearOf } from '../core/days/years.ts';
import type { BooksFile } from './file.ts';

/** Of each kind of line, what its sums keep apart, and what of a line goes into them. */
const kinds = {
  entry: {
    apart: ['account', 'kind', 'itemised'],
    sums: (line = '') => ({
      debit: `iif(${line}side = 1, ${line}cents, 0)`,
      credit: `iif(${line}side = 2, ${line}cents, 0)`,
    }),
  },
  movement: {
    apart: ['sort', 'product'],
    // Whole numbers: of what is taken away again nothing is left.
    sums: (line = '') => ({
      units: `round(${line}qty * 10000)`,
      worth: `${line}worth`,
      total: `${line}total`,
    }),
  },
} as const;
type Lines = keyof typeof kinds;
const lineTables = Object.keys(kinds) as Lines[];

/** In place of a year's last day, which it never is: all closed years together. */
export const always = 0;

const endOf = (line = '') => `(SELECT min(last) FROM year WHERE last >= ${line}day)`;
const isClosed = (line = '') => `${line}day <= (SELECT max(last) FROM year)`;
const addingUp = (names: readonly string[]) =>
  `ON CONFLICT DO UPDATE SET ${[...names, 'lines'].map((name) => `${name} = ${name} + excluded.${name}`).join()}`;

/** Whatever is written on a day of a closed year, or goes from there, changes its sums. */
function tablesFor(lines: Lines): string {
  const { apart, sums } = kinds[lines];
  const names = Object.keys(sums());
  const own = [`last IN (${always}, ${endOf('OLD.')})`, ...apart.map((name) => `${name} = OLD.${name}`)].join(' AND ');
  const less = Object.entries(sums('OLD.')).map(([name, sum]) => `${name} = ${name} - ${sum}`);
  // However large the sums get, nobody is kept from saving.
  const typeOf = (name: string) => (names.includes(name) ? 'any' : 'integer');
  const columns = ['last', ...apart, ...names, 'lines'].map((name) => `${name} ${typeOf(name)} NOT NULL`);
  return `
    CREATE TABLE ${lines}_sum (${columns.join()}, PRIMARY KEY (last, ${apart.join()})) STRICT, WITHOUT ROWID;
    CREATE TRIGGER ${lines}_added AFTER INSERT ON ${lines} WHEN ${isClosed('NEW.')} BEGIN
      INSERT INTO ${lines}_sum
        SELECT column1, ${[...apart.map((name) => `NEW.${name}`), ...Object.values(sums('NEW.'))].join()}, 1
        FROM (VALUES (${always}), (${endOf('NEW.')})) WHERE true ${addingUp(names)};
    END;
    CREATE TRIGGER ${lines}_gone AFTER DELETE ON ${lines} WHEN ${isClosed('OLD.')} BEGIN
      UPDATE ${lines}_sum SET ${less.join()}, lines = lines - 1 WHERE ${own};
      DELETE FROM ${lines}_sum WHERE ${own} AND lines = 0;
    END;`;
}

export const sumTables = `
  -- The years that are over and added up, and quarters of the present one, by their last days.
  CREATE TABLE year (last INTEGER PRIMARY KEY) STRICT;
  ${lineTables.map(tablesFor).join('')}`;
export const sumTableNames = ['year', ...lineTables.map((lines) => `${lines}_sum`)];

/** The sums of some lines, as they stand in the tables. */
function summed(lines: Lines, last: string | number, where: string): string {
  const { apart, sums } = kinds[lines];
  const own = Object.values(sums()).map((sum) => `sum(${sum})`);
  return `SELECT ${[last, ...apart, ...own].join()}, count(*) FROM ${lines} WHERE ${where} GROUP BY 1, ${apart.join()}`;
}

/** What only the sums say, or only the lines: nothing, unless a change was missed. */
export const wrongSums = lineTables.flatMap((lines) => {
  const known = `SELECT * FROM ${lines}_sum`;
  const right = `SELECT * FROM (${[endOf(), always].map((last) => summed(lines, last, isClosed())).join(' UNION ALL ')})`;
  return [`${known} EXCEPT ${right}`, `${right} EXCEPT ${known}`];
});

const numberOf = (day: Day | ''): number => dayNumber(stampOf(day as Day));
/** The first day of the present business year. */
const begunOn = (firstMonth: number): number => numberOf(financialYear(firstMonth).startDate);

/** The end of the year in which a day lies or, of the present one, of its last quarter that is over. */
function endAfter(day: number, firstMonth: number): number {
  // What was damaged may have any day.
  const end = numberOf(financialYear(firstMonth, dayNumbered(Math.max(day, 0))).endDate);
  if (end < begunOn(firstMonth)) return end;
  const { startDate } = financialYear(firstMonth);
  const quarters = [3, 6, 9].map((count) => numberOf(months(yearOf(startDate), firstMonth, count).endDate));
  return quarters.findLast((quarter) => quarter < numberOf(today())) ?? -Infinity;
}

/** Adds up what is over and has not been added up, a year at a time. Answers whether there was anything. */
export function closeYear(file: BooksFile, firstMonth: number): boolean {
  const closed = (file.one('SELECT max(last) FROM year')![0] ?? -1e9) as number;
  const before = begunOn(firstMonth) - 1;
  if (closed >= before && !file.one('SELECT 1 FROM year WHERE last = ?', before)) {
    // The business has other years now, or the clock was wrong.
    file.transaction(() =>
      [...sumTableNames, 'stock_batches', 'stock_average', 'stock_issue'].forEach((name) =>
        file.run(`DELETE FROM ${name}`),
      ),
    );
    return true;
  }
  const next = lineTables.map((lines) => file.one(`SELECT min(day) FROM ${lines} WHERE day > ?`, closed)![0]);
  const day = Math.min(...next.map((found) => (found ?? Infinity) as number));
  const last = day < Infinity ? endAfter(day, firstMonth) : day;
  if (last < day || last === Infinity) return false;
  file.transaction(() => {
    for (const lines of lineTables) {
      const names = [...kinds[lines].apart, ...Object.keys(kinds[lines].sums())];
      file.run(`INSERT INTO ${lines}_sum ${summed(lines, '?2', 'day > ?1 AND day <= ?2')}`, closed, last);
      file.run(
        `INSERT INTO ${lines}_sum SELECT ${always}, ${names.join()}, lines FROM ${lines}_sum WHERE last = ?
         ${addingUp(Object.keys(kinds[lines].sums()))}`,
        last,
      );
    }
    // Each year ends by itself, also one in which nothing has moved.
    for (const end of last > before ? [before, last] : [last]) file.run('INSERT OR IGNORE INTO year VALUES (?)', end);
  });
  return true;
}

type Period = readonly [from: number, to: number];

/** The closed years that lie within a period, by their last days, and the days beside them. */
function partsOf(closed: readonly number[], [from, to]: Period): { years: Period[]; days: Period[] } {
  const whole = closed.filter((last, at) => (closed[at - 1] ?? -Infinity) >= from - 1 && last <= to);
  if (!whole.length) return { years: [], days: [[from, to]] };
  const [first, last] = [whole[0], whole.at(-1)!];
  const before = closed[closed.indexOf(first) - 1] ?? -Infinity;
  const days: Period[] = [
    [from, before],
    [last + 1, to],
  ];
  const isEverything = before === -Infinity && last === closed.at(-1);
  return {
    years: [isEverything ? [always, always] : [first, last]],
    days: days.filter(([one, other]) => one <= other && other > -Infinity),
  };
}

interface Among {
  /** Which lines count: a condition on what sums keep apart, with the values that stand in it as ?1 and so on. */
  where?: string;
  given?: readonly (string | number)[];
  /** By which the lines are found. */
  index?: string;
  /** Keeps the days apart, which takes all lines. */
  daily?: boolean;
}

/**
 * Where the sums of a period are found, as a query with their columns and its values: closed years are added up already,
 * and only of the days beside them the lines are gone through.
 */
export function sumsIn(
  file: BooksFile,
  lines: Lines,
  [from, to]: Period,
  { where = 'true', given = [], index = `${lines}_of_day`, daily = false }: Among = {},
): [query: string, ...values: (string | number)[]] {
  const { apart, sums } = kinds[lines];
  const closed = daily ? [] : file.all('SELECT last FROM year ORDER BY last').map(([last]) => last as number);
  const value = (place: number) => `?${given.length + place}`;
  const earlier = `SELECT 1 FROM ${lines} WHERE day < ${value(1)} AND ${where} LIMIT 1`;
  const isWhole = closed.length && from > -Infinity && !file.one(earlier, ...given, from);
  const { years, days } = partsOf(closed, [isWhole ? -Infinity : from, to]);
  const [known, own] = [Object.keys(sums()), Object.entries(sums()).map(([name, sum]) => `${sum} AS ${name}`)];
  const parts = [
    ...years.map(() => `SELECT ${['0 AS day', ...apart, ...known].join()} FROM ${lines}_sum WHERE last`),
    ...days.map(() => `SELECT ${['day', ...apart, ...own].join()} FROM ${lines} INDEXED BY ${index} WHERE day`),
  ];
  const query = parts.map((part, at) => `${part} BETWEEN ${value(2 * at + 1)} AND ${value(2 * at + 2)} AND ${where}`);
  return [query.join(' UNION ALL '), ...given, ...[...years, ...days].flat()];
}
