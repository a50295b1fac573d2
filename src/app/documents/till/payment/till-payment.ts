import {
  afterNextRender,
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { cash } from '../../../../../books/core/accounts/account-types.ts';
import { isWalkIn, usualMoney } from '../../../../../books/core/accounts/default-accounts.ts';
import { dayOf, stampOf, type Day } from '../../../../../books/core/days/days.ts';
import { round2 } from '../../../../../books/core/money/rounding.ts';
import { sumOf } from '../../../../../books/records/documents/amounts.ts';
import type { MoneyPaid } from '../../../../../books/records/money/payment-records.ts';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { DayInput } from '../../../core/look/day-input.ts';
import { Icon } from '../../../core/look/icon.ts';
import { earliestDay } from '../../../forms/services/first-date.ts';
import { OpenDocument } from '../../editor/open-document.ts';
import { type Given, mayHaveCome, paidInto } from '../paid.ts';
import { TillCustomer } from '../till-customer.ts';
import { TillSale } from '../till-sale.ts';

/** Who buys, when, and into which accounts the money goes. */
@Component({
  selector: 'app-till-payment',
  imports: [AmountInput, DayInput, Icon, TillCustomer, TranslocoPipe],
  templateUrl: './till-payment.html',
  styleUrl: './till-payment.css',
})
export class TillPayment {
  /** Enter leads on to the main button. */
  readonly done = output<void>();

  readonly customer = viewChild(TillCustomer);
  protected readonly open = inject(OpenDocument);
  protected readonly sale = inject(TillSale);
  /** At a counter that is cash. */
  protected readonly usual = computed(() => {
    const accounts = this.open.office().rows('account');
    return usualMoney(accounts.filter(({ accountType }) => accountType === cash)) ?? usualMoney(accounts);
  });
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  /** What came by an account, with what was typed there, and is more than is to be paid. */
  protected readonly tooMuch = signal<Given | null>(null);
  /** What had been paid before more was sold, or before another note came: what is typed beside it comes on top. */
  private readonly before = linkedSignal<readonly MoneyPaid[] | null, readonly MoneyPaid[]>({
    source: () => (!this.tooMuch() && this.sale.isMoreSold() ? this.open.form().paidNow : null),
    computation: (now, last) => now ?? last?.value ?? [],
  });
  /** Mostly a note from the customer's purse: what of it stays, and what goes back. */
  protected readonly offers = computed(() => {
    const typed = this.tooMuch();
    if (!typed) return [];
    const { account, isLate } = typed;
    const [most, came] = [this.sale.mostOf(typed), this.cameInto(account)];
    const note = round2(typed.amount - came);
    return mayHaveCome(note, came, this.sale.storedInto(account), most)
      .map((amount) => ({ account, amount, isLate }))
      .map((given) => ({
        given,
        kept: round2(note - Math.max(0, given.amount - most)),
        change: this.sale.goingBack(given),
      }))
      .filter(({ kept }) => kept > 0);
  });
  /** What the main button does next. Of several offers only who has the money in hand can choose. */
  readonly offer = computed(() => (this.offers().length === 1 ? this.offers()[0] : null));
  protected readonly earliest = earliestDay(this.open.office());
  protected readonly day = computed(() => dayOf(this.open.form().createDate));
  protected readonly paid = computed(() => round2(sumOf(this.open.form().paidNow, ({ amount }) => amount)));
  protected readonly isNameless = computed(() => isWalkIn(this.open.party()));
  /** How a customer with a name can be reached. */
  protected readonly contact = computed(() => {
    const { number, email, businessId, shippingAddress } = this.open.party()?.clientEntity ?? {};
    return [number, email, businessId, shippingAddress].filter(Boolean);
  });

  constructor() {
    afterNextRender(() => this.begin());
    // With what else is sold meanwhile it may be what is to be paid.
    effect(() => {
      const typed = this.tooMuch();
      if (typed && typed.amount <= this.sale.mostInto(typed.account)) {
        untracked(() => this.reckon(typed));
      }
    });
    // What is sold since is paid of the same note: less goes back, and that is agreed to anew.
    const total = computed(() => this.open.figures().total);
    effect(() => {
      total();
      untracked(() => {
        const handed = this.sale.handed();
        const paid = handed && this.sale.paidInto(handed.account);
        if (paid && paid < handed.amount && this.open.settlement().balance) this.reckon(handed);
      });
    });
  }

  /** Where Enter takes what is still to be paid, and nothing off that was paid before. */
  begin(): void {
    if (!this.check()) return;
    if (this.open.settlement().balance) this.next().focus();
    else this.done.emit();
  }

  /** Who types a figure before all is paid says how much comes: mostly a note, on top of those before. */
  leadToAmount(): void {
    if (!this.open.settlement().balance) return;
    if (!this.tooMuch()) this.before.set(this.open.form().paidNow);
    const place = document.activeElement?.closest('.way, .refused') ?? this.first('.usual', '.ways input');
    place.parentElement!.querySelector('input')!.focus();
  }

  /**
   * The way that pays for what was sold since, too; else one by which nothing has come, the usual one before others; where
   * there is none, the amount of the first.
   */
  private next(): HTMLElement {
    return this.first('.goes-on', '.usual[aria-pressed=false]', '[aria-pressed=false]', '.ways input');
  }

  private first = (...places: string[]): HTMLElement =>
    places.map((place) => this.host.querySelector<HTMLElement>(place)).find(Boolean)!;

  /** Answers whether every amount can be taken as it stands; else leads to what can be done with it. */
  check(): boolean {
    if (!this.tooMuch()) return true;
    if (this.offer()) this.done.emit();
    else this.first('.refused .btn', '.way:has(~ .refused)').focus();
    return false;
  }

  /** Answers whether there was an offer to be taken. */
  takeOffer(): boolean {
    const offer = this.offer();
    if (offer) this.takeOpen(offer.given);
    return !!offer;
  }

  protected goOn(): void {
    if (!this.takeOffer() && this.check()) this.done.emit();
  }

  protected setDay(day: Day): void {
    this.sale.change({ createDate: stampOf(day) });
  }

  /** What had come by an account before more was sold, as long as it still counts. */
  protected cameInto(account: string): number {
    const came = paidInto(this.before(), account);
    return came <= this.sale.paidInto(account) ? came : 0;
  }

  /** Whether it pays for what was sold since, too. */
  protected goesOn = (account: string): boolean => !!this.cameInto(account) && this.open.settlement().balance > 0;

  protected typedInto(account: string): number | null {
    const typed = this.tooMuch();
    const amount = typed?.account === account ? typed.amount : this.sale.paidInto(account);
    return round2(amount - this.cameInto(account)) || null;
  }

  protected type(account: string, typed: number): void {
    const before = this.tooMuch();
    // What is sold since changes nothing about how it was meant.
    const isLate = before?.account === account ? before.isLate : !this.sale.mostInto(account);
    this.reckon({ account, amount: round2(this.cameInto(account) + typed), isLate });
    this.sale.agree(!this.tooMuch() && this.open.settlement().balance > 0);
  }

  private reckon(given: Given): void {
    const { account, amount } = given;
    const isTooMuch = amount > this.sale.mostInto(account);
    // What stood there while it was half typed was never paid.
    const paid = isTooMuch ? this.cameInto(account) : amount;
    // Agreed to anew, also where it is the same note.
    this.tooMuch.set(isTooMuch ? given : null);
    if (this.sale.handed()?.account === account) this.sale.handed.set(null);
    this.sale.pay(account, paid);
  }

  /** Of what was given, what is open; all else goes back. */
  protected takeOpen(given: Given): void {
    this.forget();
    this.sale.take(given.account, this.sale.isInstead(given));
    const paid = this.sale.paidInto(given.account);
    if (given.amount < paid) this.sale.pay(given.account, given.amount);
    else if (paid) this.sale.handed.set(given);
    this.sale.agree();
    this.done.emit();
  }

  protected take(account: string): void {
    const typed = this.tooMuch();
    if (typed?.account === account) return this.takeOpen(this.offers()[0]?.given ?? typed);
    const goesOn = this.goesOn(account);
    this.forget();
    if (this.sale.paidInto(account) && !goesOn) this.sale.pay(account, 0);
    else this.sale.take(account);
    this.sale.agree();
    if (!this.open.settlement().balance) this.done.emit();
  }

  private forget(): void {
    this.tooMuch.set(null);
    this.before.set([]);
  }
}
