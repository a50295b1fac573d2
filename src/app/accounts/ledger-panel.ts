import {
  booleanAttribute,
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { narrowing, type FilterControls } from '../../../books/core/filter-controls.ts';
import type { ListFilter } from '../../../books/core/list-filter.ts';
import { cellText, type TitledTable } from '../../../books/core/table.ts';
import { dayLabel } from '../../../books/core/typed-day.ts';
import type { LedgerAnswer, LedgerRow } from '../../../books/lists/ledger.ts';
import { everyRow } from '../../../books/lists/lists.ts';
import type { ListRow } from '../../../books/lists/prepared-list.ts';
import { Books } from '../core/books/books.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { CommonService } from '../core/services/common.ts';
import { Lookups } from '../forms/lookups.ts';
import { RecordDesk } from '../forms/services/record-desk.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { ListDesk } from '../lists/list-desk.ts';
import { firstFilter, ListFilterComponent } from '../lists/list-filter.ts';
import { firstView, TableView } from '../lists/table-view.ts';
import { TakeAlong } from '../lists/take-along.ts';
import { Ticks } from '../lists/ticks.ts';
import { Vouchers } from '../lists/vouchers.ts';

const controls: FilterControls = { showDurationList: true, hideClearAll: true };

/** The ledger of one account: beside a list of accounts, on a page of its own, or only to be looked at. */
@Component({
  selector: 'app-ledger',
  imports: [Icon, ListFilterComponent, LoadingBtn, TableView, TranslocoPipe],
  providers: [TakeAlong],
  templateUrl: './ledger-panel.html',
  styleUrl: './ledger-panel.css',
  host: { class: 'sheet', '(document:keydown)': 'press($event)' },
})
export class LedgerPanel {
  readonly account = input.required<string>();
  readonly isFixed = input(false, { transform: booleanAttribute });
  /** Another period is shown. */
  readonly period = output<ListFilter>();

  private readonly common = inject(CommonService);
  private readonly desk = inject(ListDesk);
  private readonly lookups = inject(Lookups);
  private readonly records = inject(RecordDesk);
  private readonly texts = inject(TranslocoService);
  private readonly vouchers = inject(Vouchers);
  private readonly table = viewChild<TableView<LedgerRow>>(TableView);
  protected readonly out = inject(TakeAlong);

  protected readonly controls = controls;
  protected readonly filter = signal(firstFilter(controls, inject(Books)));
  protected readonly isNewestFirst = signal(false);
  protected readonly view = signal(firstView);
  private readonly question = computed(() => {
    const { from, to } = narrowing(this.filter(), controls);
    return { account: this.account(), from, to, newestFirst: this.isNewestFirst() };
  });
  protected readonly asked = new AskedSlice<ListRow, LedgerAnswer>(
    () => ({ ...this.question(), view: this.view() }),
    'ledger',
  );
  protected readonly ledger = this.asked.slice;
  protected readonly columns = computed(() => this.ledger()!.columns.filter(({ isLong }) => !isLong));
  protected readonly sort = computed(() => ({ field: 'day', ascending: !this.isNewestFirst() }));
  protected readonly ticks = new Ticks();

  /** Its name changes with its lines: none of them ever stands under another one's. */
  private readonly stored = computed(() => this.records.office().account(this.ledger()?.account ?? this.account()));
  protected readonly name = computed(() => this.lookups.nameOf(this.stored()));
  protected readonly phone = computed(() => this.stored()?.clientEntity?.number ?? '');
  /** What it comes to, and when: "38,504.12 on 30 Apr 2026". */
  protected readonly closing = computed(() => {
    const { columns, closing, closedOn } = this.ledger()!;
    const wording = this.desk.wording();
    const column = columns.find(({ field }) => field === 'balance')!;
    return {
      amount: cellText({ balance: closing } as LedgerRow, column, wording),
      day: dayLabel(closedOn, wording.dateFormat === 1, wording.language),
    };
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

  protected narrow(filter: ListFilter): void {
    this.filter.set(filter);
    this.period.emit(filter);
  }

  protected open({ key }: LedgerRow): void {
    if (key) void this.vouchers.open({ key, isFixed: this.isFixed() });
  }

  protected async tickAll(isTicked: boolean): Promise<void> {
    this.ticks.setAll(isTicked ? await this.desk.ask<string[]>('ledgerKeys', this.question()) : []);
  }

  protected async removeTicked(): Promise<void> {
    if (await this.vouchers.delete([...this.ticks.keys()])) this.ticks.setAll([]);
  }

  /** All lines of the period, or of the vouchers that are ticked. */
  protected readonly whole = async (): Promise<TitledTable<LedgerRow>> => {
    const keys = this.ticks.count() ? [...this.ticks.keys()] : undefined;
    const asked = { ...this.question(), view: { from: 0, to: everyRow }, keys };
    const { columns, rows } = await this.desk.ask<LedgerAnswer>('ledger', asked);
    const { formatDateValue } = this.filter();
    const period = formatDateValue
      ? `${this.texts.translate('SHOWING_FOR')} ${formatDateValue}`
      : this.texts.translate<string>('SHOWING_FOR_ALL_TIME');
    return { name: this.name(), title: this.name(), period, columns, rows };
  };

  protected press(event: KeyboardEvent): void {
    const target = event.target as HTMLElement;
    const isHere = target === document.body || !!target.closest('app-ledger app-table');
    const isControl = target.matches('input, select, button, a');
    if (!isHere || isControl || event.defaultPrevented || this.common.hasDialog()) return;
    const keys = pressedKeys(event);
    const row = this.table()?.focusedRow();
    if (keys === 'Delete' && !this.isFixed()) {
      if (this.ticks.count()) void this.removeTicked();
      else if (row?.isDeletable) void this.vouchers.delete([row.key]);
    } else if (!this.table()?.press(keys)) return;
    event.preventDefault();
  }
}
