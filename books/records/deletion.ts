import { entityOfStore, type EntityStore } from '../../protocol/entities.ts';
import type { KeyLists, Row } from '../../protocol/rows.ts';
import type { ReadableBooks } from './office.ts';

/** Rows of a store that cannot stay when the record that they name in `by` goes. */
interface Dependents {
  store: EntityStore;
  by: string;
  only?: (row: Row) => boolean;
}

const links: Dependents[] = [
  { store: 'paymentLink', by: 'uniqueKeyLinkWithAccountEntity' },
  { store: 'paymentLink', by: 'uniqueKeyFKPaymentEntity' },
];
const writeOffs: Dependents = { store: 'writeOff', by: 'uniqueKeyOtherFK' };
/** The payment that a record made by itself. What a customer or supplier paid for it stays, as an advance. */
const ownPayment: Dependents = { store: 'payment', by: 'otherUniqueKeyFK', only: (row) => !row['uniqueKeyClient'] };

const dependents: Partial<Record<EntityStore, Dependents[]>> = {
  sale: [...links, writeOffs, { store: 'orderSaleMapping', by: 'uniqueKeySales' }],
  purchase: [...links, writeOffs, { store: 'orderPurchaseMapping', by: 'uniqueKeyPurchase' }],
  saleReturn: [...links, writeOffs],
  purchaseReturn: [...links, writeOffs],
  expense: [...links, ownPayment],
  capitalTransaction: [...links, ownPayment],
  otherIncome: [...links, ownPayment],
  taxTransaction: [...links, ownPayment],
  payment: [...links, { store: 'receipt', by: 'uniqueKeyFKPayment' }],
  writeOff: links,
  saleOrder: [{ store: 'orderSaleMapping', by: 'uniqueSaleOrderId' }],
};

const ownersOfPayments: EntityStore[] = ['capitalTransaction', 'otherIncome', 'taxTransaction', 'expense'];

type Books = Pick<ReadableBooks, 'row' | 'naming'>;

/** Whether a payment that belongs to another record takes it along. */
type TakesOwner = (owner: Row, payment: Row) => boolean;

function ownerOf(key: string, books: Books, takesOwner: TakesOwner): [EntityStore, string[]][] {
  const payment = books.row('payment', key);
  if (!payment?.['transactionType']) return [];
  return ownersOfPayments.map((store) => {
    const owner = books.row(store, payment['otherUniqueKeyFK']);
    return [store, owner && takesOwner(owner, payment) ? [payment['otherUniqueKeyFK']] : []];
  });
}

/** The records with everything that only exists because of them, as one deletion. */
export function deletionOf(
  records: readonly (readonly [EntityStore, readonly string[]])[],
  books: Books,
  takesOwner: TakesOwner = () => true,
): KeyLists {
  const gone = new Map<EntityStore, Set<string>>();
  const waiting = [...records];
  for (const [from, named] of waiting) {
    const known = gone.get(from) ?? new Set();
    const fresh = [...new Set(named)].filter((key) => !known.has(key));
    if (!fresh.length) continue;
    gone.set(from, new Set([...known, ...fresh]));
    for (const key of fresh) {
      for (const { store: other, by, only } of dependents[from] ?? []) {
        const rows = books.naming(other, key).filter((row) => row[by] === key && (!only || only(row)));
        waiting.push([other, rows.map((row) => row[entityOfStore(other)!.key])]);
      }
      if (from === 'payment') waiting.push(...ownerOf(key, books, takesOwner));
    }
  }
  return Object.fromEntries([...gone].map(([from, all]) => [entityOfStore(from)!.entityId, [...all]]));
}
