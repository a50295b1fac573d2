import { round2 } from '../../../../books/core/money/rounding.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';

/** What somebody has given by one way of paying. */
export interface Given {
  account: string;
  amount: number;
  /** It was typed when all was to come by other ways already. */
  isLate?: boolean;
}

const total = (payments: readonly MoneyPaid[]) => round2(sumOf(payments, ({ amount }) => amount));

/** Payments without what is too much of them: the last one loses first, and one of which nothing is left goes. */
export function lowered(payments: readonly MoneyPaid[], excess: number): MoneyPaid[] {
  let rest = excess;
  return payments
    .toReversed()
    .map((payment) => {
      const less = Math.min(rest, payment.amount);
      rest = round2(rest - less);
      return less ? { ...payment, amount: round2(payment.amount - less) } : payment;
    })
    .filter(({ amount }) => amount > 0)
    .reverse();
}

export const paidInto = (payments: readonly MoneyPaid[], account: string): number =>
  total(payments.filter((payment) => payment.account === account));

/**
 * The payments when so much is paid into the account of one of them, in the order of the accounts. A sale may have been
 * paid into it more than once: then the newest payment takes the difference.
 */
export function withPaid(
  payments: readonly MoneyPaid[],
  paid: MoneyPaid,
  accounts: readonly { key: string }[],
): MoneyPaid[] {
  const places = new Map(accounts.map(({ key }, place) => [key, place]));
  const placeOf = ({ account }: MoneyPaid) => places.get(account) ?? accounts.length;
  const [into, others] = [true, false].map((isInto) =>
    payments.filter(({ account }) => (account === paid.account) === isInto),
  );
  const more = round2(paid.amount - total(into));
  const last = into.at(-1);
  const changed =
    more < 0
      ? lowered(into, -more)
      : last
        ? [...into.slice(0, -1), { ...last, amount: round2(last.amount + more) }]
        : paid.amount > 0
          ? [paid]
          : [];
  return [...others, ...changed].sort((a, b) => placeOf(a) - placeOf(b));
}

/** What of the payments of a stored sale is to be stored anew, and which of them are there no more. */
export function changedPaid(
  before: readonly MoneyPaid[],
  now: readonly MoneyPaid[],
): { paidNow: MoneyPaid[]; gone: string[] } {
  const known = new Map(before.map((payment) => [payment.key!, payment]));
  const staying = new Set(now.map(({ key }) => key));
  return {
    paidNow: now.filter((payment) => JSON.stringify(known.get(payment.key!)) !== JSON.stringify(payment)),
    gone: [...known.keys()].filter((key) => !staying.has(key)),
  };
}

/**
 * The payments of a stored sale that are there no more, and that nothing paid since has taken the place of, not even in
 * part: of money that came another way nobody has paid any ahead.
 */
export function unreplaced(before: readonly MoneyPaid[], now: readonly MoneyPaid[]): MoneyPaid[] {
  const earlier = new Map(before.map(({ key, amount }) => [key, amount]));
  let paidSince = sumOf(now, ({ key, amount }) => Math.max(0, amount - ((key && earlier.get(key)) || 0)));
  const staying = new Set(now.map(({ key }) => key));
  return before
    .filter(({ key }) => !staying.has(key))
    .filter(({ amount }) => {
      const isReplaced = paidSince > 0;
      paidSince = round2(paidSince - amount);
      return !isReplaced;
    });
}

/** What was said of how a sale is paid, and what of it is kept: a cheaper sale needs less. */
export interface SalePayments {
  agreed: readonly MoneyPaid[];
  kept: readonly MoneyPaid[];
}

export const paidAnew = (
  { agreed, kept }: SalePayments,
  paid: MoneyPaid,
  accounts: readonly { key: string }[],
): SalePayments => ({ agreed: withPaid(agreed, paid, accounts), kept: withPaid(kept, paid, accounts) });

/** When so much is to be paid for the sale by now. What was given up of it goes before any money that has come. */
export const keptOf = ({ agreed }: SalePayments, due: number, givenUp = 0): SalePayments => ({
  agreed,
  kept: lowered(agreed, Math.max(0, round2(total(agreed) - due - givenUp))),
});

/**
 * What goes back to a customer who has paid all that is due: what came beyond that. For a stored sale that is what had
 * been paid before, by whichever way, but for payments that somebody has taken off; a note says by itself how much came
 * that way.
 */
export function goingBack(
  before: readonly MoneyPaid[],
  agreed: readonly MoneyPaid[],
  due: number,
  handed: Given | null,
): number {
  const others = agreed.filter(({ account }) => account !== handed?.account);
  const came = handed ? handed.amount + total(others) : total(before) - total(unreplaced(before, agreed));
  return Math.max(0, round2(came - due));
}

/**
 * What may have come in all by one way when a note is typed beside what counts as paid there, the likelier first. The way
 * may have been pressed before any money was there: a note of more than that can be all that came, beside what is sure.
 */
export function mayHaveCome(note: number, counted: number, sure: number, due: number): number[] {
  const onTop = round2(counted + note);
  const alone = round2(sure + note);
  if (counted <= sure || alone <= counted) return [onTop];
  return alone < due ? [onTop, alone] : [alone, onTop];
}
