import { afterNextRender, Component, ElementRef, inject, input, output, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { moneyTypes } from '../../../../books/core/accounts/account-types.ts';
import { AmountInput } from '../../core/look/amount-input.ts';
import { Picker } from '../../core/look/picker.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { QuickCreate } from '../quick-create.ts';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import { credit } from '../../../../books/records/record-types.ts';
import { EntryDate } from '../entry-date.ts';
import { Lookups } from '../lookups.ts';
import { MoneyLeft } from '../money-left.ts';
import { Payable } from './payable.ts';

/** A payment that is being written down: into which account, how much, when. */
@Component({
  selector: 'app-payment-entry',
  imports: [AmountInput, EntryDate, MoneyLeft, Picker, TranslocoPipe],
  host: { '(keydown.enter)': 'goOn($event)', '(keydown.escape)': 'leave($event)' },
  template: `
    <label class="field">
      <span>{{ 'CASH_BANK' | transloco }}</span>
      <app-picker
        creatable
        [choices]="lookups.cashAndBank()"
        [value]="payment().account || null"
        [invalid]="problem() === 'PLEASE_ADD_CASH_BANK_ACCOUNT' && problem()"
        (valueChange)="changed.emit({ account: $event ?? '' })"
        [create]="create"
        (picked)="amount.focus()"
      />
    </label>
    @if (open.side === credit) {
      <app-money-left
        [account]="payment().account"
        [taken]="taken()"
        [date]="payment().date"
        [record]="[open.kind.store, open.form().key]"
      />
    }
    <div class="two">
      <label class="field">
        <span>{{ 'AMT_LABEL' | transloco }}</span>
        <app-amount-input
          #amount
          [value]="payment().amount || null"
          [invalid]="problem() === 'PLEASE_ADD_AMOUNT' && problem()"
          (valueChange)="changed.emit({ amount: round2($event) })"
        />
      </label>
      <app-entry-date [date]="payment().date" (dateChange)="changed.emit({ date: $event })" />
      <label class="field">
        <span>{{ 'TRANSACTION_NO' | transloco }}</span>
        <input
          #number
          class="input"
          [value]="payment().number ?? nextNumber()"
          (input)="changed.emit({ number: number.value })"
        />
      </label>
      <label class="field">
        <span>{{ 'NOTE' | transloco }}</span>
        <input #note class="input" [value]="payment().note" (input)="changed.emit({ note: note.value })" />
      </label>
    </div>
    @if (problem(); as key) {
      <p class="error" role="alert">{{ key | transloco }}</p>
    }
    <div class="row">
      <!-- Whoever gives up does not want the field taken that is being typed in. -->
      <button type="button" class="btn bare" (mousedown)="$event.preventDefault()" (click)="left.emit()">
        {{ 'CANCEL' | transloco }} <kbd>Esc</kbd>
      </button>
      <button type="button" class="btn grow" (click)="added.emit()">{{ 'ADD' | transloco }} <kbd>Enter</kbd></button>
    </div>
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--s2);
      margin: var(--s2) 0 var(--s3);
      scroll-margin: var(--s4);
    }
    app-money-left {
      margin-block: calc(-1 * var(--s2)) calc(-1 * var(--s1));
    }
    /* The day is read whole. */
    .two {
      display: grid;
      grid-template-columns: 1fr minmax(152px, 1fr);
      gap: var(--s2);
    }
    /* For long amounts. */
    .row {
      flex-wrap: wrap;
    }
    .row > .grow {
      flex: 1 0 auto;
    }
  `,
})
export class PaymentEntry {
  readonly payment = input.required<MoneyPaid>();
  /** What it is numbered when the user gives it no number. */
  readonly nextNumber = input.required<string>();
  /** What leaves its account by its day, with what is paid beside it and not saved either. */
  readonly taken = input.required<number>();
  /** What is wrong with it, as the key of a text. */
  readonly problem = input.required<string | null>();
  readonly changed = output<Partial<MoneyPaid>>();
  readonly added = output<void>();
  readonly left = output<void>();

  protected readonly open = inject(Payable);
  protected readonly lookups = inject(Lookups);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly quickCreate = inject(QuickCreate);
  private readonly amount = viewChild.required<AmountInput>('amount');

  protected readonly credit = credit;
  protected readonly round2 = round2;

  constructor() {
    afterNextRender(() => {
      this.amount().focus();
      // In a low window its button, too.
      this.host.scrollIntoView({ block: 'nearest' });
    });
  }

  focus(): void {
    this.amount().focus();
  }

  protected readonly create = async (name: string): Promise<boolean> => {
    const account = await this.quickCreate.account({ types: moneyTypes, name });
    if (account) this.changed.emit({ account: account.uniqueKeyOfAccount });
    this.amount().focus();
    return !!account;
  };

  protected goOn(event: Event): void {
    if (event.defaultPrevented || (event.target as HTMLElement).matches('button')) return;
    event.preventDefault();
    this.added.emit();
  }

  protected leave(event: Event): void {
    if (event.defaultPrevented) return;
    event.preventDefault();
    this.left.emit();
  }
}
