import { entityOfStore, type EntityStore } from '../../../protocol/entities.ts';
import type { Row } from './database.ts';
import type { KeyLists } from './local-books.ts';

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
const ownPayment: Dependents = { store: 'payment', by: 'otherUniqueKeyFK', only: (row) => !row.uniqueKeyClient };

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

type RowsOf = (store: EntityStore) => readonly Row[];

const keysOf = (store: EntityStore, rows: readonly Row[]): string[] =>
  rows.map((row) => row[entityOfStore(store)!.key]);

/** Whether a payment that belongs to another record takes it along. */
type TakesOwner = (owner: Row, payment: Row) => boolean;

function ownersOf(payments: ReadonlySet<string>, rowsOf: RowsOf, takesOwner: TakesOwner): [EntityStore, string[]][] {
  const owned = rowsOf('payment').filter((row) => row.transactionType && payments.has(row.uniqueKeyPayment));
  if (!owned.length) return [];
  const byOwner = new Map(owned.map((payment) => [payment.otherUniqueKeyFK, payment]));
  return ownersOfPayments.map((store) => {
    const { key } = entityOfStore(store)!;
    const owners = rowsOf(store).filter((row) => byOwner.has(row[key]) && takesOwner(row, byOwner.get(row[key])!));
    return [store, keysOf(store, owners)];
  });
}

/** The records with everything that only exists because of them, as one deletion. */
export function deletionOf(
  records: readonly (readonly [EntityStore, readonly string[]])[],
  rowsOf: RowsOf,
  takesOwner: TakesOwner = () => true,
): KeyLists {
  const gone = new Map<EntityStore, Set<string>>();
  const waiting = [...records];
  for (const [from, named] of waiting) {
    const known = gone.get(from) ?? new Set();
    const fresh = new Set(named.filter((key) => !known.has(key)));
    if (!fresh.size) continue;
    gone.set(from, new Set([...known, ...fresh]));
    for (const { store: other, by, only } of dependents[from] ?? []) {
      const rows = rowsOf(other).filter((row) => fresh.has(row[by]) && (!only || only(row)));
      waiting.push([other, keysOf(other, rows)]);
    }
    if (from === 'payment') waiting.push(...ownersOf(fresh, rowsOf, takesOwner));
  }
  return Object.fromEntries([...gone].map(([from, all]) => [entityOfStore(from)!.entityId, [...all]]));
}
