import { Component, computed, inject, Injectable, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { DialogFrame } from '../core/look/dialog-frame.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { counterKey, numberIn, prefixKey, splitNumber, type Series } from '../../../books/core/numbering.ts';
import { Books } from '../core/books/books.ts';
import { CommonService } from '../core/services/common.ts';
import {
  isSriLankaTaxInvoiceActive,
  normalizeSriLankaInvoiceNumber,
  resolveSriLankaInvoicePrefix,
} from '../../../books/core/sri-lanka-invoice.ts';
import { RecordDesk } from './services/record-desk.ts';
import { SettingService } from './services/setting.ts';

interface NumberQuestion {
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
  imports: [DialogFrame, LoadingBtn, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); submit()">
      <app-dialog [heading]="'TRANSACTION_NUMBER' | transloco">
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
          <div class="two">
            <label class="field">
              <span>{{ 'ENTER_PREFIX' | transloco }}</span>
              <input #before class="input" maxlength="20" [value]="prefix()" (input)="prefix.set(before.value)" />
            </label>
            <label class="field">
              <span>{{ 'STARTING_TRANSACTION_NUM' | transloco }}</span>
              <input
                #next
                class="input num"
                inputmode="numeric"
                maxlength="10"
                [value]="counter()"
                (input)="counter.set(next.value)"
              />
            </label>
          </div>
          <p class="note">{{ 'NEXT_TRANSACTION_NO' | transloco: { number: preview() } }}</p>
        } @else {
          <label class="field">
            <span>{{ 'ENTER_TRANSACTION_NUMBER' | transloco }}</span>
            <input #own class="input" [maxLength]="longest" [value]="number()" (input)="number.set(own.value)" />
          </label>
        }
        @if (given()) {
          <p class="error" role="alert">{{ 'NUMBER_IS_GIVEN' | transloco: { number: given() } }}</p>
        }
        @if (problem(); as key) {
          <p class="error" role="alert">{{ key | transloco }}</p>
        }
        <ng-container foot>
          <button type="button" class="btn" (click)="dialog.close()">{{ 'CANCEL' | transloco }} <kbd>Esc</kbd></button>
          <button type="submit" class="btn main" [loadingBtn]="isSaving()" [loadingText]="'SAVING' | transloco">
            {{ 'DONE' | transloco }} <kbd>Enter</kbd>
          </button>
        </ng-container>
      </app-dialog>
    </form>
  `,
  styles: `
    fieldset {
      display: grid;
      gap: var(--s2);
      margin: 0 0 var(--s4);
      padding: 0;
      border: 0;
    }
    .two {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: var(--s3);
    }
    .note,
    .error {
      margin-top: var(--s2);
    }
    .error {
      color: var(--bad);
    }
  `,
})
export class ChangeNumberComponent {
  protected readonly question = inject<NumberQuestion>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, ChangedNumber>>(MatDialogRef);
  private readonly books = inject(Books);
  private readonly settings = inject(SettingService);
  private readonly isTaxInvoice =
    this.question.series === 'sale' && isSriLankaTaxInvoiceActive(inject(RecordDesk).office().settings);

  protected readonly longest = longest;
  protected readonly choices = [
    { isSeries: false, textKey: 'ONE_OFF_CHANGE' },
    { isSeries: true, textKey: 'CHANGE_RESET_SEQUENCE' },
  ];
  protected readonly isSeries = signal(false);
  protected readonly number = signal(this.question.number);
  protected readonly prefix = signal(splitNumber(this.question.number).prefix);
  protected readonly counter = signal(String(Number(splitNumber(this.question.number).number)));
  protected readonly preview = computed(() =>
    numberIn(this.question.series, this.prefix(), Number(this.counter()) || 1),
  );
  protected readonly problem = signal<string | null>(null);
  /** A number that another record bears; asked for once more, it is used all the same. */
  protected readonly given = signal('');
  protected readonly isSaving = signal(false);

  protected submit(): Promise<void> {
    this.problem.set(null);
    return this.isSeries() ? this.changeSeries() : this.changeOnce();
  }

  /** The next number is found at the end of the last one, so every number ends in a digit. */
  private async changeOnce(): Promise<void> {
    const typed = this.number().trim();
    if (!typed) return this.problem.set('PLEASE_ENTER_FORMAT_NO');
    const ended = /\d$/.test(typed) ? typed : `${typed}1`;
    const number = this.isTaxInvoice ? normalizeSriLankaInvoiceNumber(ended) : ended;
    const isNew = number !== this.question.number && number !== this.given();
    if (isNew && (await this.books.isGiven(this.question.series, number))) this.given.set(number);
    else this.dialog.close({ number });
  }

  private async changeSeries(): Promise<void> {
    const typed = this.prefix().trim();
    const prefix = this.isTaxInvoice ? resolveSriLankaInvoicePrefix(typed) : typed;
    const counter = this.counter().trim() ? Number(this.counter()) : 1;
    if (this.isTaxInvoice && !prefix) return this.problem.set('INVALID_SRI_LANKA_INVOICE_FORMAT');
    const isEmpty = !prefix && !this.counter().trim();
    if (isEmpty || !Number.isInteger(counter) || counter < 1) return this.problem.set('PLEASE_ENTER_FORMAT_NO');
    this.isSaving.set(true);
    const { series } = this.question;
    const isSaved = await this.settings.changeNumbering({ [prefixKey(series)]: prefix, [counterKey(series)]: counter });
    this.isSaving.set(false);
    if (isSaved) this.dialog.close({ number: null });
    else this.problem.set('SOMETHING_WENT_WRONG');
  }
}

@Injectable({ providedIn: 'root' })
export class DocumentNumbers {
  private readonly common = inject(CommonService);

  /** Nothing when the user left. */
  change(question: NumberQuestion): Promise<ChangedNumber | undefined> {
    const options = { width: '440px', autoFocus: '.field input' };
    return this.common.showDialog<ChangedNumber>(ChangeNumberComponent, question, options).result;
  }
}
