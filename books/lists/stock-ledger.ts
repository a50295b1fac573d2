import type { StoreName } from '../../protocol/entities.ts';
import { closingDay, dayNumbered, dayNumber, stampOf, type Day } from '../core/days/days.ts';
import { recordLossObj } from '../core/money/loss-reasons.ts';
import type { Column, RowLook, Said, Table, Wording } from '../core/tables/table.ts';
import { orderNames, documentKind, type DocumentKindName } from '../records/documents/document-kinds.ts';
import { movementOrder, type MovementFact } from '../records/facts.ts';
import type { Reconciliation } from '../records/record-types.ts';
import type { Source } from '../records/source.ts';
import { quantity, stockRules, stockSteps, type StockStep } from '../records/stock/stock.ts';
import { nameOf } from './ledger.ts';
import { hasMoved } from './stock.ts';

/** A product's ledger, as a bank writes down an account. */
export interface StockLedgerQuestion {
  product: string;
  /** Empty ends are open. */
  from: Day | '';
  to: Day | '';
  newestFirst: boolean;
  view: { from: number; to: number };
  wording: Wording;
}

export interface StockLedgerRow {
  look?: RowLook;
  /** The record, after the name of its store. */
  key: string;
  day: Day | '';
  what: string | Said;
  title: string | Said;
  number: string;
  received: number | null;
  issued: number | null;
  rate: number | null;
  /** What the goods that went out have cost; below 0 for those that came back. */
  cost: number | null;
  /** What is there after this line, and what that is worth. */
  qty: number | null;
  value: number | null;
  notes: string;
}

export interface StockLedgerAnswer extends Table<StockLedgerRow> {
  product: string;
  /** The place of the first row, and how many there are in all. */
  from: number;
  found: number;
  qty: number;
  value: number;
  closedOn: Day;
}

const { opening, purchase, purchaseReturn, sale, saleReturn, loss, count } = movementOrder;

const kinds: Record<number, { store: StoreName; titleKey: string }> = {
  [purchase]: { store: 'purchase', titleKey: 'PURCHASE' },
  [purchaseReturn]: { store: 'purchaseReturn', titleKey: 'PURCHASE_RETURN' },
  [sale]: { store: 'sale', titleKey: 'SALE' },
  [saleReturn]: { store: 'saleReturn', titleKey: 'SALE_RETURN' },
  [loss]: { store: 'reconcile', titleKey: 'STOCK_LOSS' },
  [count]: { store: 'reconcile', titleKey: 'STOCK_TAKE' },
};

const columns: readonly Column<StockLedgerRow>[] = [
  { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
  { field: 'title', titleKey: 'TYPE', kind: 'text', isLong: true },
  { field: 'what', titleKey: 'WHAT_HAPPENED', kind: 'text' },
  {
    field: 'number',
    titleKey: 'TRANSACTION_NO',
    kind: 'text',
    width: 104,
    weight: 'soft',
    isWhole: true,
    givesWay: 'what',
  },
  { field: 'received', titleKey: 'STOCK_IN', kind: 'quantity', width: 72 },
  { field: 'issued', titleKey: 'STOCK_OUT', kind: 'quantity', width: 72 },
  { field: 'rate', titleKey: 'RATE', kind: 'money', width: 72, givesWay: true },
  { field: 'cost', titleKey: 'COST_OF_GOODS', kind: 'money', isLong: true },
  { field: 'qty', titleKey: 'IN_STOCK', kind: 'quantity', width: 84 },
  { field: 'value', titleKey: 'STOCK_VALUE', kind: 'money', width: 100 },
  { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
];

const reasons = new Map(recordLossObj().map(({ reason, reasonTitle }) => [reason, reasonTitle]));
const blank = { key: '', title: '', number: '', received: null, issued: null, rate: null, cost: null, notes: '' };

/** The rows that a window shows. */
export function stockLedger(source: Source, question: StockLedgerQuestion): StockLedgerAnswer {
  const { product, newestFirst, view, wording } = question;
  const { office, firstDay } = source;
  const from = question.from > firstDay ? question.from : firstDay;
  const [first, last] = [dayNumber(stampOf(from)), question.to ? dayNumber(stampOf(question.to)) : Infinity];
  const movements = [...source.movements(product)];
  const steps = [...stockSteps(movements, stockRules(office.settings))].filter(({ movement }) => movement.day <= last);
  const lines = steps.filter(({ movement }) => movement.day >= first);
  const stockAfter = (step?: StockStep) => ({ qty: step?.qty ?? 0, value: step?.value ?? 0 });
  const opened = stockAfter(steps.findLast(({ movement }) => movement.day < first));
  const closed = stockAfter(steps.at(-1));

  const rowOf = ({ movement, change, cost, qty, value }: StockStep): StockLedgerRow => ({
    ...describe(movement),
    received: change > 0 || (!change && movement.order === count) ? change : null,
    issued: change < 0 ? -change : null,
    cost: cost || null,
    qty,
    value,
  });
  const describe = (movement: MovementFact) => {
    const { store, titleKey } = kinds[movement.order];
    const record = source.record(store, movement.record);
    const common = {
      key: `${store} ${movement.record}`,
      day: dayNumbered(movement.day),
      title: { say: titleKey },
      received: null,
      issued: null,
      cost: null,
      notes: '',
    };
    if (store === 'reconcile') {
      const { lossComment = '', comment } = record as unknown as Reconciliation;
      const reason = reasons.get(lossComment);
      const what = movement.order === count ? { say: titleKey } : reason ? { say: reason } : lossComment;
      return { ...common, what, number: '', rate: null, notes: comment || '' };
    }
    const { names } = documentKind(store as DocumentKindName);
    return {
      ...common,
      what: nameOf(office.account(movement.party), wording) || { say: titleKey },
      number: record?.[names.number] ?? '',
      rate: movement.rate,
    };
  };

  const closedOn = closingDay(question.to, lines.length ? dayNumbered(lines.at(-1)!.movement.day) : from);
  const edges: StockLedgerRow[] = [
    { ...blank, look: 'sum', day: from, what: { say: 'BROUGHT_FORWARD' }, ...opened },
    {
      ...blank,
      look: 'result',
      day: closedOn,
      what: { say: 'CARRIED_FORWARD' },
      received: quantity(lines.reduce((sum, { change }) => sum + Math.max(change, 0), 0)),
      issued: quantity(lines.reduce((sum, { change }) => sum + Math.max(-change, 0), 0)),
      ...closed,
    },
  ];
  // Documents from before the books began are named, so that nobody misses them, but they do not count.
  const older = question.from
    ? []
    : movements.filter(({ day, order }) => day < dayNumber(stampOf(firstDay)) && order !== opening);
  const makers: (() => StockLedgerRow)[] = [
    ...(older.length
      ? [
          () => ({
            ...blank,
            look: 'group' as const,
            day: '',
            what: { say: 'BEFORE_THE_BOOKS' },
            qty: null,
            value: null,
          }),
        ]
      : []),
    ...older.map((movement) => () => ({ ...describe(movement), qty: null, value: null })),
    () => edges[0],
    ...lines.map((step) => () => rowOf(step)),
    () => edges[1],
  ];
  if (newestFirst) makers.reverse();
  const place = Math.max(0, Math.min(view.from, makers.length - 1));
  return {
    columns,
    rows: makers.slice(place, view.to).map((make) => make()),
    from: place,
    found: makers.length,
    product,
    ...closed,
    closedOn,
  };
}

/** What a product leaves behind when it is no longer offered. */
export interface ProductUse {
  product: string;
  isTracked: boolean;
  qty: number;
  value: number;
  /** Whether documents name it, and whether one of them has moved it: only then reports go on counting it. */
  isUsed: boolean;
  isMoved: boolean;
}

export function productUse(source: Source, { products }: { products: readonly string[] }): ProductUse[] {
  const ordered = new Set<string>();
  for (const store of orderNames) {
    const { names, parts } = documentKind(store);
    for (const row of source.records(store)) {
      for (const line of row[names.lines] ?? []) ordered.add(line[parts.product]);
    }
  }
  return products.map((product) => {
    const { qty, value } = source.stockOf(product);
    const isMoved = hasMoved(source, product);
    const isTracked = Boolean(source.record('product', product)?.['enableInvoice']);
    return { product, isTracked, qty, value, isUsed: isMoved || ordered.has(product), isMoved };
  });
}
