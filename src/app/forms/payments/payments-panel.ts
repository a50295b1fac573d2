import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';
import { IconButton } from '../../core/look/icon-button.ts';
import { dayOfMoment, stampOf } from '../../../../books/core/days/days.ts';
import { generateUUID } from '../../../../books/core/keys.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import { balanceOf } from '../../../../books/records/money/balances.ts';
import { paymentSeries, type MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import { documentKind } from '../../../../books/records/documents/document-kinds.ts';
import { addressOf } from '../../../../books/records/money/vouchers.ts';
import { credit, type PaymentLink, type VoucherLine } from '../../../../books/records/record-types.ts';
import { isWalkIn, Lookups } from '../lookups.ts';
import { backTo } from '../payments-behind.ts';
import { Payable } from './payable.ts';
import { PaymentEntry } from './payment-entry.ts';
import { UnsavedEntries } from '../unsaved-entries.ts';

/** What was paid for the document, what is paid now, and what is still due. */
@Component({
  selector: 'app-payments-panel',
  imports: [Icon, IconButton, PaymentEntry, RouterLink, TranslocoPipe],
  templateUrl: './payments-panel.html',
  styleUrl: './payments-panel.css',
})
export class PaymentsPanel {
  /** A payment stands: Enter leads on to saving. */
  readonly done = output<void>();

  protected readonly open = inject(Payable);
  private readonly lookups = inject(Lookups);
  private readonly injector = inject(Injector);
  private readonly entry = viewChild(PaymentEntry);
  private readonly adding = viewChild<ElementRef<HTMLButtonElement>>('adding');

  protected readonly back = backTo(inject(Router).url);
  /** Nobody can be asked for the rest later, or be given it. */
  protected readonly isNameless = computed(() => isWalkIn(this.open.party()));
  protected readonly isTracked = computed(() => this.open.office().linksPayments);
  /** The place of the payment that is being changed; behind the last one, a new one. */
  protected readonly edited = signal<number | null>(null);
  /** Until the button for a payment is left: the next Enter may only be on its way to the end of the form. */
  protected isLedTo = false;
  /** Whether somebody chose to add the payment that is proposed. */
  private isAskedFor = false;
  protected readonly payments = computed(() =>
    this.open.form().paidNow.map((payment, place) => ({ ...payment, number: payment.number ?? this.numberAt(place) })),
  );
  protected readonly newPayment = computed<MoneyPaid>(() => ({
    account: this.wayBack() ?? this.lookups.usualMoney() ?? '',
    amount: Math.max(0, this.open.settlement().balance),
    date: this.open.paidOn(),
    note: '',
  }));
  /** What the form of a payment begins with. */
  protected readonly start = computed(() => this.open.form().paidNow[this.edited()!] ?? this.newPayment());

  /** Whoever has paid in cash gets cash back. */
  private readonly wayBack = computed(
    () => this.lookups.cashAndBank().find(({ key }) => key === this.open.wasPaidWith?.())?.key,
  );

  protected readonly earlier = computed(() =>
    this.open.settlement().kept.map((link) => ({ link, ...this.whatPaid(link) })),
  );

  /** What the document needs no more than that stays with its party; of a refund nothing does. */
  protected readonly ahead = computed(() => {
    const { carriedForward, spare } = this.open.settlement();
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
    const paid = sumOf(this.open.form().paidNow, (payment) => payment.amount);
    // What comes back lowers what its customer owes.
    const sign = this.open.isRefunded ? -1 : 1;
    return { before: round2(sign * before), after: round2(sign * (before + this.open.figures().total - paid)) };
  });

  constructor() {
    inject(UnsavedEntries).watch(() => this.isAccepted());
  }

  /** Whether a save takes the payment that is proposed. */
  private isAccepted(): boolean {
    return this.isAskedFor && this.edited() === this.payments().length && this.newPayment().amount > 0;
  }

  focus(): void {
    (this.entry() ?? this.adding()?.nativeElement)?.focus();
  }

  /** Enter has come here from the goods. */
  lead(): void {
    this.focus();
    this.isLedTo = !this.entry();
  }

  /**
   * What was typed for a payment counts without its own button, as a line does, and so does what is proposed to somebody
   * who has asked for it. It is no entry of those who only came past, and holds up no save.
   */
  finish(): boolean {
    const entry = this.entry();
    if (!entry || !(entry.isTyped() || this.isAccepted())) return true;
    entry.add();
    return this.edited() === null;
  }

  protected nameOf = (account: string) => this.lookups.nameOf(this.open.office().account(account));

  protected begin(isAskedFor = true): void {
    this.isAskedFor = isAskedFor;
    this.isLedTo = false;
    this.edited.set(this.open.form().paidNow.length);
  }

  /** What is being typed for another payment is added first. */
  private isFree(): boolean {
    return !this.entry()?.isTyped() || this.finish();
  }

  protected edit(place: number): void {
    if (this.isFree()) this.edited.set(place);
  }

  protected keep(payment: MoneyPaid): void {
    const paidNow = [...this.open.form().paidNow];
    paidNow[this.edited()!] = {
      key: generateUUID('PaymentEntity'),
      ...payment,
      number: payment.number?.trim() || null,
    };
    this.open.change({ paidNow });
    this.edited.set(null);
    this.done.emit();
  }

  protected remove(place: number): void {
    if (!this.isFree()) return;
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

  /** Nobody gives back more than there is to give; what customers pay too much stays with them as an advance. */
  protected mostBeside(place: number): number | null {
    const { isRefunded, figures, settlement, form } = this.open;
    if (!isRefunded) return null;
    const { linked, writtenOff } = settlement();
    const others = sumOf(form().paidNow.toSpliced(place, 1), ({ amount }) => amount);
    const setOffs = sumOf(form().setOffs ?? [], ({ amount }) => amount);
    return Math.max(0, round2(figures().total - linked - writtenOff - setOffs - others));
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
