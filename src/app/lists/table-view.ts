import {
  afterRenderEffect,
  booleanAttribute,
  ChangeDetectorRef,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import {
  cellText,
  columnIn,
  hasSides,
  headingsOver,
  isFigure,
  lookOf,
  markIcons,
  tagTones,
  titleOf,
  valueIn,
  type Column,
  type Mark,
} from '../../../books/core/tables/table.ts';
import type { Query } from '../../../books/lists/prepared-list.ts';
import { Icon } from '../core/look/icon.ts';
import { isMarkingText } from '../core/look/marking-text.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { ColumnRoom, isSharing } from './column-room.ts';
import { Questions } from './questions.ts';
import { textWidth } from './text-width.ts';
import type { Ticks } from './ticks.ts';

/** The height of a row, as the tokens have it. */
const rowHeight = 36;
/** What a cell needs behind its text, the first one before it, too, and any for each of its marks. */
const besideText = 12;
const markWidth = 26;
/** The arrow before the name of a group, which is bold. */
const foldWidth = 26;
/** How large a heading, or a tag, is beside the other texts. */
const smallScale = 12 / 14;
/** What a tag has around its text. */
const tagEnds = 16;
/** In a table that is not wider, who owes is only said above it. */
const narrow = 560;
/** What the ticks and the buttons of a row take: the menu, and for some rows their notes. */
const ticksWidth = 40;
const toolsWidth = { menu: 46, notes: 30 };
/** Rows that stand ready above and below those in view, so that scrolling meets no blanks. */
const spare = 8;

/** The least room in which words stand in so many lines. */
function wrappedWidth(words: readonly string[], lines: number): number {
  if (lines === 1 || words.length < 2) return textWidth(words.join(' '));
  const ways = words.map((_, at) => [words.slice(0, at + 1), words.slice(at + 1)]);
  return Math.min(...ways.map(([line, rest]) => Math.max(textWidth(line.join(' ')), wrappedWidth(rest, lines - 1))));
}

/** What a row may say beside its values. */
interface ShownRow {
  within?: string;
  isDeep?: boolean;
  isOpen?: boolean;
  colour?: string;
  isShaded?: boolean;
  address?: string;
  key?: string;
  notes?: string;
  marks?: readonly Mark[];
  isDeletable?: boolean;
}

interface Met {
  fields: ReadonlySet<string>;
  sides: ReadonlySet<number>;
}

/** A row by its place, and by its key once that is known. */
interface Marked {
  place: number;
  key?: string;
}
const nothingMarked: Marked = { place: -1 };

/** How far it is scrolled, and the row that has the keys. */
export interface TablePlace {
  top: number;
  row: Marked;
}

/** The part of a table that is in view, and a few rows more. */
export interface View {
  from: number;
  to: number;
}

export const firstView: View = { from: 0, to: Math.ceil((innerHeight - 220) / rowHeight) + 2 * spare };

/**
 * A table on the screen. Only the rows in view are there, so fifty thousand scroll like fifty: who has them all gives
 * them all, who asks for them gives those that `view` tells.
 */
@Component({
  selector: 'app-table',
  imports: [Icon, TranslocoPipe],
  templateUrl: './table-view.html',
  styleUrl: './table-view.css',
  host: { class: 'sheet', tabindex: '-1', '[class.index]': 'isIndex()', '(scroll)': 'scroll()' },
})
export class TableView<Row extends object> {
  readonly name = input.required<string>();
  readonly columns = input.required<readonly Column<Row>[]>();
  readonly rows = input.required<readonly Row[]>();
  /** How many there are in all, and the place of the first one given, where not all are given. */
  readonly found = input<number>();
  readonly from = input(0);
  readonly sort = input<Query['sort']>();
  /** The fields of the columns by which it can be sorted, when not by all. */
  readonly sortable = input<readonly string[]>();
  /** Without them no row can be ticked. */
  readonly ticks = input<Ticks>();
  /** Why some rows cannot be ticked. */
  readonly fixedText = input('');
  readonly hasMenu = input(false, { transform: booleanAttribute });
  readonly showsNotes = input(false);
  readonly notesTitleKey = input('NOTE');
  /** The key of the row that is shown beside the table. */
  readonly chosen = input('');
  /** To choose from rather than to read: without lines, and its groups only named. */
  readonly isIndex = input(false, { transform: booleanAttribute });
  /** Where it has no room for all columns it scrolls sideways; otherwise some are left out. */
  readonly scrolls = input(false, { transform: booleanAttribute });
  /** Whether a click opens and closes groups. */
  readonly folds = input(false);

  readonly view = output<View>();
  readonly sortBy = output<Column<Row>>();
  readonly tickAll = output<boolean>();
  readonly open = output<Row>();
  readonly menu = output<{ row: Row; event: MouseEvent }>();

  private readonly dialogs = inject(Dialogs);
  private readonly texts = inject(TranslocoService);
  private readonly wording = inject(Questions).wording;
  private readonly host: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly inView = signal(firstView);
  /** Until it is known there is room for every column. */
  private readonly width = signal(Infinity);

  protected readonly count = computed(() => this.found() ?? this.rows().length);
  protected readonly shown = computed(() => {
    if (this.found() !== undefined) return { from: this.from(), rows: this.rows() as readonly (Row & ShownRow)[] };
    const { from, to } = this.inView();
    return { from, rows: this.rows().slice(from, to) as readonly (Row & ShownRow)[] };
  });
  protected readonly above = computed(() => this.shown().from * rowHeight);
  protected readonly below = computed(() => {
    const { from, rows } = this.shown();
    return Math.max(0, this.count() - from - rows.length) * rowHeight;
  });
  /** What stands beside the values: ticks in front, buttons behind. */
  protected readonly span = computed(() => this.fitting().length + (this.ticks() ? 1 : 0) + (this.hasMenu() ? 1 : 0));

  /** What the rows met so far have: columns in which something stands, and which sides owed. */
  private readonly met = linkedSignal<{ name: string; rows: readonly (Row & ShownRow)[] }, Met>({
    source: () => ({ name: this.name(), rows: this.shown().rows }),
    computation: ({ name, rows }, last) => {
      const before = last?.source.name === name ? last.value : null;
      const columns = this.columns();
      const owed = columns.filter(({ kind }) => kind === 'owed');
      const says = (column: Column<Row>) => rows.some((row) => cellText(row, column, this.wording(), this.say));
      const fields = columns.filter((column) => !isFigure(column) && says(column)).map(({ field }) => field);
      const sides = rows.flatMap((row) => owed.map(({ field }) => Math.sign(Number(row[field]))));
      return {
        fields: new Set([...(before?.fields ?? []), ...fields]),
        sides: new Set([...(before?.sides ?? []), ...sides.filter(Boolean)]),
      };
    },
  });
  /** Once a row with notes was met, the button for them keeps its room. */
  private readonly hasNotes = linkedSignal<{ name: string; has: boolean }, boolean>({
    source: () => ({ name: this.name(), has: this.shown().rows.some(({ notes }) => notes) }),
    computation: ({ name, has }, last) => has || (last?.source.name === name && last.value),
  });
  protected readonly toolsWidth = computed(
    () => toolsWidth.menu + (this.showsNotes() && this.hasNotes() ? toolsWidth.notes : 0),
  );

  /**
   * In pixels. Figures, days and numbers are never cut short: the longest one met so far, or a word of the heading, says
   * how much room their column needs. No text beside the names takes more, either.
   */
  private readonly widths = linkedSignal<{ name: string; rows: readonly (Row & ShownRow)[] }, Record<string, number>>({
    source: () => ({ name: `${this.name()} ${this.isSaidAbove()}`, rows: this.shown().rows }),
    computation: ({ name, rows }, last) =>
      Object.fromEntries(
        this.columns().map((column, place) => {
          const isTag = column.kind === 'tag';
          const given = isFigure(column) || column.kind === 'day' || column.isWhole ? 0 : column.width;
          const inFront = (this.ticks() ? 0 : besideText) + (this.folds() ? foldWidth : 0);
          const around = besideText + (place ? 0 : inFront);
          const heading = around + this.headingWidth(column);
          if (given && !isTag) return [column.field, Math.max(given, heading)];
          const texts = rows.map((row) => {
            const width = textWidth(this.ownText(row, column));
            return (isTag ? tagEnds + width * smallScale : width) + markWidth * this.marksIn(row, column).length;
          });
          const before = last?.source.name === name ? (last.value[column.field] ?? 0) : 0;
          const longest = Math.max(before, around + Math.max(0, ...texts));
          return [column.field, Math.max(heading, Math.min(given || Infinity, longest))];
        }),
      ),
  });
  /** Headings of names take one line and others two; in reports no column goes because its heading is long. */
  private headingWidth(column: Column<Row>): number {
    const words = this.titleOf(column).split(' ');
    return smallScale * wrappedWidth(words, isSharing(column) ? 1 : this.hasMenu() ? 2 : words.length);
  }

  private readonly room = computed(() => {
    const beside = (this.ticks() ? ticksWidth : 0) + (this.hasMenu() ? this.toolsWidth() : 0);
    const heading = (column: Column<Row>) => besideText + Math.ceil(textWidth(this.titleOf(column)) * smallScale);
    const needs = { columns: this.widths(), heading, filled: this.met().fields, beside, scrolls: this.scrolls() };
    return new ColumnRoom(this.columns(), needs, this.width());
  });
  protected readonly fitting = computed(() => this.room().columns);
  protected readonly closer = computed(() => this.room().closer);
  protected readonly leastWidth = computed(() => this.room().least);
  protected widthOf = (column: Column<Row>): string | null => this.room().widthOf(column);
  protected readonly headings = computed(() => headingsOver(this.fitting()));
  /** What it all comes to stands at the end, and stays in sight where the window scrolls; it has no heading above it. */
  protected readonly isPinned = computed(
    () => !this.hasMenu() && !this.fitting().at(-1)?.over && this.leastWidth() > this.width(),
  );

  /** The row that the keys work on. It is the same one when others come or go above it. */
  private readonly marked = linkedSignal<{ from: number; rows: readonly (Row & ShownRow)[] }, Marked>({
    source: this.shown,
    computation: (_, last) => this.findAgain(last?.value ?? nothingMarked),
  });
  private findAgain({ place: last, key }: Marked): Marked {
    const { from, rows } = this.shown();
    const aim = key === undefined ? Math.min(last, this.count() - 1) : last;
    const row = rows[aim - from];
    // Somebody has gone there before it could be known for a heading.
    const place = key === undefined && row && this.isHeading(row) ? aim + 1 : aim;
    const there = rows[place - from]?.key;
    if (key === undefined || there === key) return { place, key: there };
    const now = rows.findIndex((row) => row.key === key);
    return { place: now < 0 ? place : from + now, key };
  }
  /** One of its rows was gone to, and has the focus as long as it is drawn. */
  private hasFocus = false;
  /** It is not drawn yet. */
  private isAwaited = false;
  /** Its place; −1 for none. */
  readonly focused = computed(() => this.marked().place);
  readonly focusedRow = computed(() => {
    const { place, key } = this.marked();
    const row = this.shown().rows[place - this.shown().from];
    return row?.key === key ? (row as Row) : undefined;
  });
  /** Where Tab leads: whoever chooses from an index comes to what is chosen, and never to a heading. */
  protected readonly entrance = computed(() => {
    const { from, rows } = this.shown();
    if (this.focusedRow()) return this.focused();
    const chosen = this.chosen() ? rows.findIndex(({ key }) => key === this.chosen()) : -1;
    return from + Math.max(0, chosen < 0 ? rows.findIndex((row) => !this.isHeading(row)) : chosen);
  });
  protected isHeading = (row: Row): boolean => this.isIndex() && !!lookOf(row);
  /** The key of the row whose notes are open. */
  protected readonly opened = signal('');

  protected readonly tones = tagTones as Record<string, string>;
  protected readonly marks = markIcons;
  protected readonly isFigure = isFigure;
  protected readonly lookOf = lookOf;
  private readonly say = (key: string, of?: object): string => this.texts.translate(key, of as never);

  constructor() {
    const view = inject(ChangeDetectorRef);
    const observer = new ResizeObserver(([{ contentRect }]) => {
      const { length } = this.fitting();
      this.width.set(contentRect.width);
      // Before anybody has seen it otherwise.
      if (this.fitting().length !== length) view.detectChanges();
    });
    observer.observe(this.host);
    // The focus goes along with its row, and comes back with one that was not drawn.
    afterRenderEffect(() => {
      const row =
        this.focusedRow() && this.host.querySelector<HTMLElement>(`[aria-rowindex="${this.marked().place + 2}"]`);
      const holder = document.activeElement;
      // So much may have come above it that it is not drawn any more: then no other row has the keys.
      if (!row && this.hasFocus && holder === document.body) this.host.focus({ preventScroll: true });
      const isHere = holder?.matches('tr[aria-rowindex]') && this.host.contains(holder);
      if (!row || holder === row || !(isHere || (this.hasFocus && holder?.contains(this.host)))) return;
      if (this.isAwaited) row.scrollIntoView({ block: 'nearest' });
      this.isAwaited = false;
      row.focus({ preventScroll: true });
    });
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }

  private readonly withoutSides = computed(() => {
    const wording = this.wording();
    return { ...wording, words: { ...wording.words, OWES_US: '', WE_OWE: '', WE_GET_BACK: '' } };
  });
  private readonly isSaidAbove = computed(() => !this.isIndex() && this.width() <= narrow && this.met().sides.size < 2);
  /** What has given way to another column, by the field of that one. */
  private readonly saidWithin = computed(() => {
    const away = this.columns().filter((column) => !this.fitting().includes(column));
    return new Map(away.map((column) => [column.givesWay, column]));
  });
  protected text(row: Row, column: Column<Row>): string {
    const away = this.saidWithin().get(column.field);
    const own = this.ownText(row, column);
    return away ? `${this.ownText(row, away)} ${own}`.trim() : own;
  }
  private ownText(row: Row, column: Column<Row>): string {
    return cellText(row, column, this.isSaidAbove() ? this.withoutSides() : this.wording(), this.say).trim();
  }

  /** What is unusual about a row, in the column that shows it. */
  protected marksIn({ marks = [] }: ShownRow, { weight, hasMarks }: Column<Row>): readonly Mark[] {
    return weight === 'strong' || hasMarks ? marks : [];
  }

  protected hasMinus(row: Row, column: Column<Row>): boolean {
    return isFigure(column) && !hasSides(columnIn(row, column)) && Number(valueIn(row, column)) < 0;
  }

  protected titleOf(column: Column<Row>): string {
    return titleOf(column, this.say);
  }

  protected directionOf({ field }: Column<Row>): 'ascending' | 'descending' | null {
    const sort = this.sort();
    return sort?.field === field ? (sort.ascending ? 'ascending' : 'descending') : null;
  }

  protected click(row: Row, event: MouseEvent): void {
    if (!(event.target as HTMLElement).closest('.box, .tools') && !isMarkingText(event)) this.open.emit(row);
  }

  place(): TablePlace {
    // Of two tables beside each other it is the one where somebody was last.
    const last = this.dialogs.placeBehind()?.closest('app-table') ?? this.host;
    return { top: this.host.scrollTop, row: last === this.host ? this.marked() : nothingMarked };
  }

  /** The record may stand elsewhere by now, or be gone: then no other one has the keys. */
  goBackTo({ top, row }: TablePlace): void {
    this.marked.set(this.findAgain(row));
    this.hasFocus = this.isAwaited = row.place >= 0;
    this.host.scrollTo(0, top);
  }

  /** Other rows: what was open is not among them. */
  begin(): void {
    this.host.scrollTo(0, 0);
    this.leave();
    this.opened.set('');
    this.scroll();
  }

  /** The row was deleted: the one that comes to its place has the keys. */
  passOn(): void {
    const { place, key } = this.marked();
    const isShown = this.shown().rows.some((row) => row.key === key);
    this.marked.set(isShown ? { place } : this.findAgain({ place }));
  }

  /** No row has the keys any more. */
  leave(): void {
    this.hasFocus = this.isAwaited = false;
    this.marked.set(nothingMarked);
  }

  protected mark(place: number): void {
    const { from, rows } = this.shown();
    this.marked.set({ place, key: rows[place - from]?.key });
    this.hasFocus = true;
  }

  protected scroll(): void {
    const { scrollTop, clientHeight } = this.host;
    const first = Math.floor(scrollTop / rowHeight);
    const from = Math.max(0, first - (first % spare) - spare);
    const view = { from, to: from + Math.ceil(clientHeight / rowHeight) + 3 * spare };
    if (view.from === this.inView().from && view.to === this.inView().to) return;
    this.inView.set(view);
    this.view.emit(view);
  }

  /** Scrolls to a row, with some of those before it. */
  show(place: number): void {
    this.host.scrollTo(0, (place - spare / 2) * rowHeight);
  }

  focus(place: number): void {
    this.mark(Math.max(0, Math.min(place, this.count() - 1)));
    const element = this.host.querySelector<HTMLElement>(`[aria-rowindex="${this.focused() + 2}"]`);
    // A row that was scrolled far away is not there to be shown.
    this.isAwaited = !element;
    if (!element) return this.host.scrollTo(0, this.focused() * rowHeight);
    element.scrollIntoView({ block: 'nearest' });
    element.focus({ preventScroll: true });
  }

  /** Where Tab leads, too. */
  enter = (): void => this.focus(this.entrance());

  private aimOf(keys: string): number {
    const head = this.host.querySelector('thead')!.offsetHeight;
    // The last row in view stays there, as the first one. Borders and zoom leave fractions of a row.
    const page = Math.max(1, Math.round((this.host.clientHeight - head) / rowHeight) - 1);
    const [last, place] = [this.count() - 1, this.focused()];
    const far = { Home: 0, End: last, PageUp: Math.max(0, place - page), PageDown: Math.min(last, place + page) }[keys];
    return far ?? place + (keys === 'ArrowDown' ? 1 : -1);
  }

  /** Who has looked for something goes to the first row that was found, and opens the only one. */
  enterFound(): boolean {
    this.enter();
    const row = this.focusedRow();
    if (row && this.count() === 1) this.open.emit(row);
    return !!row;
  }

  /** By a key that leads on from the field that searches it. */
  goOn(keys: string): void {
    if (keys === 'Enter') this.enterFound();
    else this.press(keys);
  }

  /** Answers whether the keys mean something to the table itself. */
  press(keys: string): boolean {
    const row = this.focusedRow() as (Row & ShownRow) | undefined;
    switch (keys) {
      case 'ArrowDown':
      case 'ArrowUp':
      case 'PageDown':
      case 'PageUp':
      case 'Home':
      case 'End': {
        const step = ['ArrowUp', 'End'].includes(keys) ? -1 : 1;
        const { from, rows } = this.shown();
        let next = this.aimOf(keys);
        while (rows[next - from] && this.isHeading(rows[next - from])) next += step;
        // Above the first one there is only its heading.
        this.focus(next < 0 ? this.entrance() : next);
        return true;
      }
      case 'Enter':
      case 'ArrowRight':
      case 'ArrowLeft': {
        // What is open already only closes to the left. Where nothing opens or closes, the arrows scroll.
        const isMeant = !!row && (keys === 'Enter' || row.isOpen === (keys === 'ArrowLeft'));
        if (isMeant) this.open.emit(row);
        return isMeant;
      }
      case 'Space': {
        const ticks = this.ticks();
        if (row?.isDeletable) ticks?.set(row.key!, !ticks.has(row.key!));
        return !!row && !!ticks;
      }
    }
    return false;
  }
}
