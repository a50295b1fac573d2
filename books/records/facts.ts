import { keyColumn, type StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { dayNumber, dayOf, dayOfMoment, isWholeDay, stampOf, type Day } from '../core/days/days.ts';
import { moneyKindOf, moneyKinds } from '../core/money/money-kinds.ts';
import { round2 } from '../core/money/rounding.ts';
import { billLines } from './documents/bill-lines.ts';
import { kindOfStore } from './documents/document-kinds.ts';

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

/** Whether a record was posted on others than this customer or supplier. */
export function isOthers(record: Row, party: string): boolean {
  const entries = entriesOf(record);
  return entries.length > 0 && entries.every(({ account }) => account !== party);
}

/**
 * Such a payment bears a copy of the other record's voucher. When two devices save both at once, the copy may be
 * older than the record; only the record's own voucher counts, or the ledgers would differ from device to device.
 */
export const bearsCopy = (store: StoreName, row: Row): boolean => store === 'payment' && !!row['transactionType'];

/**
 * Whether a record still says that this payment of its own has paid it. Both may have been changed on different devices,
 * and what was paid at once is owed to somebody by now: then the payment is worth nothing.
 */
export function isPaidBy(record: Row, payment: Row): boolean {
  const isPosted = (row: Row) => entriesOf(row).some(({ account }) => account === payment['uniqueKeyFKAccount']);
  return isPosted(record) || !isPosted(payment);
}

/** What moves a product, in the order in which it counts on one day: nothing is sold before it has come in. */
export const movementOrder = {
  opening: 0,
  purchase: 1,
  purchaseReturn: 2,
  sale: 3,
  saleReturn: 4,
  loss: 88,
  count: 99,
} as const;
export type MovementOrder = (typeof movementOrder)[keyof typeof movementOrder];

/** Something that changes a product's stock. */
export interface MovementFact {
  product: string;
  /** The document, the count or the loss; of the stock that the books began with, the product itself. */
  record: string;
  /** Of the stock that the books began with 0: it was there before all else, whenever it was written down. */
  day: number;
  order: MovementOrder;
  created: number;
  /** What came in, or went out as a negative quantity; of a count, the quantity found. */
  qty: number;
  /** What one unit is worth without taxes and before discounts. */
  rate: number;
  total: number;
  /** The account of the customer or supplier. */
  party: string;
  /** Of goods that customers brought back: the sale that they come from, if it is known. */
  returned: string | null;
  /** By which the file knows the record among its kind, and the party; only there. */
  numbers?: readonly [record: number, party: number];
}

/** What the lines of an expense were for. */
export const spentOn = (store: StoreName, row: Row): Pick<EntryFact, 'account' | 'cents'>[] =>
  store === 'expense'
    ? ((row['expenseChildList'] ?? []) as Row[]).map((line) => ({
        account: line['uniqueKeyExpensesAccountEntity'] ?? '',
        cents: cents(line['amount']),
      }))
    : [];

/** The goods of a line at their own rate; never negative, whichever way they went. */
export const worthInCents = ({ qty, rate }: Pick<MovementFact, 'qty' | 'rate'>): number => cents(Math.abs(qty) * rate);

/** The day of a count or loss: that of its stamp, or the local day of its time, however late it was. */
export const dayOfCount = (stamp: number): Day => (isWholeDay(stamp) ? dayOf(stamp) : dayOfMoment(stamp));

type GoodsStore = 'sale' | 'saleReturn' | 'purchase' | 'purchaseReturn';

function goods(
  store: GoodsStore,
  row: Row,
  lines: string,
  direction: 1 | -1,
  created: string,
  returnedBy: (line: Row) => string | null = () => null,
): MovementFact[] {
  const common = {
    record: row[keyColumn(store)!],
    day: dayNumber(row['createDate']),
    order: movementOrder[store],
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
      returned: returnedBy(line),
    }));
}

const movements: Partial<Record<StoreName, (row: Row) => MovementFact[]>> = {
  sale: (row) => goods('sale', row, 'saleProductList', -1, 'deviceCreatedDate'),
  saleReturn: (row) => {
    const mappings: Row[] = row['saleReturnMappingList'] ?? [];
    const sold = new Map(
      mappings.map((mapping) => [mapping['uniqueSalesReturnLineItemId'], mapping['uniqueKeySales']]),
    );
    const returnedBy = (line: Row) => sold.get(line['uniqueKeySaleReturnProduct']) || row['uniqueFKSaleEntity'] || null;
    return goods('saleReturn', row, 'saleReturnProductList', 1, 'deviceCreatedDate', returnedBy);
  },
  purchase: (row) => goods('purchase', row, 'purchaseProductList', 1, 'deviceCreateDate'),
  purchaseReturn: (row) => goods('purchaseReturn', row, 'purchaseReturnProductList', -1, 'deviceCreatedDate'),
  reconcile: (row) => {
    // Of a damaged one there is only its key.
    if (!row['uniqueKeyProductEntity']) return [];
    const isLoss = row['type'] === movementOrder.loss;
    return [
      {
        product: row['uniqueKeyProductEntity'],
        record: row['uniqueKeyReconcileEntity'],
        day: dayNumber(stampOf(dayOfCount(row['createdDate']))),
        order: isLoss ? movementOrder.loss : movementOrder.count,
        created: row['createdDate'],
        qty: isLoss ? -row['physicalStock'] : row['physicalStock'],
        rate: 0,
        total: 0,
        party: '',
        returned: null,
      },
    ];
  },
  product: (row) =>
    row['openingStockQty']
      ? [
          {
            product: row['uniqueKeyProduct'],
            record: row['uniqueKeyProduct'],
            day: 0,
            order: movementOrder.opening,
            created: 0,
            qty: row['openingStockQty'],
            rate: row['openingStockRate'] || 0,
            total: 0,
            party: '',
            returned: null,
          },
        ]
      : [],
};

export const movementsOf = (store: StoreName, row: Row): MovementFact[] => movements[store]?.(row) ?? [];

/** Records that links settle: who pays them, by the key of the customer or supplier or of their account, and how much. */
export const worths: Partial<Record<StoreName, (row: Row) => { party: unknown; amount: unknown } | null>> = {
  sale: (row) => ({ party: row['uniqueKeyFKClient'], amount: row['amount'] }),
  saleReturn: (row) => ({ party: row['uniqueKeyFKClient'], amount: row['amount'] }),
  purchase: (row) => ({ party: row['uniqueKeyFKClient'], amount: row['amount'] }),
  purchaseReturn: (row) => ({ party: row['uniqueKeyFKClient'], amount: row['amount'] }),
  payment: (row) => ({ party: row['uniqueKeyClient'], amount: row['amount'] }),
  // What was given up settles documents like money.
  writeOff: (row) => ({ party: row['uniqueKeyClientAccountEntity'], amount: row['amount'] }),
  // An expense that names nobody was paid at once.
  expense: ({ uniqueKeyClientEntity: party, amount }) => (party ? { party, amount } : null),
  otherIncome: (row) =>
    row['inCash'] ? null : { party: row['uniqueKeyAccountTwo'], amount: row['transactionAmount'] },
  capitalTransaction: (row) => {
    const kind = moneyKindOf(row['capitalTransactionType']);
    return kind && 'onCredit' in moneyKinds[kind]
      ? { party: row['uniqueKeyAccountTwo'], amount: row['transactionAmount'] }
      : null;
  },
  // What a customer or supplier owed, or had paid ahead, when the books began.
  account: ({ clientEntity, accountOpeningBalance }) =>
    clientEntity && accountOpeningBalance
      ? { party: clientEntity.uniqueKeyClient, amount: accountOpeningBalance.openingBalance }
      : null,
};

/** What a record is worth before any link settles it, and whose it is. */
export function worthOf(store: StoreName, row: Row): { party: string; cents: number } | null {
  const worth = worths[store]?.(row);
  return worth ? { party: (worth.party as string) || '', cents: cents(worth.amount) } : null;
}

/** How many lines a detailed report needs for a document: its own, and one for each thing that concerns it as a whole. */
function linesOf(store: StoreName, row: Row): number {
  const kind = kindOfStore(store);
  if (!kind?.movesStock) return 0;
  return billLines(kind, row).length + (row[kind.names.hasLines!] ? (row[kind.names.lines] ?? []).length : 1);
}

/**
 * The day on which that counts, and of a payment whether it came in (1) or went out (2); of a document what its goods
 * come to before discounts and taxes.
 */
export const whenAndHow = (store: StoreName, row: Row) => ({
  day: dayNumber(row['dateOfPayment'] ?? row['createDate']) || 0,
  side: (row['crDrType'] ?? 0) as number,
  goods: cents(row['productAmount'] ?? 0),
  lines: linesOf(store, row),
});

/** What a link settles of each record that it names. */
export const linkedCents = (store: StoreName, row: Row): number => (store === 'paymentLink' ? cents(row['amount']) : 0);

/** Whether a record's day was written as local time, and is another one elsewhere. */
export const hasLocalDay = ({ createDate, createdDate, dateOfPayment, ledgerEntity }: Row): boolean =>
  [createDate, createdDate, dateOfPayment, ledgerEntity?.createDate].some((stamp) => !!stamp && !isWholeDay(stamp));
