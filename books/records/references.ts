import type { EntityStore, StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { openingSideOf } from './money/settlement.ts';

/** A field that names another record by its key. Keys are never given twice, so nothing more has to be said of it. */
interface Reference {
  store: EntityStore;
  field: string;
  /** Where the field stands in each row of a list of the record. */
  list?: string;
  /** Only in these rows it names anything. */
  counts?: (row: Row) => boolean;
  /** The row cannot stay when the record goes that it names. */
  goes?: true | ((row: Row) => boolean);
}

/**
 * Which record names which: the one table for deletion, dossiers and whatever else has to find what belongs together.
 * Accounts and products are named by vouchers and lines, which the facts know.
 */
export const references: readonly Reference[] = [
  // Whatever a link names has that much less left; of an account, its opening balance.
  { store: 'paymentLink', field: 'uniqueKeyLinkWithAccountEntity', goes: true },
  { store: 'paymentLink', field: 'uniqueKeyFKPaymentEntity', goes: true },
  {
    store: 'paymentLink',
    field: 'uniqueKeyClientAccountEntity',
    counts: ({ linkType }) => !!openingSideOf(linkType),
  },
  // The payment that a record made by itself. What a customer or supplier paid for it stays, as an advance.
  { store: 'payment', field: 'otherUniqueKeyFK', goes: (row) => !row['uniqueKeyClient'] },
  { store: 'writeOff', field: 'uniqueKeyOtherFK', goes: true },
  { store: 'receipt', field: 'uniqueKeyFKPayment', goes: true },
  { store: 'orderSaleMapping', field: 'uniqueKeySales', goes: true },
  { store: 'orderSaleMapping', field: 'uniqueSaleOrderId', goes: true },
  { store: 'orderPurchaseMapping', field: 'uniqueKeyPurchase', goes: true },
  { store: 'orderPurchaseMapping', field: 'uniquePurchaseOrderId', goes: true },
  // The first invoice that was made of it; each names it, too.
  { store: 'estimate', field: 'uniqueFKSales' },
  { store: 'sale', field: 'uniqueFKEstimate' },
  { store: 'saleReturn', field: 'uniqueFKSaleEntity' },
  { store: 'saleReturn', list: 'saleReturnMappingList', field: 'uniqueKeySales' },
  { store: 'purchaseReturn', field: 'uniqueFKPurchaseEntity' },
  { store: 'purchaseReturn', list: 'purchaseReturnMappingList', field: 'uniqueKeyPurchase' },
];

const byStore = Map.groupBy(references, ({ store }) => store as StoreName);
const going = references.filter(({ goes }) => goes);

function keysAt({ field, list, counts }: Reference, row: Row): unknown[] {
  if (counts && !counts(row)) return [];
  return list ? ((row[list] ?? []) as Row[]).map((part) => part[field]) : [row[field]];
}

/** The keys of the records that a record names, and that of its voucher, which it may share. */
export function keysNamedBy(store: StoreName, row: Row): string[] {
  const named = (byStore.get(store) ?? []).flatMap((reference) => keysAt(reference, row));
  const keys = [...named, row['ledgerEntity']?.uniqueKeyLedger];
  return [...new Set(keys.filter((key): key is string => !!key))];
}

export const needsOthers = (store: EntityStore): boolean => going.some((reference) => reference.store === store);

/** The keys of the records without which a row cannot stay. */
export const keysNeededBy = (store: EntityStore, row: Row): string[] =>
  going
    .filter((reference) => reference.store === store && (reference.goes === true || reference.goes!(row)))
    .flatMap((reference) => keysAt(reference, row) as string[])
    .filter((key) => !!key);

/** The rows that cannot stay without a record, by their stores. */
export function rowsWith(
  key: string,
  naming: (store: EntityStore, key: string) => readonly Row[],
): [EntityStore, Row[]][] {
  return going.map((reference) => {
    const rows = naming(reference.store, key).filter((row) => keysAt(reference, row).includes(key));
    return [reference.store, rows.filter((row) => reference.goes === true || reference.goes!(row))];
  });
}
