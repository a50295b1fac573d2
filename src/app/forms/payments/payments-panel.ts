import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  linkedSignal,
  output,
  viewChild,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';
import { IconButton } from '../../core/look/icon-button.ts';
import { pressedKeys } from '../../core/pressed-keys.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { UnreadAmounts } from '../../core/services/unread-amounts.ts';
import { dayOfMoment, stampOf } from '../../../../books/core/days/days.ts';
import { isWalkIn } from '../../../../books/core/accounts/default-accounts.ts';
import { generateUUID } from '../../../../books/core/keys.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import { balanceOf } from '../../../../books/records/money/balances.ts';
import { paymentSeries, type MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import { documentKind } from '../../../../books/records/documents/document-kinds.ts';
import { addressOf } from '../../../../books/records/money/vouchers.ts';
import { credit, opposite, type PaymentLink, type VoucherLine } from '../../../../books/records/record-types.ts';
import { Lookups } from '../lookups.ts';
import { MoneyLeft } from '../money-left.ts';
import { isBeforeBooks } from '../services/first-date.ts';
import { backTo } from '../payments-behind.ts';
import { freeMoneyWords } from './free-money.ts';
import { Payable } from './payable.ts';
import { PaymentEntry } from './payment-entry.ts';
import { UnsavedEntries } from '../unsaved-entries.ts';

/** What was paid for the document, what is paid now, and what is still due. */
@Component({
  selector: 'app-payments-panel',
  imports: [Icon, IconButton, MoneyLeft, PaymentEntry, RouterLink, TranslocoPipe],
  templateUrl: './payments-panel.html',
  styleUrl: './payments-panel.css',
  host: { '(document:keydown)': 'press($event)' },
})
export class PaymentsPanel {
  /** A payment stands: Enter leads on to saving. */
  readonly done = output<void>();

  protected readonly open = inject(Payable);
  private readonly lookups = inject(Lookups);
  private readonly amounts = inject(UnreadAmounts);
  private readonly dialogs = inject(Dialogs);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly entry = viewChild(PaymentEntry);
  private readonly adding = viewChild<ElementRef<HTMLButtonElement>>('adding');

  protected readonly back = backTo(inject(Router).url);
  /** Nobody can be asked for the rest later, or be given it. */
  protected readonly isNameless = computed(() => isWalkIn(this.open.party()));
  protected readonly isTracked = computed(() => this.open.office().linksPayments);
  protected readonly credit = credit;
  protected readonly record = computed(() => this.open.form().key);
  /** The place of the payment that is being changed; behind the last one, a new one. Another record begins without. */
  protected readonly edited = linkedSignal<string, number | null>({ source: this.record, computation: () => null });
  protected readonly payments = computed(() =>
    this.open.form().paidNow.map((payment, place) => ({ ...payment, number: payment.number ?? this.numberAt(place) })),
  );
  private readonly due = computed(() => Math.max(0, this.open.settlement().balance));
  private readonly newPayment = computed<MoneyPaid>(() => ({
    account: this.lookups.moneyBackTo(this.open.wasPaidWith?.()) ?? '',
    amount: this.due(),
    date: this.open.paidOn(),
    note: '',
  }));
  /** What was entered for the payment that is being written. */
  private readonly entered = linkedSignal<unknown, Partial<MoneyPaid>>({
    source: this.edited,
    computation: () => ({}),
  });
  /** Until anything else is entered. */
  protected readonly problem = linkedSignal<unknown, string | null>({ source: this.entered, computation: () => null });
  /** What was entered stays. All else follows the document, and the day the calendar. */
  protected readonly written = computed<MoneyPaid>(() => ({
    ...(this.open.form().paidNow[this.edited()!] ?? this.newPayment()),
    ...this.entered(),
  }));
  /** An amount that stands there counts without its own button, as a line does. */
  private readonly isBegun = computed(
    () =>
      Object.keys(this.entered()).length > 0 ||
      (this.edited() === this.open.form().paidNow.length && this.written().amount > 0),
  );
  /** With the payment that is being written. */
  protected readonly paidNow = computed((): readonly MoneyPaid[] => {
    const [{ paidNow }, place] = [this.open.form(), this.edited()];
    return place === null ? paidNow : paidNow.toSpliced(place, 1, this.written());
  });
  /** What leaves the account of a payment by its day, with what is paid beside it and not saved either. */
  protected takenWith({ account, date }: MoneyPaid): number {
    return sumOf(this.paidNow(), (paid) => (paid.account === account && paid.date <= date ? paid.amount : 0));
  }

  /** What an account then holds is said once for each day. */
  protected isLastFrom({ account, date }: MoneyPaid, place: number): boolean {
    return place === this.paidNow().findLastIndex((paid) => paid.account === account && paid.date === date);
  }

  /** What came back is told like what was delivered. */
  protected readonly words = computed(() =>
    freeMoneyWords(this.open.party(), this.open.isRefunded ? opposite(this.open.side) : this.open.side),
  );

  /** As a save would leave it. */
  readonly settlement = computed(() => this.open.settledWith(this.paidNow()));

  protected readonly earlier = computed(() =>
    this.open.settlement().kept.map((link) => ({ link, ...this.whatPaid(link) })),
  );

  /** What the document needs no more than that stays with its party; of a refund nothing does. */
  protected readonly ahead = computed(() => {
    const { carriedForward, spare } = this.settlement();
    return round2(carriedForward + (this.open.isRefunded ? 0 : spare));
  });

  /** Where payments are not linked to documents, the customer's account as a whole tells what is owed. */
  protected readonly running = computed(() => {
    const party = this.open.party();
    if (!party || this.isTracked()) return null;
    const { amount, side } = balanceOf(party, this.open.moved());
    const stored = this.open.office().record(this.open.kind.store, this.open.form().key);
    const posted: VoucherLine[] = stored?.ledgerEntity.ledgerDetailList ?? [];
    const own = sumOf(posted, (line) =>
      line.uniqueKeyAccount === party.uniqueKeyOfAccount && line.drCrType === this.open.side ? line.amount : 0,
    );
    const before = (side === this.open.side ? amount : -amount) - own;
    const paid = sumOf(this.paidNow(), (payment) => payment.amount);
    // What comes back lowers what its customer owes.
    const sign = this.open.isRefunded ? -1 : 1;
    return { before: round2(sign * before), after: round2(sign * (before + this.open.figures().total - paid)) };
  });

  constructor() {
    inject(UnsavedEntries).watch(this.isBegun);
  }

  focus(): void {
    (this.entry() ?? this.adding()?.nativeElement)?.focus();
  }

  /** Enter has come from the goods. Nobody pays by passing: only a payment that is being written lies on the way. */
  lead(): void {
    if (this.isBegun()) this.focus();
    else this.done.emit();
  }

  /** What stands there is added before anything else is done; an empty payment holds up nothing. */
  finish(): boolean {
    if (!this.isBegun()) return true;
    this.add();
    return this.edited() === null;
  }

  protected nameOf = (account: string) => this.lookups.nameOf(this.open.office().account(account));

  /** Opens the fields for another payment, or leads to the one that is being written. */
  begin(): void {
    if (this.entry()) this.focus();
    else this.edited.set(this.open.form().paidNow.length);
  }

  protected press(event: KeyboardEvent): void {
    if (event.defaultPrevented || pressedKeys(event) !== 'Ctrl+M' || this.dialogs.isCovered()) return;
    event.preventDefault();
    // A payment that comes while the document is being saved would be lost.
    if (!this.dialogs.isSavingForm()) this.begin();
  }

  protected change(changes: Partial<MoneyPaid>): void {
    this.entered.update((entered) => ({ ...entered, ...changes }));
  }

  protected edit(place: number): void {
    if (this.finish()) this.edited.set(place);
  }

  protected add(): void {
    const place = this.edited();
    // Pressed twice, it was added before.
    if (place === null) return;
    const mending = this.amounts.hold(this.host);
    if (mending) return void mending.then((isMended) => isMended && this.add());
    const written = this.written();
    const payment = {
      key: generateUUID('PaymentEntity'),
      ...written,
      number: written.number?.trim() || null,
    };
    this.problem.set(this.problemOf(payment, this.mostBeside(place)));
    if (this.problem()) return;
    this.open.change({ paidNow: this.open.form().paidNow.toSpliced(place, 1, payment) });
    this.edited.set(null);
    this.done.emit();
  }

  protected remove(place: number): void {
    if (!this.finish()) return;
    this.open.change({ paidNow: this.open.form().paidNow.toSpliced(place, 1) });
    this.leave();
  }

  /** The button for another payment is not there until the form has gone. */
  protected leave(): void {
    this.edited.set(null);
    afterNextRender(() => this.focus(), { injector: this.injector });
  }

  protected unlink(link: PaymentLink): void {
    this.open.change({ unlinked: [...this.open.form().unlinked, link.uniqueKeyLink] });
    this.focus();
  }

  protected withoutWriteOffs(): void {
    this.open.change({ withoutWriteOffs: true });
    this.focus();
  }

  /** Numbers are taken when the document is saved; a payment with one of its own leaves the series to the next. */
  protected numberAt(place: number): string {
    const before = this.open.form().paidNow.slice(0, place);
    const ahead = before.filter((payment) => !payment.number).length;
    return this.open.proposed(paymentSeries(this.open.side), ahead);
  }

  private problemOf({ account, amount, date }: MoneyPaid, most: number | null): string | null {
    if (!account) return 'PLEASE_ADD_CASH_BANK_ACCOUNT';
    if (!(amount > 0)) return 'PLEASE_ADD_AMOUNT';
    if (most !== null && amount > most) return 'PAYMENT_MUST_BE_EQUAL_OR_LESS_THEN_BALANCE';
    return isBeforeBooks(date, this.open.office()) ? 'DATE_BEFORE_BOOKS' : null;
  }

  /** Nobody gives back more than there is to give; what customers pay too much stays with them as an advance. */
  private mostBeside(place: number): number | null {
    const { isRefunded, figures, settlement, form } = this.open;
    if (!isRefunded) return null;
    const { linked, writtenOff, setOffs = [] } = settlement();
    const others = sumOf(form().paidNow.toSpliced(place, 1), ({ amount }) => amount);
    // What nobody has chosen to set off gives way; what somebody else has paid meanwhile is not set off any more.
    const chosen = form().setOffs ? sumOf(setOffs, ({ amount }) => amount) : 0;
    return Math.max(0, round2(figures().total - linked - writtenOff - chosen - others));
  }

  /** Where the money came from, an account unless a text says it, and where that can be put right. */
  private whatPaid(link: PaymentLink): {
    textKey?: string;
    account?: string;
    number?: string;
    date: number;
    /** When a return was set against the document. */
    settledOn?: number;
    address?: string;
  } {
    const office = this.open.office();
    const payment = office.row('payment', link.uniqueKeyFKPaymentEntity);
    if (payment) {
      const { uniqueKeyFKAccount: account, paymentNo: number, dateOfPayment: date } = payment;
      return { account, number, date, address: addressOf('payment', payment, office.linksPayments) };
    }
    const settledOn = stampOf(dayOfMoment(link.deviceCreateDate));
    const store = this.open.side === credit ? 'purchaseReturn' : 'saleReturn';
    const returned = office.record(store, link.uniqueKeyLinkWithAccountEntity);
    if (!returned) return { textKey: 'OPENING_BALANCE', date: settledOn };
    const number = returned[documentKind(store).names.number];
    const address = addressOf(store, returned, office.linksPayments);
    return { textKey: 'RETURN_SETTLED', number, date: returned['createDate'], settledOn, address };
  }
}
