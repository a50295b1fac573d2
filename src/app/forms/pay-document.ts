import { Component, computed, effect, inject, signal, untracked } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { dayOf, stampOf } from '../../../books/core/days.ts';
import { generateUUID } from '../../../books/core/keys.ts';
import { moneyText } from '../../../books/core/money-text.ts';
import { round2 } from '../../../books/core/rounding.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { advancesOf } from '../../../books/records/documents/document-payments.ts';
import { Office } from '../../../books/records/office.ts';
import { openItems } from '../../../books/records/money/open-items.ts';
import { credit, debit } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { DayInput } from '../core/look/day-input.ts';
import { DialogFrame } from '../core/look/dialog-frame.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { Picker } from '../core/look/picker.ts';
import { NotificationService } from '../core/services/notification.ts';
import { AskedDossier } from './asked-dossier.ts';
import { Lookups } from './lookups.ts';
import { earliestDay, firstDate } from './services/first-date.ts';
import { aroundDocument, type SettlingQuestion } from './settling.ts';

/** Settles one document: by what was paid ahead, by money that is paid now, and what nobody expects is given up. */
@Component({
  selector: 'app-pay-document',
  imports: [AmountInput, DayInput, DialogFrame, LoadingBtn, Picker, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); submit()">
      <app-dialog [heading]="(isRefund ? 'REFUND_NAMED' : 'PAY_NAMED') | transloco: { number: document.number }">
        <p class="soft">{{ document.partyName }}, {{ 'STILL_OPEN' | transloco: { amount: money(open()) } }}</p>
        @if (ahead()) {
          <label class="ticked">
            <input #uses type="checkbox" [checked]="useAdvances()" (change)="useAdvances.set(uses.checked)" />
            {{ 'USE_PAID_AHEAD' | transloco: { amount: money(ahead()) } }}
          </label>
        }
        <div class="fields">
          <label class="field">
            <span>{{ 'AMT_LABEL' | transloco }}</span>
            <app-amount-input [value]="amount()" [invalid]="rest() < 0" (valueChange)="typed.set($event ?? 0)" />
          </label>
          <label class="field">
            <span>{{ 'DATE' | transloco }}</span>
            <app-day-input
              required
              [earliest]="earliest()"
              [value]="day()"
              [invalid]="day() < earliest()"
              (valueChange)="day.set($event!)"
            />
          </label>
          <label class="field">
            <span>{{ 'CASH_BANK' | transloco }}</span>
            <app-picker
              [choices]="lookups.cashAndBank()"
              [value]="account()"
              [invalid]="problem() === 'PLEASE_ADD_CASH_BANK_ACCOUNT'"
              (valueChange)="account.set($event)"
            />
          </label>
          <label class="field">
            <span>{{ 'NOTE' | transloco }}</span>
            <input #noted class="input" [value]="note()" (input)="note.set(noted.value)" />
          </label>
        </div>
        @if (item()?.side === debit && rest() > 0) {
          <label class="ticked">
            <input #gives type="checkbox" [checked]="givesUp()" (change)="givesUp.set(gives.checked)" />
            {{ 'WRITE_OFF_REST' | transloco: { amount: money(rest()) } }}
          </label>
        }
        @if (isTried() && problem(); as key) {
          <p class="error" role="alert">{{ key | transloco }}</p>
        }
        <ng-container foot>
          <button type="button" class="btn" (click)="dialog.close()">{{ 'CANCEL' | transloco }} <kbd>Esc</kbd></button>
          <button type="submit" class="btn main" [loadingBtn]="isSaving()" [loadingText]="'SAVING' | transloco">
            {{ 'SAVE_PAYMENT' | transloco }} <kbd>Enter</kbd>
          </button>
        </ng-container>
      </app-dialog>
    </form>
  `,
  styles: `
    .fields {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: var(--s3);
      margin: var(--s3) 0;
    }
    .ticked {
      margin-top: var(--s2);
    }
    .error {
      margin-top: var(--s2);
      color: var(--bad);
    }
  `,
})
export class PayDocumentDialog {
  private readonly question = inject<SettlingQuestion>(MAT_DIALOG_DATA);
  protected readonly document = this.question.document;
  protected readonly dialog = inject(MatDialogRef);
  protected readonly lookups = inject(Lookups);
  private readonly books = inject(Books);
  private readonly notices = inject(NotificationService);
  private readonly asked = new AskedDossier(() => aroundDocument(this.document), this.question.first);
  private readonly office = computed(() => new Office(this.asked.books()));
  private readonly key = generateUUID('PaymentEntity');

  protected readonly debit = debit;
  protected readonly item = computed(() => {
    const party = this.office().account(this.document.party);
    if (!party) return undefined;
    return [debit, credit]
      .flatMap((side) => openItems(party, side, this.office()).map((item) => ({ ...item, side, party })))
      .find(({ record }) => record === this.document.key);
  });
  protected readonly open = computed(() => this.item()?.open ?? 0);
  /** What the party has paid ahead, as far as it is of use here. */
  protected readonly ahead = computed(() => {
    const item = this.item();
    if (!item) return 0;
    const free = sumOf(advancesOf(item.party, item.side, this.office()), ({ amount }) => amount);
    return round2(Math.min(free, item.open));
  });
  protected readonly isRefund = !!this.document.isReturn;
  /** Goods that came back are mostly refunded in money, also when there is something else to set off. */
  protected readonly useAdvances = signal(!this.isRefund);
  private readonly due = computed(() => round2(this.open() - (this.useAdvances() ? this.ahead() : 0)));

  protected readonly typed = signal<number | null>(null);
  protected readonly amount = computed(() => this.typed() ?? this.due());
  protected readonly rest = computed(() => round2(this.due() - this.amount()));
  protected readonly account = signal<string | null>(this.lookups.cashAndBank()[0]?.key ?? null);
  protected readonly earliest = computed(() => earliestDay(this.office()));
  protected readonly day = signal(dayOf(firstDate(this.office())));
  protected readonly note = signal('');
  protected readonly givesUp = signal(false);

  protected readonly isSaving = signal(false);
  protected readonly isTried = signal(false);
  protected readonly problem = computed(() => {
    if (this.rest() < 0) return 'ENTER_AMOUNT_IS_GREATER_THAN_BALANCE';
    if (this.day() < this.earliest()) return 'DATE_BEFORE_BOOKS';
    return this.amount() && !this.account() ? 'PLEASE_ADD_CASH_BANK_ACCOUNT' : null;
  });

  constructor() {
    // Somebody else has settled it while the dialog was open.
    effect(() => {
      if (!this.item() && !untracked(this.isSaving)) this.dialog.close();
    });
  }

  protected money = (amount: number): string => moneyText(amount, this.office().settings).trim();

  protected async submit(): Promise<void> {
    this.isTried.set(true);
    const item = this.item();
    if (!item || this.problem() || this.isSaving()) return;
    this.isSaving.set(true);
    const date = stampOf(this.day());
    const [amount, account] = [this.amount(), this.account()!];
    const saved = await this.books.save('documentPayment', {
      ...{ party: this.document.party, side: item.side, record: item.record },
      useAdvances: this.useAdvances(),
      paid: amount ? { key: this.key, account, amount, date, note: this.note() } : null,
      writeOff: this.givesUp() && this.rest() > 0 ? { date } : null,
    });
    if (saved.status === 200) {
      this.notices.success(this.isRefund ? 'REFUNDED_NAMED' : 'PAID_NAMED', true, { number: this.document.number });
      this.dialog.close();
    } else {
      this.isSaving.set(false);
      this.notices.error(saved.refusal ?? 'PAYMENT_CREATION_FAILED', true);
    }
  }
}
