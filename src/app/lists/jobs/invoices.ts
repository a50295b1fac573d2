/*
 * Turns the raw invoices or bills of the books, and the returns of them, into rows of one shape
 * for one list. For a whole store at a time, a build first gathers what all rows share: the
 * payment links, the documents that have returns, and today's day. Each record then passes through
 * a function for its sort, which adds its own fields to a common part. The two kinds of list made
 * at the end tie this to columns and to the stores whose change makes the rows anew.
 */
import { entityOfStore } from '../../../../protocol/entities.ts';
import { dayOf, dayOfMoment, today } from '../../core/days.ts';
import { round2 } from '../../core/rounding.ts';
import { invoiceKinds, type InvoiceKind } from '../../records/document-kinds.ts';
import type { Office } from '../../records/office.ts';
import type { RecordStore } from '../../records/record-types.ts';
import { linksIn, paymentStatus, statusOf } from '../../records/settlement.ts';
import type { Row } from '../../store-sync/database.ts';
import type { Mark, Tag, Wording } from '../table.ts';
import { rowsFrom, type ListKind, type ListRow } from './prepared-list.ts';

/** An invoice or a bill, or a return of one: both stand in the same list. */
export interface InvoiceRow extends ListRow {
  number: string;
  partyName: string;
  accountName: string;
  tag: Tag;
  /**
   * Rounded before the balance is worked out from it, so that both start from the same figure.
   */
  grandTotal: number;
  /** What is still open of it. */
  balance: number;
  isReturn: boolean;
  /** Whether it has lines, not only an amount. */
  hasLines: boolean;
  isFromPOSMode: boolean;
  /** How the customer or supplier can be reached. */
  contact: string;
}

/**
 * Holds names of fields, not values: sale and purchase returns have the same structure under
 * different names, so one function can read both.
 */
interface ReturnKind {
  store: 'saleReturn' | 'purchaseReturn';
  key: string;
  number: string;
  goodsAccount: string;
  /** The document that it was made against, of a return without lines. */
  source: string;
  /** Where each returned line says what document it is from, and under which name. */
  mapping: string;
  mappedSource: string;
}

const returnKinds: Record<'sale' | 'purchase', ReturnKind> = {
  sale: {
    store: 'saleReturn',
    key: 'uniqueKeySalesReturn',
    number: 'salesReturnFormatNumber',
    goodsAccount: 'uniqueKeyFKSaleReturnAccountKey',
    source: 'uniqueFKSaleEntity',
    mapping: 'saleReturnMappingList',
    mappedSource: 'uniqueKeySales',
  },
  purchase: {
    store: 'purchaseReturn',
    key: 'uniqueKeyPurchaseReturn',
    number: 'purchaseReturnFormatNumber',
    goodsAccount: 'uniqueKeyFKPurchaseReturnAccountKey',
    source: 'uniqueFKPurchaseEntity',
    mapping: 'purchaseReturnMappingList',
    mappedSource: 'uniqueKeyPurchase',
  },
};

/**
 * The text of a tag is also what a search for a status finds, through the words of the language.
 */
const tags: Record<number, Tag> = {
  [paymentStatus.partlyPaid]: 'PARTIAL_PAID',
  [paymentStatus.paid]: 'PAID',
  [paymentStatus.unpaid]: 'UNPAID',
  [paymentStatus.overdue]: 'OVERDUE',
};
/**
 * Nothing stands here for overdue, because `returnRow` gives `statusOf` no due day that could have
 * passed.
 */
const returnTags: Record<number, Tag> = {
  [paymentStatus.partlyPaid]: 'RETURN_PARTLY_SETTLED',
  [paymentStatus.paid]: 'RETURN_SETTLED',
  [paymentStatus.unpaid]: 'RETURN_OPEN',
};

const marksOf = (hasLines: boolean, isFromPOSMode: boolean): Mark[] => [
  ...(hasLines ? [] : (['AMOUNT_ONLY'] as const)),
  ...(isFromPOSMode ? (['POINT_OF_SALE'] as const) : []),
];

/** The documents against which there are returns: they cannot be deleted before those. */
function returnedDocuments(returns: readonly Row[], kind: ReturnKind): Set<string> {
  // Both ways of naming a source go into one set, so a return with lines from three invoices holds
  // back all three. A missing source only adds undefined, which equals no text key.
  const keys = new Set<string>();
  for (const row of returns) {
    keys.add(row[kind.source]);
    for (const line of row[kind.mapping] ?? []) keys.add(line[kind.mappedSource]);
  }
  return keys;
}

function rowsOf(name: 'sale' | 'purchase', office: Office, { words }: Wording): InvoiceRow[] {
  const documentKind: InvoiceKind = invoiceKinds[name];
  const returnKind = returnKinds[name];
  // The two stores keep their keys under different names, as in `uniqueKeySales` and
  // `uniqueKeyPurchase`.
  const keyField = entityOfStore(name)!.key;
  // Fields are read by names that are known only at run time, so the typed records are viewed as
  // plain rows.
  const records = (store: RecordStore) => office.rows(store) as readonly unknown[] as readonly Row[];
  const links = linksIn(office.rows('paymentLink'));
  const returned = returnedDocuments(records(returnKind.store), returnKind);
  // Read once, so that all rows are judged by the same day. `listFor` compares the day too and
  // makes the list anew after midnight.
  const day = today();
  // Names that the wording knows are translated, such as "Sale Account" to "Sales"; others stay as
  // they were entered. An unknown account gives an empty text instead of losing the row.
  const nameOf = (key: string) => {
    const name = office.account(key)?.nameOfAccount ?? '';
    return words[name] ?? name;
  };

  // An error in here, as from a record without a usable `createDate`, reaches `rowsFrom`, which
  // leaves out that one record.
  const common = (record: Row, key: string, goodsAccount: string) => {
    const client = office.account(record['uniqueKeyFKAccount'])?.clientEntity;
    const grandTotal = round2(record['amount']);
    // The parts of `contact` stand on lines of their own, so that a search does not match the end
    // of one joined to the start of the next.
    return {
      key,
      day: dayOf(record['createDate']),
      created: record[documentKind.created] ?? record['deviceCreatedDate'],
      modifiedOn: dayOfMoment(record['device_modified_on']),
      party: record['uniqueKeyFKAccount'],
      partyName: nameOf(record['uniqueKeyFKAccount']),
      accountName: nameOf(record[goodsAccount]),
      notes: record['notes'] ?? '',
      grandTotal,
      balance: links.rest(key, grandTotal),
      contact: client ? `${client.contactPersonName ?? ''}\n${client.number ?? ''}\n${client.email ?? ''}` : '',
    };
  };
  const documentRow = (record: Row): InvoiceRow => {
    const row = common(record, record[keyField], documentKind.goodsAccount);
    // Needs both the flag and a date above zero; a missing date fails the comparison and gives
    // null. On 20 April an invoice due on the 19th is overdue, one due on the 20th is not.
    const dueDay = record['dueDateFlag'] && record['dueDate'] > 0 ? dayOf(record['dueDate']) : null;
    // Without tracking nobody can tell what was paid, and the filter knows nothing that is overdue.
    const status = statusOf(row.grandTotal, row.balance, office.linksPayments ? dueDay : null, day);
    return {
      ...row,
      number: record[documentKind.number],
      status,
      tag: tags[status],
      marks: marksOf(record['invoiceGenerated'], record['isFromPOSMode']),
      hasLines: record['invoiceGenerated'],
      isReturn: false,
      isFromPOSMode: !!record['isFromPOSMode'],
      isDeletable: !returned.has(row.key),
    };
  };
  const returnRow = (record: Row): InvoiceRow => {
    const row = common(record, record[returnKind.key], returnKind.goodsAccount);
    const status = statusOf(row.grandTotal, row.balance);
    // Without tracking each return gets the mark, whatever its balance, since the status column is
    // hidden then.
    return {
      ...row,
      number: record[returnKind.number],
      status,
      tag: returnTags[status],
      // With tracking the status says so.
      marks: [
        ...(office.linksPayments ? [] : (['RETURN_OPEN'] as const)),
        ...marksOf(record['invoiceProductAvailable'], false),
      ],
      hasLines: record['invoiceProductAvailable'],
      isReturn: true,
      isFromPOSMode: false,
      isDeletable: true,
    };
  };
  // The order here matters little: `PreparedList` sorts by day and time of entry, and only full
  // ties keep it.
  return [...rowsFrom(records(name), documentRow), ...rowsFrom(records(returnKind.store), returnRow)];
}

/**
 * `stores` has to name whatever the rows are made from. A change in a store that is not named
 * would leave the old rows in view, as `account` shows: names and contacts come from there.
 */
const invoiceList = (name: 'sale' | 'purchase', partyKey: string): ListKind<InvoiceRow> => ({
  stores: [name, returnKinds[name].store, 'paymentLink', 'account', 'setting'],
  rowsOf: (office, wording) => rowsOf(name, office, wording),
  columns: [
    { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
    { field: 'number', titleKey: 'TRANSACTION_NO', kind: 'text', width: 122, weight: 'strong' },
    { field: 'partyName', titleKey: partyKey, kind: 'text' },
    { field: 'accountName', titleKey: 'ACCOUNT', kind: 'text', width: 130, weight: 'soft' },
    { field: 'tag', titleKey: 'STATUS', kind: 'tag', width: 118, needsTracking: true },
    { field: 'grandTotal', titleKey: 'AMT_LABEL', kind: 'money', width: 106 },
    { field: 'balance', titleKey: 'DUE', kind: 'money', width: 94, zero: '–', needsTracking: true },
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
  ],
  alsoSearched: ['contact'],
});

export const sales = invoiceList('sale', 'CUSTOMER');
export const purchases = invoiceList('purchase', 'SUPPLIER');
