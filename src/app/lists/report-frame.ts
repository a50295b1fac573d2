import { Component, computed, effect, inject, input, linkedSignal, signal, untracked, viewChild } from '@angular/core';
import { Router, RouterLink, RouterLinkActive } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { ListFilter } from '../../../books/core/tables/list-filter.ts';
import { said, type ReportRow, type TitledTable } from '../../../books/core/tables/table.ts';
import {
  everyGroup,
  isSaidByFilter,
  titled,
  type ReportPart,
  type ReportPartQuestion,
} from '../../../books/reports/prepared-report.ts';
import { Office } from '../../../books/records/office.ts';
import { reportNamed } from '../../../books/reports/reports.ts';
import { Books } from '../core/books/books.ts';
import { newestAnswer } from '../core/books/newest-answer.ts';
import { hasScreen } from '../core/built-places.ts';
import { Icon } from '../core/look/icon.ts';
import { PartsChart } from '../core/look/parts-chart.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Questions } from './questions.ts';
import { firstFilter, handOver, ListFilterComponent } from './list-filter.ts';
import { firstView, TableView } from './table-view.ts';
import { TakeAlong } from './take-along.ts';

/** Always the same, so that nothing is asked anew for it. */
const noGroups: readonly string[] = [];

/** What was answered, with the question that it belongs to. */
interface Answered {
  name: string;
  filter: ListFilter;
  answer: ReportPart;
}

/** The screen of every report. It follows its filter and every change of the books, and shows no answer but the newest. */
@Component({
  selector: 'app-report',
  imports: [Icon, ListFilterComponent, PartsChart, RouterLink, RouterLinkActive, TableView, TakeAlong, TranslocoPipe],
  templateUrl: './report-frame.html',
  styleUrl: './report-frame.css',
  host: { '(document:keydown)': 'press($event)' },
})
export class ReportFrame {
  /** The name under which the report stands among all of them. */
  readonly name = input.required<string>();

  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly questions = inject(Questions);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly table = viewChild<TableView<ReportRow>>(TableView);

  protected readonly handOver = handOver;
  protected readonly report = computed(() => reportNamed(this.name()));
  protected readonly filter = linkedSignal<ListFilter>(() => {
    const { filters } = this.report();
    return untracked(() => firstFilter(filters, this.books));
  });
  /** The answer, with the question that it belongs to: another month's figures never stand under this one's name. */
  private readonly answered = signal<Answered | null>(null);
  private readonly own = computed(() => (this.answered()?.name === this.name() ? this.answered() : null));
  protected readonly answer = computed(() => this.own()?.answer);
  /** Until the next answer comes the last one stands there, under its own period. */
  protected readonly isWaiting = computed(() => this.own()?.filter !== this.filter());
  protected readonly hasFailed = signal(false);
  private readonly tries = signal(0);

  /** Other figures are read from the top. */
  protected readonly view = linkedSignal({
    source: () => [this.name(), this.filter()],
    computation: () => firstView,
  });
  private readonly isClosed = computed(() => this.answer()?.isClosed);
  /** The groups that were clicked, and are now the other way. */
  private readonly turned = linkedSignal<unknown, readonly string[]>({
    source: () => [this.name(), this.isClosed()],
    computation: () => noGroups,
  });
  protected readonly columns = computed(() => this.answer()?.columns.filter(({ isLong }) => !isLong) ?? []);
  /** Without stock to track all ways lead to the same figures. */
  protected readonly switches = computed(() =>
    new Office(this.books).settings.inventoryEnable ? (this.report().switches ?? []) : [],
  );
  protected readonly isInFilter = computed(() => !!this.answer() && isSaidByFilter(this.report(), this.answer()!));
  /** What the filter shows is not said again, unless it is ahead of the figures. */
  protected readonly period = computed(() =>
    this.answer() && (!this.isInFilter() || this.isWaiting()) ? said(this.answer()!.period, this.say) : '',
  );
  /** Where what the report remarks can be mended, if there is such a screen. */
  protected readonly remedy = computed(() => {
    const address = this.answer()?.remark?.address;
    return address && hasScreen(this.router.config, address) ? address : null;
  });

  constructor() {
    effect(() => {
      this.name();
      this.filter();
      untracked(() => this.table()?.begin());
    });
    const ask = newestAnswer(
      async ({ name, filter, ...part }: Omit<Answered, 'answer'> & Pick<ReportPartQuestion, 'turned' | 'view'>) => ({
        name,
        filter,
        answer: await this.questions.ask('report', { report: name, filter, ...part }),
      }),
      (answered) => {
        this.answered.set(answered);
        this.hasFailed.set(false);
      },
      () => {
        // What was there before is not what is asked for now, neither here nor in a workbook.
        this.answered.set(null);
        this.hasFailed.set(true);
      },
    );
    effect(() => {
      this.questions.version();
      this.tries();
      ask({ name: this.name(), filter: this.filter(), turned: this.turned(), view: this.view() });
    });
  }

  protected readonly sizes = (parts: NonNullable<ReportPart['drawn']>) => parts.map(({ cents }) => cents);
  protected readonly colours = (parts: NonNullable<ReportPart['drawn']>) => parts.map(({ colour }) => colour);

  protected tryAgain(): void {
    this.tries.update((count) => count + 1);
  }

  protected open({ key, address }: ReportRow): void {
    if (address) return void this.router.navigateByUrl(address);
    if (!key || !this.report().folding) return;
    const others = this.turned().filter((other) => other !== key);
    this.turned.set(this.turned().includes(key) ? others : [...others, key]);
  }

  protected turnAll(): void {
    const { isAllOpen, isClosed } = this.answer()!;
    this.turned.set(isAllOpen === isClosed ? noGroups : [everyGroup]);
  }

  /** All of it, whatever is folded away on the screen. */
  protected readonly whole = async (): Promise<TitledTable> => {
    const report = this.report();
    return titled(report, await this.questions.ask('report', { report: this.name(), filter: this.filter() }), this.say);
  };

  private say = (key: string, of?: object): string => this.texts.translate(key, of as never);

  protected press(event: KeyboardEvent): void {
    const target = event.target as HTMLElement;
    if (event.defaultPrevented || this.dialogs.hasDialog() || target.matches('input, select, button, a')) return;
    if (this.table()?.press(pressedKeys(event))) event.preventDefault();
  }
}
