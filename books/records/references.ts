import { entityOfStore, type EntityStore, type StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { readJson } from '../core/json-text.ts';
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
 * Accounts and products are named in too many places for a table: `thingsNamedBy` finds them.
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

/** Accounts, customers, suppliers and products: phones name them in more fields than are read here. */
const namesThing = /unique.*(account|client|product)/i;
/** These are the keys of lines, or name documents and categories. */
const namesOther = /(LinkWithAccountEntity|InvoiceProduct|ReturnProduct|ProductCategory)$/;
const fields = new Map<string, boolean>();

function isThing(field: string): boolean {
  let known = fields.get(field);
  if (known === undefined) fields.set(field, (known = namesThing.test(field) && !namesOther.test(field)));
  return known;
}

function gather(value: unknown, field: string, things: Set<string>): void {
  if (typeof value === 'string') {
    if (isThing(field)) things.add(value);
    // Some fields hold JSON as a text.
    else if (value.startsWith('[{') || value.startsWith('{')) gather(readJson(value), field, things);
  } else if (Array.isArray(value)) {
    for (const part of value) gather(part, field, things);
  } else if (value && typeof value === 'object') {
    for (const name in value) gather((value as Row)[name], name, things);
  }
}

/** The keys of the accounts, customers, suppliers and products that a record names, wherever they stand in it. */
export function thingsNamedBy(store: StoreName, row: Row): Set<string> {
  const things = new Set<string>();
  const entity = entityOfStore(store);
  if (!entity) return things;
  gather(row, '', things);
  for (const none of ['', row[entity.key]]) things.delete(none);
  return things;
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
