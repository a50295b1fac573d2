import type { Account } from '../../core/accounts/accounts.ts';
import { round2 } from '../../core/money/rounding.ts';
import { sumOf } from '../documents/amounts.ts';
import { advanceLink, advancesOf, keyOfAdvance, returnedOf, type Advance } from '../documents/document-payments.ts';
import { changed, type Office, type Saving } from '../office.ts';
import { openItems, stillOpen, takenBy, type OpenItem, type Settled } from './open-items.ts';
import {
  linkTo,
  paymentLink,
  paymentNumber,
  paymentRecord,
  writeOffRecords,
  type MoneyPaid,
} from './payment-records.ts';
import { receiptsOf } from './receipts.ts';
import { opposite, type Payment, type Side } from '../record-types.ts';
import { allocate, keepLinks } from './settlement.ts';
import { Refused, standOn } from './voucher.ts';

/** A payment of a customer (debit: it is received) or to a supplier, and what it settles. */
export interface ClientPaymentForm extends MoneyPaid {
  /** Its own key; one that is stored is changed. */
  key: string;
  side: Side;
  party: string;
  /** Nothing where nobody has said so: it then pays the oldest documents. */
  settles: readonly Settled[] | null;
  /** What it leaves of one of the documents, and nobody expects any more. */
  givesUp?: Settled;
}

export function partyOf(key: string, office: Office): Account {
  standOn([{ account: key }], office);
  const party = office.account(key);
  if (!party) throw new Refused('PLEASE_SELECT_CUSTOMER');
  return party;
}

/** What can only be done while payments belong to documents: that may have been switched off since the form was opened. */
export function mustLinkPayments(office: Office): void {
  if (!office.linksPayments) throw new Refused('PAYMENT_TRACKING_IS_DISABLED');
}

const linkFor = (item: OpenItem, payment: Payment, amount: number, party: Account, side: Side) => ({
  ...linkTo(item.record, item.transactionLinkType, payment, amount),
  uniqueKeyClientAccountEntity: party.uniqueKeyOfAccount,
  linkType: item.record ? 0 : opposite(side),
});

const nothingLost = { writeOffList: [], paymentLinkList: [] };

/** What was given up before, of the debt as a whole, settles a document first, and is not lost a second time. */
function givingUp(givenUp: number, known: readonly Advance[]) {
  const again = allocate(
    known.filter(({ writeOff }) => writeOff),
    [{ amount: givenUp }],
  ).map(({ source, amount }) => ({ ...source, amount }));
  return { again, lost: round2(givenUp - sumOf(again, ({ amount }) => amount)) };
}

export function clientPaymentRecords(form: ClientPaymentForm, office: Office): Saving {
  const { side } = form;
  const stored = office.row('payment', form.key);
  const party = partyOf(form.party, office);
  // What belongs to another record is changed there.
  if (stored?.transactionType) throw new Refused('PAYMENT_GONE');
  if (!(round2(form.amount) > 0)) throw new Refused('PLEASE_ADD_AMOUNT');
  if (!form.account) throw new Refused('PLEASE_ADD_CASH_BANK_ACCOUNT');
  const links = stored ? office.linksOf([form.key]).of(form.key) : [];
  // While payments are not linked to documents, this one keeps what it had paid for the same party, as far as it reaches.
  const ofParty = links.filter((link) => (link.uniqueKeyClientAccountEntity ?? form.party) === form.party);
  const kept = office.linksPayments ? [] : keepLinks(ofParty, form.amount).kept;
  const items = office.linksPayments ? openItems(party, side, office, links) : [];
  const most = round2(form.amount - (stored ? returnedOf(stored, office, form.party) : 0));
  const oldest = [...takenBy(items, most, null)].map(([record, amount]) => ({ record, amount }));
  const settled = office.linksPayments ? stillOpen(form.settles ?? oldest, items) : [];
  if (round2(sumOf(settled, ({ amount }) => amount)) > Math.max(0, most)) throw new Refused('MORE_THAN_PAID');

  const left = items.map((item) => {
    const paid = settled.find((part) => part.item === item)?.amount ?? 0;
    return { record: item.record, open: round2(item.open - paid), item };
  });
  const [givenUp] = stillOpen(form.givesUp ? [form.givesUp] : [], left);
  const { again, lost } = givingUp(givenUp?.amount ?? 0, givenUp ? advancesOf(party, side, office) : []);

  const present = (item: OpenItem) => links.find((link) => link.uniqueKeyLinkWithAccountEntity === item.record);
  const staying = new Set([...settled.map(({ item }) => present(item)), ...kept].map((link) => link?.uniqueKeyLink));
  const belongs = { party, accountType: stored?.accountType, owner: stored?.otherUniqueKeyFK };
  const paid = { ...form, number: form.number ?? stored?.paymentNo };
  return {
    lists: (numbers) => {
      const payment = paymentRecord(office, side, paymentNumber(paid, side, numbers), paid, belongs, stored);
      const paymentLinkList = settled.map(({ item, amount }) =>
        paymentLink(office, linkFor(item, payment, amount, party, side), present(item)),
      );
      paymentLinkList.push(...kept.filter((link) => !links.includes(link)).map((link) => changed(link)));
      const key = givenUp?.item.record || form.party;
      const before = again.length ? office.linksOf([key]).of(key) : [];
      for (const writeOff of again) {
        paymentLinkList.push(advanceLink(writeOff, { ...givenUp.item.item, party: form.party, side }, before, office));
      }
      const loss = { party: form.party, amount: lost, date: form.date, document: givenUp?.item.record };
      const { writeOffList, paymentLinkList: ofLoss } = lost ? writeOffRecords(loss, office, numbers) : nothingLost;
      const receiptList = receiptsOf(payment, office);
      return { paymentList: [payment], paymentLinkList: [...paymentLinkList, ...ofLoss], receiptList, writeOffList };
    },
    remove: { paymentLinkIdList: links.map((link) => link.uniqueKeyLink).filter((key) => !staying.has(key)) },
  };
}

/** One document that is settled from its row in a list. */
export interface DocumentPaymentForm {
  party: string;
  side: Side;
  record: string;
  /** So much of what the party has paid ahead pays for it first: by payment or, without one, the opening balance. */
  advances: readonly Settled[];
  paid: MoneyPaid | null;
  /** Nobody expects the rest any more. */
  writeOff: { date: number } | null;
}

export function documentPaymentRecords(form: DocumentPaymentForm, office: Office): Saving {
  const { side, record, paid } = form;
  mustLinkPayments(office);
  const party = partyOf(form.party, office);
  const item = openItems(party, side, office).find((row) => row.record === record);
  if (!item) throw new Refused('SETTLED_MEANWHILE');
  const free = advancesOf(party, side, office).map((advance) => ({
    advance,
    record: keyOfAdvance(advance),
    open: advance.amount,
  }));
  const chosen = stillOpen(form.advances, free);
  const due = round2(item.open - sumOf(chosen, (part) => part.amount));
  const amount = round2(paid?.amount ?? 0);
  if (due < 0 || amount > due) throw new Refused('ENTER_AMOUNT_IS_GREATER_THAN_BALANCE');
  if (amount && !paid!.account) throw new Refused('PLEASE_ADD_CASH_BANK_ACCOUNT');
  const givenUp = form.writeOff ? round2(due - amount) : 0;
  if (!chosen.length && !amount && !givenUp) throw new Refused('PLEASE_ADD_AMOUNT');
  const unused = free.map((one) => {
    const taken = chosen.find((part) => part.item === one)?.amount ?? 0;
    return { ...one.advance, amount: round2(one.open - taken) };
  });
  const { again, lost } = givingUp(givenUp, unused);

  return {
    lists: (numbers) => {
      const belongs = { party, accountType: item.accountType, owner: record };
      const payments = amount ? [paymentRecord(office, side, paymentNumber(paid!, side, numbers), paid!, belongs)] : [];
      const settled = { ...item, party: form.party, side };
      const key = record || form.party;
      const present = office.linksOf([key]).of(key);
      const links = [
        ...[...chosen.map((part) => ({ ...part.item.advance, amount: part.amount })), ...again].map((advance) => {
          // An opening balance has paid on the day on which it stood.
          const since = keyOfAdvance(advance) ? undefined : party.accountOpeningBalance!.createDate;
          return advanceLink(advance, settled, present, office, since);
        }),
        ...payments.map((payment) => paymentLink(office, linkFor(item, payment, amount, party, side))),
      ];
      const loss = { party: form.party, amount: lost, date: form.writeOff?.date ?? 0, document: record };
      const { writeOffList, paymentLinkList: ofLoss } = lost ? writeOffRecords(loss, office, numbers) : nothingLost;
      return { writeOffList, paymentList: payments, paymentLinkList: [...links, ...ofLoss] };
    },
    remove: {},
  };
}

/** Customers (debit) or suppliers whose advances are to pay for what is open. */
export interface MappingForm {
  side: Side;
  parties: readonly string[];
}

/** What a party has paid ahead, and what of it finds something to pay for: the oldest comes first on either side. */
export function mappedAdvances(party: Account, side: Side, office: Office) {
  const advances = advancesOf(party, side, office).filter(keyOfAdvance);
  const open = advances.length ? openItems(party, side, office) : [];
  const items = open.map((item) => ({ ...item, amount: item.open }));
  return { items, advances, parts: allocate(advances, items) };
}

export function mappingRecords({ side, parties }: MappingForm, office: Office): Saving {
  mustLinkPayments(office);
  const paymentLinkList = parties.flatMap((key) => {
    const party = partyOf(key, office);
    const { parts } = mappedAdvances(party, side, office);
    return parts.map(({ source, target, amount }) =>
      advanceLink({ ...source, amount }, { ...target, party: key, side }, [], office),
    );
  });
  return { lists: () => ({ paymentLinkList }), remove: {} };
}
