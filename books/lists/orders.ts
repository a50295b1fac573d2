import { entityOfStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { dayOf, dayOfMoment } from '../core/days.ts';
import { round2 } from '../core/rounding.ts';
import type { Tag } from '../core/table.ts';
import { deliveryOf } from '../records/documents/deliveries.ts';
import { documentKind, type DocumentKindName } from '../records/documents/document-kinds.ts';
import type { Source } from '../records/source.ts';
import type { DocumentRow } from './invoices.ts';
import type { ListKind } from './prepared-list.ts';

export interface OrderRow extends DocumentRow {
  /** Goods that were not delivered yet: "4 pcs Oak shelf". */
  pending: string;
}

const tags: Record<number, Tag> = {
  1: 'PENDING',
  2: 'PARTIAL',
  3: 'COMPLETED',
  4: 'MANUALLY_COMPLTED',
  5: 'CANCELLED',
};

/** Orders, by the documents that deliver them. */
const orderList = (name: DocumentKindName, partyKey: string): ListKind<OrderRow> => {
  const { store, names, parts } = documentKind(name);
  const rowOf = (record: Row, { office, naming }: Source): OrderRow => {
    const key: string = record[entityOfStore(store)!.key];
    const client: string = record[parts.client];
    const party = office.accountOfClient(client);
    const { open, status } = deliveryOf(store, record, (mappings) => naming(key, mappings));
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
      isEditable: true,
      pending:
        status < 3
          ? open.map(({ qty, line }) => [qty, line['unit'], line['productName']].filter(Boolean).join(' ')).join(', ')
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
      { field: 'number', titleKey: 'TRANSACTION_NO', kind: 'text', width: 122, weight: 'strong', isWhole: true },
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

export const saleOrders = orderList('saleOrder', 'CUSTOMER');
export const purchaseOrders = orderList('purchaseOrder', 'SUPPLIER');
