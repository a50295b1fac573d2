import {
  afterNextRender,
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { cash } from '../../../../../books/core/accounts/account-types.ts';
import { usualMoney } from '../../../../../books/core/accounts/default-accounts.ts';
import { dayOf, stampOf, type Day } from '../../../../../books/core/days/days.ts';
import { round2 } from '../../../../../books/core/money/rounding.ts';
import { sumOf } from '../../../../../books/records/documents/amounts.ts';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { DayInput } from '../../../core/look/day-input.ts';
import { Icon } from '../../../core/look/icon.ts';
import { earliestDay } from '../../../forms/services/first-date.ts';
import { OpenDocument } from '../../editor/open-document.ts';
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
  /** Enter leads on to the next customer. */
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

  /** What was typed for an account and is more than is still to be paid. */
  protected readonly tooMuch = signal<{ account: string; amount: number } | null>(null);
  /** With what somebody wanted to go on already. */
  private refused: object | null = null;
  /** Mostly a note from the customer's purse: what of it stays, and what goes back. */
  protected readonly parts = computed(() => {
    const typed = this.tooMuch();
    if (!typed) return null;
    const most = this.sale.mostInto(typed.account);
    return { kept: this.open.money(most), change: this.open.money(round2(typed.amount - most)) };
  });
  protected readonly earliest = earliestDay(this.open.office());
  protected readonly day = computed(() => dayOf(this.open.form().createDate));
  protected readonly paid = computed(() => round2(sumOf(this.open.form().paidNow, ({ amount }) => amount)));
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
        untracked(() => this.type(typed.account, typed.amount));
      }
    });
    // What is sold since is paid of the same note: less goes back, and that is agreed to anew.
    const total = computed(() => this.open.figures().total);
    effect(() => {
      total();
      untracked(() => {
        const handed = this.sale.handed();
        const paid = handed && this.sale.paidInto(handed.account);
        if (paid && paid < handed.amount && this.open.settlement().balance) this.type(handed.account, handed.amount);
      });
    });
  }

  /** Where Enter takes what is still to be paid, and nothing off that was paid before. */
  begin(): void {
    if (!this.check()) return;
    if (this.open.settlement().balance) this.next().focus();
    else this.done.emit();
  }

  /** Who types a figure before all is paid says how much comes. */
  leadToAmount(): void {
    if (!this.open.settlement().balance) return;
    const place = document.activeElement?.closest('.way, .refused') ?? this.next();
    place.parentElement!.querySelector('input')!.focus();
  }

  /** A way by which nothing has come, the usual one before others; where there is none, the amount of the first. */
  private next(): HTMLElement {
    const places = ['.usual[aria-pressed=false]', '[aria-pressed=false]', '.ways input'];
    return places.map((place) => this.host.querySelector<HTMLElement>(place)).find(Boolean)!;
  }

  /** Answers whether every amount can be taken as it stands. Whoever goes on once more takes what is open of it. */
  check(): boolean {
    const typed = this.tooMuch();
    if (!typed) return true;
    if (this.refused === typed) this.takeOpen();
    else this.host.querySelector<HTMLElement>('.refused .btn')?.focus();
    this.refused = typed;
    return false;
  }

  protected goOn(): void {
    if (this.check()) this.done.emit();
  }

  protected setDay(day: Day): void {
    this.sale.change({ createDate: stampOf(day) });
  }

  protected type(account: string, amount: number): void {
    const isTooMuch = amount > this.sale.mostInto(account);
    this.tooMuch.set(isTooMuch ? { account, amount } : null);
    if (this.sale.handed()?.account === account) this.sale.handed.set(null);
    // What stood there while it was half typed was never paid.
    this.sale.pay(account, isTooMuch ? 0 : amount);
  }

  /** Of what was typed, what is open; all else goes back. */
  protected takeOpen(): void {
    const typed = this.tooMuch()!;
    const most = this.sale.mostInto(typed.account);
    this.tooMuch.set(null);
    if (most) this.sale.handed.set(typed);
    this.sale.pay(typed.account, most);
    this.done.emit();
  }

  protected take(account: string): void {
    const typed = this.tooMuch();
    this.tooMuch.set(null);
    if (this.sale.paidInto(account)) return this.sale.pay(account, 0);
    if (typed?.account === account) this.sale.handed.set(typed);
    this.sale.take(account);
    if (!this.open.settlement().balance) this.done.emit();
  }
}
