import { entityOfStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { dayOf, dayOfMoment } from '../core/days.ts';
import { round2 } from '../core/rounding.ts';
import type { Tag } from '../core/table.ts';
import { documentKind, type DocumentKindName } from '../records/document-kinds.ts';
import type { Source } from '../records/source.ts';
import type { DocumentRow } from './invoices.ts';
import type { ListKind } from './prepared-list.ts';

export interface OrderRow extends DocumentRow {
  /** Goods that were not delivered yet: "Oak shelf 4 pcs". */
  pending: string;
}

const tags: Record<number, Tag> = {
  1: 'PENDING',
  2: 'PARTIAL',
  3: 'COMPLETED',
  4: 'MANUALLY_COMPLTED',
  5: 'CANCELLED',
};

/** What is still to be delivered of each line, and how the order stands: 1 pending, 2 partly, 3 delivered. */
function deliveryOf(lines: readonly Row[], lineKey: string, quantity: string, mappings: readonly Row[]) {
  const left = lines.map((line) => {
    const delivered = mappings.filter((mapping) => mapping['uniqueOrderLineItemId'] === line[lineKey]);
    return { line, qty: round2(line['qty'] - delivered.reduce((sum, mapping) => sum + mapping[quantity], 0)) };
  });
  const open = left.filter(({ qty }) => qty > 0);
  const hasBegun = mappings.some((mapping) => mapping[quantity] > 0);
  return { open, status: open.length ? (hasBegun ? 2 : 1) : 3 };
}

/** Orders, by the documents that deliver them. */
const orderList = (name: DocumentKindName, deliveredBy: DocumentKindName, partyKey: string): ListKind<OrderRow> => {
  const { store, names, parts, line } = documentKind(name);
  const mapping = documentKind(deliveredBy).mapping!;
  const rowOf = (record: Row, { office, naming }: Source): OrderRow => {
    const key: string = record[entityOfStore(store)!.key];
    const client: string = record[parts.client];
    const party = office.accountOfClient(client);
    const delivery = deliveryOf(record[names.lines] ?? [], line.key, mapping.quantity, naming(key, mapping.store));
    const status = record['orderStatus'] >= 4 ? record['orderStatus'] : delivery.status;
    return {
      key,
      day: dayOf(record['createDate']),
      created: record[names.created] ?? 0,
      modifiedOn: dayOfMoment(record['device_modified_on']),
      party: party?.uniqueKeyOfAccount ?? '',
      accounts: party ? [party.uniqueKeyOfAccount] : [],
      partyName: party?.nameOfAccount ?? '',
      number: record[names.number],
      status,
      tag: tags[status],
      grandTotal: round2(record['amount']),
      balance: 0,
      pending:
        status < 3
          ? delivery.open.map((row) => `${row.line['productName']} ${row.qty} ${row.line['unit']}`).join(', ')
          : '',
      notes: record['notes'] ?? '',
      marks: [],
      isDeletable: true,
    };
  };
  return {
    stores: [store],
    rowOf: (_, record, source) => rowOf(record, source),
    columns: [
      { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
      { field: 'number', titleKey: 'TRANSACTION_NO', kind: 'text', width: 122, weight: 'strong' },
      { field: 'partyName', titleKey: partyKey, kind: 'text' },
      { field: 'pending', titleKey: 'PENDING_QTY', kind: 'text', weight: 'soft' },
      { field: 'tag', titleKey: 'STATUS', kind: 'tag', width: 140 },
      { field: 'grandTotal', titleKey: 'AMT_LABEL', kind: 'money', width: 106, isSummed: true },
      { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
    ],
    alsoSearched: [],
    parts: { '1': ({ status }) => status < 3, '2': ({ status }) => status === 3 || status === 4, '3': () => true },
  };
};

export const saleOrders = orderList('saleOrder', 'sale', 'CUSTOMER');
export const purchaseOrders = orderList('purchaseOrder', 'purchase', 'SUPPLIER');
