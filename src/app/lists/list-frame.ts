import {
  Component,
  computed,
  ElementRef,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { MatMenuModule, type MatMenuTrigger } from '@angular/material/menu';
import { RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { ListFilter } from '../../../books/core/list-filter.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { shortcutTo } from '../core/places.ts';
import { keysText, pressedKeys } from '../core/pressed-keys.ts';
import { CommonService } from '../core/services/common.ts';
import { NotificationService } from '../core/services/notification.ts';
import { Office } from '../../../books/records/office.ts';
import { Books } from '../core/books/books.ts';
import { AskedSlice } from './asked-slice.ts';
import { ListDesk } from './list-desk.ts';
import { narrowing } from './filter-controls.ts';
import { everyRow, listKinds, type ListName, type Slice } from '../../../books/lists/lists.ts';
import { everything, newestFirst, type ListRow, type Query } from '../../../books/lists/prepared-list.ts';
import { firstFilter, ListFilterComponent } from './list-filter.ts';
import { saveWorkbook, written, type ListReport } from './list-report.ts';
import type { ListScreen, RowAction } from './list-screen.ts';
import { rememberNotes, showsNotes } from './notes-switch.ts';
import { cellText, markIcons, tagTones, type Column } from '../../../books/lists/table.ts';
import { Ticks } from './ticks.ts';

/** The height of a row, as the tokens have it. */
const rowHeight = 36;
/** What a cell needs around its text, and for each character of a figure. */
const aroundText = 24;
const digitWidth = 8.4;
/** The least for a column that takes the rest, and what the ticks and the buttons of a row take. */
const nameWidth = 110;
const besideColumns = 120;
/** Rows that stand ready above and below those in view, so that scrolling meets no blanks. */
const spare = 8;

/**
 * The screen of every list. The worker searches, filters and sorts; here are only the rows in
 * view and a few more, so fifty thousand scroll like fifty.
 */
@Component({
  selector: 'app-list',
  imports: [Icon, ListFilterComponent, LoadingBtn, MatMenuModule, RouterLink, TranslocoPipe],
  templateUrl: './list-frame.html',
  styleUrl: './list-frame.css',
  host: { '(document:keydown)': 'press($event)' },
})
export class ListFrame<Name extends ListName, Row extends ListRow> {
  readonly screen = input.required<ListScreen<Name, Row>>();

  private readonly books = inject(Books);
  private readonly desk = inject(ListDesk);
  private readonly notices = inject(NotificationService);
  private readonly common = inject(CommonService);
  private readonly texts = inject(TranslocoService);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly scroller = viewChild<ElementRef<HTMLElement>>('scroller');

  private readonly office = computed(() => new Office(this.books));
  private readonly columns = computed(() => {
    const columns = listKinds[this.screen().list].columns as readonly unknown[] as readonly Column<Row>[];
    return columns.filter((column) => !column.needsTracking || this.office().linksPayments);
  });
  protected readonly shownColumns = computed(() => this.columns().filter((column) => !column.isLong));
  protected readonly sorts = computed(() =>
    this.screen().sorts.flatMap((field) => this.columns().find((column) => column.field === field) ?? []),
  );
  protected readonly createKeys = computed(() => keysText(shortcutTo(this.screen().create.address)));

  protected readonly term = signal('');
  protected readonly sort = signal<Query['sort']>(newestFirst);
  private readonly filter = linkedSignal<ListFilter>(() => {
    const { controls } = this.screen();
    return untracked(() => firstFilter(controls, this.books));
  });
  private readonly query = computed<Query>(() => ({
    ...everything,
    ...narrowing(this.filter(), this.screen().controls),
    term: this.term(),
    sort: this.sort(),
  }));

  protected readonly first = signal(0);
  /** Until the list is there to be measured, what would fit below its head. */
  private readonly inView = signal(Math.ceil((innerHeight - 220) / rowHeight));
  protected readonly asked = new AskedSlice<Row>(() => ({
    list: this.screen().list,
    query: this.query(),
    from: Math.max(0, this.first() - spare),
    to: this.first() + this.inView() + 2 * spare,
  }));
  protected readonly slice = this.asked.slice;
  protected readonly above = computed(() => this.slice()!.from * rowHeight);
  protected readonly below = computed(() => {
    const { from, rows, found } = this.slice()!;
    return (found - from - rows.length) * rowHeight;
  });

  /** In pixels. A figure is never cut short: the longest one met so far says how much room its column needs. */
  private readonly widths = linkedSignal<Slice<Row> | null, Record<string, number>>({
    source: this.slice,
    computation: (slice, last) =>
      Object.fromEntries(
        this.shownColumns().map((column) => {
          const figures = column.kind === 'money' ? (slice?.rows ?? []) : [];
          const needed = figures.map((row) => aroundText + digitWidth * this.text(row, column).length);
          return [column.field, Math.max(last?.value[column.field] ?? column.width ?? 0, ...needed)];
        }),
      ),
  });
  /** So that names keep some room beside the figures; a window that has less scrolls sideways. */
  protected readonly leastWidth = computed(() =>
    Object.values(this.widths()).reduce((sum, width) => sum + (width || nameWidth), besideColumns),
  );

  /** The place of the row that the keys work on; −1 for none. */
  protected readonly focused = signal(-1);
  protected readonly ticks = new Ticks();
  /** The key of the row whose notes are open. */
  protected readonly opened = signal('');
  protected readonly menuPlace = signal<{ row: Row | null; x: number; y: number }>({ row: null, x: 0, y: 0 });
  protected readonly showsNotes = linkedSignal(() => showsNotes(this.screen().notesKey));

  /** The form in which the list is being written to take along. */
  protected readonly taking = signal<'workbook' | 'paper' | null>(null);

  protected readonly tones = tagTones as Record<string, string>;
  protected readonly marks = markIcons;

  /** In a wide window columns grow, but not by what their figures have taken already: names need that room. */
  protected widthOf({ field, width = 0 }: Column<Row>): string | null {
    const needed = this.widths()[field];
    return needed ? `max(${needed}px, ${width / 10}cqw)` : null;
  }

  protected text(row: Row, column: Column<Row>): string {
    return cellText(row, column, this.desk.wording());
  }

  protected count(value: number): string {
    return new Intl.NumberFormat(this.desk.wording().language).format(value);
  }

  protected find(term: string): void {
    this.term.set(term);
    this.begin();
  }

  protected narrow(filter: ListFilter): void {
    this.filter.set(filter);
    this.begin();
  }

  /** Names begin with A, amounts and days with the highest; choosing a column again turns it round. */
  protected sortBy({ field, kind }: Column<Row>): void {
    const { sort } = this;
    sort.set({ field, ascending: sort().field === field ? !sort().ascending : kind === 'text' });
    this.begin();
  }

  /** Other rows: what was ticked or open is not among them. */
  private begin(): void {
    this.scroller()?.nativeElement.scrollTo(0, 0);
    this.first.set(0);
    this.focused.set(-1);
    this.ticks.setAll([]);
    this.opened.set('');
  }

  protected scroll({ scrollTop, clientHeight }: HTMLElement): void {
    const first = Math.floor(scrollTop / rowHeight);
    this.first.set(first - (first % spare));
    this.inView.set(Math.ceil(clientHeight / rowHeight));
  }

  protected async tickAll(isTicked: boolean): Promise<void> {
    const question = { list: this.screen().list, query: this.query() };
    this.ticks.setAll(isTicked ? await this.desk.ask<string[]>('keys', question) : []);
  }

  protected turnNotes(): void {
    this.showsNotes.update((shown) => !shown);
    rememberNotes(this.screen().notesKey, this.showsNotes());
  }

  protected click(row: Row, { target }: MouseEvent): void {
    if (!(target as HTMLElement).closest('.box, .tools')) this.screen().open(row);
  }

  protected openMenu(row: Row, event: MouseEvent, opener: MatMenuTrigger): void {
    event.preventDefault();
    const button = event.target as HTMLElement;
    const { right, bottom } = button.getBoundingClientRect();
    // The keyboard asks for a menu, too, and has no pointer.
    const isAtPointer = event.type === 'contextmenu' && event.button === 2;
    this.menuPlace.set(isAtPointer ? { row, x: event.clientX, y: event.clientY } : { row, x: right, y: bottom });
    opener.openMenu();
  }

  protected actionsFor(row: Row): RowAction<Row>[] {
    return this.screen().actions.filter(({ fits }) => !fits || fits(row));
  }

  protected readonly keysText = keysText;

  protected async remove(rows: readonly Row[]): Promise<void> {
    if (!rows.length || !(await this.screen().remove(rows))) return;
    this.ticks.setAll([]);
    this.focused.set(-1);
  }

  protected async removeTicked(): Promise<void> {
    await this.remove(await this.allRows(this.ticks.keys()));
  }

  protected saveWorkbook = () => this.take('workbook', (report) => saveWorkbook(report, this.desk.wording(), this.say));
  protected print = () =>
    this.take('paper', (report) => this.screen().print(written(report, this.desk.wording(), this.say)));

  /** A long list takes its time. */
  private async take(form: 'workbook' | 'paper', write: (report: ListReport<Row>) => Promise<void> | void) {
    this.taking.set(form);
    try {
      const report = await this.report();
      if (report) await write(report);
    } catch (error) {
      console.error(error);
      this.notices.error('SOMETHING_WENT_WRONG', true);
    }
    this.taking.set(null);
  }

  private async report(): Promise<ListReport<Row> | null> {
    const rows = await this.allRows(this.ticks.count() ? this.ticks.keys() : undefined);
    if (!rows.length) {
      this.notices.error('NO_DATA_TO_EXPORT', true);
      return null;
    }
    const { name, titleKey, fields } = this.screen().report;
    const { formatDateValue } = this.filter();
    return {
      name,
      title: this.say(titleKey),
      period: formatDateValue ? `${this.say('SHOWING_FOR')} ${formatDateValue}` : this.say('SHOWING_FOR_ALL_TIME'),
      columns: fields.flatMap((field) => this.columns().find((column) => column.field === field) ?? []),
      rows,
    };
  }

  /** All rows that were found, or of those the ones with the given keys. */
  private async allRows(keys?: ReadonlySet<string>): Promise<readonly Row[]> {
    const question = { list: this.screen().list, query: this.query(), from: 0, to: everyRow, keys: keys && [...keys] };
    return (await this.desk.ask<Slice<Row>>('rows', question)).rows;
  }

  private readonly say = (key: string): string => this.texts.translate(key);

  protected press(event: KeyboardEvent): void {
    const target = event.target as HTMLElement;
    const isHere = target === document.body || this.host.nativeElement.contains(target);
    if (!isHere || event.defaultPrevented || this.common.hasDialog()) return;
    const isTyping = target.matches('input:not([type=checkbox]), select');
    const isButton = target.matches('button, a, [type=checkbox]') && [' ', 'Enter'].includes(event.key);
    const isFromSearch = isTyping && event.key === 'ArrowDown' && target.matches('[type=search]');
    if (isButton || (isTyping && !isFromSearch)) return;
    if (this.pressed(pressedKeys(event))) event.preventDefault();
  }

  /** Answers whether the keys mean something here. */
  private pressed(keys: string): boolean {
    const { slice, focused } = this;
    const row = slice()?.rows[focused() - slice()!.from];
    switch (keys) {
      case 'ArrowDown':
      case 'ArrowUp':
        this.focus(focused() + (keys === 'ArrowDown' ? 1 : -1));
        return true;
      case 'Delete':
        if (this.ticks.count()) void this.removeTicked();
        else if (row) void this.remove([row]);
        return true;
    }
    if (!row) return false;
    switch (keys) {
      case 'Enter':
      case 'ArrowRight':
        this.screen().open(row);
        return true;
      case 'Space':
        if (row.isDeletable) this.ticks.set(row.key, !this.ticks.has(row.key));
        return true;
    }
    const action = this.actionsFor(row).find((candidate) => candidate.keys === keys);
    action?.run(row);
    return !!action;
  }

  protected focus(place: number): void {
    const last = (this.slice()?.found ?? 0) - 1;
    this.focused.set(Math.max(0, Math.min(place, last)));
    const scroller = this.scroller()?.nativeElement;
    const element = scroller?.querySelector<HTMLElement>(`[aria-rowindex="${this.focused() + 2}"]`);
    // A row that was scrolled far away is not there to be shown.
    if (!element) return scroller?.scrollTo(0, this.focused() * rowHeight);
    element.scrollIntoView({ block: 'nearest' });
    element.focus({ preventScroll: true });
  }
}
