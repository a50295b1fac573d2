import type { EntityStore, StoreName } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';
import { dayNumber } from '../../core/days/days.ts';
import { round2 } from '../../core/money/rounding.ts';
import { sumOf } from './amounts.ts';
import { documentKind, documentNames, kindOfStore, type DocumentKind } from './document-kinds.ts';
import { quantity } from '../stock/stock-steps.ts';

/** How an order stands. The last two are decided by hand. */
export const orderStatus = { pending: 1, partlyDelivered: 2, delivered: 3, completedByHand: 4, cancelled: 5 } as const;

const mappingOf = (order: StoreName): DocumentKind['mapping'] =>
  documentNames.map(documentKind).find(({ madeFrom }) => madeFrom?.order === order)?.mapping;

/**
 * What is still to be delivered of each line of an order, less than nothing where there was more, and how it stands, by
 * what has been delivered.
 */
export function deliveryOf(store: EntityStore, order: Row, naming: (store: EntityStore) => readonly Row[]) {
  const { names, line: lineNames } = kindOfStore(store)!;
  const mapping = mappingOf(store);
  const mappings = mapping ? naming(mapping.store) : [];
  const lines = ((order[names.lines] ?? []) as Row[]).map((line) => {
    const delivered = mappings.filter((row) => row['uniqueOrderLineItemId'] === line[lineNames.key]);
    return { line, qty: quantity(line['qty'] - sumOf(delivered, (row) => row[mapping!.quantity])) };
  });
  const open = lines.filter(({ qty }) => qty > 0);
  const hasBegun = mappings.some((row) => row[mapping!.quantity] > 0);
  const { pending, partlyDelivered, delivered, completedByHand } = orderStatus;
  const status: number =
    order['orderStatus'] >= completedByHand
      ? order['orderStatus']
      : open.length
        ? hasBegun
          ? partlyDelivered
          : pending
        : delivered;
  return { lines, open, status };
}

/** The orders that a record delivers something of. */
export const ordersDeliveredBy = (store: StoreName, row: Row): { store: EntityStore; key: string }[] =>
  documentNames.flatMap((name) => {
    const mapping = mappingOf(name);
    return mapping?.store === store && row[mapping.order]
      ? [{ store: documentKind(name).store, key: row[mapping.order] }]
      : [];
  });

/** The orders that a document delivers, and the estimate of which there is no other invoice. */
export const sourcesOf = (document: string, naming: (store: StoreName, key: string) => readonly Row[]) => [
  ...naming('estimate', document)
    .map((row) => ({ store: 'estimate' as const, key: row['uniqueEstimateId'] as string }))
    .filter(({ key }) => naming('sale', key).every((sale) => sale['uniqueKeySales'] === document)),
  ...documentNames.flatMap((name) => {
    const { mapping } = documentKind(name);
    return mapping ? naming(mapping.store, document).flatMap((row) => ordersDeliveredBy(mapping.store, row)) : [];
  }),
];

/** The document with which a record delivers something of an order. */
export function deliveryIn(store: StoreName, row: Row): { store: EntityStore; key: string } | undefined {
  const kind = documentNames.map(documentKind).find(({ mapping }) => mapping?.store === store);
  return kind && { store: kind.store, key: row[kind.mapping!.document] };
}

/** A line of an order: what was ordered, and what of it is still to come, less than nothing where more has come. */
export interface OrderedFact {
  /** The order's number, and when it was made. */
  number: string;
  created: number;
  product: string;
  /** The key of the customer or supplier, not that of the account. */
  party: string;
  ordered: number;
  pending: number;
}

function orderedIn(store: EntityStore, order: Row, { lines }: ReturnType<typeof deliveryOf>): OrderedFact[] {
  const { parts, names } = kindOfStore(store)!;
  return lines
    .filter(({ line }) => line[parts.product])
    .map(({ line, qty: pending }) => ({
      number: order[names.number],
      created: order[names.created],
      product: line[parts.product],
      party: String(order[parts.client] ?? ''),
      ordered: line['qty'],
      pending,
    }));
}

/** What an estimate or an order comes to, on which day, and how it stands; of an order also its lines. */
export function orderFactOf(
  store: EntityStore,
  row: Row,
  naming: (store: EntityStore) => readonly Row[],
  isThere: (key: string) => boolean,
) {
  // Phones tell only in the estimate which invoice was made of it. Without any it is open again.
  const isInvoiced = naming('sale').length > 0 || (row['uniqueFKSales'] && isThere(row['uniqueFKSales']));
  const made = isInvoiced ? orderStatus.delivered : orderStatus.pending;
  const delivery = mappingOf(store) && deliveryOf(store, row, naming);
  return {
    day: dayNumber(row['createDate']) || 0,
    cents: Math.round(round2(row['amount']) * 100),
    status: delivery?.status ?? made,
    lines: delivery ? orderedIn(store, row, delivery) : [],
  };
}
