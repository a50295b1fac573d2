import type { Account } from '../../core/accounts/accounts.ts';
import { isWalkIn } from '../../core/accounts/default-accounts.ts';
import type { NumberTaker } from '../../core/settings/numbering.ts';
import { round2 } from '../../core/money/rounding.ts';
import { getBalanceType } from '../people/accounts.ts';
import { sumOf } from './amounts.ts';
import type { ReturnKindName } from './document-kinds.ts';
import { changed, type Office } from '../office.ts';
import {
  linkTo,
  paymentLink,
  paymentNumber,
  paymentRecord,
  withoutLosses,
  type MoneyPaid,
} from '../money/payment-records.ts';
import { payableKinds, type PayableKind, type PayableKindName } from '../money/payable-kinds.ts';
import { receiptsOf } from '../money/receipts.ts';
import {
  debit,
  opposite,
  type Payment,
  type PaymentLink,
  type Receipt,
  type Side,
  type WriteOff,
} from '../record-types.ts';
import { allocate, isOnlyFor, settle, type Settlement } from '../money/settlement.ts';
import { Refused } from '../money/voucher.ts';

/** What the user has said about the payment of a document. */
export interface Paying {
  /** Paid together with the document. */
  paidNow: readonly MoneyPaid[];
  useAdvances: boolean;
  /** Keys of links that the user has taken off the document. */
  unlinked: readonly string[];
  /** The user gives up the write-offs, because the document is worth less than they are. */
  withoutWriteOffs: boolean;
  /** Keys of payments that were made with the document and never came. */
  withdrawn?: readonly string[];
}

/**
 * What can settle a party's next documents: money that was paid ahead, without a payment the party's opening balance; or
 * what was given up of the debt as a whole, while nobody said of which document.
 */
export interface Advance {
  payment: Payment | null;
  writeOff?: WriteOff;
  amount: number;
}

/** Empty for an opening balance. */
export const keyOfAdvance = ({ payment, writeOff }: Pick<Advance, 'payment' | 'writeOff'>): string =>
  payment?.uniqueKeyPayment ?? writeOff?.uniqueKeyWriteOff ?? '';

export const writeOffLink = 26;

/** Customers pay, and suppliers are paid. Money that goes the other way is given back, and no advance. */
export const goesBack = (party: Account, side: Side): boolean => side !== getBalanceType(party.accountType);

/** A party's free money on either side. What was paid ahead and given back is not there any more. */
function freeMoney(party: Account, office: Office, freed: readonly PaymentLink[] = []): Record<Side, Advance[]> {
  // Payments of expenses and transactions belong to nobody.
  const client = party.clientEntity?.uniqueKeyClient;
  const again = freed.flatMap((link) => office.row('payment', link.uniqueKeyFKPaymentEntity) ?? []);
  const known = client ? [...office.unsettled('payment', client), ...again] : [];
  const payments = [...new Map(known.map((payment) => [payment.uniqueKeyPayment, payment])).values()]
    .filter((payment) => payment.uniqueKeyClient === client && !office.isOlder(payment))
    .sort((a, b) => a.deviceCreateDate - b.deviceCreateDate);

  const links = office.linksOf(
    [party.uniqueKeyOfAccount, ...payments.map((payment) => payment.uniqueKeyPayment)],
    freed.map((link) => link.uniqueKeyLink),
  );
  const opening = party.accountOpeningBalance;
  const freeOn = (way: Side): Advance[] => {
    const ahead = opening?.crDrType === opposite(way) ? opening.openingBalance : 0;
    const paid = payments
      .filter((payment) => payment.crDrType === way)
      .map((payment) => ({ payment, amount: links.rest(payment.uniqueKeyPayment, payment.amount) }));
    // Only what customers owe is given up.
    const givenUp = (way === debit ? office.unsettled('writeOff', party.uniqueKeyOfAccount) : []).map((writeOff) => {
      const { uniqueKeyWriteOff: key, amount } = writeOff;
      return { payment: null, writeOff, amount: office.linksOf([key]).rest(key, amount) };
    });
    return [{ payment: null, amount: links.rest(party.uniqueKeyOfAccount, ahead) }, ...paid, ...givenUp];
  };

  const usual = getBalanceType(party.accountType);
  const [paidAhead, others] = [freeOn(usual), freeOn(opposite(usual))];
  const returned = allocate(
    others.filter(({ payment }) => payment),
    paidAhead,
  );
  const gone = new Map<Advance, number>();
  for (const { source, target, amount } of returned) {
    for (const end of [source, target]) gone.set(end, round2((gone.get(end) ?? 0) + amount));
  }
  const left = (advances: readonly Advance[]) =>
    advances.map((advance) => ({ ...advance, amount: round2(advance.amount - (gone.get(advance) ?? 0)) }));
  return { [usual]: left(paidAhead), [opposite(usual)]: left(others) } as Record<Side, Advance[]>;
}

/**
 * A party's free money on the side of a document: the opening balance first, then the oldest payment. What the user has
 * taken off the document is free again.
 */
export const advancesOf = (party: Account, side: Side, office: Office, freed?: readonly PaymentLink[]): Advance[] =>
  freeMoney(party, office, freed)[side].filter(({ amount }) => amount > 0);

/** What each payment of a party still holds as an advance, if anything, whichever way it went. */
export const advancesByPayment = (party: Account, office: Office): ReadonlyMap<string, number> =>
  new Map(Object.values(freeMoney(party, office)).flatMap((all) => all.map((one) => [keyOfAdvance(one), one.amount])));

/**
 * What of a stored payment went back to whoever had paid it ahead: it pays nothing any more. Where it turns out to be
 * another one's, by the key of that account, all of it pays for them.
 */
export function returnedOf(payment: Payment, office: Office, payer?: string | null): number {
  const { uniqueKeyPayment: key, uniqueKeyClient, crDrType, amount } = payment;
  const party = office.linksPayments ? office.accountOfClient(uniqueKeyClient) : undefined;
  if (!party || goesBack(party, crDrType) || office.isOlder(payment)) return 0;
  if (payer && payer !== party.uniqueKeyOfAccount) return 0;
  return round2(office.linksOf([key]).rest(key, amount) - (advancesByPayment(party, office).get(key) ?? 0));
}

export interface DocumentSettlement extends Settlement<Advance, MoneyPaid> {
  writtenOff: number;
  /** What the party has paid ahead and could be used, whether it is or not. */
  advancesFree: number;
}

/** What was paid together with a document and for nothing else, as it can be entered again: the oldest first. */
export function paidWith(document: string, office: Office): MoneyPaid[] {
  const isUsedUp = (payment: Payment) => {
    const links = office.naming('paymentLink', payment.uniqueKeyPayment);
    const used = round2(sumOf(links, ({ amount }) => amount));
    return isOnlyFor(document, payment, links, office.linksPayments) && (!used || used === payment.amount);
  };
  return office
    .naming('payment', document)
    .filter((payment) => payment.otherUniqueKeyFK === document && !payment.transactionType && isUsedUp(payment))
    .sort((a, b) => a.deviceCreateDate - b.deviceCreateDate)
    .map(enteredPayment);
}

const enteredPayment = (payment: Payment): MoneyPaid => ({
  key: payment.uniqueKeyPayment,
  account: payment.uniqueKeyFKAccount,
  amount: payment.amount,
  date: payment.dateOfPayment,
  note: payment.note ?? '',
  number: payment.paymentNo,
});

/**
 * Payments of a walk-in customer that no longer pay for a document. If the document has a customer by now, they become
 * that customer's advance: nobody else could claim them.
 */
function namelessAdvances(
  { key, party, paidNow, withdrawn = [] }: SettledPayments,
  dropped: readonly PaymentLink[],
  office: Office,
): MoneyPaid[] {
  if (isWalkIn(party)) return [];
  const others = new Set([...withdrawn, ...paidNow.map((payment) => payment.key)]);
  return dropped
    .flatMap((link) => office.row('payment', link.uniqueKeyFKPaymentEntity) ?? [])
    .filter((payment) => !others.has(payment.uniqueKeyPayment))
    .filter((payment) => isWalkIn(office.accountOfClient(payment.uniqueKeyClient)))
    .filter((payment) =>
      isOnlyFor(key, payment, office.naming('paymentLink', payment.uniqueKeyPayment), office.linksPayments),
    )
    .map(enteredPayment);
}

interface SettledPayments {
  key: string;
  party: Account;
  paidNow: readonly MoneyPaid[];
  withdrawn?: readonly string[];
}

/** Of a document that nobody pays. */
export const nothingSettled = (total: number): DocumentSettlement => ({
  ...settle({ total, writtenOff: 0, earlier: [], advances: [], payments: [] }),
  writtenOff: 0,
  advancesFree: 0,
});

/** The links by which a return pays for other documents, the oldest first. */
export function setOffLinksOf(name: ReturnKindName, key: string, office: Office): PaymentLink[] {
  const { linkType } = payableKinds[name].setsOff;
  return office
    .linksOf([key])
    .of(key)
    .filter((link) => link.linkType === linkType)
    .toSorted((a, b) => a.deviceCreateDate - b.deviceCreateDate);
}

/** A document that is settled; `setOff` is what a return pays of other documents. */
export type SettledForm = { key: string; party: Account | undefined; total: number; setOff?: number } & Paying;

/** What of the debt as a whole was given up, and has settled these documents. */
export const lossesOf = (documents: readonly string[], office: Office) =>
  documents.flatMap((key) =>
    office
      .linksOf([key])
      .of(key)
      .flatMap(({ uniqueKeyLink: link, uniqueKeyFKPaymentEntity: given, amount }) => {
        const writeOff = given === key ? undefined : office.row('writeOff', given);
        return writeOff && writeOff.uniqueKeyOtherFK !== key ? [{ writeOff, amount, link }] : [];
      }),
  );

/**
 * What was given up for a document stays only while the user wants it and the document is the same customer's. Of what
 * was given up of the debt as a whole, so much is not lost any more as had settled this.
 */
export function obsoleteWriteOffs(
  { key, party, withoutWriteOffs }: { key: string; party: string | null | undefined; withoutWriteOffs?: boolean },
  office: Office,
) {
  const own = office.naming('writeOff', key);
  const { writeOffList, writeOffIdList } = withoutLosses(withoutWriteOffs ? lossesOf([key], office) : []);
  const gone = own.filter((row) => withoutWriteOffs || row.uniqueKeyClientAccountEntity !== party);
  return { writeOffList, writeOffIdList: [...gone.map((row) => row.uniqueKeyWriteOff), ...writeOffIdList] };
}

/**
 * How a document is settled: what the editor shows, and what the save stores. Links of another party go. Those that are
 * there stay also while payments are not tracked by document, as far as the total reaches.
 */
export function settlementOf(kind: PayableKindName, document: SettledForm, office: Office): DocumentSettlement {
  const { party, total, setOff = 0 } = document;
  const { side, setsOff }: PayableKind = payableKinds[kind];
  const account = party?.uniqueKeyOfAccount;
  /** A link whose party was never written down was made for whoever the document is for. */
  const ofParty = (link: PaymentLink) => (link.uniqueKeyClientAccountEntity ?? account) === account;
  /** What a record had paid by itself goes when somebody else is to be paid. */
  const isOwn = (link: PaymentLink) => !!office.row('payment', link.uniqueKeyFKPaymentEntity)?.transactionType;
  const present = office
    .linksOf([document.key])
    .of(document.key)
    .filter((link) => !setsOff || link.linkType !== setsOff.linkType);
  const writeOffs = document.withoutWriteOffs
    ? []
    : present.filter((link) => link.transactionLinkType === writeOffLink && ofParty(link));
  /** What is entered anew, or never came, counts as it is entered now. */
  const anew = new Set([...document.paidNow.flatMap(({ key }) => key ?? []), ...(document.withdrawn ?? [])]);
  const earlier = present.filter(
    (link) =>
      link.transactionLinkType !== writeOffLink &&
      !anew.has(link.uniqueKeyFKPaymentEntity) &&
      !document.unlinked.includes(link.uniqueKeyLink) &&
      ofParty(link) &&
      !isOwn(link),
  );
  const freed = present.filter((link) => document.unlinked.includes(link.uniqueKeyLink));
  // What comes back is refunded; nobody has paid ahead for it.
  const hasAdvances = party && office.linksPayments && !setsOff;
  const advances = hasAdvances ? advancesOf(party, side, office, freed) : [];
  const writtenOff = round2(sumOf(writeOffs, (link) => link.amount));
  const settlement = settle({
    total,
    writtenOff: round2(writtenOff + setOff),
    earlier,
    advances: document.useAdvances ? advances : [],
    payments: document.paidNow,
  });
  const staying = new Set([...writeOffs, ...settlement.kept].map((link) => link.uniqueKeyLink));
  return {
    ...settlement,
    writtenOff,
    advancesFree: round2(sumOf(advances, ({ amount }) => amount)),
    dropped: present.filter((link) => !staying.has(link.uniqueKeyLink)),
  };
}

/** What an advance pays of a document or, without a record, of an opening balance: a part that it has paid before grows. */
export function advanceLink(
  { payment, writeOff, amount }: Advance,
  document: { record: string; transactionLinkType: number; party: string; side: Side },
  present: readonly PaymentLink[],
  office: Office,
  deviceCreateDate = office.ownMoment(),
): PaymentLink {
  const { record, transactionLinkType, party, side } = document;
  const source = keyOfAdvance({ payment, writeOff });
  const earlier = present.find((link) => (source ? link.uniqueKeyFKPaymentEntity === source : link.linkType === side));
  if (earlier) return changed(earlier, { amount: round2(earlier.amount + amount) });
  const used = payment ?? writeOff;
  const ends = used
    ? {
        ...linkTo(record, writeOff ? writeOffLink : transactionLinkType, used, amount),
        linkType: record ? 0 : opposite(side),
      }
    : { uniqueKeyLinkWithAccountEntity: record, transactionLinkType, linkType: side, amount };
  return paymentLink(office, { uniqueKeyClientAccountEntity: party, deviceCreateDate, ...ends });
}

/** The payments made with a document, and the links that settle it from now on. */
export function settlementRecords(
  kind: PayableKindName,
  document: SettledPayments,
  settlement: DocumentSettlement,
  office: Office,
  numbers: NumberTaker,
): { paymentList: Payment[]; paymentLinkList: PaymentLink[]; receiptList: Receipt[] } {
  const { side, accountType, transactionLinkType, voucherPrefix } = payableKinds[kind];
  const { key, party, paidNow } = document;
  const recordOf = (paid: MoneyPaid) => {
    const belongs = { party, accountType, owner: key, voucherPrefix };
    const stored = office.row('payment', paid.key);
    // Another document may have used the payment since the form was opened.
    if (stored && !isOnlyFor(key, stored, office.naming('paymentLink', paid.key!), office.linksPayments)) {
      throw new Refused('SETTLED_MEANWHILE');
    }
    return paymentRecord(office, side, paymentNumber(paid, side, numbers), paid, belongs, stored);
  };
  const payments = new Map(paidNow.map((paid) => [paid, recordOf(paid)]));
  const paymentList = [...payments.values(), ...namelessAdvances(document, settlement.dropped, office).map(recordOf)];
  const receiptList = paymentList.flatMap((payment) => receiptsOf(payment, office));

  const ofParty = { uniqueKeyClientAccountEntity: party.uniqueKeyOfAccount };
  const kept = new Map(settlement.kept.map((link) => [link.uniqueKeyLink, link]));
  const settled = { record: key, transactionLinkType, party: party.uniqueKeyOfAccount, side };
  const advanceLinks = settlement.fromAdvances.map(({ source, amount }) =>
    advanceLink({ ...source, amount }, settled, settlement.kept, office),
  );
  for (const link of advanceLinks) kept.delete(link.uniqueKeyLink);
  const cut = [...kept.values()].filter(
    (link) => office.row('paymentLink', link.uniqueKeyLink)?.amount !== link.amount,
  );
  // Without tracking nothing new is matched.
  const paidLinks = (office.linksPayments ? settlement.fromPayments : []).map(({ source, amount }) =>
    paymentLink(office, { ...ofParty, ...linkTo(key, transactionLinkType, payments.get(source)!, amount) }),
  );
  const paymentLinkList = [...paidLinks, ...advanceLinks, ...cut.map((link) => changed(link))];
  return { paymentList, paymentLinkList, receiptList };
}
