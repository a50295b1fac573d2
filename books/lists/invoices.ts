import { entityOfStore } from '../../protocol/entities.ts';
import { dayOf, dayOfMoment, type Day } from '../core/days/days.ts';
import { round2 } from '../core/money/rounding.ts';
import { searchTexts } from '../records/documents/document-fields.ts';
import {
  documentKind,
  returnsOf,
  type DocumentKind,
  type InvoiceKindName,
  type ReturnKindName,
} from '../records/documents/document-kinds.ts';
import { writeOffLink } from '../records/documents/document-payments.ts';
import { hasLeft, returnableOf } from '../records/documents/returned-bill.ts';
import { dueDayOf, paymentStatus, statusOf } from '../records/money/settlement.ts';
import type { Row } from '../../protocol/rows.ts';
import type { Column, Mark, Tag, Wording } from '../core/tables/table.ts';
import type { Source } from '../records/source.ts';
import { nameOf } from './ledger.ts';
import { contactOf } from './parties.ts';
import type { ListKind, ListRow } from './prepared-list.ts';

/** What the rows of all documents show. */
export interface DocumentRow extends ListRow {
  number: string;
  partyName: string;
  /** What it was for, where that says more than who was paid. */
  about?: string;
  shares?: string;
  costs?: string;
  remarks?: string;
  /** How it stands, where anybody can tell. */
  tag?: Tag;
  /** When it should have been paid, once that has passed. */
  overdueSince?: Day;
  grandTotal: number;
  /** What is still open of it. */
  balance: number;
  /** Whether it can be changed in the list's way. */
  isEditable: boolean;
  /** Sold at the till, where it is changed, too. */
  isFromPOSMode?: boolean;
  isReturn?: boolean;
  /** Whether any of its goods, or of its amount, can still come back. */
  isReturnable?: boolean;
}

/** An invoice or a bill, or a return of one: both stand in the same list. */
export interface InvoiceRow extends DocumentRow {
  accountName: string;
  isReturn: boolean;
  /** Whether it has lines, not only an amount. */
  hasLines: boolean;
  isFromPOSMode: boolean;
  /** How the customer or supplier can be reached. */
  contact: string;
  /** What people remember of a document beside its number: the one that the supplier gave it, and what was bought. */
  inside: string;
}

export const paymentTags: Record<number, Tag> = {
  [paymentStatus.partlyPaid]: 'PARTIAL_PAID',
  [paymentStatus.paid]: 'PAID',
  [paymentStatus.unpaid]: 'UNPAID',
  [paymentStatus.overdue]: 'OVERDUE',
};
/**
 * Whoever filters finds it among the paid ones, as on every device; but of what was only written off no money has come.
 */
export function seenTag(tag: Tag | undefined, links: () => readonly Row[]): Tag | undefined {
  const settling = tag === 'PAID' ? links() : [];
  const isGivenUp = settling.length > 0 && settling.every((link) => link['transactionLinkType'] === writeOffLink);
  return isGivenUp ? 'GIVEN_UP' : tag;
}

const returnTags: Record<number, Tag> = {
  [paymentStatus.partlyPaid]: 'RETURN_PARTLY_SETTLED',
  [paymentStatus.paid]: 'RETURN_SETTLED',
  [paymentStatus.unpaid]: 'RETURN_OPEN',
};

const marksOf = (hasLines: boolean, isFromPOSMode: boolean): Mark[] => [
  ...(hasLines ? [] : (['AMOUNT_ONLY'] as const)),
  ...(isFromPOSMode ? (['POINT_OF_SALE'] as const) : []),
];

/** What invoices, bills and their returns show alike. */
function common(kind: DocumentKind, record: Row, { office, restOf }: Source, wording: Wording) {
  const { store, names } = kind;
  const key: string = record[entityOfStore(store)!.key];
  const goodsAccount: string = record[names.goodsAccount!];
  const goods = ((record[names.lines] ?? []) as Row[]).map((line): string => line['productName']);
  const party: string = record['uniqueKeyFKAccount'];
  return {
    key,
    day: dayOf(record['createDate']),
    created: (record['deviceCreatedDate'] ?? record['deviceCreateDate']) as number,
    modifiedOn: dayOfMoment(record['device_modified_on']),
    party,
    accounts: [party, goodsAccount],
    partyName: nameOf(office.account(party), wording),
    accountName: nameOf(office.account(goodsAccount), wording),
    notes: record['notes'] ?? '',
    grandTotal: round2(record['amount']),
    balance: restOf(key),
    contact: contactOf(office.account(party)),
    inside: [...searchTexts(kind, record), ...new Set(goods)].filter(Boolean).join('\n'),
  };
}

function documentRow(name: InvoiceKindName, record: Row, source: Source, wording: Wording): InvoiceRow {
  const kind = documentKind(name);
  const row = common(kind, record, source, wording);
  const dueDay = dueDayOf(record);
  const returns = returnsOf(name)!;
  const isReturned = source.isNamed(row.key, returns);
  // Without tracking nobody can tell what was paid, and the filter knows nothing that is overdue.
  const status = statusOf(row.grandTotal, row.balance, source.office.linksPayments ? dueDay : null);
  return {
    ...row,
    number: record[kind.names.number],
    status,
    ...(source.office.linksPayments && { tag: paymentTags[status] }),
    ...(status === paymentStatus.overdue && { overdueSince: dueDay! }),
    marks: marksOf(record['invoiceGenerated'], record['isFromPOSMode']),
    hasLines: record['invoiceGenerated'],
    isReturn: false,
    isEditable: true,
    isFromPOSMode: !!record['isFromPOSMode'],
    // One against which there are returns cannot go before those.
    isDeletable: !isReturned,
    isReturnable: !isReturned || hasLeft(returnableOf(returns, row.key, source.office)),
  };
}

function returnRow(name: ReturnKindName, record: Row, source: Source, wording: Wording): InvoiceRow {
  const kind = documentKind(name);
  const row = common(kind, record, source, wording);
  const status = statusOf(row.grandTotal, row.balance);
  return {
    ...row,
    number: record[kind.names.number],
    status,
    ...(source.office.linksPayments && { tag: returnTags[status] }),
    // With tracking the status says so.
    marks: [
      ...(source.office.linksPayments ? [] : (['RETURN_OPEN'] as const)),
      ...marksOf(record['invoiceProductAvailable'], false),
    ],
    hasLines: record['invoiceProductAvailable'],
    isReturn: true,
    isEditable: true,
    isTakenOff: true,
    isFromPOSMode: false,
    isDeletable: true,
  };
}

/** What the lists of all documents show alike. */
export const documentColumns = {
  day: { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
  number: { field: 'number', titleKey: 'TRANSACTION_NO', kind: 'text', width: 122, weight: 'strong', isWhole: true },
  amount: { field: 'grandTotal', titleKey: 'AMT_LABEL', kind: 'money', width: 106, isSummed: true },
  due: {
    field: 'balance',
    titleKey: 'DUE',
    kind: 'money',
    width: 94,
    zero: '–',
    needs: 'invoicePaymentTracking',
    isSummed: true,
  },
} as const satisfies Record<string, Column<DocumentRow>>;

const invoiceList = (name: InvoiceKindName, partyKey: string): ListKind<InvoiceRow> => ({
  stores: [name, returnsOf(name)!],
  rowOf: (store, record, source, wording) =>
    store === name ? documentRow(name, record, source, wording) : returnRow(returnsOf(name)!, record, source, wording),
  seen: (row, source) => ({ ...row, tag: seenTag(row.tag, () => source.naming(row.key, 'paymentLink')) }),
  columns: [
    documentColumns.day,
    documentColumns.number,
    { field: 'partyName', titleKey: partyKey, kind: 'text' },
    { field: 'accountName', titleKey: 'ACCOUNT', kind: 'text', weight: 'soft', givesWay: true },
    {
      field: 'tag',
      titleKey: 'STATUS',
      kind: 'tag',
      dayField: 'overdueSince',
      width: 134,
      needs: 'invoicePaymentTracking',
    },
    documentColumns.amount,
    documentColumns.due,
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
  ],
  alsoSearched: ['contact', 'inside'],
  parts: {
    overdue: ({ status }) => status === paymentStatus.overdue,
    returnable: ({ isReturnable }) => !!isReturnable,
    returns: ({ isReturn }) => isReturn,
  },
});

export const sales = invoiceList('sale', 'CUSTOMER');
export const purchases = invoiceList('purchase', 'SUPPLIER');
