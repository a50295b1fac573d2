/*
 * Shows the movements of one product and opens what stands behind a line. The common ledger view
 * does the asking and showing; this class supplies the question, the headings and what opening
 * means. Keys that begin with 'reconcile ' are counts and losses, which open in a dialog that may
 * hand back the wish to delete; other keys open as vouchers. A `record` given from outside takes
 * the same path as a line that is clicked.
 */
import { Location } from '@angular/common';
import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { numberText } from '../../../books/core/money/money-text.ts';
import { cellText } from '../../../books/core/tables/table.ts';
import type { StockLedgerAnswer, StockLedgerRow } from '../../../books/lists/stock-ledger.ts';
import type { Reconciliation } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { sameScreen } from '../core/same-screen.ts';
import { Notices } from '../core/services/notices.ts';
import { Records } from '../forms/services/records.ts';
import { ledgerImports, LedgerView } from '../lists/ledger-view.ts';
import type { Wanted } from '../lists/questions.ts';
import { Vouchers } from '../lists/vouchers.ts';
import { RecordedDialog, type RecordedEntry } from './recorded-dialog.ts';

/** Everything that has moved a product, with what was there after it. */
@Component({
  selector: 'app-stock-ledger',
  imports: [ledgerImports],
  templateUrl: '../lists/ledger-view.html',
  styleUrl: '../lists/ledger-view.css',
})
export class StockLedger extends LedgerView<StockLedgerRow, StockLedgerAnswer, { product: string }> {
  readonly product = input.required<string>();
  /** A count or a loss that is opened at once. */
  readonly record = input<string>();
  readonly isFixed = signal(true);

  private readonly books = inject(Books);
  private readonly location = inject(Location);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly vouchers = inject(Vouchers);

  /**
   * The product is all that tells this ledger from another.
   */
  protected readonly of = computed(() => ({ product: this.product() }));
  /** Its name changes with its lines. */
  private readonly stored = computed(() =>
    this.records.office().row('product', this.ledger()?.product ?? this.product()),
  );
  protected readonly name = computed(() => this.stored()?.productName ?? '');
  /** How much there is, and what that is worth: "12 pcs in stock, worth 240.00". */
  protected readonly about = computed(() => {
    const ledger = this.ledger();
    // Stays empty until the ledger has arrived.
    if (!ledger) return '';
    const wording = this.questions.wording();
    const column = ledger.columns.find(({ field }) => field === 'value')!;
    // A product without a unit would leave a blank at the end, which trim() takes away. Just
    // `value` is filled in for cellText(), because the text is made for that one column.
    return this.say('STOCK_WORTH', {
      qty: `${numberText(ledger.qty, wording)} ${this.stored()?.unit ?? ''}`.trim(),
      value: cellText({ value: ledger.value } as StockLedgerRow, column, wording),
    });
  });

  constructor() {
    super();
    effect(() => {
      const key = this.record();
      // Opening reads other signals on its way. Untracked, they cannot run this effect again and
      // open the dialog a second time; a new `record` can.
      if (key) void untracked(() => this.openNamed(key));
    });
  }

  protected ask = (wanted: Wanted<'stockLedger'>) => this.questions.ask('stockLedger', wanted);
  /**
   * Gives no keys, in keeping with `remove` below, which deletes nothing.
   */
  protected askKeys = async () => [];

  /**
   * Looks through the whole ledger, since the line may lie outside the part that is shown. If
   * there is no such line, nothing opens.
   */
  private async openNamed(key: string): Promise<void> {
    const line = (await this.whole()).rows.find((row) => row.key === `reconcile ${key}`);
    if (line) this.open(line);
  }

  /** A document opens as its voucher; what was counted or lost has none. */
  protected open(line: StockLedgerRow): void {
    // A line without a key has nothing behind it to open.
    if (!line.key) return;
    if (line.key.startsWith('reconcile ')) return void this.openRecorded(line);
    const product = `product=${encodeURIComponent(this.product())}`;
    // The browser's way back from its editor leads to this ledger, too.
    this.location.replaceState('/inventory/inventory-status', product, this.location.getState());
    // For product p1 the query is ?redirectType=stock&product=p1. The address was replaced before
    // this call, so that the history already holds the ledger when the voucher opens.
    void this.vouchers.open({ key: line.key, query: `?redirectType=stock&${product}` });
  }

  private async openRecorded(line: StockLedgerRow): Promise<void> {
    // 'reconcile r7' gives r7, the key under which the books have the record.
    const [, key] = line.key.split(' ');
    // Taken before the books are asked, to compare with afterwards: if the user has gone elsewhere
    // meanwhile, no dialog pops up there.
    const isStillHere = sameScreen(this.router);
    const { rows } = await this.books.dossier({ records: [['reconcile', key]] });
    const record = rows.reconcile?.[0] as unknown as Reconciliation | undefined;
    if (!record || !isStillHere()) return;
    // `what` is either a finished text or the key of one that still has to be translated.
    const name = typeof line.what === 'string' ? line.what : this.say(line.what.say);
    const entry: RecordedEntry = { record, line, name };
    // Waits until the dialog is closed. Without a result it was closed or the day was saved, and
    // nothing is left to do.
    const wish = await this.dialogs.open<'delete'>(RecordedDialog, entry, { width: '440px' }).result;
    if (wish) await this.removeRecorded(key, name);
  }

  /**
   * Asks once more before deleting, as the stock is then reckoned as if the record had never been
   * made.
   */
  private async removeRecorded(key: string, name: string): Promise<void> {
    const agrees = await this.dialogs.confirm({
      title: this.say('DELETE_ONE', { name }),
      text: this.say('STOCK_AS_IF_NEVER_COUNTED'),
      confirmButtonText: this.say('YES_DELETE_IT'),
      danger: true,
    });
    if (!agrees) return;
    const isGone = await this.records.delete(['reconcile'], [key]);
    // delete() tells yes or no, while the notices want a status: 200 for done, 0 for failed.
    this.notices.outcome({ status: isGone ? 200 : 0 }, { key: 'DELETED_NAMED', of: { names: name } });
  }

  /** Documents are deleted where they stand, counts and losses from what opens. */
  protected remove = (): Promise<boolean> => Promise.resolve(false);
}
