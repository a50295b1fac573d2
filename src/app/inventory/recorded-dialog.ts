/*
 * Shows a stored count or loss in a dialog, where its day can be changed or its deletion asked
 * for. The opener hands in the record with its ledger line, and the figures shown are worked out
 * from both once, when the dialog is made. Saving first checks the new day against the shelf, then
 * stores a form and closes if the outcome is good. Deleting is left to the opener: the dialog
 * closes with 'delete' as its result.
 */
import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { stampOf, type Day } from '../../../books/core/days/days.ts';
import { numberText } from '../../../books/core/money/money-text.ts';
import type { StockLedgerRow } from '../../../books/lists/stock-ledger.ts';
import { dayOfCount, movementOrder } from '../../../books/records/facts.ts';
import type { Reconciliation } from '../../../books/records/record-types.ts';
import { quantity } from '../../../books/records/stock/stock.ts';
import { DayInput } from '../core/look/day-input.ts';
import { FormDialog } from '../core/look/form-dialog.ts';
import { LeadsOn } from '../core/look/leads-on.ts';
import { Notices } from '../core/services/notices.ts';
import { earliestDay, pastDayRefusal } from '../forms/services/first-date.ts';
import { Records } from '../forms/services/records.ts';
import { Questions } from '../lists/questions.ts';

export interface RecordedEntry {
  record: Reconciliation;
  /** Its line in the ledger, under the name that it has there. */
  line: StockLedgerRow;
  name: string;
}

/** A count or a loss: when it was, what it said, and the way to take it back. */
@Component({
  selector: 'app-recorded',
  hostDirectives: [LeadsOn],
  imports: [DayInput, FormDialog, TranslocoPipe],
  template: `
    <app-form-dialog
      [heading]="entry.name"
      [saveText]="'SAVE' | transloco"
      [leaveText]="'CLOSE' | transloco"
      [isSaving]="isSaving()"
      (save)="save()"
    >
      <dl>
        @for (fact of facts; track fact.titleKey) {
          <dt>{{ fact.titleKey | transloco }}</dt>
          <dd>{{ fact.text }}</dd>
        }
      </dl>
      <label class="field">
        <span>{{ 'DATE' | transloco }}</span>
        <app-day-input
          required
          [earliest]="firstDay"
          [refusal]="notPast"
          [value]="day()"
          [invalid]="problem()"
          (valueChange)="day.set($event!); problem.set(null)"
        />
        @if (problem(); as key) {
          <p class="error" role="alert">{{ key | transloco }}</p>
        }
      </label>
      <ng-container foot>
        <button type="button" class="btn bare" (click)="dialog.close('delete')">{{ 'DELETE' | transloco }}</button>
        <span class="grow"></span>
      </ng-container>
    </app-form-dialog>
  `,
  styles: `
    dl {
      display: grid;
      grid-template-columns: auto 1fr;
      gap: var(--s1) var(--s4);
      margin: 0 0 var(--s4);
    }
    dt {
      color: var(--ink-soft);
    }
    dd {
      margin: 0;
    }
    .field {
      max-width: 180px;
    }
  `,
})
export class RecordedDialog {
  protected readonly entry = inject<RecordedEntry>(MAT_DIALOG_DATA);
  /**
   * The result is 'delete' or nothing; a plain close() leaves the opener with nothing more to do.
   */
  protected readonly dialog = inject<MatDialogRef<unknown, 'delete'>>(MatDialogRef);
  private readonly records = inject(Records);
  private readonly questions = inject(Questions);
  private readonly notices = inject(Notices);
  private readonly settings = this.records.office().settings;

  protected readonly firstDay = earliestDay(this.records.office());
  protected readonly notPast = (day: Day) => pastDayRefusal(day, this.records.office());
  private readonly recordedOn = dayOfCount(this.entry.record.createdDate);
  protected readonly day = signal<Day>(this.recordedOn);
  protected readonly problem = signal<string | null>(null);
  protected readonly isSaving = signal(false);
  /** Counts may have a type of their own. */
  private readonly isLoss = this.entry.record.type === movementOrder.loss;
  /**
   * Fields are set from top to bottom, and describe() reads `entry`, `settings` and `isLoss`, so
   * this has to stay below them.
   */
  protected readonly facts = this.describe();

  /**
   * The ledger line tells the stock after the movement, so the stock before it is reckoned
   * backwards. A line with 3 issued that leaves 7, for a record without `counted`, gives a change
   * of -3 and 10 before.
   */
  private describe(): { titleKey: string; text: string }[] {
    const { record, line } = this.entry;
    // Without `counted`, `physicalStock` is the amount itself, and the last two terms of the
    // change cancel each other out.
    const found = record.counted ?? record.physicalStock;
    // The ledger has what moved after a count before it.
    const change = (line.received ?? 0) - (line.issued ?? 0) + record.physicalStock - found;
    // With qty 8, issued 5, counted 10 and physicalStock 8, the change is 0 - 5 + 8 - 10 = -7, so
    // 15 should have been there. A line without a quantity gives null.
    const before = line.qty === null ? null : quantity(line.qty - change);
    // Null becomes an empty text, which the filter at the end drops, as it does an empty note.
    const amount = (value: number | null) => (value === null ? '' : numberText(value, this.settings));
    return [
      { titleKey: this.isLoss ? 'IN_STOCK' : 'SHOULD_BE_THERE', text: amount(before) },
      { titleKey: this.isLoss ? 'LOST' : 'COUNTED', text: amount(found) },
      { titleKey: 'NOTE', text: record.comment },
    ].filter(({ text }) => text);
  }

  /** Only the day can be another one: what was found or lost is known to whoever was there. */
  protected async save(): Promise<void> {
    if (this.isSaving()) return;
    // The day that is already stored needs no question to the books, so nothing is saved.
    if (this.day() === this.recordedOn) return this.dialog.close();
    // Set before the first await, so that a second press during the saving returns at the top.
    this.isSaving.set(true);
    // The failure is caught here so that the flag is taken back afterwards and the dialog can be
    // used again.
    await this.move().catch((error) => {
      console.error(error);
      this.notices.error('SOMETHING_WENT_WRONG', true);
    });
    this.isSaving.set(false);
  }

  /**
   * Nothing is stored before the day has passed its check. A problem keeps the dialog open and is
   * shown under the day; null wipes an earlier one.
   */
  private async move(): Promise<void> {
    const { record, name } = this.entry;
    this.problem.set(await this.problemOn(this.day()));
    if (!this.problem()) {
      const { uniqueKeyReconcileEntity: key, uniqueKeyProductEntity: product, comment } = record;
      const lossReason = this.isLoss ? record.lossComment : undefined;
      // The form carries the record's own key with its old note and reason. Just the date is new,
      // and `qty` is null because no other amount can be entered here.
      const form = { key, product, qty: null, comment, date: stampOf(this.day()), lossReason };
      const saved = await this.records.save('counts', [form]);
      // Without a good outcome the dialog stays open with the chosen day still in it.
      if (this.notices.outcome(saved, { key: 'SAVED_NAMED', of: { name } })) this.dialog.close();
    }
  }

  private async problemOn(day: Day): Promise<string | null> {
    const { uniqueKeyProductEntity: product, uniqueKeyReconcileEntity: record, physicalStock } = this.entry.record;
    // The record's own key goes along with the question, beside the product and the new day.
    const shelf = await this.questions.ask('shelfWithout', { day, product, record });
    if (shelf.isRecorded) return 'ALREADY_RECORDED';
    // A loss of 5 is refused where the shelf has 3, while a loss of 3 passes. A count may be
    // higher than the shelf, so it is not compared.
    return this.isLoss && physicalStock > shelf.qty ? 'MORE_LOST_THAN_THERE' : null;
  }
}
