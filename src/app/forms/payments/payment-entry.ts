import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { moneyTypes } from '../../../../books/core/accounts/account-types.ts';
import { AmountInput } from '../../core/look/amount-input.ts';
import { Picker } from '../../core/look/picker.ts';
import { UnreadAmounts } from '../../core/services/unread-amounts.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { QuickCreate } from '../quick-create.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import { credit } from '../../../../books/records/record-types.ts';
import { EntryDate } from '../entry-date.ts';
import { Lookups } from '../lookups.ts';
import { MoneyLeft } from '../money-left.ts';
import { isBeforeBooks } from '../services/first-date.ts';
import { Records } from '../services/records.ts';
import { UnsavedEntries } from '../unsaved-entries.ts';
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
        [invalid]="problem() === 'PLEASE_ADD_CASH_BANK_ACCOUNT'"
        (valueChange)="change({ account: $event ?? '' })"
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
          [invalid]="problem() === 'PLEASE_ADD_AMOUNT'"
          (valueChange)="change({ amount: $event ?? 0 })"
        />
      </label>
      <app-entry-date [date]="payment().date" (dateChange)="change({ date: $event })" />
      <label class="field">
        <span>{{ 'TRANSACTION_NO' | transloco }}</span>
        <input
          #number
          class="input"
          [value]="payment().number ?? nextNumber()"
          (input)="change({ number: number.value })"
        />
      </label>
      <label class="field">
        <span>{{ 'NOTE' | transloco }}</span>
        <input #note class="input" [value]="payment().note" (input)="change({ note: note.value })" />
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
      <button type="button" class="btn grow" (click)="add()">{{ 'ADD' | transloco }} <kbd>Enter</kbd></button>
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
    .two {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: var(--s2);
    }
  `,
})
export class PaymentEntry {
  /** Asked whenever it counts: the document's day may be left with the very click that adds the payment. */
  readonly start = input.required<() => MoneyPaid>();
  /** What it is numbered when the user gives it no number. */
  readonly nextNumber = input.required<string>();
  /** No more than this can be given; null where there is no end. */
  readonly most = input<number | null>(null);
  readonly paid = output<MoneyPaid>();
  readonly left = output<void>();

  protected readonly open = inject(Payable);
  protected readonly lookups = inject(Lookups);
  private readonly amounts = inject(UnreadAmounts);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly quickCreate = inject(QuickCreate);
  private readonly records = inject(Records);
  private readonly amount = viewChild.required<AmountInput>('amount');

  /** What was entered stays. All else follows the document, and the day the calendar. */
  private readonly entered = signal<Partial<MoneyPaid>>({});
  protected readonly payment = computed<MoneyPaid>(() => ({ ...this.start()(), ...this.entered() }));
  protected readonly credit = credit;
  /** What leaves its account by that day, with what is paid beside it and not saved either. */
  protected readonly taken = computed(() => {
    const { account, amount, date } = this.payment();
    const others = this.open.form().paidNow.filter((other) => other !== this.start()());
    return sumOf(others, (other) => (other.account === account && other.date <= date ? other.amount : 0)) + amount;
  });
  protected readonly problem = signal<string | null>(null);
  /** Whether anything was entered that its start did not have. */
  readonly isTyped = computed(() => Object.keys(this.entered()).length > 0);

  constructor() {
    inject(UnsavedEntries).watch(this.isTyped);
    afterNextRender(() => {
      this.amount().focus();
      // In a low window its button, too.
      this.host.scrollIntoView({ block: 'nearest' });
    });
  }

  focus(): void {
    this.amount().focus();
  }

  protected change(changes: Partial<MoneyPaid>): void {
    this.entered.update((entered) => ({ ...entered, ...changes }));
    this.problem.set(null);
  }

  protected readonly create = async (name: string): Promise<boolean> => {
    const account = await this.quickCreate.account({ types: moneyTypes, name });
    if (account) this.change({ account: account.uniqueKeyOfAccount });
    this.amount().focus();
    return !!account;
  };

  protected goOn(event: Event): void {
    if (event.defaultPrevented || (event.target as HTMLElement).matches('button')) return;
    event.preventDefault();
    this.add();
  }

  protected leave(event: Event): void {
    if (event.defaultPrevented) return;
    event.preventDefault();
    this.left.emit();
  }

  async add(): Promise<void> {
    const mending = this.amounts.hold(this.host);
    if (mending) return (await mending) ? this.add() : undefined;
    const payment = { ...this.payment(), amount: round2(this.payment().amount) };
    this.problem.set(this.problemOf(payment));
    if (!this.problem()) this.paid.emit(payment);
  }

  private problemOf({ account, amount, date }: MoneyPaid): string | null {
    if (!account) return 'PLEASE_ADD_CASH_BANK_ACCOUNT';
    if (!(amount > 0)) return 'PLEASE_ADD_AMOUNT';
    if (this.most() !== null && amount > this.most()!) return 'PAYMENT_MUST_BE_EQUAL_OR_LESS_THEN_BALANCE';
    return isBeforeBooks(date, this.records.office()) ? 'DATE_BEFORE_BOOKS' : null;
  }
}
