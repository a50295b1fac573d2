import type { StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { dayNumber, dayOf, dayOfMoment, isWholeDay, stampOf, type Day } from '../core/days.ts';
import { round2 } from '../core/rounding.ts';

/**
 * What a record means for the figures, worked out from it alone. The books keep it beside the record, so that balances,
 * stocks and open amounts are looked up instead of being gathered from all records.
 */

/** One line of a voucher. */
export interface EntryFact {
  account: string;
  day: number;
  /** The voucher's `ledgerType`. */
  kind: number;
  side: number;
  cents: number;
}

const cents = (amount: unknown): number => Math.round(round2(amount as number) * 100);

export function entriesOf({ ledgerEntity: voucher }: Row): EntryFact[] {
  if (!voucher?.uniqueKeyLedger) return [];
  const day = dayNumber(voucher.createDate);
  return (voucher.ledgerDetailList as Row[]).map((line) => ({
    account: line['uniqueKeyAccount'] ?? '',
    day,
    kind: voucher.ledgerType ?? 0,
    side: line['drCrType'],
    cents: cents(line['amount']),
  }));
}

/**
 * Such a payment bears a copy of the other record's voucher. When two devices save both at once, the copy may be
 * older than the record; only the record's own voucher counts, or the ledgers would differ from device to device.
 */
export const bearsCopy = (store: StoreName, row: Row): boolean => store === 'payment' && !!row['transactionType'];

/** On one day documents come first, then losses, then what was counted. */
export const movementOrder = { opening: 0, document: 1, loss: 88, count: 99 } as const;

/** Something that changes a product's stock. */
export interface MovementFact {
  product: string;
  day: number;
  order: number;
  created: number;
  /** What came in, or went out as a negative quantity; of a count, the quantity found. */
  qty: number;
  /** What one unit is worth without taxes and before discounts. */
  rate: number;
  total: number;
  /** The account of the customer or supplier. */
  party: string;
  /** Of goods that a supplier sent or got back: the purchased line. */
  line: string | null;
}

/** The day of a count or loss: that of its stamp, or the local day of its time, however late it was. */
export const dayOfCount = (stamp: number): Day => (isWholeDay(stamp) ? dayOf(stamp) : dayOfMoment(stamp));

function goods(
  row: Row,
  lines: string,
  direction: 1 | -1,
  created: string,
  lineOf: (line: Row) => string | null = () => null,
): MovementFact[] {
  const common = {
    day: dayNumber(row['createDate']),
    order: movementOrder.document,
    created: row[created] ?? 0,
    party: row['uniqueKeyFKAccount'] ?? '',
  };
  return ((row[lines] ?? []) as Row[])
    .filter((line) => line['uniqueKeyFKProduct'])
    .map((line) => ({
      ...common,
      product: line['uniqueKeyFKProduct'],
      qty: direction * line['qty'],
      rate: line['baseRate'] ?? line['rate'],
      total: line['total'],
      line: lineOf(line),
    }));
}

const movements: Partial<Record<StoreName, (row: Row) => MovementFact[]>> = {
  sale: (row) => goods(row, 'saleProductList', -1, 'deviceCreatedDate'),
  saleReturn: (row) => goods(row, 'saleReturnProductList', 1, 'deviceCreatedDate'),
  purchase: (row) =>
    goods(row, 'purchaseProductList', 1, 'deviceCreateDate', (line) => line['uniqueKeyInvoiceProduct'] ?? ''),
  purchaseReturn: (row) => {
    const mappings: Row[] = row['purchaseReturnMappingList'] ?? [];
    const bought = new Map(
      mappings.map((mapping) => [mapping['uniquePurchaseReturnLineItemId'], mapping['uniquePurchaseLineItemId']]),
    );
    return goods(
      row,
      'purchaseReturnProductList',
      -1,
      'deviceCreatedDate',
      (line) => bought.get(line['uniqueKeyPurchaseReturnProduct']) ?? '',
    );
  },
  reconcile: (row) => {
    const isLoss = row['type'] === movementOrder.loss;
    return [
      {
        product: row['uniqueKeyProductEntity'],
        day: dayNumber(stampOf(dayOfCount(row['createdDate']))),
        order: isLoss ? movementOrder.loss : movementOrder.count,
        created: row['createdDate'],
        qty: isLoss ? -row['physicalStock'] : row['physicalStock'],
        rate: 0,
        total: 0,
        party: '',
        line: null,
      },
    ];
  },
  product: (row) =>
    row['openingStockQty']
      ? [
          {
            product: row['uniqueKeyProduct'],
            day: dayNumber(row['createdDate']),
            order: movementOrder.opening,
            created: 0,
            qty: row['openingStockQty'],
            rate: row['openingStockRate'] || 0,
            total: 0,
            party: '',
            line: null,
          },
        ]
      : [],
};

export const movementsOf = (store: StoreName, row: Row): MovementFact[] => movements[store]?.(row) ?? [];

/** Stores whose records are settled by links, and the field that says whose they are. */
const parties: Partial<Record<StoreName, string>> = {
  sale: 'uniqueKeyFKClient',
  saleReturn: 'uniqueKeyFKClient',
  purchase: 'uniqueKeyFKClient',
  purchaseReturn: 'uniqueKeyFKClient',
  payment: 'uniqueKeyClient',
};
export const settledStores = Object.keys(parties) as StoreName[];

/** What a record is worth before any link settles it, and its customer's or supplier's key. */
export const worthOf = (store: StoreName, row: Row): { party: string; cents: number } | null =>
  store in parties ? { party: row[parties[store]!] ?? '', cents: cents(row['amount']) } : null;

/** What a link settles of each record that it names. */
export const settledBy = (store: StoreName, row: Row): number => (store === 'paymentLink' ? cents(row['amount']) : 0);

/** Whether a record's day was written as local time, and is another one elsewhere. */
export const hasLocalDay = ({ createDate, createdDate, ledgerEntity }: Row): boolean =>
  [createDate, createdDate, ledgerEntity?.createDate].some((stamp) => !!stamp && !isWholeDay(stamp));
