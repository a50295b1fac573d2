import { dayOf } from '../core/days.ts';
import { round2 } from '../core/rounding.ts';
import { sumOf } from './amounts.ts';
import { changed, type Office, type Saving } from './office.ts';
import { linkTo, paymentLink, paymentNumber, paymentRecord, type MoneyPaid } from './payment-records.ts';
import { opposite, type Payment, type PaymentLink, type Side } from './record-types.ts';
import { allocate } from './settlement.ts';
import { Refused } from './voucher.ts';

/** A payment of a customer (debit: it is received) or to a supplier, and what it settles. */
export interface ClientPaymentForm extends MoneyPaid {
  /** The key of the payment that is edited. */
  key?: string;
  side: Side;
  party: string;
  /** In this order until the money is used up. Without a record it is the party's opening balance. */
  settles: readonly { record: string; transactionLinkType: number; amount: number }[];
}

export function clientPaymentRecords(form: ClientPaymentForm, office: Office): Saving {
  const stored = office.row('payment', form.key);
  const party = office.account(form.party);
  if (!party) throw new Refused('PLEASE_SELECT_CUSTOMER');
  const links = stored ? office.linksOf([stored.uniqueKeyPayment]).of(stored.uniqueKeyPayment) : [];
  const parts = office.linksPayments ? allocate([{ amount: form.amount }], form.settles) : [];
  const present = ({ record }: { record: string }) =>
    links.find((link) => link.uniqueKeyLinkWithAccountEntity === record);

  const linksOf = (payment: Payment) =>
    parts.map(({ target, amount }) =>
      paymentLink(
        office,
        {
          ...linkTo(target.record, target.transactionLinkType, payment, amount),
          uniqueKeyClientAccountEntity: form.party,
          linkType: target.record ? 0 : opposite(form.side),
        },
        present(target),
      ),
    );
  const staying = parts.map(({ target }) => present(target));
  return {
    lists: (numbers) => {
      const payment = paymentRecord(
        office,
        form.side,
        paymentNumber(form, form.side, numbers),
        form,
        { party },
        stored,
      );
      return { paymentList: [payment], paymentLinkList: linksOf(payment) };
    },
    remove: { paymentLinkIdList: links.filter((link) => !staying.includes(link)).map((link) => link.uniqueKeyLink) },
  };
}

/** Returned goods that pay for invoices or bills instead of being refunded. */
export interface ReturnSetOff {
  /** The return, its party's account and its side: credit for a sale's, debit for a purchase's. */
  record: string;
  party: string;
  side: Side;
  against: readonly { record: string; voucher: string; amount: number; link?: string }[];
}

const setOffLinks = { 1: { transactionLinkType: 4, linkType: 6 }, 2: { transactionLinkType: 2, linkType: 5 } } as const;

export const returnSetOffs = (form: ReturnSetOff, office: Office): PaymentLink[] =>
  form.against.map(({ record, voucher, amount, link }) => {
    const stored = office.row('paymentLink', link);
    if (stored) return changed(stored, { amount: round2(amount) });
    return paymentLink(office, {
      ...setOffLinks[form.side],
      uniqueKeyLinkWithAccountEntity: form.record,
      uniqueKeyFKPaymentEntity: record,
      uniqueKeyFKLedger: voucher,
      uniqueKeyClientAccountEntity: form.party,
      amount,
    });
  });

const mappedKinds = { 'SALE-PAYMENT-LINK': 1, 'PURCHASE-PAYMENT-LINK': 3, 'EXPENSE-PAYMENT-LINK': 7 } as const;

/** A party's unpaid documents and the payments that are not used up. */
export interface UnusedAdvances {
  paymentLinkType: keyof typeof mappedKinds;
  clientUniqueKeyAccount: string;
  documents: readonly { key: string; balance: number; createDate: number; created: number }[];
  payments: readonly { payment: Payment; advanceAmount: number }[];
}

export interface MappedAdvances extends UnusedAdvances {
  totalInvBalAmt: number;
  totalAdvPaymentAmt: number;
}

/** Sets the advances against the documents, the oldest of them first; answers the links and what is left. */
export function mapAdvances(groups: readonly UnusedAdvances[], office: Office) {
  const links: PaymentLink[] = [];
  /** By payment: a supplier's advances stand with the unpaid purchases and once more with the unpaid expenses. */
  const used = new Map<string, number>();
  const left = groups.map((group): MappedAdvances => {
    const documents = group.documents
      .toSorted((a, b) => dayOf(a.createDate).localeCompare(dayOf(b.createDate)) || a.created - b.created)
      .map((document) => ({ ...document, amount: document.balance }));
    const payments = group.payments.map((advance) => ({
      ...advance,
      amount: round2(advance.advanceAmount - (used.get(advance.payment.uniqueKeyPayment) ?? 0)),
    }));
    const parts = allocate(payments, documents);
    for (const { source, target, amount } of parts) {
      const { uniqueKeyPayment } = source.payment;
      used.set(uniqueKeyPayment, (used.get(uniqueKeyPayment) ?? 0) + amount);
      const ends = linkTo(target.key, mappedKinds[group.paymentLinkType], source.payment, amount);
      links.push(paymentLink(office, { ...ends, uniqueKeyClientAccountEntity: group.clientUniqueKeyAccount }));
    }
    const rest = (amount: number, used: typeof parts) => round2(amount - sumOf(used, (part) => part.amount));
    const open = documents
      .map(({ amount, ...row }) => ({
        ...row,
        balance: rest(
          amount,
          parts.filter(({ target }) => target.key === row.key),
        ),
      }))
      .filter(({ balance }) => balance > 0);
    const free = payments
      .map(({ amount, ...row }) => ({
        ...row,
        advanceAmount: rest(
          amount,
          parts.filter(({ source }) => source.payment === row.payment),
        ),
      }))
      .filter(({ advanceAmount }) => advanceAmount > 0);
    return {
      ...group,
      documents: open,
      payments: free,
      totalInvBalAmt: round2(sumOf(open, ({ balance }) => balance)),
      totalAdvPaymentAmt: round2(sumOf(free, ({ advanceAmount }) => advanceAmount)),
    };
  });
  return { links, left };
}
