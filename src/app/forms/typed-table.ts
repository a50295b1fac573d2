import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  input,
  model,
  output,
  signal,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { numberText } from '../../../books/core/money/money-text.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { IconButton } from '../core/look/icon-button.ts';
import { WholeText } from '../core/look/whole-text.ts';
import { DISPLAY_SETTINGS } from '../core/services/display-settings.ts';
import { Wrong } from '../core/look/wrong.ts';

/** The height of a row, as the tokens have it. */
const rowHeight = 36;
/** What the names need at least. */
const nameWidth = 260;
/** What they have where they are typed. */
const typedName = 180;
/** What stands before them there: numbers, and beside some what is wrong. */
const numberWidth = { plain: 88, told: 148 };
/** Rows that stand ready above and below those in view: the next field is there before someone goes to it. */
const spare = 12;

export interface TypedRow {
  key: string;
  name: string;
  /** Stands beside the name. */
  note?: string;
  /** Finds the row as well, without being shown beside the name. */
  words?: string;
  /** What may have been forgotten about it, as the key of a text. */
  warningKey?: string;
  /** Why nothing can be typed here, as the key of a text. What was typed before can still be taken back. */
  closedKey?: string;
  /** Names the rows below it, and shows what they come to. */
  isHeading?: boolean;
}

/** What was typed in a row, by the names of its columns. */
export type Typed = Readonly<Record<string, number | string | boolean | null | undefined>>;
export type TypedRows = ReadonlyMap<string, Typed>;

/** What was typed for an amount and is none: it waits in its row to be mended, also out of sight. */
export interface UnreadCell {
  row: string;
  field: string;
  text: string;
}

/** A column to type in, or a figure that follows from what is typed. */
export interface TypedColumn<Row extends TypedRow = TypedRow> {
  field: string;
  titleKey: string;
  /** The names of the rows have what is left; or a column of width 0, where the rows have only numbers. */
  width: number;
  kind: 'amount' | 'text' | 'tick' | 'figure';
  /** Decimals that are always shown. */
  decimals?: number;
  /** Takes less than nothing, too. */
  isSigned?: boolean;
  /** What is there before anything is typed, and what a figure comes to. */
  value?: (row: Row, typed: Typed) => number | string | boolean | null;
  /** Where nothing is ever typed, and only shown what there is. */
  isShown?: (row: Row) => boolean;
  /** Where nothing can be typed yet. */
  waits?: (row: Row, typed: Typed) => boolean;
  /** Of a row with a problem: whether it lies here. Otherwise it lies in the figures. */
  isWrong?: (row: Row, typed: Typed) => boolean;
  /** Texts that are offered; any other will do as well. */
  offers?: () => readonly string[];
}

/**
 * Thousands of rows to be filled in like a list on paper: Enter goes down the column. Only the rows in view are there.
 */
@Component({
  selector: 'app-typed-table',
  imports: [AmountInput, IconButton, TranslocoPipe, WholeText, Wrong],
  host: {
    class: 'sheet quiet',
    '[style.scroll-padding-left.px]': 'pinned()',
    '(scroll)': 'scroll()',
    '(keydown)': 'press($event)',
  },
  templateUrl: './typed-table.html',
  styleUrl: './typed-table.css',
})
export class TypedTable<Row extends TypedRow> {
  readonly name = input.required<string>();
  /** What the rows are, as the key of a text. */
  readonly ofKey = input('PRODUCT_SERVICES_NAME');
  readonly rows = input.required<readonly Row[]>();
  readonly columns = input.required<readonly TypedColumn<Row>[]>();
  readonly typed = model.required<TypedRows>();
  readonly unread = model<readonly UnreadCell[]>([]);
  /** What is wrong in a row, as the key of a text, by the row's key. */
  readonly problems = input<ReadonlyMap<string, string>>(new Map());
  /** What takes a row out, as the key of a text; without it they all stay. */
  readonly removeKey = input('');
  readonly remove = output<string>();
  /** Enter was pressed in the last row. */
  readonly end = output<void>();

  private readonly host: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly settings = inject(DISPLAY_SETTINGS);
  private readonly first = signal(0);

  protected readonly shown = computed(() => {
    const from = Math.min(this.first(), Math.max(0, this.rows().length - 1));
    const rows = this.rows().slice(from, from + Math.ceil(innerHeight / rowHeight) + 2 * spare);
    return { from, rows };
  });
  protected readonly above = computed(() => this.shown().from * rowHeight);
  protected readonly below = computed(
    () => (this.rows().length - this.shown().from - this.shown().rows.length) * rowHeight,
  );

  protected readonly isNumbered = computed(() => this.columns().some(({ width }) => !width));
  protected readonly numberWidth = computed(() => {
    if (!this.isNumbered()) return 0;
    const isTold = this.problems().size > 0 || this.rows().some(({ warningKey }) => warningKey);
    return isTold ? numberWidth.told : numberWidth.plain;
  });
  protected readonly leastWidth = computed(() =>
    this.isNumbered() ? this.numberWidth() + sumOf(this.columns(), ({ width }) => width || typedName) : null,
  );
  /** What somebody goes to does not stay below what is always in sight. */
  protected readonly pinned = computed(() => (this.isNumbered() ? this.numberWidth() + typedName : null));

  /**
   * In a narrow window texts give way to the names, or the table scrolls beside them where they are typed; figures are
   * never cut short.
   */
  protected widthOf({ kind, width }: TypedColumn<Row>): string | null {
    if (!width) return null;
    if (kind !== 'text' || this.isNumbered()) return `${width}px`;
    const isText = (column: TypedColumn<Row>) => column.kind === 'text';
    const texts = sumOf(this.columns().filter(isText), (column) => column.width);
    const beside = nameWidth + sumOf(this.columns(), (column) => column.width) - texts;
    return `clamp(${width / 2}px, ${width / texts} * (100cqw - ${beside}px), ${width}px)`;
  }

  protected valueOf(row: Row, { field, value }: TypedColumn<Row>): number | string | boolean | null {
    const typed = this.typed().get(row.key) ?? {};
    return typed[field] !== undefined ? typed[field] : (value?.(row, typed) ?? null);
  }

  /** Whether the text that was there before has several lines: a one-line field would join them. */
  protected hasLines = (row: Row, { value }: TypedColumn<Row>): boolean =>
    /[\r\n]/.test(String(value?.(row, {}) ?? ''));

  protected amountOf = (row: Row, column: TypedColumn<Row>) => this.valueOf(row, column) as number | null;

  protected figureOf(row: Row, column: TypedColumn<Row>): string {
    const value = this.amountOf(row, column);
    return value === null ? '' : numberText(value, this.settings(), column.decimals);
  }

  protected isWrong(row: Row, { kind, isWrong }: TypedColumn<Row>): boolean {
    if (!this.problems().has(row.key)) return false;
    return isWrong ? isWrong(row, this.typed().get(row.key) ?? {}) : kind === 'amount';
  }

  protected isFigure = (row: Row, { isShown }: TypedColumn<Row>): boolean => !!row.isHeading || !!isShown?.(row);

  protected isClosed(row: Row, column: TypedColumn<Row>): boolean {
    const typed = this.typed().get(row.key);
    return this.isFigure(row, column) || (!!row.closedKey && !typed) || !!column.waits?.(row, typed ?? {});
  }

  protected type(row: Row, { field }: TypedColumn<Row>, value: number | string | boolean | null): void {
    this.typed.update((rows) => new Map(rows).set(row.key, { ...rows.get(row.key), [field]: value }));
  }

  protected unreadIn = (row: Row, { field }: TypedColumn<Row>): string | null =>
    this.unread().find((cell) => cell.row === row.key && cell.field === field)?.text ?? null;

  protected keep(row: Row, { field }: TypedColumn<Row>, text: string | null): void {
    this.unread.update((cells) => [
      ...cells.filter((cell) => cell.row !== row.key || cell.field !== field),
      ...(text === null ? [] : [{ row: row.key, field, text }]),
    ]);
  }

  protected scroll(): void {
    const first = Math.floor(this.host.scrollTop / rowHeight);
    this.first.set(Math.max(0, first - (first % spare) - spare));
  }

  protected press(event: KeyboardEvent): void {
    // The row that was the last in view stays there, below the headings.
    const page = Math.max(1, Math.floor(this.host.clientHeight / rowHeight) - 2);
    const step = { Enter: 1, ArrowDown: 1, ArrowUp: -1, PageDown: page, PageUp: -page }[event.key];
    const field = event.target as HTMLInputElement;
    const cell = field.closest<HTMLElement>('td[data-field]');
    // A text field opens its offers with the arrow keys.
    if (!step || !cell || event.altKey || event.ctrlKey || (field.list && event.key.startsWith('Arrow'))) return;
    event.preventDefault();
    const place = Number(cell.parentElement!.dataset['place']);
    const own = this.columns().find((other) => other.field === cell.dataset['field'])!;
    // A note ends its row: what it belongs to comes first in the next one.
    const isNote = event.key === 'Enter' && own.kind === 'text' && own.waits;
    const column = isNote ? this.firstColumn() : own;
    const isWithin = (other: number) => Math.abs(other - place) <= Math.abs(step);
    const rows = this.rows();
    let next: number | undefined;
    // As far as the key leads, or to the first one behind that.
    for (let at = place + Math.sign(step); rows[at] && (next === undefined || isWithin(at)); at += Math.sign(step)) {
      if (!this.isClosed(rows[at], column)) next = at;
    }
    if (next !== undefined) this.focus(next, column.field);
    else if (event.key === 'Enter') this.end.emit();
  }

  /** Goes to a field, wherever it is. */
  focus(place: number, field: string): void {
    const top = place * rowHeight;
    const { scrollTop, clientHeight } = this.host;
    // Below the headings, which stay.
    if (top < scrollTop) this.host.scrollTop = top;
    else if (top + 2 * rowHeight > scrollTop + clientHeight) this.host.scrollTop = top + 2 * rowHeight - clientHeight;
    this.scroll();
    const find = () =>
      this.host.querySelector<HTMLElement>(`[data-place="${place}"] [data-field="${field}"] :is(input, textarea)`);
    const goTo = (input: HTMLElement | null) => {
      input?.focus({ preventScroll: true });
      // Its column can lie beside what is in sight.
      input?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    };
    const there = find();
    if (there) goTo(there);
    else afterNextRender(() => goTo(find()), { injector: this.injector });
  }

  private readonly firstColumn = computed(() => this.columns().find(({ kind }) => kind !== 'figure')!);

  /** Where typing begins. */
  begin(): void {
    const column = this.firstColumn();
    const place = this.rows().findIndex((row) => !this.isClosed(row, column));
    if (place >= 0) this.focus(place, column.field);
  }
}
