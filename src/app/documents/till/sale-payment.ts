import { computed, inject, Injectable, signal } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { cash } from '../../../../books/core/accounts/account-types.ts';
import { isWalkIn, usualMoney } from '../../../../books/core/accounts/default-accounts.ts';
import { generateUUID } from '../../../../books/core/keys.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import type { Choice } from '../../../../books/core/tables/choices.ts';
import type { DocumentForm } from '../../../../books/records/documents/document-form.ts';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Lookups } from '../../forms/lookups.ts';
import { firstDate, redated } from '../../forms/services/first-date.ts';
import { OpenDocument } from '../editor/open-document.ts';
import { dueOf, type Handed, total, withoutChange, withPressed, withTyped } from './paid.ts';

/** The payment of a sale at the till. Everything that is shown and stored follows from what was handed over. */
@Injectable()
export class SalePayment {
  private readonly open = inject(OpenDocument);
  private readonly lookups = inject(Lookups);
  private readonly dialogs = inject(Dialogs);
  private readonly texts = inject(TranslocoService);

  /** The payments of a stored sale, as they were when it was opened. */
  private readonly stored = (this.open.start?.paidNow ?? []) as readonly Handed[];
  private readonly handed = signal(this.stored);
  readonly isChanged = computed(() => this.handed() !== this.stored);
  readonly paid = computed(() => total(this.handed()));

  /** How the sale would be settled without this payment, which may be stored already if an answer was lost. */
  readonly others = computed(() =>
    this.open.settledWith([...this.stored, ...this.handed()].map((payment) => ({ ...payment, amount: 0 }))),
  );

  /** The payments of a stored sale that are left. */
  readonly earlier = computed(() => this.handed().filter((payment) => this.isStored(payment)));
  private readonly due = computed(() => {
    const { linked, spare, writtenOff } = this.others();
    return dueOf(Math.max(0, round2(this.open.figures().total - linked - spare)), this.earlier(), writtenOff);
  });
  private readonly rest = computed(() => round2(this.due() - this.paid()));
  readonly stillToPay = computed(() => Math.max(0, this.rest()));
  readonly change = computed(() => Math.max(0, -this.rest()));

  /** The cash and bank accounts, the oldest first. */
  readonly accounts = computed((): readonly Choice[] => {
    const madeOn = ({ key }: Choice) => this.open.office().account(key)?.deviceCreateDate ?? 0;
    return this.lookups.cashAndBank().toSorted((a, b) => madeOn(a) - madeOn(b) || a.name.localeCompare(b.name));
  });
  /** The account that most customers pay with: cash, if there is any. */
  readonly usual = computed(() => {
    const accounts = this.open.office().rows('account');
    return usualMoney(accounts.filter(({ accountType }) => accountType === cash)) ?? usualMoney(accounts);
  });

  /** The text key of the reason why the customer can't be changed, if there is one. */
  readonly partyLock = computed(() => {
    if (this.open.isLocked()) return 'LOCKED_BY_RETURN';
    return this.open.isStored && (this.paid() || this.others().linked) ? 'CUSTOMER_HAS_PAID' : null;
  });

  private isStored = ({ key }: MoneyPaid): boolean => this.stored.some((payment) => payment.key === key);

  nameOf = ({ account, number }: MoneyPaid): string =>
    [this.lookups.nameOf(this.open.office().account(account)), number].filter(Boolean).join(', ');

  private newMoney = (account: string): Handed | undefined =>
    this.handed().find((payment) => payment.account === account && !this.isStored(payment));

  /** The new money on an account. */
  paidInto = (account: string): number => this.newMoney(account)?.amount ?? 0;

  private entryOf = (account: string): Handed =>
    this.newMoney(account) ?? { key: generateUUID('PaymentEntity'), account, amount: 0, date: 0, note: '' };

  press(account: string): void {
    this.handed.update((handed) => withPressed(handed, this.entryOf(account), this.rest()));
  }

  type(account: string, amount: number): void {
    this.correct(this.entryOf(account), amount);
  }

  correct(payment: Handed, amount: number): void {
    this.handed.update((handed) => withTyped(handed, { ...payment, amount }, this.due()));
  }

  remove({ key }: Handed): void {
    this.handed.update((handed) => handed.filter((payment) => payment.key !== key));
  }

  /** Asks once if a customer without a name has not paid everything. Returns whether the sale can be stored. */
  async mayOwe(): Promise<boolean> {
    const { open, texts } = this;
    const rest = this.rest();
    if (!isWalkIn(open.party()) || rest <= 0) return true;
    const agrees = await this.dialogs.ask<boolean>({
      title: texts.translate('NOT_ALL_PAID'),
      body: [texts.translate<string>('NOT_ALL_PAID_TXT', { amount: open.money(rest, true) })],
      buttons: [
        { text: texts.translate('GO_ON_UNPAID'), result: true },
        { text: texts.translate('TAKE_PAYMENT'), result: false, main: true },
      ],
    });
    // More may have been scanned meanwhile.
    return !!agrees && this.rest() === rest;
  }

  /** The payments that were removed, unless other money has replaced them. */
  private removed(): readonly Handed[] {
    const left = this.handed().filter(({ amount }) => amount > 0);
    const isReplaced = left.some((payment) => !this.isStored(payment));
    return isReplaced ? [] : this.stored.filter(({ key }) => !left.some((payment) => payment.key === key));
  }

  /**
   * Asks whether removed payments stay with the customer as an advance. Without a name, or without payment links, they
   * are deleted. Returns null if the question was closed.
   */
  async keepsRemoved(): Promise<boolean | null> {
    const { open, texts } = this;
    const removed = this.removed();
    if (!removed.length || isWalkIn(open.party()) || !open.office().linksPayments) return false;
    const list = removed.map((payment) => [this.nameOf(payment), open.money(payment.amount, true)].join(' · '));
    const keeps = await this.dialogs.ask<boolean>({
      title: texts.translate('PAYMENT_TAKEN_OFF'),
      body: [{ list }, texts.translate<string>('PAYMENT_TAKEN_OFF_TXT')],
      buttons: [
        { text: texts.translate('KEEP_AS_ADVANCE'), result: true },
        { text: texts.translate('DELETE_PAYMENT'), result: false, main: 'danger' },
      ],
    });
    return keeps ?? null;
  }

  /** The form as it is stored: with the payments that are new or were changed. */
  form(keepsRemoved: boolean): DocumentForm {
    const { start, office } = this.open;
    const form = this.open.form();
    const isCash = ({ account }: MoneyPaid) => office().account(account)?.accountType === cash;
    const paid = withoutChange(this.handed(), this.change(), isCash);
    const gone = this.stored.filter(({ key }) => !paid.some((payment) => payment.key === key)).map(({ key }) => key);
    const kept = keepsRemoved ? this.removed().map(({ key }) => key) : [];
    // Money that replaces a payment came on the same day. Payments of the sale's day move with it.
    const day = this.stored.find(({ key }) => gone.includes(key))?.date ?? this.open.paidOn();
    const lastDay = Math.min(form.createDate, firstDate(office()));
    // Another customer takes over the payments that stay.
    const isSameParty = form.party === start!.party;
    const paidNow = paid
      .map((payment) => (this.isStored(payment) ? payment : { ...payment, date: day }))
      .map((payment) => redated(payment, start!.createDate, lastDay))
      .filter((payment) => !isSameParty || !this.stored.some((before) => isSame(before, payment)));
    return {
      ...form,
      paidNow,
      withdrawn: gone.filter((key) => !kept.includes(key)),
      unlinked: office()
        .linksOf([form.key])
        .of(form.key)
        .filter((link) => kept.includes(link.uniqueKeyFKPaymentEntity))
        .map((link) => link.uniqueKeyLink),
    };
  }
}

const isSame = (a: MoneyPaid, b: MoneyPaid): boolean => a.key === b.key && a.amount === b.amount && a.date === b.date;
