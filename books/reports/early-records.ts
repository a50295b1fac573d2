/*
 * Lists the records dated before the first day of the books, sorted into headed groups with a
 * total and an address for changing each record. The source names the stores and keys,
 * earlyRecords fetches the records, and every group then picks its own by store and, where a store
 * is shared, by a test on the record. Rows are built by rowOf, which hands counts of stock to
 * atTheShelves and leaves the amount to amountOf.
 */
import { entityOfStore, type StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { addDays, dayOf, type Day } from '../core/days/days.ts';
import { round2 } from '../core/money/rounding.ts';
import { moneyMoved } from '../lists/transactions.ts';
import { documentEditors, editorOf } from '../records/documents/document-editors.ts';
import { documentNames, type DocumentKindName } from '../records/documents/document-kinds.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { dayOfCount, movementOrder } from '../records/facts.ts';
import { voucherOwners } from '../records/money/vouchers.ts';
import { debit, type Voucher } from '../records/record-types.ts';
import type { Source } from '../records/source.ts';

/** A record that is dated before the books begin. */
export interface EarlyRecord {
  /**
   * The key within its store; records of different stores are told apart by their group.
   */
  key: string;
  day: Day;
  /** Its number; of what happened at the shelves, the product. */
  name: string;
  /**
   * In whole currency units rounded to cents, and 0 for what happened at the shelves.
   */
  amount: number;
  /** The address at which it is changed. */
  editor: string;
}
export interface EarlyGroup {
  titleKey: string;
  total: number;
  rows: readonly EarlyRecord[];
}

interface Group {
  titleKey: string;
  store: StoreName;
  /** Tells those apart that share a store. */
  isOne?: (record: Row) => boolean;
}

/**
 * The order here is the order on screen. Entries that share a store need tests that exclude each
 * other, or a record would stand in two groups; the two for reconcile split on movementOrder.loss.
 */
const ordered: readonly Group[] = [
  { titleKey: 'SALE', store: 'sale' },
  { titleKey: 'SALE_RETURN', store: 'saleReturn' },
  { titleKey: 'PURCHASE', store: 'purchase' },
  { titleKey: 'PURCHASE_RETURN', store: 'purchaseReturn' },
  { titleKey: 'RECONCILE', store: 'reconcile', isOne: ({ type }) => type !== movementOrder.loss },
  { titleKey: 'EXPENSE', store: 'expense' },
  { titleKey: 'FUND_TRANSFER', store: 'fundTransfer' },
  { titleKey: 'OTHER_INCOME', store: 'otherIncome' },
  { titleKey: 'CAPITAL_TRANSACTION', store: 'capitalTransaction' },
  { titleKey: 'PAYMENT', store: 'payment' },
  { titleKey: 'INPUT_CREDIT_TAX', store: 'taxTransaction', isOne: (row) => row['taxTransactionType'] === 10 },
  { titleKey: 'TAX_PAYMENT', store: 'taxTransaction', isOne: (row) => row['taxTransactionType'] === 9 },
  { titleKey: 'TAX_PAYMENT_RECEIVE', store: 'taxTransaction', isOne: (row) => row['taxTransactionType'] === 8 },
  { titleKey: 'JOURNAL', store: 'journal' },
  { titleKey: 'SALE_ORDER_TITLE', store: 'saleOrder' },
  { titleKey: 'PURCHASE_ORDER', store: 'purchaseOrder' },
  { titleKey: 'ESTIMATE', store: 'estimate' },
  { titleKey: 'STOCK_LOSS', store: 'reconcile', isOne: ({ type }) => type === movementOrder.loss },
];

/** The kinds in the order in which they are shown; documents that have no place among them stand at the end. */
const groups: readonly Group[] = [
  ...ordered,
  ...documentNames
    .filter((name) => !ordered.some(({ store }) => store === name))
    .map((store) => ({ store, titleKey: entityOfStore(store)!.titleKey! })),
];

/**
 * A product that is not found gives an empty name and no address, since there would be no product
 * page to open.
 */
function atTheShelves(key: string, record: Row, source: Source): EarlyRecord {
  const product: string = record['uniqueKeyProductEntity'];
  const name: string | undefined = source.record('product', product)?.['productName'];
  const editor = name === undefined ? '' : `/inventory/inventory-status?product=${product}&record=${key}`;
  return { key, day: dayOfCount(record['createdDate']), name: name ?? '', amount: 0, editor };
}

/** As its own list says it. */
function amountOf(record: Row): number {
  // The order of the tests matters: a capital transaction has debit lines too, but their sum can
  // differ from the money that moved. Lines of -800 and 1000 on the debit side would give 200
  // where 1000 was moved.
  if (record['amount'] !== undefined) return round2(record['amount']);
  if (record['transactionAmount'] !== undefined) return moneyMoved(record);
  const lines: Voucher['ledgerDetailList'] = record['ledgerEntity']?.ledgerDetailList ?? [];
  // Adds the debit side alone, because both sides together would count the entry twice: debits of
  // 2 and 3 against a credit of 5 give 5. Without any lines the amount is 0.
  return round2(sumOf(lines, ({ drCrType, amount }) => (drCrType === debit ? amount : 0)));
}

function rowOf(store: StoreName, key: string, record: Row, source: Source): EarlyRecord {
  // Must come first, since counts of stock keep their day and name in other fields than the rest.
  if (store === 'reconcile') return atTheShelves(key, record, source);
  const voucher = record['ledgerEntity'];
  // Documents have their own builder of addresses. The other owners give a pattern in which the
  // first colon is replaced by the key; a store with neither ends up with an empty address.
  const editor =
    store in documentEditors
      ? editorOf(store as DocumentKindName, key, !!record['isFromPOSMode'])
      : voucherOwners[store]?.editor?.(record, source.office.linksPayments)?.replace(':', key);
  // The voucher's date goes before the record's own, which serves records without a voucher, such
  // as estimates. The name likewise falls back from the store's own number field to the voucher's
  // number.
  return {
    key,
    day: dayOf(voucher?.createDate ?? record['createDate']),
    name: record[entityOfStore(store)!.number ?? ''] ?? voucher?.transactionNo ?? '',
    amount: amountOf(record),
    editor: editor ?? '',
  };
}

/** What is dated before the books begin, and so left out of lists and reports, kind by kind. */
export function earlyRecords(source: Source): EarlyGroup[] {
  // The day before the first is the last one wanted: books that begin on 2026-04-01 list up to
  // 2026-03-31. Keys whose record is not found drop out here.
  const found = source.recordedUntil(addDays(source.firstDay, -1)).flatMap(([store, key]) => {
    const record = source.record(store, key);
    return record ? [{ store, key, record }] : [];
  });
  return groups.flatMap(({ titleKey, store, isOne = () => true }) => {
    // Rows of the same day compare as 0 and so keep the order in which they were found.
    const rows = found
      .filter((one) => one.store === store && isOne(one.record))
      .map(({ key, record }) => rowOf(store, key, record, source))
      .sort((a, b) => (a.day < b.day ? -1 : Number(a.day > b.day)));
    // A group without rows gives an empty list, which flatMap removes, so no bare headings appear.
    // The total adds the rounded amounts of the rows and therefore agrees with what is shown.
    return rows.length ? [{ titleKey, rows, total: round2(sumOf(rows, ({ amount }) => amount)) }] : [];
  });
}
