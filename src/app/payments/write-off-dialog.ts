/*
 * Lets the user give up part of a debt, in one of two forms. With items, a document is chosen and
 * its whole open sum goes; without, an amount up to the balance is typed. submit() first marks the
 * form as tried, which lets problem() judge the amount, and stops while there is a problem. It
 * then either closes with the choice, for the caller to save along with an unsaved payment, or
 * saves through Books and closes with no result.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import type { Account } from '../../../books/core/accounts/accounts.ts';
import { moneyText } from '../../../books/core/money/money-text.ts';
import type { OpenItem, Settled } from '../../../books/records/money/open-items.ts';
import { debit } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { FormDialog } from '../core/look/form-dialog.ts';
import { LeadsOn } from '../core/look/leads-on.ts';
import { Notices } from '../core/services/notices.ts';
import { EntryDate } from '../forms/entry-date.ts';
import { newDate, isBeforeBooks } from '../forms/services/first-date.ts';
import { Records } from '../forms/services/records.ts';

/**
 * Two fields steer the dialog: an empty items list asks for an amount instead of a document, and a
 * paying of 0 means that the dialog saves for itself and asks for a date.
 */
interface WriteOffQuestion {
  party: Account;
  /** What is open, document by document; nothing where payments are not linked to documents. */
  items: readonly OpenItem[];
  /** What the customer owes in all. */
  balance: number;
  /** A payment that is not saved yet, less which the documents are: whoever asks saves it together with the answer. */
  paying: number;
}

/** Gives up what is left of a document or, where nobody tells them apart, a part of what a customer owes. */
@Component({
  selector: 'app-write-off',
  hostDirectives: [LeadsOn],
  imports: [AmountInput, EntryDate, FormDialog, TranslocoPipe],
  template: `
    <app-form-dialog
      [heading]="'DO_WRITE_OFF' | transloco"
      [saveText]="'DO_WRITE_OFF' | transloco"
      [isSaving]="isSaving()"
      [problem]="problem()"
      (save)="submit()"
    >
      <div class="fields">
        @if (question.items.length) {
          <label class="field">
            <span>{{ 'DOCUMENT' | transloco }}</span>
            <select #choice class="input" (change)="record.set(choice.value)">
              @for (item of question.items; track item.record) {
                <option [value]="item.record" [selected]="item.record === record()">
                  {{ item.number || ('OPENING_BALANCE' | transloco) }}, {{ money(item.open) }}
                </option>
              }
            </select>
          </label>
        } @else {
          <label class="field">
            <span>{{ 'AMT_LABEL' | transloco }}</span>
            <app-amount-input
              [value]="amount()"
              [invalid]="!isTooEarly() && problem()"
              (valueChange)="amount.set($event)"
            />
          </label>
        }
        @if (question.paying) {
          <p class="soft">{{ 'SAVED_WITH_PAYMENT' | transloco: { amount: money(question.paying) } }}</p>
        } @else {
          <app-entry-date [(date)]="date" />
        }
      </div>
    </app-form-dialog>
  `,
  styles: `
    .fields {
      display: grid;
      gap: var(--s3);
    }
  `,
})
export class WriteOffDialog {
  protected readonly question = inject<WriteOffQuestion>(MAT_DIALOG_DATA);
  /**
   * Closes with a Settled only when the caller still has a payment to save; after a save made here
   * the result is undefined.
   */
  protected readonly dialog = inject<MatDialogRef<WriteOffDialog, Settled>>(MatDialogRef);
  private readonly books = inject(Books);
  private readonly notices = inject(Notices);
  private readonly office = inject(Records).office();

  /** The oldest is the one that nobody expects any more. */
  protected readonly record = signal(this.question.items[0]?.record ?? '');
  /**
   * Used only when there are no items; null until something is typed, which problem() counts as 0.
   */
  protected readonly amount = signal<number | null>(null);
  protected readonly date = newDate(() => this.office);
  protected readonly isTooEarly = computed(() => isBeforeBooks(this.date(), this.office));
  protected readonly isSaving = signal(false);
  /**
   * Keeps an untouched form free of complaints about the amount. It is never set back, so after
   * the first try the message follows the typing.
   */
  private readonly isTried = signal(false);
  /**
   * The date comes first and is reported even before the first try. Amounts are judged only
   * without items, since a document goes with its whole open sum. With a balance of 500, 600 is
   * too much, 0 or an empty field asks for an amount, and exactly 500 passes.
   */
  protected readonly problem = computed(() => {
    const amount = this.amount() ?? 0;
    if (this.isTooEarly()) return 'DATE_BEFORE_BOOKS';
    if (!this.isTried() || this.question.items.length) return null;
    if (amount > this.question.balance) return 'WRITE_OFF_AMOUNT_LOWER_THAN_CURRENT_OUTSTANDING';
    return amount > 0 ? null : 'PLEASE_ADD_WRITE_OFF_AMOUNT';
  });

  protected money = (amount: number): string => moneyText(amount, this.office.settings);

  protected async submit(): Promise<void> {
    // Has to come before problem() is read: only then does an empty amount count as a problem and
    // stop the save below.
    this.isTried.set(true);
    // The second check keeps another click from saving twice while the first save is under way.
    if (this.problem() || this.isSaving()) return;
    const chosen = this.question.items.find((item) => item.record === this.record());
    // Nothing is stored on this path. The open sum is already less the unsaved payment, so what is
    // handed back is just the rest.
    if (this.question.paying) return this.dialog.close({ record: chosen!.record, amount: chosen!.open });
    this.isSaving.set(true);
    const party = this.question.party.uniqueKeyOfAccount;
    const date = this.date();
    // For a document only its key and the date are sent, with nothing paid and no advances;
    // without documents the typed amount goes along, which problem() has found to be above 0 and
    // within the balance.
    const saved = await (this.question.items.length
      ? this.books.save('documentPayment', {
          party,
          side: debit,
          record: this.record(),
          advances: [],
          paid: null,
          writeOff: { date },
        })
      : this.books.save('writeOff', { party, amount: this.amount()!, date }));
    this.isSaving.set(false);
    // After a refusal the dialog stays open with what was entered, and as isSaving is down again,
    // it can be submitted once more.
    if (saved.status !== 200) return this.notices.error(saved.refusal ?? 'SOMETHING_WENT_WRONG', true, saved.of);
    // What was given up before, without a document, may have been enough.
    const amount = chosen?.open ?? this.amount();
    this.notices.success('WRITTEN_OFF', true, { amount: this.money(amount!) });
    this.dialog.close();
  }
}
