import type { Day } from '../days/days.ts';
import { moneyText, numberText } from '../money/money-text.ts';
import type { DeviceSettings } from '../settings/settings.ts';
import { dayLabel, shortDayLabel } from '../days/typed-day.ts';

/**
 * How the window writes names, days and amounts at the moment. The books are told with every
 * question, so that they find and sort what people see.
 */
export interface Wording extends Pick<DeviceSettings, 'currencyFormat' | 'currencySymbol' | 'dateFormat'> {
  language: string;
  /** The user's words for what the system has named itself: accounts and statuses. */
  words: Readonly<Record<string, string>>;
}

/** A text of the window, by its key, with what stands in it. */
export interface Said {
  say: string;
  of?: Readonly<Record<string, string | number>>;
}
export type Say = (key: string, of?: object) => string;
export const said = (text: Said | string, say: Say): string =>
  typeof text === 'string' ? text : say(text.say, text.of);

/** A column of a table, whoever writes it: the screen, a workbook, the printer. */
export interface Column<Row = ReportRow> {
  field: keyof Row & string;
  titleKey: string;
  /** What stands in that text. */
  titleOf?: Said['of'];
  /** In the reader's own words, such as "April"; it stands in the place of the text. */
  title?: string;
  /** The sign of the currency that its amounts are in; it stands behind the heading. */
  currency?: string;
  /** The text that stands above this column and those beside it that have the same. */
  over?: string;
  /**
   * The value of a tag is the key of its text. A balance is positive in debit, negative in credit; what is
   * owed is the same in words for people; what is told is any of these, as its row says.
   */
  kind: 'text' | 'day' | 'money' | 'balance' | 'owed' | 'told' | 'quantity' | 'tag';
  /** What is owed was so when the books began, whatever was paid since. */
  isPast?: true;
  /** What is owed is a tax or a loan: the name beside it is not that of who owes it. */
  isUnnamed?: true;
  /** In pixels of a narrow window; in wider ones it grows with the table. Columns without one share the rest. */
  width?: number;
  /** Never cut short, as figures are not: numbers of documents differ at their end. */
  isWhole?: true;
  /**
   * In a narrow window lists leave it out, so that the names and the others can be read: the last of them goes first.
   * Reports keep every column, and scroll. What a row is known by gives way to another column, which then says it first.
   */
  givesWay?: true | (keyof Row & string);
  /** How it stands out from the others. */
  weight?: 'strong' | 'soft';
  /** What is unusual about a row is shown here; without one, beside what is strong. */
  hasMarks?: true;
  /** Where a row has the day that its tag is about. */
  dayField?: keyof Row & string;
  /** Stands for an amount of 0, where that means that there is nothing to do, or for a text that nobody knows. */
  zero?: string;
  /** Where there is no figure, a workbook has a dash. Else it leaves the cell empty, so that others can reckon with it. */
  isDashed?: true;
  /** Too long for the screen: it stands in workbooks and on paper. */
  isLong?: true;
  /** What all rows that are found come to stands above them. */
  isSummed?: true;
  /** On paper, too, the rows are numbered. */
  isNumbered?: boolean;
  /** Only in this form: a workbook says more of each line than paper does. */
  onlyIn?: 'workbook' | 'paper';
  /** Only there while this setting is on. */
  needs?: 'invoicePaymentTracking' | 'inventoryEnable';
}

/** How the amounts of a row are told, where accounts of every kind stand below each other. */
export type Telling = Pick<Column, 'kind' | 'isUnnamed'>;

/** How a row stands out: it names a group, adds one up, or is what the whole table comes to. */
export type RowLook = 'group' | 'sum' | 'result';

/** A row of a report: a value for each column. */
export interface ReportRow {
  look?: RowLook;
  /** Of a group, and in its rows which one they belong to. */
  key?: string;
  within?: string;
  /** That group stands within another one. */
  isDeep?: boolean;
  /** Whether the rows of this group are shown, where groups can be closed. */
  isOpen?: boolean;
  /** Where more is said about it. */
  address?: string;
  marks?: readonly Mark[];
  /** Told from the rows around it by its ground. */
  isShaded?: boolean;
  /** Of the part of a drawing that it stands for, by the name of the colour. */
  colour?: string;
  /** Its number, where a report numbers its sections instead of its lines. */
  place?: number;
  /** Says that there is nothing, for which only a workbook has room. */
  isSpare?: boolean;
  [field: string]: string | number | boolean | null | undefined | Said | readonly Mark[];
}

/** A table as it is described once and written by the screen, the workbook and the printer. */
export interface Table<Row extends object = ReportRow> {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
}

/** A table to take along. */
export interface TitledTable<Row extends object = ReportRow> extends Table<Row> {
  /** The name of the sheet and of its file, in whatever language the window speaks. */
  name: string;
  /** The name of the file, where that is another one. */
  file?: string;
  title: string;
  /** From when to when, in words. */
  period: string;
  /** What its readers should know of its figures. */
  remark?: string;
}

/** What the tags mean, by their texts. */
export const tagTones = {
  PAID: 'good',
  GIVEN_UP: '',
  PARTIAL_PAID: 'warn',
  UNPAID: '',
  OVERDUE: 'bad',
  RETURN_OPEN: 'info',
  RETURN_PARTLY_SETTLED: 'info',
  RETURN_SETTLED: 'info',
  PENDING: 'warn',
  PARTIAL: 'info',
  COMPLETED: 'good',
  MANUALLY_COMPLTED: 'good',
  CANCELLED: '',
  APPROVED: 'good',
  REJECTED: '',
  ENABLED: 'good',
  DISABLED: '',
} as const;
export type Tag = keyof typeof tagTones;

/** Words that stand beside amounts. */
export const rowWords = [
  ...(['DR', 'CR', 'OWES_US', 'WE_OWE', 'OWED_US', 'WE_OWED', 'WE_GET_BACK'] as const),
  ...(['MORE', 'PROFIT', 'LOSS'] as const),
];
/** Where the amount stands among them: in some languages it comes first. */
export const amountPlace = '#';

/** What is unusual about a record, by its text, and the icon that stands for it in a row. */
export const markIcons = {
  RETURN_OPEN: 'undo',
  AMOUNT_ONLY: 'short_text',
  POINT_OF_SALE: 'storefront',
  LESS_THAN_NONE: 'error',
  ONCE_LESS_THAN_NONE: 'error',
  BELOW_MINIMUM: 'warning',
  NO_LONGER_OFFERED: 'delete',
} as const;
export type Mark = keyof typeof markIcons;

/** Figures stand on the right, to be added up. */
export const isFigure = ({ kind }: Pick<Column, 'kind'>): boolean =>
  kind === 'money' || kind === 'quantity' || kind === 'told' || hasSides({ kind });

/** Such amounts say with a word whose they are, not with a minus. */
export const hasSides = ({ kind }: Pick<Column, 'kind'>): boolean => kind === 'balance' || kind === 'owed';

/** A column as one of its rows has it. */
export const columnIn = <Row>(row: Row, column: Column<Row>): Column<Row> =>
  column.kind === 'told' ? { ...column, ...(row as { told: Telling }).told } : column;

type Around = readonly [before: string, behind: string];
function around(words: string): Around {
  const [before, behind = ''] = words.split(amountPlace);
  return [before, behind];
}

/** What stands before and behind an amount of either side: that in debit first. */
export function sidesOf(
  { kind, isPast, isUnnamed }: Pick<Column, 'kind' | 'isPast' | 'isUnnamed'>,
  { words }: Pick<Wording, 'words'>,
): readonly [Around, Around] {
  if (kind === 'balance') return [around(`# ${words['DR']}`), around(`# ${words['CR']}`)];
  if (isUnnamed) return [around(words['WE_GET_BACK']), around(words['WE_OWE'])];
  return [around(words[isPast ? 'OWED_US' : 'OWES_US']), around(words[isPast ? 'WE_OWED' : 'WE_OWE'])];
}

export function titleOf<Row>({ title, titleKey, titleOf: of, currency }: Column<Row>, say: Say): string {
  const text = title ?? (titleKey && say(titleKey, of));
  return currency ? `${text} (${currency})` : text;
}

/** The headings above several columns, each with how many it stands over; nothing where there are none. */
export function headingsOver<Row>(columns: readonly Column<Row>[]): { over: string; count: number }[] {
  const headings: { over: string; count: number }[] = [];
  for (const { over = '' } of columns) {
    if (headings.at(-1)?.over === over) headings.at(-1)!.count++;
    else headings.push({ over, count: 1 });
  }
  return headings.some(({ over }) => over) ? headings : [];
}

export const lookOf = (row: object): RowLook | undefined => (row as ReportRow).look;

/** What a row adds to the sum of a column: a return takes its amounts off what was sold. */
export function valueIn<Row>(row: Row, { field, isSummed }: Column<Row>): Row[keyof Row] | number {
  const value = row[field];
  const isTakenOff = isSummed && (row as { isTakenOff?: boolean }).isTakenOff;
  return isTakenOff && typeof value === 'number' && value ? -value : value;
}

/** A value as people read it. Only reports hold texts that have to be said. */
export function cellText<Row>(row: Row, column: Column<Row>, wording: Wording, say: Say = (key) => key): string {
  const { kind, zero, dayField } = column;
  const value = valueIn(row, column);
  if (value === null || value === undefined) return '';
  if (value === '') return zero ?? '';
  if (typeof value === 'object' && 'say' in value) return say((value as Said).say, (value as Said).of);
  switch (kind) {
    case 'day':
      return dayLabel(value as Day, wording.dateFormat === 1, wording.language);
    case 'money':
      if (zero && !value) return zero;
      return (Number(value) < 0 ? '−' : '') + moneyText(Number(value), wording, false, 2, false);
    case 'balance':
    case 'owed': {
      if (zero && !value) return zero;
      const amount = moneyText(Math.abs(Number(value)), wording, false, 2, false);
      const [before, behind] = value ? sidesOf(column, wording)[Number(value) < 0 ? 1 : 0] : ['', ''];
      return before + amount + behind;
    }
    case 'told':
      return cellText(row, columnIn(row, column), wording);
    case 'quantity':
      if (zero && !value) return zero;
      return numberText(Number(value), wording);
    case 'tag': {
      const day = dayField && (row[dayField] as Day | undefined);
      const text = wording.words[value as string];
      return day ? `${text} ${shortDayLabel(day, wording.dateFormat === 1, wording.language)}` : text;
    }
    default:
      return String(value);
  }
}

/** What stands before each row where rows are numbered: their own numbers or, if none has one, those of the lines. */
export function numbersOf(rows: readonly object[]): (number | '')[] {
  const places = rows.map((row) => (row as ReportRow).place);
  const hasPlaces = places.some(Boolean);
  let count = 0;
  return rows.map((row, at) => places[at] ?? (hasPlaces || lookOf(row) ? '' : ++count));
}
