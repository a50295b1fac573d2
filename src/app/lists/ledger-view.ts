import {
  computed,
  Directive,
  effect,
  ElementRef,
  inject,
  type OnInit,
  output,
  type Signal,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { Day } from '../../../books/core/days/days.ts';
import { narrowing, type FilterControls } from '../../../books/core/tables/filter-controls.ts';
import type { ListFilter } from '../../../books/core/tables/list-filter.ts';
import type { Column, Table, TitledTable } from '../../../books/core/tables/table.ts';
import { everyRow } from '../../../books/lists/lists.ts';
import { Books } from '../core/books/books.ts';
import { Icon } from '../core/look/icon.ts';
import { isForControl, pressedKeys } from '../core/pressed-keys.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { AskedSlice } from './asked-slice.ts';
import { exportedPeriod } from './filter-period.ts';
import { LeftList } from './left-list.ts';
import { Questions } from './questions.ts';
import { firstFilter, ListFilterComponent } from './list-filter.ts';
import { NotYet } from './not-yet.ts';
import { firstView, TableView } from './table-view.ts';
import { TakeAlong } from './take-along.ts';
import { Ticks } from './ticks.ts';

/** The lines of a ledger that are in view: the place of the first one, and how many there are in all. */
interface LedgerPart<Row extends object> extends Table<Row> {
  from: number;
  found: number;
  isLocked?: boolean;
}

interface LedgerSpan {
  from: Day | '';
  to: Day | '';
  newestFirst: boolean;
}
interface LedgerLines extends LedgerSpan {
  view: { from: number; to: number };
  keys?: readonly string[];
}

interface Line {
  key: string;
  isDeletable?: boolean;
}

const controls: FilterControls = { showDurationList: true, hideClearAll: true };

/** What the template of every ledger uses. */
export const ledgerImports = [Icon, ListFilterComponent, NotYet, TableView, TakeAlong, TranslocoPipe] as const;

/**
 * The ledger of one thing, an account or a product: what there was, what has moved it, what is left. Whoever extends it
 * says what it is about, and takes its template and its looks.
 */
@Directive({ host: { class: 'sheet', '(document:keydown)': 'press($event)' } })
export abstract class LedgerView<
  Row extends Line,
  Answer extends LedgerPart<Row>,
  Of extends object,
> implements OnInit {
  /** Another period is shown. */
  readonly period = output<ListFilter>();

  /** Whose ledger it is, as the books want to know it. */
  protected abstract readonly of: Signal<Of>;
  protected abstract readonly name: Signal<string>;
  /** What it comes to. */
  protected abstract readonly about: Signal<string>;
  /** Whether its lines are only looked at. */
  abstract readonly isFixed: Signal<boolean>;
  /** Those of its lines that are in view, or those with the given keys. */
  protected abstract ask(wanted: Of & LedgerLines): Promise<Answer | null>;
  /** All of its lines that can be ticked. */
  protected abstract askKeys(wanted: Of & LedgerSpan): Promise<readonly string[]>;
  protected abstract open(row: Row): void;
  /** Deletes lines after a question; answers whether they are gone. */
  protected abstract remove(keys: readonly string[]): Promise<boolean>;

  protected readonly dialogs = inject(Dialogs);
  protected readonly questions = inject(Questions);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly texts = inject(TranslocoService);
  private readonly table = viewChild<TableView<Row>>(TableView);

  protected readonly controls = controls;
  protected readonly filter = signal(firstFilter(controls, inject(Books)));
  protected readonly isNewestFirst = signal(false);
  protected readonly view = signal(firstView);
  private readonly question = computed(() => {
    const { from, to } = narrowing(this.filter(), controls);
    return { ...this.of(), from, to, newestFirst: this.isNewestFirst() };
  });
  protected readonly asked = new AskedSlice(
    () => ({ ...this.question(), view: this.view() }),
    (_, asked) => this.ask(asked),
  );
  protected readonly ledger: Signal<Answer | null> = this.asked.slice;
  protected readonly isLocked = computed(() => this.isFixed() || !!this.ledger()?.isLocked);
  protected readonly columns = computed(() => this.ledger()!.columns.filter(({ isLong }) => !isLong));
  protected readonly sort = computed(() => ({ field: 'day', ascending: !this.isNewestFirst() }));
  protected readonly ticks = new Ticks();
  private readonly comeBack = inject(LeftList).keep({
    name: () => JSON.stringify(this.of()),
    choices: [this.filter, this.isNewestFirst, this.view],
    table: this.table,
  });

  constructor() {
    // Other lines: what was ticked is not among them.
    effect(() => {
      this.question();
      untracked(() => {
        this.ticks.setAll([]);
        this.table()?.begin();
      });
    });
  }

  ngOnInit(): void {
    this.comeBack();
  }

  protected narrow(filter: ListFilter): void {
    this.filter.set(filter);
    this.period.emit(filter);
  }

  protected tickAll = (isTicked: boolean): Promise<void> =>
    this.ticks.turnAll(isTicked, () => this.askKeys(this.question()));

  protected async removeTicked(): Promise<void> {
    const keys = [...this.ticks.keys()];
    if (await this.remove(keys)) this.ticks.clear(keys);
  }

  /** All lines of the period, or those that are ticked. */
  protected readonly whole = async (): Promise<TitledTable<Row>> => {
    const keys = this.ticks.count() ? [...this.ticks.keys()] : undefined;
    const asked = { ...this.question(), view: { from: 0, to: everyRow }, keys };
    // Another account or period may be chosen before the answer comes.
    const [name, span] = [this.name(), exportedPeriod(this.filter())];
    const answer = (await this.ask(asked))!;
    const period = span ? `${this.say('SHOWING_FOR')} ${span}` : this.say('SHOWING_FOR_ALL_TIME');
    const columns = this.onPaper(answer.columns);
    return { name, title: name, period, remark: this.remark(answer, name), columns, rows: answer.rows };
  };
  /** What its readers should know, beside the lines. */
  protected remark = (_answer: Answer, _name: string): string | undefined => undefined;
  protected onPaper = (columns: readonly Column<Row>[]): readonly Column<Row>[] => columns;

  protected say = (key: string, of?: object): string => this.texts.translate<string>(key, of);

  protected press(event: KeyboardEvent): void {
    const target = event.target as HTMLElement;
    const isHere = target.contains(this.host) || (this.host.contains(target) && !!target.closest('app-table'));
    if (!isHere || isForControl(event) || event.defaultPrevented || this.dialogs.hasDialog()) return;
    const keys = pressedKeys(event);
    const row = this.table()?.focusedRow();
    if (keys === 'Delete' && !this.isLocked()) {
      if (this.ticks.count()) void this.removeTicked();
      else if (row?.isDeletable) void this.remove([row.key]);
    } else if (!this.table()?.press(keys)) return;
    event.preventDefault();
  }
}
