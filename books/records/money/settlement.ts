import type { Row } from '../../../protocol/rows.ts';
import { dayOf, today, type Day } from '../../core/days/days.ts';
import { round2 } from '../../core/money/rounding.ts';
import { sumOf } from '../documents/amounts.ts';
import { opposite, type PaymentLink, type Side } from '../record-types.ts';

/** On which side an opening balance stood that a link uses or settles; nothing for links that don't. */
export const openingSideOf = (linkType: number): Side | undefined =>
  linkType === 1 || linkType === 2 ? opposite(linkType) : undefined;

/**
 * Payment links by the records that they name, on either end. Whatever a link names has
 * that much less left: an invoice to be paid, a payment to be used, a return to be set off.
 */
export class Links {
  private readonly byRecord = new Map<string, PaymentLink[]>();

  constructor(links: readonly PaymentLink[]) {
    for (const link of links) {
      this.add(link.uniqueKeyLinkWithAccountEntity, link);
      this.add(link.uniqueKeyFKPaymentEntity, link);
      if (openingSideOf(link.linkType)) this.add(link.uniqueKeyClientAccountEntity, link);
    }
  }

  /** The links that name a record; of an account, those that use its opening balance. */
  of(key: string): readonly PaymentLink[] {
    return this.byRecord.get(key) ?? [];
  }

  /** What is left of a record's amount: open, when it is owed; free, when it was paid. */
  rest(key: string, amount: number): number {
    return Math.max(0, round2(amount - sumOf(this.of(key), (link) => link.amount)));
  }

  private add(key: string, link: PaymentLink): void {
    if (!key) return;
    const present = this.byRecord.get(key);
    if (present) present.push(link);
    else this.byRecord.set(key, [link]);
  }
}

/**
 * Whether a payment pays for a document and for nothing else. Its links tell, not what it was entered with; that counts
 * only where payments are not linked to anything.
 */
export function isOnlyFor(document: string, payment: Row, links: readonly Row[], linksPayments: boolean): boolean {
  const counting = links.filter(({ amount }) => amount !== 0);
  if (!counting.length) return !linksPayments && payment['otherUniqueKeyFK'] === document;
  return counting.every((link) => link['uniqueKeyLinkWithAccountEntity'] === document);
}

export const paymentStatus = { partlyPaid: 1, paid: 2, unpaid: 3, overdue: 4 } as const;

/** The last day on which a document can be paid in time, if it has one. */
export const dueDayOf = ({ dueDateFlag, dueDate }: Row): Day | null =>
  dueDateFlag && dueDate > 0 ? dayOf(dueDate) : null;

/** How a document stands whose amount is still open by so much; without a due day it is never overdue. */
export function statusOf(amount: number, open: number, dueDay: Day | null = null, day = today()): number {
  if (open <= 0) return paymentStatus.paid;
  if (dueDay && dueDay < day) return paymentStatus.overdue;
  return open === round2(amount) ? paymentStatus.unpaid : paymentStatus.partlyPaid;
}

export interface Part<Source, Target> {
  source: Source;
  target: Target;
  amount: number;
}

/** Gives each target, in order, what the sources hold, in order, until either side is used up. */
export function allocate<Source extends { amount: number }, Target extends { amount: number }>(
  sources: readonly Source[],
  targets: readonly Target[],
): Part<Source, Target>[] {
  const parts: Part<Source, Target>[] = [];
  const waiting = sources.values();
  let source: Source | undefined;
  let held = 0;
  for (const target of targets) {
    let open = round2(target.amount);
    while (open > 0) {
      while (held <= 0) {
        source = waiting.next().value;
        if (!source) return parts;
        held = round2(source.amount);
      }
      const amount = Math.min(open, held);
      parts.push({ source: source!, target, amount });
      open = round2(open - amount);
      held = round2(held - amount);
    }
  }
  return parts;
}

/** What remains of the links when only so much may stay linked: the oldest ones first, the last one cut. */
export function keepLinks(
  links: readonly PaymentLink[],
  limit: number,
): { kept: PaymentLink[]; dropped: PaymentLink[] } {
  const oldestFirst = links.toSorted(
    (a, b) => a.deviceCreateDate - b.deviceCreateDate || (a.uniqueKeyLink < b.uniqueKeyLink ? -1 : 1),
  );
  const parts = allocate([{ amount: limit }], oldestFirst);
  const kept = parts.map(({ target, amount }) => (amount === target.amount ? target : { ...target, amount }));
  const keys = new Set(kept.map((link) => link.uniqueKeyLink));
  return { kept, dropped: links.filter((link) => !keys.has(link.uniqueKeyLink)) };
}

export interface Settlement<Advance, Payment> {
  kept: PaymentLink[];
  dropped: PaymentLink[];
  /** Settled earlier. */
  linked: number;
  /** What was linked earlier, too, and is more than the total by now. */
  spare: number;
  fromAdvances: Part<Advance, { amount: number }>[];
  advancesUsed: number;
  fromPayments: Part<Payment, { amount: number }>[];
  /** What of the payments made now settles the document. */
  paymentAgainstAmt: number;
  balance: number;
  /** What of the payments made now stays with the party as an advance. */
  carriedForward: number;
}

/** How a document's total is settled: by what was linked to it earlier, by advances, by payments made now. */
export function settle<Advance extends { amount: number }, Payment extends { amount: number }>(document: {
  total: number;
  writtenOff: number;
  earlier: readonly PaymentLink[];
  advances: readonly Advance[];
  payments: readonly Payment[];
}): Settlement<Advance, Payment> {
  const limit = round2(document.total - document.writtenOff);
  const { kept, dropped } = keepLinks(document.earlier, limit);
  const linked = round2(sumOf(kept, (link) => link.amount));

  const fromAdvances = allocate(document.advances, [{ amount: limit - linked }]);
  const advancesUsed = round2(sumOf(fromAdvances, (part) => part.amount));

  const fromPayments = allocate(document.payments, [{ amount: limit - linked - advancesUsed }]);
  const paymentAgainstAmt = round2(sumOf(fromPayments, (part) => part.amount));

  return {
    kept,
    dropped,
    linked,
    spare: round2(sumOf(document.earlier, (link) => link.amount) - linked),
    fromAdvances,
    advancesUsed,
    fromPayments,
    paymentAgainstAmt,
    balance: round2(limit - linked - advancesUsed - paymentAgainstAmt),
    carriedForward: round2(sumOf(document.payments, ({ amount }) => round2(amount)) - paymentAgainstAmt),
  };
}
