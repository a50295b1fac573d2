import { round2 } from '../../../../books/core/money/rounding.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';

/** Money that a customer has handed over on one account. */
export interface Handed extends MoneyPaid {
  key: string;
  /** The amount that pressing the account has entered. It makes room for amounts that are typed elsewhere. */
  pressed?: number;
}

export const total = (payments: readonly MoneyPaid[]): number => round2(sumOf(payments, ({ amount }) => amount));

/** Takes an excess off the payments, beginning with the last one in `order`. */
function lowered(payments: readonly Handed[], excess: number, order: readonly Handed[]): Handed[] {
  let rest = Math.max(0, excess);
  const less = new Map<string, number>();
  for (const { key, amount } of order.toReversed()) {
    less.set(key, Math.min(rest, amount));
    rest = round2(rest - less.get(key)!);
  }
  return payments.map((payment) => ({ ...payment, amount: round2(payment.amount - (less.get(payment.key) ?? 0)) }));
}

/** The payments after an account was pressed: it pays the rest, or nothing if it had paid something. */
export function withPressed(handed: readonly Handed[], account: Handed, rest: number): Handed[] {
  const others = handed.filter(({ key }) => key !== account.key);
  return account.amount || rest <= 0 ? others : [...others, { ...account, amount: rest, pressed: rest }];
}

/** The payments after an amount was typed. Pressed accounts keep what is left of the amount due. */
export function withTyped(handed: readonly Handed[], typed: Handed, due: number): Handed[] {
  const isKnown = handed.some(({ key }) => key === typed.key);
  const all = (isKnown ? handed : [...handed, typed]).map((payment) =>
    payment.key === typed.key ? { ...typed, pressed: 0 } : { ...payment, amount: payment.pressed || payment.amount },
  );
  const pressed = all.filter((payment) => payment.pressed);
  return lowered(all, round2(total(all) - due), pressed);
}

/** The amount that payments should reach. Write-offs cover what earlier payments leave open, but are never paid out. */
export function dueOf(amount: number, earlier: readonly MoneyPaid[], writtenOff: number): number {
  const open = Math.max(0, round2(amount - total(earlier)));
  return round2(amount - Math.min(open, writtenOff));
}

/** The payments without the change, as they are stored. Cash gives change first, then the newest other payment. */
export function withoutChange(
  handed: readonly Handed[],
  change: number,
  isCash: (payment: MoneyPaid) => boolean,
): MoneyPaid[] {
  const order = handed.toSorted((a, b) => +isCash(a) - +isCash(b));
  return lowered(handed, change, order).filter(({ amount }) => amount > 0);
}
