import { Location } from '@angular/common';
import {
  afterNextRender,
  Component,
  computed,
  effect,
  inject,
  Injector,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef, MatDialogState } from '@angular/material/dialog';
import { Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { isWalkIn } from '../../../../books/core/accounts/default-accounts.ts';
import { dayOf } from '../../../../books/core/days/days.ts';
import { generateUUID } from '../../../../books/core/keys.ts';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import { advancesOf, keyOfAdvance } from '../../../../books/records/documents/document-payments.ts';
import { openDocument } from '../../../../books/records/documents/document-form.ts';
import { returnNames, type ReturnKindName } from '../../../../books/records/documents/document-kinds.ts';
import { Office } from '../../../../books/records/office.ts';
import { openItems, sumOfWishes, takenBy, type Wishes } from '../../../../books/records/money/open-items.ts';
import { refundAccount } from '../../../../books/records/money/set-offs.ts';
import { credit, debit, type Side } from '../../../../books/records/record-types.ts';
import { Books } from '../../core/books/books.ts';
import { AmountInput } from '../../core/look/amount-input.ts';
import { FormDialog } from '../../core/look/form-dialog.ts';
import { LeadsOn } from '../../core/look/leads-on.ts';
import { RowKeys } from '../../core/look/row-keys.ts';
import { Picker } from '../../core/look/picker.ts';
import { Notices } from '../../core/services/notices.ts';
import { writtenDay } from '../../core/services/written-day.ts';
import { AskedDossier } from '../asked-dossier.ts';
import { EntryDate } from '../entry-date.ts';
import { Lookups } from '../lookups.ts';
import { MoneyLeft } from '../money-left.ts';
import { backTo } from '../payments-behind.ts';
import { newDate, isBeforeBooks } from '../services/first-date.ts';
import { freeMoneyWords } from './free-money.ts';
import { OpenReturns } from './open-returns.ts';
import { aroundDocument, type SettlingQuestion } from './settled-document.ts';
import { Settling } from './settling.ts';

/** Settles one document: by what was paid ahead, by money that is paid now, and what nobody expects is given up. */
@Component({
  selector: 'app-pay-document',
  hostDirectives: [LeadsOn],
  imports: [AmountInput, EntryDate, FormDialog, MoneyLeft, OpenReturns, Picker, RowKeys, TranslocoPipe],
  template: `
    <app-form-dialog
      [heading]="(isRefund ? 'REFUND_NAMED' : 'PAY_NAMED') | transloco: { number: document.number }"
      [saveText]="'SAVE_PAYMENT' | transloco"
      [isSaving]="isSaving()"
      [problem]="isTried() ? problem() : null"
      (save)="submit()"
    >
      <p class="soft">{{ document.partyName }}, {{ 'STILL_OPEN' | transloco: { amount: money(open()) } }}</p>
      @if (item(); as item) {
        <app-open-returns
          [against]="item.store"
          [party]="item.party"
          [office]="office()"
          (setOff)="setOff($event, item)"
        />
      }
      @if (advances().length) {
        <table rowKeys class="table">
          <thead>
            <tr>
              <th class="box"></th>
              <th>{{ words().other | transloco }}</th>
              <th>{{ 'DATE' | transloco }}</th>
              <th>{{ 'CASH_BANK' | transloco }}</th>
              <th class="num">{{ words().amount | transloco }}</th>
              <th class="num">{{ 'PAID_NOW' | transloco }}</th>
            </tr>
          </thead>
          <tbody>
            @for (advance of advances(); track advance.record) {
              @let taken = takes().get(advance.record) ?? 0;
              @let name = advance.number || ('OPENING_BALANCE' | transloco);
              <tr>
                <td>
                  <input
                    #box
                    type="checkbox"
                    [attr.aria-label]="name"
                    [checked]="taken > 0"
                    [disabled]="!taken && !due()"
                    (change)="use(advance, box.checked)"
                  />
                </td>
                <td>{{ name }}</td>
                <td class="soft">{{ dayText(advance.day) }}</td>
                <td class="soft cut">{{ advance.account }}</td>
                <td class="num">{{ plain(advance.open) }}</td>
                <td class="num">{{ taken ? plain(taken) : '–' }}</td>
              </tr>
            }
          </tbody>
          <tfoot>
            <tr>
              <td></td>
              <td colspan="3">{{ words().rest | transloco }}: {{ plain(staying()) }}</td>
              <td class="num">{{ plain(ahead()) }}</td>
              <td class="num">{{ plain(used()) }}</td>
            </tr>
          </tfoot>
        </table>
      }
      <div class="fields">
        <label class="field">
          <span>{{ 'AMT_LABEL' | transloco }}</span>
          <app-amount-input
            [value]="amount()"
            [invalid]="rest() < 0 && 'ENTER_AMOUNT_IS_GREATER_THAN_BALANCE'"
            (valueChange)="typed.set($event ?? 0)"
          />
        </label>
        <app-entry-date [(date)]="date" />
        <div>
          <label class="field">
            <span>{{ 'CASH_BANK' | transloco }}</span>
            <app-picker
              [choices]="lookups.cashAndBank()"
              [value]="account()"
              [invalid]="problem() === 'PLEASE_ADD_CASH_BANK_ACCOUNT' && problem()"
              (valueChange)="account.set($event)"
            />
          </label>
          @if (item()?.side === credit) {
            <app-money-left [account]="account()" [taken]="amount()" [date]="date()" [record]="['payment', key]" />
          }
        </div>
        <label class="field">
          <span>{{ 'NOTE' | transloco }}</span>
          <input #noted class="input" [value]="note()" (input)="note.set(noted.value)" />
        </label>
      </div>
      @if (item()?.side === debit) {
        <label class="ticked">
          <input #gives type="checkbox" [checked]="givesUp()" (change)="giveUp(gives.checked)" />
          {{ (rest() > 0 ? 'WRITE_OFF_REST' : 'WRITE_OFF_UNPAID') | transloco: { amount: money(rest()) } }}
        </label>
      }
      @if (isTried() && rest() < 0 && !isRefund) {
        <p class="several">
          {{ 'ONE_SUM_FOR_SEVERAL' | transloco }}
          <button type="button" class="btn" (click)="payElsewhere(item()!.side)">
            {{ (item()?.side === debit ? 'NEW_PAYMENT' : 'NEW_PAYMENT_MADE') | transloco }}
          </button>
        </p>
      }
    </app-form-dialog>
  `,
  styles: `
    .fields {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: var(--s3);
      margin: var(--s3) 0;
    }
    /* Nothing else stands below the note beside it. */
    app-money-left {
      margin-right: -100%;
    }
    .table {
      margin-top: var(--s3);
    }
    .box {
      width: 40px;
    }
    tfoot td {
      font-weight: 600;
    }
    .several {
      display: flex;
      align-items: center;
      justify-content: space-between;
    }
    .ticked {
      margin-top: var(--s2);
    }
  `,
})
export class PayDocumentDialog {
  private readonly injector = inject(Injector);
  private readonly question = inject<SettlingQuestion>(MAT_DIALOG_DATA);
  protected readonly document = this.question.document;
  protected readonly dialog = inject(MatDialogRef);
  protected readonly lookups = inject(Lookups);
  private readonly books = inject(Books);
  private readonly notices = inject(Notices);
  private readonly location = inject(Location);
  private readonly router = inject(Router);
  private readonly settling = inject(Settling);
  private readonly sum = viewChild.required(AmountInput);
  private readonly asked = new AskedDossier(() => aroundDocument(this.document), this.question.first);
  protected readonly office = computed(() => new Office(this.asked.books()));
  protected readonly key = generateUUID('PaymentEntity');

  protected readonly debit = debit;
  protected readonly credit = credit;
  protected readonly item = computed(() => {
    const party = this.office().account(this.document.party);
    if (!party) return undefined;
    return [debit, credit]
      .flatMap((side) => openItems(party, side, this.office()).map((item) => ({ ...item, side, party })))
      .find(({ record }) => record === this.document.key);
  });
  protected readonly open = computed(() => this.item()?.open ?? 0);
  /** What the party has paid ahead: the opening balance is used first, then the oldest payment. */
  private readonly free = computed(() => {
    const item = this.item();
    const free = item ? advancesOf(item.party, item.side, this.office()) : [];
    const loss = this.office().systemAccount('AC_WROF');
    return free.map(({ payment, writeOff, amount }) => ({
      record: keyOfAdvance({ payment, writeOff }),
      number: payment?.paymentNo ?? writeOff?.ledgerEntity.transactionNo,
      day: dayOf((payment ?? writeOff)?.ledgerEntity.createDate ?? item!.party.accountOpeningBalance!.createDate),
      account: this.lookups.nameOf(this.office().account(payment?.uniqueKeyFKAccount ?? (writeOff && loss))),
      open: amount,
    }));
  });
  protected readonly advances = computed(() => this.free().toSorted((a, b) => a.day.localeCompare(b.day)));
  protected readonly isRefund = !!this.document.isReturn;
  protected readonly words = computed(() => {
    const item = this.item();
    return freeMoneyWords(item?.party, item?.side ?? debit);
  });
  /**
   * Goods that came back are mostly refunded in money, also when there is something else to set off; and what somebody
   * without a name has paid ahead was hardly this one.
   */
  private readonly chosen = signal<Wishes | null>(
    this.isRefund || isWalkIn(this.office().account(this.document.party)) ? new Map() : null,
  );
  protected readonly takes = computed(() => takenBy(this.free(), this.open(), this.chosen()));
  protected readonly ahead = computed(() => round2(sumOf(this.free(), ({ open }) => open)));
  protected readonly used = computed(() => sumOfWishes(this.takes()));
  protected readonly staying = computed(() => round2(this.ahead() - this.used()));
  protected readonly due = computed(() => round2(this.open() - this.used()));

  protected readonly typed = signal<number | null>(null);
  protected readonly amount = computed(() => this.typed() ?? this.due());
  protected readonly rest = computed(() => round2(this.due() - this.amount()));
  protected readonly account = signal(this.lookups.moneyBackTo(this.paidWith()));
  protected readonly date = newDate(this.office);
  protected readonly note = signal('');
  protected readonly givesUp = signal(false);

  protected readonly isSaving = signal(false);
  protected readonly isTried = signal(false);
  protected readonly problem = computed(() => {
    if (this.rest() < 0) return 'ENTER_AMOUNT_IS_GREATER_THAN_BALANCE';
    if (isBeforeBooks(this.date(), this.office())) return 'DATE_BEFORE_BOOKS';
    if (!this.amount() && !this.used() && !this.givesUp()) return 'PLEASE_ADD_AMOUNT';
    return this.amount() && !this.account() ? 'PLEASE_ADD_CASH_BANK_ACCOUNT' : null;
  });

  constructor() {
    // Somebody else has settled it while the dialog was open.
    effect(() => {
      if (!this.item() && !untracked(this.isSaving)) this.dialog.close();
    });
  }

  /** The account that the money for returned goods came from. */
  private paidWith(): string | undefined {
    const office = this.office();
    const name = returnNames.find((returns) => office.record(returns, this.document.key));
    return name && refundAccount(openDocument(name, office.record(name, this.document.key)!, office), office);
  }

  protected money = (amount: number): string => moneyText(amount, this.office().settings);
  protected plain = (amount: number): string => moneyText(amount, this.office().settings, false, 2, false);

  protected readonly dayText = writtenDay();

  protected use({ record, open }: { record: string; open: number }, isUsed: boolean): void {
    this.chosen.set(new Map(this.takes()).set(record, isUsed ? Math.min(open, this.due()) : 0));
  }

  /** Whoever has entered nothing that was paid means all of it, and has it back by taking the tick away. */
  protected giveUp(isGivenUp: boolean): void {
    this.givesUp.set(isGivenUp);
    if (isGivenUp && !this.rest()) this.typed.set(0);
    else if (!isGivenUp && !this.amount()) this.typed.set(null);
  }

  /** What came back pays first; money for what is still open after it. What was typed for nothing more is paid ahead. */
  protected async setOff(returns: ReturnKindName, { side }: { side: Side }): Promise<void> {
    if (this.isSaving()) return;
    this.isSaving.set(true);
    await this.settling.payWithReturns(returns, this.document, this.office());
    await Promise.allSettled([this.asked.renew()]);
    this.isSaving.set(false);
    // The fields open with the next rendering.
    if (this.item()) afterNextRender(() => this.sum().focus(), { injector: this.injector });
    else if (this.typed() && this.dialog.getState() === MatDialogState.OPEN) this.payElsewhere(side);
    else this.dialog.close();
  }

  /** Where one sum pays for several. What was typed goes along. */
  protected payElsewhere(side: Side): void {
    const typed = { amount: this.typed(), account: this.account(), date: this.date(), note: this.note() };
    const pays = this.item()?.record;
    const queryParams = { party: this.document.party, pays, ...typed, ...backTo(this.location.path()) };
    this.dialog.close();
    void this.router.navigate(['/payments', side, 'add'], { queryParams });
  }

  protected async submit(): Promise<void> {
    this.isTried.set(true);
    const item = this.item();
    if (!item || this.problem() || this.isSaving()) return;
    this.isSaving.set(true);
    const date = this.date();
    const [amount, account] = [this.amount(), this.account()!];
    const advances = [...this.takes()].map(([record, used]) => ({ record, amount: used }));
    const givenUp = this.givesUp() ? this.rest() : 0;
    const saved = await this.books.save('documentPayment', {
      party: this.document.party,
      side: item.side,
      record: item.record,
      advances,
      paid: amount ? { key: this.key, account, amount, date, note: this.note() } : null,
      writeOff: givenUp > 0 ? { date } : null,
    });
    if (saved.status === 200) {
      const isPaid = amount || advances.some((used) => used.amount);
      const textKey = !isPaid ? 'WRITTEN_OFF' : this.isRefund ? 'REFUNDED_NAMED' : 'PAID_NAMED';
      this.notices.success(textKey, true, { number: this.document.number, amount: this.money(givenUp) });
      this.dialog.close();
    } else {
      this.isSaving.set(false);
      this.notices.error(saved.refusal ?? 'PAYMENT_CREATION_FAILED', true, saved.of);
    }
  }
}
