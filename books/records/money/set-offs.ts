import type { EntityStore, StoreName } from '../../../protocol/entities.ts';
import type { Account } from '../../core/accounts/accounts.ts';
import { isWalkIn } from '../../core/accounts/default-accounts.ts';
import { round2 } from '../../core/money/rounding.ts';
import { sumOf } from '../documents/amounts.ts';
import { returnNames, type ReturnKindName } from '../documents/document-kinds.ts';
import {
  paidWith,
  setOffLinksOf,
  settlementOf,
  type DocumentSettlement,
  type SettledForm,
} from '../documents/document-payments.ts';
import { returnedDocuments, type Returning } from '../documents/returned-bill.ts';
import { paidBack } from '../documents/returned-lines.ts';
import { changed, type Office, type Saving } from '../office.ts';
import { opposite, type PaymentLink, type Side } from '../record-types.ts';
import { mustLinkPayments, partyOf } from './client-payments.ts';
import { openItems, stillOpen, type OpenItem, type Settled } from './open-items.ts';
import { payableKinds } from './payable-kinds.ts';
import { paymentLink } from './payment-records.ts';
import { allocate } from './settlement.ts';
import { Refused } from './voucher.ts';

/** Returned goods that pay for invoices or bills instead of being refunded. */
export interface SetOffForm {
  /** The return. */
  record: string;
  against: readonly Settled[];
}

/** So much of an open invoice or bill is paid by a return. */
export interface SetOff {
  item: OpenItem;
  amount: number;
}

/** What a return can be set against, the oldest first; what it pays of them now counts as open. */
export function setOffItems(name: ReturnKindName, key: string, party: Account, office: Office): readonly OpenItem[] {
  const { side, setsOff } = payableKinds[name];
  const present = setOffLinksOf(name, key, office);
  return openItems(party, opposite(side), office, present, [setsOff.against]);
}

/** The kind of return that can pay for documents of a kind. */
export const returnsFor = (against: StoreName): ReturnKindName | undefined =>
  returnNames.find((returns) => payableKinds[returns].setsOff.against === against);

/** What came back of documents of a kind and was not refunded: it can pay for others of them, the oldest first. */
export function openReturns(against: StoreName, party: Account, office: Office): readonly OpenItem[] {
  const name = returnsFor(against);
  return name && !isWalkIn(party) ? openItems(party, payableKinds[name].side, office, [], [name]) : [];
}

/** What a stored return can be set against, what it is set against now, and how much of it there is for that. */
export function setOffsOf(record: string, office: Office) {
  const name: ReturnKindName = office.row('saleReturn', record) ? 'saleReturn' : 'purchaseReturn';
  const returned = office.row(name, record);
  const party = office.account(returned?.uniqueKeyFKAccount);
  if (!returned || !party) throw new Refused('SOMETHING_WENT_WRONG');
  const present = setOffLinksOf(name, record, office);
  const without = present.map((link) => link.uniqueKeyLink);
  return {
    name,
    party,
    present,
    free: office.linksOf([record], without).rest(record, returned.amount),
    items: setOffItems(name, record, party, office),
  };
}

/** That so much of a return pays for a document; a part that it has paid before changes. */
function setOffLink(name: ReturnKindName, key: string, party: Account, { item, amount }: SetOff, office: Office) {
  const { transactionLinkType, setsOff } = payableKinds[name];
  const stored = setOffLinksOf(name, key, office).find((link) => link.uniqueKeyFKPaymentEntity === item.record);
  if (stored) return changed(stored, { amount });
  return paymentLink(office, {
    transactionLinkType,
    linkType: setsOff.linkType,
    amount,
    uniqueKeyLinkWithAccountEntity: key,
    uniqueKeyFKPaymentEntity: item.record,
    uniqueKeyFKLedger: office.row(setsOff.against, item.record)!.ledgerEntity.uniqueKeyLedger,
    uniqueKeyClientAccountEntity: party.uniqueKeyOfAccount,
  });
}

/** The links by which a return pays for these documents from now on, and for no others. */
export function setOffLinks(
  name: ReturnKindName,
  { key, party }: { key: string; party: Account },
  setOffs: readonly SetOff[],
  office: Office,
): { paymentLinkList: PaymentLink[]; gone: string[] } {
  const present = setOffLinksOf(name, key, office);
  const paymentLinkList = setOffs.map((setOff) => setOffLink(name, key, party, setOff, office));
  const staying = new Set(paymentLinkList.map((link) => link.uniqueKeyLink));
  return { paymentLinkList, gone: present.map((link) => link.uniqueKeyLink).filter((link) => !staying.has(link)) };
}

/** The return is set against these documents from now on, and against no others. */
export function setOffRecords({ record, against }: SetOffForm, office: Office): Saving {
  mustLinkPayments(office);
  const { name, party, free, items } = setOffsOf(record, office);
  const settled = stillOpen(against, items);
  if (round2(sumOf(settled, ({ amount }) => amount)) > free) throw new Refused('MORE_THAN_RETURNED');
  const { paymentLinkList, gone } = setOffLinks(name, { key: record, party }, settled, office);
  return { lists: () => ({ paymentLinkList }), remove: { paymentLinkIdList: gone } };
}

/** All that somebody has returned and not got back pays for what is open of them. */
export interface AllSetOffForm {
  party: string;
  name: ReturnKindName;
  /** The one document that is paid; else all that are open. */
  record?: string;
}

/** The oldest return pays first, and the oldest document is paid first. */
export function allSetOffRecords({ party: key, name, record }: AllSetOffForm, office: Office): Saving {
  mustLinkPayments(office);
  const party = partyOf(key, office);
  const { side, setsOff } = payableKinds[name];
  const openIn = (way: Side, store: EntityStore) =>
    openItems(party, way, office, [], [store]).map((item) => ({ item, amount: item.open }));
  const open = openIn(opposite(side), setsOff.against).filter(({ item }) => !record || item.record === record);
  const parts = allocate(openIn(side, name), open);
  if (!parts.length) throw new Refused('NOTHING_IS_OPEN');
  const paymentLinkList = parts.map(({ source, target: { item }, amount }) => {
    const returned = source.item.record;
    const before = setOffLinksOf(name, returned, office).find((link) => link.uniqueKeyFKPaymentEntity === item.record);
    return setOffLink(name, returned, party, { item, amount: round2(amount + (before?.amount ?? 0)) }, office);
  });
  return { lists: () => ({ paymentLinkList }), remove: {} };
}

/** The account that the money for returned goods came from: a refund goes back there. */
export const refundAccount = (form: Pick<Returning, 'lines' | 'returned'>, office: Office): string | undefined =>
  returnedDocuments(form)
    .flatMap((document) => paidWith(document, office))
    .at(-1)?.account;

export interface ReturnSettlement extends DocumentSettlement {
  /** What the return could pay for. */
  items: readonly OpenItem[];
  setOffs: readonly SetOff[];
}

/**
 * How a return is settled. What somebody has set it against counts first, the oldest wish before the others; where
 * nobody has said so, what refunds leave goes to the documents that it takes back from, to each its part, then to the
 * oldest open ones; of somebody without a name these are others'. Without tracking it stays as it is.
 */
export function returnSettlement(
  name: ReturnKindName,
  document: Omit<SettledForm, 'setOff'> &
    Pick<Returning, 'lines' | 'returned' | 'givenBack'> & { setOffs?: readonly Settled[] | null },
  office: Office,
): ReturnSettlement {
  const { key, party, total } = document;
  const present = setOffLinksOf(name, key, office);
  const wishes = office.linksPayments
    ? document.setOffs
    : present.map((link) => ({ record: link.uniqueKeyFKPaymentEntity, amount: link.amount }));
  const items = party && (office.linksPayments || present.length) ? setOffItems(name, key, party, office) : [];
  const refunded = settlementOf(name, document, office);
  const { givenBack } = document;
  const broughtBack = ({ record, open }: OpenItem) =>
    Math.min(open, paidBack(givenBack?.[record] ?? 0, givenBack, total));
  const own = returnedDocuments(document);
  const isOwn = ({ record }: OpenItem) => own.includes(record);
  const usual = isWalkIn(party) ? items.filter(isOwn) : items;
  const wanted = wishes
    ? wishes.flatMap(({ record, amount }) => {
        const item = items.find((one) => one.record === record);
        return item ? [{ item, amount: Math.min(amount, item.open) }] : [];
      })
    : [
        ...usual.map((item) => ({ item, amount: broughtBack(item) })),
        ...usual
          .toSorted((a, b) => Number(isOwn(b)) - Number(isOwn(a)))
          .map((item) => ({ item, amount: round2(item.open - broughtBack(item)) })),
      ];
  const free = wishes ? round2(total - refunded.writtenOff) : refunded.balance;
  const paid = Map.groupBy(allocate([{ amount: free }], wanted), ({ target }) => target.item);
  const setOffs = [...paid].map(([item, parts]) => ({ item, amount: round2(sumOf(parts, ({ amount }) => amount)) }));
  const setOff = round2(sumOf(setOffs, ({ amount }) => amount));
  return { ...settlementOf(name, { ...document, setOff }, office), items: office.linksPayments ? items : [], setOffs };
}
