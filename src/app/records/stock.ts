import { dayOf, dayOfMoment, stampOf, type Day } from '../core/days.ts';
import { round2, roundToEven } from '../core/rounding.ts';
import type { RecordOf } from './record-types.ts';

export const stockStores = ['product', 'purchase', 'sale', 'saleReturn', 'purchaseReturn', 'reconcile'] as const;
/** All rows that move stock. */
export type StockRows = { readonly [S in (typeof stockStores)[number]]: readonly RecordOf<S>[] };

export interface Stock {
  qty: number;
  /** The quantity at the prices of what came in last; 0 when there is less than none. */
  amount: number;
}

/** On one day documents come first, then losses, then what was counted. */
const document = 1;
const loss = 88;
const count = 99;

interface Goods {
  uniqueKeyFKProduct: string;
  uniqueKeyInvoiceProduct?: string;
  qty: number;
  baseRate: number;
}

interface Movement {
  day: Day;
  order: number;
  created: number;
  /** What came in, or went out as a negative quantity; of a count, the quantity found. */
  qty: number;
  bought: Goods | null;
}

interface Shelf {
  qty: number;
  /** What came in at a price, oldest first. */
  bought: Goods[];
  /** Only a count needs to know what came before it. */
  waiting: Movement[] | null;
}

/** The day of a count or loss: that of its stamp, or the local day of its time, however late it was. */
export const dayOfCount = (stamp: number): Day => (stampOf(dayOf(stamp)) === stamp ? dayOf(stamp) : dayOfMoment(stamp));

/** Quantities have four decimals at most; what binary fractions leave beyond them is nothing. */
const quantity = (qty: number) => roundToEven(qty, 4);
const nothing = 0.00005;

function move(shelf: Shelf, order: number, qty: number, bought: Goods | null): void {
  if (order !== count) {
    shelf.qty += qty;
    if (bought) shelf.bought.push(bought);
    return;
  }
  const found = quantity(qty - shelf.qty);
  if (found > 0) shelf.bought.push({ uniqueKeyFKProduct: '', qty: found, baseRate: 0 });
  shelf.qty = qty;
}

const inOrder = (a: Movement, b: Movement): number =>
  a.day === b.day ? a.order - b.order || a.created - b.created : a.day < b.day ? -1 : 1;

/** How much of each purchased line went back to the supplier. */
function returnedLines(returns: StockRows['purchaseReturn'], until: Day | ''): Map<string, number> {
  const returned = new Map<string, number>();
  for (const row of returns) {
    if (!row.invoiceProductAvailable || (until && dayOf(row.createDate) > until)) continue;
    for (const { uniquePurchaseLineItemId: line, returnedQuantity } of row.purchaseReturnMappingList ?? []) {
      returned.set(line, (returned.get(line) ?? 0) + returnedQuantity);
    }
  }
  return returned;
}

function valueOf(qty: number, bought: readonly Goods[], returned: ReadonlyMap<string, number>): number {
  let amount = 0;
  let rest = qty;
  for (let place = bought.length - 1; place >= 0 && rest > nothing; place--) {
    const line = bought[place];
    const taken = Math.min(rest, line.qty - (returned.get(line.uniqueKeyInvoiceProduct ?? '') ?? 0));
    amount += round2(taken * line.baseRate);
    rest -= taken;
  }
  return round2(amount);
}

/** Stamps of one day may differ, depending on where they were written. */
function byDay(a: RecordOf<'purchase'>, b: RecordOf<'purchase'>): number {
  if (a.createDate === b.createDate) return a.deviceCreateDate - b.deviceCreateDate;
  const [day, other] = [dayOf(a.createDate), dayOf(b.createDate)];
  return day === other ? a.deviceCreateDate - b.deviceCreateDate : day < other ? -1 : 1;
}

/** The stock of all products at the end of a day, or of all days, in one pass over what moves it. */
export function stockOfAll(rows: StockRows, until: Day | '' = ''): Map<string, Stock> {
  const shelves: Record<string, Shelf> = Object.create(null);
  const isCounted = (day: Day) => !until || day <= until;
  for (const { uniqueKeyProduct, openingStockQty, openingStockRate, createdDate } of rows.product) {
    const qty = openingStockQty && isCounted(dayOf(createdDate)) ? openingStockQty : 0;
    const opening = { uniqueKeyFKProduct: uniqueKeyProduct, qty, baseRate: openingStockRate || 0 };
    shelves[uniqueKeyProduct] = { qty, bought: qty ? [opening] : [], waiting: null };
  }
  for (const row of rows.reconcile) {
    const shelf = shelves[row.uniqueKeyProductEntity];
    if (shelf && row.type !== loss) shelf.waiting = [];
  }

  /** Called for every line there is, so it looks up the day only where it matters. */
  const deliver = (line: Goods, date: number, created: number, qty: number, bought: Goods | null = null) => {
    const shelf = shelves[line.uniqueKeyFKProduct];
    if (!shelf || (until && dayOf(date) > until)) return;
    if (shelf.waiting) shelf.waiting.push({ day: dayOf(date), order: document, created, qty, bought });
    else move(shelf, document, qty, bought);
  };
  for (const row of rows.purchase.toSorted(byDay)) {
    for (const line of row.purchaseProductList ?? [])
      deliver(line, row.createDate, row.deviceCreateDate, line.qty, line);
  }
  for (const row of rows.sale) {
    for (const line of row.saleProductList ?? []) deliver(line, row.createDate, row.deviceCreatedDate, -line.qty);
  }
  for (const row of rows.saleReturn) {
    for (const line of row.saleReturnProductList ?? []) deliver(line, row.createDate, row.deviceCreatedDate, line.qty);
  }
  for (const row of rows.purchaseReturn) {
    for (const line of row.purchaseReturnProductList ?? [])
      deliver(line, row.createDate, row.deviceCreatedDate, -line.qty);
  }
  for (const { uniqueKeyProductEntity, type, physicalStock, createdDate: created } of rows.reconcile) {
    const day = dayOfCount(created);
    if (!isCounted(day)) continue;
    const [order, qty] = type === loss ? [loss, -physicalStock] : [count, physicalStock];
    const shelf = shelves[uniqueKeyProductEntity];
    if (shelf?.waiting) shelf.waiting.push({ day, order, created, qty, bought: null });
    else if (shelf) move(shelf, order, qty, null);
  }

  const returned = returnedLines(rows.purchaseReturn, until);
  const stocks = new Map<string, Stock>();
  for (const key in shelves) {
    const shelf = shelves[key];
    for (const { order, qty, bought } of shelf.waiting?.sort(inOrder) ?? []) move(shelf, order, qty, bought);
    const qty = quantity(shelf.qty);
    stocks.set(key, { qty, amount: valueOf(qty, shelf.bought, returned) });
  }
  return stocks;
}
