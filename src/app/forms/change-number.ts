import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { FormDialog } from '../core/look/form-dialog.ts';
import { splitNumber, type Series } from '../../../books/core/settings/numbering.ts';
import { Books } from '../core/books/books.ts';
import {
  isSriLankaTaxInvoiceActive,
  normalizeSriLankaInvoiceNumber,
} from '../../../books/core/settings/sri-lanka-invoice.ts';
import { checkSeries, SeriesFields, withSeries, type SeriesProblem } from './series-fields.ts';
import { Records } from './services/records.ts';
import { SettingService } from './services/setting.ts';

export interface NumberQuestion {
  series: Series;
  /** The number that the record shows now. */
  number: string;
  /** A record that was stored before only takes another number; the series goes on as it was. */
  isStored: boolean;
}

/** Another number for this record, or null when it takes the next one of the series as it counts from now on. */
export interface ChangedNumber {
  number: string | null;
}

const longest = 30;

/** Gives one record another number, or changes how its kind is numbered from now on. */
@Component({
  selector: 'app-change-number',
  imports: [FormDialog, SeriesFields, TranslocoPipe],
  template: `
    <app-form-dialog
      [heading]="'TRANSACTION_NUMBER' | transloco"
      [saveText]="'DONE' | transloco"
      [isSaving]="isSaving()"
      [problem]="problem()?.key ?? null"
      [problemOf]="problem()?.of"
      (save)="submit()"
    >
      @if (!question.isStored) {
        <fieldset>
          @for (choice of choices; track choice.textKey) {
            <label class="ticked">
              <input
                type="radio"
                name="reach"
                [checked]="isSeries() === choice.isSeries"
                (change)="isSeries.set(choice.isSeries)"
              />
              {{ choice.textKey | transloco }}
            </label>
          }
        </fieldset>
      }
      @if (isSeries()) {
        <app-series-fields
          [series]="question.series"
          [isTaxInvoice]="isTaxInvoice"
          [(prefix)]="prefix"
          [(counter)]="counter"
        />
      } @else {
        <label class="field">
          <span>{{ 'ENTER_TRANSACTION_NUMBER' | transloco }}</span>
          <input #own class="input" [maxLength]="longest" [value]="number()" (input)="number.set(own.value)" />
        </label>
      }
    </app-form-dialog>
  `,
  styles: `
    fieldset {
      display: grid;
      gap: var(--s2);
      margin: 0 0 var(--s4);
      padding: 0;
      border: 0;
    }
  `,
})
export class ChangeNumberComponent {
  protected readonly question = inject<NumberQuestion>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, ChangedNumber>>(MatDialogRef);
  private readonly books = inject(Books);
  private readonly settings = inject(SettingService);
  protected readonly isTaxInvoice =
    this.question.series === 'sale' && isSriLankaTaxInvoiceActive(inject(Records).office().settings);

  protected readonly longest = longest;
  protected readonly choices = [
    { isSeries: false, textKey: 'ONE_OFF_CHANGE' },
    { isSeries: true, textKey: 'CHANGE_RESET_SEQUENCE' },
  ];
  protected readonly isSeries = signal(false);
  protected readonly number = signal(this.question.number);
  protected readonly prefix = signal(splitNumber(this.question.number).prefix);
  protected readonly counter = signal(String(Number(splitNumber(this.question.number).number)));
  protected readonly problem = signal<SeriesProblem | null>(null);
  protected readonly isSaving = signal(false);

  protected submit(): Promise<void> {
    this.problem.set(null);
    return this.isSeries() ? this.changeSeries() : this.changeOnce();
  }

  /** The next number is found at the end of the last one, so every number ends in a digit. */
  private async changeOnce(): Promise<void> {
    const typed = this.number().trim();
    if (!typed) return this.problem.set({ key: 'PLEASE_ENTER_FORMAT_NO' });
    const ended = /\d$/.test(typed) ? typed : `${typed}1`;
    const number = this.isTaxInvoice ? normalizeSriLankaInvoiceNumber(ended) : ended;
    // A number that was only shown may be another window's by now: the next one is taken when it is saved.
    if (number === this.question.number) return this.dialog.close();
    if (!(await this.books.isGiven(this.question.series, number))) return this.dialog.close({ number });
    this.problem.set({ key: 'NUMBER_IS_GIVEN', of: { number } });
  }

  private async changeSeries(): Promise<void> {
    const { series } = this.question;
    if (!this.prefix().trim() && !this.counter()) return this.problem.set({ key: 'PLEASE_ENTER_FORMAT_NO' });
    const chosen = await checkSeries(series, this.prefix(), this.counter(), this.isTaxInvoice, this.books);
    if ('key' in chosen) return this.problem.set(chosen);
    this.isSaving.set(true);
    const isSaved = await this.settings.changeNumbering(withSeries(series, chosen));
    this.isSaving.set(false);
    if (isSaved) this.dialog.close({ number: null });
    else this.problem.set({ key: 'SOMETHING_WENT_WRONG' });
  }
}
