import { computed, type Signal } from '@angular/core';
import type { Sums } from '../../../../books/records/source.ts';
import type { StoreName } from '../../../../protocol/entities.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { dayOf } from '../../../../books/core/days/days.ts';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import type { Series } from '../../../../books/core/settings/numbering.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import type { DocumentSettlement, Paying } from '../../../../books/records/documents/document-payments.ts';
import type { Settled } from '../../../../books/records/money/open-items.ts';
import type { ReturnSettlement } from '../../../../books/records/money/set-offs.ts';
import type { Office } from '../../../../books/records/office.ts';
import type { Side } from '../../../../books/records/record-types.ts';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import { writtenDay } from '../../core/services/written-day.ts';
import { firstDate, redated } from '../services/first-date.ts';

/** Something that a customer or supplier pays, open in a form: a document, an asset, an income. */
export abstract class Payable {
  abstract readonly kind: { readonly store: StoreName };
  /** The side on which money moves: debit receives. */
  abstract readonly side: Side;
  abstract readonly isStored: boolean;
  /** Its own day. */
  abstract readonly date: () => number;
  /** Whether money goes back: for goods that came back. */
  readonly isRefunded?: boolean;
  /** The account through which it was paid before that, where that is known. */
  readonly wasPaidWith?: Signal<string | undefined>;
  abstract readonly form: Signal<
    { readonly key: string; readonly setOffs?: readonly Settled[] | null } & Omit<Paying, 'withoutWriteOffs'>
  >;
  abstract readonly figures: Signal<{ readonly total: number }>;
  abstract readonly party: Signal<Account | undefined>;
  /** What is settled when so much is paid now. */
  abstract settledWith(paidNow: readonly MoneyPaid[]): DocumentSettlement & Partial<ReturnSettlement>;
  readonly settlement = computed(() => this.settledWith(this.form().paidNow));
  /** What all vouchers have moved on the party's account. */
  abstract readonly moved: Signal<Sums>;
  abstract readonly office: Signal<Office>;
  /** They stay the same when the books answer, and so does what is written by them. */
  readonly settings: Signal<DeviceSettings> = computed(() => this.office().settings);
  abstract change(changes: Partial<Paying>): void;
  /** The next number of a series, as the save will take it. */
  abstract proposed(series: Series, ahead?: number): string;

  /** What is paid with something new is paid on its day, once that has come; what is paid for it later, today. */
  paidOn(date = this.date()): number {
    const today = firstDate(this.office());
    return this.isStored ? today : Math.min(date, today);
  }

  /** Its payments when it gets another day: they go along, unless the user has said otherwise. */
  protected paidWith(date: number): MoneyPaid[] {
    return this.form().paidNow.map((payment) => redated(payment, this.paidOn(), this.paidOn(date)));
  }

  private readonly dayText = writtenDay();
  /** A record's date as people say it, on demand without the year. */
  day = (stamp: number, isNear = false): string => {
    const day = this.dayText(dayOf(stamp));
    return isNear ? day.replace(/,? \d{4}$/, '') : day;
  };

  /** An amount as the organisation writes it, with its minus. */
  money = (amount: number, withSymbol = false, decimals = 2): string =>
    (amount < 0 ? '−' : '') + moneyText(amount, this.settings(), false, decimals, withSymbol);
}
