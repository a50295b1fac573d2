import type { Day } from '../core/days/days.ts';
import { dayLabel } from '../core/days/typed-day.ts';
import { fold } from '../core/tables/choices.ts';
import { cellText, hasSides, isFigure, type Wording } from '../core/tables/table.ts';
import type { ListKind, ListRow } from './prepared-list.ts';

/** Amounts are found however they are grouped: "1,250" and "1250" alike, "12,5" where the comma marks decimals. */
export const plainAmount = (word: string, currencyFormat: number) =>
  /^[\d.,]+$/.test(word)
    ? currencyFormat < 2
      ? word.replaceAll(',', '')
      : word.replaceAll('.', '').replace(',', '.')
    : word;

/** Whether a row is looked for, by all that can be found of it. */
export function searchFor(term: string, { currencyFormat }: Wording): (text: string) => boolean {
  const wanted = fold(term.trim());
  const amount = plainAmount(wanted, currencyFormat);
  return (text) => text.includes(wanted) || text.includes(amount);
}

/** All that can be found of the rows of a list, folded: what stands in them, as people see it and as they type it. */
export class RowTexts<R extends ListRow> {
  private readonly kind: Pick<ListKind<R>, 'columns' | 'alsoSearched'>;
  private readonly wording: Wording;
  private readonly days = new Map<Day, string>();

  constructor(kind: Pick<ListKind<R>, 'columns' | 'alsoSearched'>, wording: Wording) {
    this.kind = kind;
    this.wording = wording;
  }

  of(row: R): string {
    let text = row.day && this.ofDay(row.day);
    for (const field of this.kind.alsoSearched) text += `\n${row[field]}`;
    for (const column of this.kind.columns) {
      // Nobody looks for a figure that no row shows.
      if (isFigure(column) && column.isLong) continue;
      if (isFigure(column)) text += `\n${Number(row[column.field]).toFixed(2)}`;
      if (hasSides(column) || (!isFigure(column) && column.kind !== 'day'))
        text += `\n${cellText(row, column, this.wording)}`;
    }
    return fold(text);
  }

  /** A day as it is shown, and as people type it: 18-04-2026. */
  private ofDay(day: Day): string {
    let texts = this.days.get(day);
    if (!texts) {
      const [year, month, date] = day.split('-');
      texts = `${dayLabel(day, this.wording.dateFormat === 1, this.wording.language)}\n${day}\n${date}-${month}-${year}`;
      this.days.set(day, texts);
    }
    return texts;
  }
}
