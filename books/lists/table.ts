import type { Day } from '../core/days.ts';
import { dayLabel } from '../core/typed-day.ts';
import { moneyText } from '../core/money-text.ts';
import type { DeviceSettings } from '../core/settings.ts';

/**
 * How the window writes names, days and amounts at the moment. The worker is told with every
 * question, so that it finds and sorts what people see.
 */
export interface Wording extends Pick<DeviceSettings, 'currencyFormat' | 'currencySymbol' | 'dateFormat'> {
  language: string;
  /** The user's words for what the system has named itself: accounts and statuses. */
  words: Readonly<Record<string, string>>;
}

/** A column of a table, whoever writes it: the screen, a workbook, the printer. */
export interface Column<Row> {
  field: keyof Row & string;
  titleKey: string;
  /** A tag's value is the key of its text. */
  kind: 'text' | 'day' | 'money' | 'tag';
  /** In pixels of a narrow window; in wider ones it grows with the table. Columns without one share the rest. */
  width?: number;
  /** How it stands out from the others. */
  weight?: 'strong' | 'soft';
  /** Stands for an amount of 0, where that means that there is nothing to do. */
  zero?: string;
  /** Too long for the screen: it stands in workbooks and on paper. */
  isLong?: true;
  /** Only there while payments are linked to the documents that they settle. */
  needsTracking?: true;
}

/** What the tags mean, by their texts. */
export const tagTones = {
  PAID: 'good',
  PARTIAL_PAID: 'warn',
  UNPAID: '',
  OVERDUE: 'bad',
  RETURN_OPEN: 'info',
  RETURN_PARTLY_SETTLED: 'info',
  RETURN_SETTLED: 'info',
} as const;
export type Tag = keyof typeof tagTones;

/** What is unusual about a record, by its text, and the icon that stands for it in a row. */
export const markIcons = { RETURN_OPEN: 'undo', AMOUNT_ONLY: 'short_text', POINT_OF_SALE: 'storefront' } as const;
export type Mark = keyof typeof markIcons;

/** A value as people read it. */
export function cellText<Row>(row: Row, { field, kind, zero }: Column<Row>, wording: Wording): string {
  const value = row[field];
  if (value === null || value === undefined || value === '') return '';
  switch (kind) {
    case 'day':
      return dayLabel(value as Day, wording.dateFormat === 1, wording.language);
    case 'money':
      if (zero && !value) return zero;
      return (Number(value) < 0 ? '−' : '') + moneyText(Number(value), wording, false, 2, false).trim();
    case 'tag':
      return wording.words[value as Tag];
    default:
      return String(value);
  }
}
