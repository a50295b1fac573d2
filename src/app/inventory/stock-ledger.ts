import { Component, computed, effect, inject, input, signal, untracked, viewChild } from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { FilterControls } from '../../../books/core/filter-controls.ts';
import { narrowing } from '../../../books/core/filter-controls.ts';
import type { ListFilter } from '../../../books/core/list-filter.ts';
import { numberText } from '../../../books/core/money-text.ts';
import { cellText, type TitledTable } from '../../../books/core/table.ts';
import { everyRow } from '../../../books/lists/lists.ts';
import type { ListRow } from '../../../books/lists/prepared-list.ts';
import type { Reconciliation } from '../../../books/records/record-types.ts';
import type { StockLedgerAnswer, StockLedgerRow } from '../../../books/lists/stock-ledger.ts';
import { Books } from '../core/books/books.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { CommonService } from '../core/services/common.ts';
import { RecordDesk } from '../forms/services/record-desk.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { ListDesk } from '../lists/list-desk.ts';
import { firstFilter, ListFilterComponent } from '../lists/list-filter.ts';
import { firstView, TableView } from '../lists/table-view.ts';
import { TakeAlong } from '../lists/take-along.ts';
import { Vouchers } from '../lists/vouchers.ts';
import { RecordedDialog, type RecordedEntry } from './recorded-dialog.ts';

const controls: FilterControls = { showDurationList: true, hideClearAll: true };

/** Everything that has moved a product, with what was there after it. */
@Component({
  selector: 'app-stock-ledger',
  imports: [Icon, ListFilterComponent, LoadingBtn, TableView, TranslocoPipe],
  providers: [TakeAlong],
  host: { class: 'sheet', '(keydown)': 'press($event)' },
  templateUrl: './stock-ledger.html',
  styleUrl: './stock-ledger.css',
})
export class StockLedger {
  readonly product = input.required<string>();
  /** A count or a loss that is opened at once. */
  readonly record = input<string>();

  private readonly books = inject(Books);
  private readonly common = inject(CommonService);
  private readonly desk = inject(ListDesk);
  private readonly records = inject(RecordDesk);
  private readonly texts = inject(TranslocoService);
  private readonly vouchers = inject(Vouchers);
  private readonly table = viewChild<TableView<StockLedgerRow>>(TableView);
  protected readonly out = inject(TakeAlong);

  protected readonly controls = controls;
  protected readonly filter = signal(firstFilter(controls, this.books));
  protected readonly isNewestFirst = signal(false);
  protected readonly view = signal(firstView);
  private readonly question = computed(() => {
    const { from, to } = narrowing(this.filter(), controls);
    return { product: this.product(), from, to, newestFirst: this.isNewestFirst() };
  });
  protected readonly asked = new AskedSlice<ListRow, StockLedgerAnswer>(
    () => ({ ...this.question(), view: this.view() }),
    'stockLedger',
  );
  protected readonly ledger = this.asked.slice;
  protected readonly columns = computed(() => this.ledger()!.columns.filter(({ isLong }) => !isLong));
  protected readonly sort = computed(() => ({ field: 'day', ascending: !this.isNewestFirst() }));
  private readonly stored = computed(() => this.records.office().row('product', this.product()));
  protected readonly name = computed(() => this.stored()?.productName ?? '');
  /** How much there is, and what that is worth: "12 pcs, 240.00". */
  protected readonly closing = computed(() => {
    const { columns, qty, value } = this.ledger()!;
    const wording = this.desk.wording();
    const column = columns.find(({ field }) => field === 'value')!;
    return {
      qty: `${numberText(qty, wording)} ${this.stored()?.unit ?? ''}`.trim(),
      value: cellText({ value } as StockLedgerRow, column, wording),
    };
  });

  constructor() {
    effect(() => {
      this.question();
      untracked(() => this.table()?.begin());
    });
    effect(() => {
      const key = this.record();
      if (key) void untracked(() => this.openNamed(key));
    });
  }

  protected narrow = (filter: ListFilter): void => this.filter.set(filter);

  /** A document opens as its voucher; what was counted or lost has none. */
  protected open(line: StockLedgerRow): void {
    const { key, what } = line;
    if (!key) return;
    const [store, record] = key.split(' ');
    if (store !== 'reconcile') return void this.vouchers.open({ key });
    void this.openRecorded(record, line, typeof what === 'string' ? what : this.say(what.say));
  }

  private async openRecorded(key: string, line: StockLedgerRow, name: string): Promise<void> {
    const { rows } = await this.books.dossier({ records: [['reconcile', key]] });
    const record = rows.reconcile?.[0] as unknown as Reconciliation | undefined;
    if (!record) return;
    const entry: RecordedEntry = { record, line, name };
    const wish = await this.common.showDialog<'delete'>(RecordedDialog, entry, { width: '440px' }).result;
    if (wish) await this.remove(key, name);
  }

  private async remove(record: string, name: string): Promise<void> {
    const agrees = await this.common.openConfirm({
      title: this.say('DELETE_ONE', { name }),
      text: this.say('STOCK_AS_IF_NEVER_COUNTED'),
      confirmButtonText: this.say('YES_DELETE_IT'),
      danger: true,
    });
    if (!agrees) return;
    const isGone = await this.records.delete('count', [record]);
    this.common.processResponse({ status: isGone ? 200 : 0 }, { key: 'DELETED_NAMED', of: { names: name } });
  }

  private async openNamed(key: string): Promise<void> {
    const line = (await this.whole()).rows.find((row) => row.key === `reconcile ${key}`);
    if (line) this.open(line);
  }

  protected readonly whole = async (): Promise<TitledTable<StockLedgerRow>> => {
    const asked = { ...this.question(), view: { from: 0, to: everyRow } };
    const { columns, rows } = await this.desk.ask<StockLedgerAnswer>('stockLedger', asked);
    const { formatDateValue } = this.filter();
    const period = formatDateValue ? `${this.say('SHOWING_FOR')} ${formatDateValue}` : this.say('SHOWING_FOR_ALL_TIME');
    return { name: this.name(), title: this.name(), period, columns, rows };
  };

  protected press(event: KeyboardEvent): void {
    if ((event.target as HTMLElement).matches('input, select, button')) return;
    if (this.table()?.press(pressedKeys(event))) event.preventDefault();
  }

  private say = (key: string, of?: object): string => this.texts.translate<string>(key, of);
}
