import {
  afterRenderEffect,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  linkedSignal,
  type OnInit,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { MatMenuModule, type MatMenuTrigger } from '@angular/material/menu';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { spanLabel } from '../../../books/core/days/periods.ts';
import { narrowing } from '../../../books/core/tables/filter-controls.ts';
import type { ListFilter } from '../../../books/core/tables/list-filter.ts';
import { cellText, titleOf, type Column, type TitledTable } from '../../../books/core/tables/table.ts';
import { everyRow, listKinds, type ListName, type Slice } from '../../../books/lists/lists.ts';
import { everything, newestFirst, type ListRow, type Query } from '../../../books/lists/prepared-list.ts';
import { Office } from '../../../books/records/office.ts';
import { Books } from '../core/books/books.ts';
import { Empty } from '../core/look/empty.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { SearchField } from '../core/look/search-field.ts';
import { shortcutTo } from '../core/places.ts';
import { keysText } from '../core/keys-text.ts';
import { isForControl, isLetter, isPressedFor, pressedKeys } from '../core/pressed-keys.ts';
import { sameScreen } from '../core/same-screen.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { Records } from '../forms/services/records.ts';
import { AskedSlice } from './asked-slice.ts';
import { exportedPeriod } from './filter-period.ts';
import { LeftList } from './left-list.ts';
import { Questions } from './questions.ts';
import { firstFilter, ListFilterComponent } from './list-filter.ts';
import type { ListScreen, RowAction } from './list-screen.ts';
import { ListTabs } from './list-tabs.ts';
import { rememberNotes, showsNotes } from './notes-switch.ts';
import { NotYet } from './not-yet.ts';
import { firstView, TableView } from './table-view.ts';
import { TakeAlong } from './take-along.ts';
import { Ticks } from './ticks.ts';

const listOf = ({ list, part, of }: { list: ListName; part?: string; of?: string }) => [list, part, of].join(' ');

/** Whether keys move through the rows of every list, or do something with one. */
const isForRows = (keys: string): boolean => /^(Arrow\w+|Page\w+|Home|End|Enter|Space|Delete)$/.test(keys);

const isSame = (one: object, other: object): boolean => JSON.stringify(one) === JSON.stringify(other);

/** The screen of every list. The books search, filter and sort; here are only the rows in view and a few more. */
@Component({
  selector: 'app-list',
  imports: [
    Empty,
    Icon,
    ListFilterComponent,
    ListTabs,
    LoadingBtn,
    MatMenuModule,
    NotYet,
    RouterLink,
    SearchField,
    TableView,
    TakeAlong,
    TranslocoPipe,
  ],
  templateUrl: './list-frame.html',
  styleUrl: './list-frame.css',
  host: { '(document:keydown)': 'press($event)' },
})
export class ListFrame<Name extends ListName, Row extends ListRow> implements OnInit {
  readonly screen = input.required<ListScreen<Name, Row>>();

  private readonly books = inject(Books);
  private readonly questions = inject(Questions);
  private readonly records = inject(Records);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);
  private readonly dialogs = inject(Dialogs);
  private readonly texts = inject(TranslocoService);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly table = viewChild<TableView<Row>>(TableView);
  private readonly search = viewChild(SearchField);
  private readonly filters = viewChild(ListFilterComponent);

  private readonly settings = computed(() => new Office(this.books).settings);
  private readonly columns = computed(() => {
    const columns = listKinds[this.screen().list].columns as readonly unknown[] as readonly Column<Row>[];
    return columns.filter(({ needs }) => !needs || this.settings()[needs]);
  });
  protected readonly shownColumns = computed(() => this.columns().filter((column) => !column.isLong));
  protected readonly createKeys = computed(() => keysText(shortcutTo(this.screen().create?.address ?? '')));
  /** A screen is described anew with every change of the books; only what differs begins anew. */
  protected readonly controls = computed(() => this.screen().controls ?? {}, { equal: isSame });
  private readonly firstSort = computed(() => this.screen().firstSort ?? newestFirst, { equal: isSame });
  /** Each list, and each tab of one, has ticks, a place and a row for the keys of its own. */
  protected readonly shownList = computed(() => listOf(this.screen()));

  protected readonly term = signal('');
  protected readonly sort = linkedSignal<Query['sort']>(() => this.firstSort());
  protected readonly filter = linkedSignal<ListFilter>(() => {
    const controls = this.controls();
    return untracked(() => firstFilter(controls, this.books));
  });
  private readonly query = computed<Query>(() => ({
    ...everything,
    ...narrowing(this.filter(), this.controls()),
    part: this.screen().part ?? '',
    term: this.term(),
    sort: this.sort(),
  }));
  private readonly wanted = computed(() => ({
    list: this.screen().list,
    of: this.screen().of ?? '',
    query: this.query(),
  }));

  /** It may have been chosen on another screen, weeks ago. */
  protected readonly period = computed(() => {
    const { from, to } = this.query();
    return from && spanLabel(this.filter().duration, from, to, this.questions.wording());
  });

  protected readonly view = linkedSignal({ source: this.shownList, computation: () => firstView });
  protected readonly asked = new AskedSlice(
    () => ({ ...this.wanted(), ...this.view() }),
    async (questions, asked) => {
      const { query } = asked;
      const shownList = listOf({ ...asked, part: query.part });
      const begin = (first: Slice<ListRow> | null) =>
        first && !this.slice() && this.slice.set({ ...(first as Slice<Row>), shownList, query });
      // A list that has to be made anew shows its first rows before.
      if (!this.slice()) void questions.ask('newestRows', asked).then(begin, console.error);
      return { ...(await questions.rows<Row>(asked)), shownList, query };
    },
  );
  protected readonly slice = this.asked.slice;
  /** The rows of the last tab stay to be seen until the next ones have come, and nothing more can be done with them. */
  protected readonly isOld = computed(() => this.slice()?.shownList !== this.shownList());
  /** Whether what was looked for last has yet to come. */
  private readonly isBehind = computed(() => this.isOld() || !isSame(this.slice()!.query, this.query()));
  /** Quick hands go on to what they have looked for before it is there: these keys wait for its rows. */
  private ahead: string[] = [];
  /** What all that was found comes to: "Amount 48,215.50". */
  protected readonly sums = computed(() =>
    this.shownColumns()
      .filter(({ isSummed }) => isSummed)
      .map((column) => {
        const sum = { [column.field]: this.slice()?.sums[column.field] ?? 0 } as unknown as Row;
        return `${titleOf(column, this.say)} ${cellText(sum, { ...column, zero: undefined }, this.questions.wording())}`;
      }),
  );

  protected readonly ticks = linkedSignal({ source: this.shownList, computation: () => new Ticks() });
  protected readonly menuPlace = signal<{ row: Row | null; x: number; y: number }>({ row: null, x: 0, y: 0 });
  protected readonly showsNotes = linkedSignal(() => !!this.screen().notesKey && showsNotes(this.screen().notesKey!));
  protected readonly isHandling = signal(false);
  protected readonly hasTicks = computed(() => {
    const { deletes, remove, handles } = this.screen();
    return !!(deletes ?? remove ?? handles);
  });
  protected readonly canDelete = computed(() => {
    const { deletes, remove, removeOne } = this.screen();
    return !!(deletes ?? remove ?? removeOne);
  });
  protected readonly hasMenu = computed(() => this.canDelete() || this.screen().actions.length > 0);

  private readonly comeBack = inject(LeftList).keep({
    name: this.shownList,
    choices: [this.term, this.sort, this.filter, this.view],
    table: this.table,
  });

  constructor() {
    afterRenderEffect(() => {
      if (this.isBehind()) return;
      untracked(() => this.ahead.splice(0).forEach((keys) => this.pressed(keys)));
    });
  }

  ngOnInit(): void {
    this.comeBack();
  }

  protected find(term: string): void {
    this.term.set(term);
    this.begin();
  }

  protected showAll(): void {
    this.filters()?.clearAll();
    this.search()?.clear();
  }

  protected narrow(filter: ListFilter): void {
    this.filter.set(filter);
    this.begin();
  }

  /** Names begin with A, amounts and days with the highest; choosing a column again turns it round. */
  protected sortBy({ field, kind }: Column<Row>): void {
    const { sort } = this;
    const isText = kind === 'text' || kind === 'tag';
    sort.set({ field, ascending: sort().field === field ? !sort().ascending : isText });
    this.begin();
  }

  /** Other rows: what was ticked is not among them. */
  private begin(): void {
    this.ahead = [];
    this.table()?.begin();
    this.ticks().setAll([]);
  }

  protected tickAll = (isTicked: boolean): Promise<void> =>
    this.ticks().turnAll(isTicked, () => this.questions.ask('keys', this.wanted()));

  protected async handle(run: (keys: readonly string[]) => Promise<void>): Promise<void> {
    const ticks = this.ticks();
    this.isHandling.set(true);
    try {
      const keys = ticks.count() ? [...ticks.keys()] : await this.questions.ask('keys', this.wanted());
      await run(keys);
      ticks.clear(keys);
    } catch (error) {
      console.error(error);
      this.notices.error('SOMETHING_WENT_WRONG', true);
    } finally {
      this.isHandling.set(false);
    }
  }

  protected turnNotes(): void {
    this.showsNotes.update((shown) => !shown);
    rememberNotes(this.screen().notesKey!, this.showsNotes());
  }

  protected openMenu({ row, event }: { row: Row; event: MouseEvent }, opener: MatMenuTrigger): void {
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
  protected readonly count = this.questions.count;
  protected focus = () => this.table()?.focus(this.table()!.focused());

  protected async remove(rows: readonly Row[]): Promise<void> {
    const ticks = this.ticks();
    if (!rows.length || !this.canDelete() || !(await this.delete(rows))) return;
    ticks.clear(rows.map(({ key }) => key));
    // Whoever has gone on to another row stays there.
    const here = this.table()?.focusedRow()?.key;
    if (!here || rows.some(({ key }) => key === here)) this.table()?.passOn();
  }

  private async delete(rows: readonly Row[]): Promise<boolean> {
    const { remove, removeOne, deletes } = this.screen();
    if (removeOne) return removeOne(rows[0]);
    if (remove) return remove(rows);
    const { stores, refusalKey } = deletes!;
    if (refusalKey && rows.some(({ isDeletable }) => !isDeletable)) {
      this.notices.error(refusalKey, true);
      return false;
    }
    return this.records.deleteOnDemand(
      stores,
      rows.map(({ key }) => key),
    );
  }

  protected async removeTicked(): Promise<void> {
    const isStillHere = sameScreen(this.router);
    const rows = await this.allRows(this.ticks().keys());
    if (isStillHere()) await this.remove(rows);
  }

  /** The list as it is found, or what is ticked in it. */
  protected readonly report = async (): Promise<TitledTable<Row>> => {
    const { name, file, titleKey, fields, isNumbered } = this.screen().report;
    const span = exportedPeriod(this.filter());
    const hasPeriod = !!this.controls().showDurationList;
    return {
      name,
      file,
      title: this.say(titleKey),
      period: !hasPeriod ? '' : span ? `${this.say('SHOWING_FOR')} ${span}` : this.say('SHOWING_FOR_ALL_TIME'),
      // Who takes a list along reads amounts, also those of 0.
      columns: (
        fields?.flatMap((field) => this.columns().find((column) => column.field === field) ?? []) ?? this.columns()
      ).map((column) => ({ ...column, zero: undefined, isNumbered })),
      rows: await this.allRows(this.ticks().count() ? this.ticks().keys() : undefined),
    };
  };

  /** All rows that were found, or of those the ones with the given keys. */
  private async allRows(keys?: ReadonlySet<string>): Promise<readonly Row[]> {
    const question = { ...this.wanted(), from: 0, to: everyRow, keys: keys && [...keys] };
    return (await this.questions.rows<Row>(question)).rows;
  }

  private readonly say = (key: string): string => this.texts.translate(key);

  protected press(event: KeyboardEvent): void {
    const target = event.target as HTMLElement;
    if (!isPressedFor(this.host.nativeElement, event) || event.defaultPrevented || this.dialogs.hasDialog()) return;
    const leaves = ['ArrowDown', 'Enter'].includes(event.key) || (this.ahead.length > 0 && !isLetter(event));
    if (isForControl(event) && !(leaves && target.matches('[type=search]'))) return;
    const keys = pressedKeys(event);
    const waits = this.isBehind() && this.canWait(keys);
    if (waits) this.ahead.push(keys);
    if (waits || this.pressed(keys)) event.preventDefault();
  }

  private canWait = (keys: string): boolean =>
    isForRows(keys) || this.screen().actions.some((action) => action.keys === keys);

  /** Answers whether the keys mean something here. */
  private pressed(keys: string): boolean {
    const table = this.table();
    const row = table?.focusedRow();
    if (keys === 'Delete') {
      if (this.ticks().count()) void this.removeTicked();
      else if (row) void this.remove([row]);
      return true;
    }
    if (keys === 'Enter' && !row) return !!table?.enterFound();
    if (table?.press(keys)) return true;
    const action = row && this.actionsFor(row).find((candidate) => candidate.keys === keys);
    action?.run(row!);
    return !!action;
  }
}
