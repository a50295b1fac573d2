import type { SQLInputValue } from 'node:sqlite';
import { dayNumber, dayNumbered, stampOf, today, type Day } from '../core/days/days.ts';
import { financialYear, months, yearOf } from '../core/days/years.ts';
import type { BooksFile } from './file.ts';

/** Of each kind of line, what its sums keep apart, and what of a line goes into them. */
const kinds = {
  entry: {
    apart: ['account', 'kind', 'itemised'],
    sums: { debit: 'iif(side = 1, cents, 0)', credit: 'iif(side = 2, cents, 0)' },
  },
  movement: {
    apart: ['sort', 'product'],
    // Whole numbers: of what is taken away again nothing is left.
    sums: { units: 'round(qty * 10000)', worth: 'worth', total: 'total' },
  },
} as const;
type Lines = keyof typeof kinds;
export const lineTables = Object.keys(kinds) as Lines[];

/** In place of a year's last day, which it never is: all closed years together. */
export const always = 0;

/** All lines up to some day are added up: those of years that are over, and perhaps of a part of the next one. */
const isCounted = 'day <= (SELECT until FROM adding)';
const endOf = `(SELECT min(last) FROM (SELECT last FROM year UNION ALL SELECT last FROM adding) WHERE last >= day)`;

function tableFor(lines: Lines): string {
  const { apart, sums } = kinds[lines];
  // However large the sums get, nobody is kept from saving.
  const columns = [
    ...['last', ...apart, 'lines'].map((name) => `${name} INTEGER NOT NULL`),
    ...Object.keys(sums).map((name) => `${name} ANY NOT NULL`),
  ];
  return `CREATE TABLE ${lines}_sum (${columns.join()}, PRIMARY KEY (last, ${apart.join()})) STRICT, WITHOUT ROWID;`;
}

export const sumTables = `
  -- The years that are over and added up, and quarters of the present one, by their last days.
  CREATE TABLE year (last INTEGER PRIMARY KEY) STRICT;
  -- Up to which day lines are added up, and the last day of the year that it lies in.
  CREATE TABLE adding (until INTEGER NOT NULL, last INTEGER NOT NULL) STRICT;
  ${lineTables.map(tableFor).join('')}`;
export const sumTableNames = ['year', 'adding', ...lineTables.map((lines) => `${lines}_sum`)];

/** The sums of some lines, as they stand in the tables. */
function summed(lines: Lines, last: string | number, where: string, sign = ''): string {
  const { apart, sums } = kinds[lines];
  const own = Object.entries({ lines: 1, ...sums }).map(([name, sum]) => `${sign}sum(${sum}) AS ${name}`);
  return `SELECT ${[`${last} AS last`, ...apart, ...own].join()} FROM ${lines} WHERE ${where} GROUP BY 1, ${apart.join()}`;
}

/** What only the sums say, or only the lines: nothing, unless a change was missed. */
export const wrongSums = lineTables.flatMap((lines) => {
  const known = `SELECT * FROM ${lines}_sum`;
  const right = `SELECT * FROM (${[endOf, always].map((last) => summed(lines, last, isCounted)).join(' UNION ALL ')})`;
  return [`${known} EXCEPT ${right}`, `${right} EXCEPT ${known}`];
});

/** Where some lines are found, with the values that stand in it as ?1 and so on; and the end of their year, if it is known. */
interface Some {
  where: string;
  values: readonly number[];
  year?: number;
}

/** Adds lines that are there to the sums of their year and of all years, or takes them out before they go. */
function count(file: BooksFile, lines: Lines, { where, values, year }: Some, sign: '' | '-' = ''): void {
  const { apart, sums } = kinds[lines];
  const names = ['lines', ...Object.keys(sums)];
  const added = names.map((name) => `${name} = ${name} + excluded.${name}`).join();
  file.run(
    `INSERT INTO ${lines}_sum SELECT iif(column1, last, ${always}), ${[...apart, ...names].join()}
     FROM (${summed(lines, year ?? endOf, where, sign)}) CROSS JOIN (VALUES (true), (false)) WHERE true
     ON CONFLICT DO UPDATE SET ${added}`,
    ...values,
  );
  if (!sign) return;
  for (const last of [endOf, always]) {
    const those = `SELECT ${[last, ...apart].join()} FROM ${lines} WHERE ${where}`;
    file.run(`DELETE FROM ${lines}_sum WHERE lines = 0 AND (last, ${apart.join()}) IN (${those})`, ...values);
  }
}

const ofRecord = 'store = ?1 AND uuid = ?2';

/** The same of one record, which mostly is of the present year. */
function countRecord(file: BooksFile, lines: Lines, values: [number, number], sign?: '-'): void {
  const where = `${ofRecord} AND ${isCounted}`;
  if (file.one(`SELECT 1 FROM ${lines} WHERE ${where}`, ...values)) count(file, lines, { where, values }, sign);
}

/**
 * The lines of a record come and go here alone, and with them what they are in the sums of closed years. Triggers would
 * do the same for each line, and take as long as all the rest.
 */
export function addLines(
  file: BooksFile,
  lines: Lines,
  record: [store: number, uuid: number],
  rows: readonly SQLInputValue[][],
): void {
  if (!rows.length) return;
  // Where a table has triggers, every page that a line changes is copied first, to be put back if it fails halfway. With
  // OR FAIL it is not: the whole record is given up anyway.
  const insert = `INSERT OR FAIL INTO ${lines} VALUES (${rows[0].map(() => '?').join()})`;
  for (const values of rows) file.run(insert, ...values);
  countRecord(file, lines, record);
}

export function dropLines(file: BooksFile, lines: Lines, ...record: [store: number, uuid: number]): void {
  countRecord(file, lines, record, '-');
  file.run(`DELETE FROM ${lines} WHERE ${ofRecord}`, ...record);
}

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

/** The day up to which there are so many lines, or all of the first day that has any. */
function partEnd(file: BooksFile, after: number, last: number, portion: number): number {
  const ends = lineTables.map((lines) => {
    const rest = `SELECT day FROM ${lines} WHERE day > ? ORDER BY day LIMIT 1`;
    const first = file.one(rest, after)?.[0] as number | undefined;
    const next = file.one(`${rest} OFFSET ${portion}`, after)?.[0] as number | undefined;
    return next === undefined ? Infinity : Math.max(first!, next - 1);
  });
  return Math.min(last, ...ends);
}

/** Adds up what comes next of a year, or its rest. */
function addPart(file: BooksFile, until: number, year: number, portion: number, ended: readonly number[] = []): void {
  const end = partEnd(file, until, year, portion);
  const part = { where: 'day > ?1 AND day <= ?2', values: [until, end], year };
  file.transaction(
    () => {
      file.run('DELETE FROM adding');
      file.run('INSERT INTO adding VALUES (?, ?)', end, year);
      for (const lines of lineTables) count(file, lines, part);
      for (const last of end < year ? ended : [...ended, year]) file.run('INSERT OR IGNORE INTO year VALUES (?)', last);
    },
    // It can be done again.
    { outlivesPowerCut: false },
  );
}

/**
 * Adds up what is over and has not been added up, some thousand lines at a time, between which others have their turn.
 * Answers whether there was anything.
 */
export function closeYear(file: BooksFile, firstMonth: number, portion = 10_000): boolean {
  const [until, year] = (file.one('SELECT until, last FROM adding') ?? [-1e9, -1e9]) as [number, number];
  if (until < year) {
    addPart(file, until, year, portion);
    return true;
  }
  const before = begunOn(firstMonth) - 1;
  if (until >= before && !file.one('SELECT 1 FROM year WHERE last = ?', before)) {
    // The business has other years now, or the clock was wrong.
    file.transaction(() => sumTableNames.forEach((name) => file.run(`DELETE FROM ${name}`)));
    return true;
  }
  const next = lineTables.map((lines) => file.one(`SELECT min(day) FROM ${lines} WHERE day > ?`, until)![0]);
  const day = Math.min(...next.map((found) => (found ?? Infinity) as number));
  const last = day < Infinity ? endAfter(day, firstMonth) : day;
  if (last < day || last === Infinity) return false;
  // Each year ends by itself, also one in which nothing has moved.
  addPart(file, until, last, portion, last > before ? [before] : []);
  return true;
}

type Period = readonly [from: number, to: number];

/**
 * The closed years that lie within a period, by their last days, and the days beside them. The sums of all years go on
 * `until` some day of the next one.
 */
function partsOf(closed: readonly number[], until: number, [from, to]: Period): { years: Period[]; days: Period[] } {
  const whole = closed.filter((last, at) => (closed[at - 1] ?? -Infinity) >= from - 1 && last <= to);
  if (!whole.length) return { years: [], days: [[from, to]] };
  const [first, last] = [whole[0], whole.at(-1)!];
  const before = closed[closed.indexOf(first) - 1] ?? -Infinity;
  const isEverything = before === -Infinity && last === closed.at(-1) && until <= to;
  const days: Period[] = [
    [from, before],
    [(isEverything ? until : last) + 1, to],
  ];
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
  const until = closed.length ? (file.one('SELECT until FROM adding')![0] as number) : -Infinity;
  const value = (place: number) => `?${given.length + place}`;
  const earlier = `SELECT 1 FROM ${lines} WHERE day < ${value(1)} AND ${where} LIMIT 1`;
  const isWhole = closed.length && from > -Infinity && !file.one(earlier, ...given, from);
  const { years, days } = partsOf(closed, until, [isWhole ? -Infinity : from, to]);
  const [known, own] = [Object.keys(sums), Object.entries(sums).map(([name, sum]) => `${sum} AS ${name}`)];
  const parts = [
    ...years.map(() => `SELECT ${['0 AS day', ...apart, ...known].join()} FROM ${lines}_sum WHERE last`),
    ...days.map(() => `SELECT ${['day', ...apart, ...own].join()} FROM ${lines} INDEXED BY ${index} WHERE day`),
  ];
  const query = parts.map((part, at) => `${part} BETWEEN ${value(2 * at + 1)} AND ${value(2 * at + 2)} AND ${where}`);
  return [query.join(' UNION ALL '), ...given, ...[...years, ...days].flat()];
}
