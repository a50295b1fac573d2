import { entityOfStore, type EntityStore } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';
import type { Account } from '../../core/accounts/accounts.ts';
import { dayOf, type Day } from '../../core/days/days.ts';
import { round2 } from '../../core/money/rounding.ts';
import { sumOf } from '../documents/amounts.ts';
import { worthOf } from '../facts.ts';
import type { Office } from '../office.ts';
import type { PaymentLink, RecordStore, Side } from '../record-types.ts';
import { payableKinds } from './payable-kinds.ts';
import { allocate, dueDayOf, statusOf } from './settlement.ts';
import { Refused } from './voucher.ts';

/** Something that a customer or supplier has to pay, or to be paid, and what is open of it. */
export interface OpenItem {
  /** The key of the document; empty for the opening balance of the party's account. */
  record: string;
  store: EntityStore;
  number: string;
  day: Day;
  created: number;
  amount: number;
  open: number;
  status: number;
  /** How its payments and their links say what they are for. */
  accountType: number;
  transactionLinkType: number;
}

/** So much of a document, or, without a record, of the party's opening balance. */
export interface Settled {
  record: string;
  amount: number;
}

type Settling = { side: Side; accountType: number; transactionLinkType: number };

/** What a payment settles, and on which side its party then stands: debit for those who owe. */
const settlings: Partial<Record<EntityStore, (row: Row) => Settling | undefined>> = {
  sale: () => payableKinds.sale,
  purchaseReturn: () => payableKinds.purchaseReturn,
  otherIncome: () => payableKinds['other-income'],
  purchase: () => payableKinds.purchase,
  saleReturn: () => payableKinds.saleReturn,
  expense: () => payableKinds.expense,
  capitalTransaction: (row) =>
    Object.values(payableKinds).find((kind) => kind.transactionLinkType === row['capitalTransactionType']),
};
export const settledStores = Object.keys(settlings) as EntityStore[];

const oldestFirst = (a: OpenItem, b: OpenItem): number =>
  Number(!!a.record) - Number(!!b.record) || a.day.localeCompare(b.day) || a.created - b.created;

/**
 * What is open between the business and a customer or supplier, the oldest first: what they owe (debit) or what is owed
 * to them (credit). What the given links settle counts as open again, as for the payment that is being changed. Whoever
 * wants only some kinds of records names their stores; the opening balance is the account's.
 */
export function openItems(
  party: Account,
  side: Side,
  office: Office,
  freed: readonly PaymentLink[] = [],
  stores: readonly EntityStore[] = [...settledStores, 'account'],
): readonly OpenItem[] {
  const without = freed.map((link) => link.uniqueKeyLink);
  // A return names what it is set against on the other end of its link.
  const freedKeys = freed.flatMap((link) => [link.uniqueKeyLinkWithAccountEntity, link.uniqueKeyFKPaymentEntity]);
  const account = party.uniqueKeyOfAccount;
  const keys = [party.clientEntity?.uniqueKeyClient, account].filter((key) => !!key) as string[];
  const opening = party.accountOpeningBalance;

  const wanted = settledStores.filter((store) => stores.includes(store));
  const items = wanted.flatMap((store) => {
    const rows = [
      ...keys.flatMap((key) => office.unsettled(store as RecordStore, key)),
      ...freedKeys.flatMap((key) => office.row(store as RecordStore, key) ?? []),
    ] as unknown as Row[];
    const { key: keyField, number } = entityOfStore(store)!;
    return [...new Map(rows.map((row) => [row[keyField] as string, row])).entries()].flatMap(([record, row]) => {
      const kind = settlings[store]!(row);
      const worth = worthOf(store, row);
      if (kind?.side !== side || !worth || !keys.includes(worth.party)) return [];
      const amount = worth.cents / 100;
      const open = office.linksOf([record], without).rest(record, amount);
      const created = Number(row['deviceCreatedDate'] ?? row['deviceCreateDate'] ?? 0);
      return {
        record,
        store,
        amount,
        open,
        created,
        number: String(row[number!] ?? ''),
        day: dayOf(row['createDate'] ?? row['createdDate']),
        status: statusOf(amount, open, dueDayOf(row)),
        accountType: kind.accountType,
        transactionLinkType: kind.transactionLinkType,
      };
    });
  });
  if (stores.includes('account') && opening?.openingBalance && opening.crDrType === side) {
    const amount = round2(opening.openingBalance);
    const open = office.linksOf([account], without).rest(account, amount);
    items.push({
      record: '',
      store: 'account',
      number: '',
      amount,
      open,
      created: 0,
      accountType: 0,
      transactionLinkType: 0,
      day: dayOf(opening.createDate),
      status: statusOf(amount, open),
    });
  }
  return items.filter(({ open }) => open > 0).sort(oldestFirst);
}

/** The items that are to be settled, or used. Somebody else may have done so since the form was opened. */
export function stillOpen<Item extends Pick<OpenItem, 'record' | 'open'>>(
  settles: readonly Settled[],
  items: readonly Item[],
): { item: Item; amount: number }[] {
  return settles
    .filter(({ amount }) => amount > 0)
    .map(({ record, amount }) => {
      const item = items.find((row) => row.record === record);
      if (!item || round2(amount) > item.open) throw new Refused('SETTLED_MEANWHILE');
      return { item, amount: round2(amount) };
    });
}

/** How much somebody wants to settle of each item, by its record. */
export type Wishes = ReadonlyMap<string, number>;

/**
 * What a payment settles: without wishes the oldest items, as far as the money reaches; otherwise what is wished, and of
 * the item that was typed last only what the others leave.
 */
export function takenBy(
  items: readonly Pick<OpenItem, 'record' | 'open'>[],
  amount: number,
  wishes: Wishes | null,
  last?: string,
): Wishes {
  const wanted = items
    .map((item) => ({
      record: item.record,
      amount: Math.min(item.open, wishes?.get(item.record) ?? (wishes ? 0 : Infinity)),
    }))
    .sort((a, b) => Number(a.record === last) - Number(b.record === last));
  return new Map(allocate([{ amount }], wanted).map((part) => [part.target.record, part.amount]));
}

/** The same with more money: first for what is still open of the items that it settles, then for the oldest others. */
export function takenWithMore(
  items: readonly Pick<OpenItem, 'record' | 'open'>[],
  taken: Wishes,
  more: number,
): Wishes {
  const takes = ({ record }: Pick<OpenItem, 'record'>): number => taken.get(record) ?? 0;
  const rests = items.map((item) => ({ record: item.record, open: round2(item.open - takes(item)) }));
  const added = takenBy([...rests.filter(takes), ...rests.filter((item) => !takes(item))], more, null);
  return new Map([
    ...taken,
    ...[...added].map(([record, amount]) => [record, round2(takes({ record }) + amount)] as const),
  ]);
}

export const sumOfWishes = (wishes: Wishes): number => round2(sumOf(wishes.values(), (amount) => amount));
