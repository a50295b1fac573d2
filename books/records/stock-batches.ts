import { roundToEven } from '../core/rounding.ts';

/** One event in the stock of a product, in the order in which they happened. */
export interface StockMovement {
  type: 'STOCK-IN' | 'STOCK-OUT' | 'inventory-loss';
  qty: number;
  /** What one unit has cost; only of goods that came in. */
  rate: number;
  /** Goods that customers brought back, or that went back to a supplier. */
  isProductReturned?: boolean;
  /** The stock with which the books began. */
  isOpeniningBalance?: boolean;
  /** The document; of goods that customers brought back, the sale that they come from. */
  uniqueKey?: string;
}

/** What came in together, at one price. */
interface Batch {
  rate: number;
  qty: number;
  isOpening: boolean;
  /** How much each document took of it. */
  taken: Map<string, number>;
}

/** Quantities have four decimals at most. */
const quantity = (qty: number) => roundToEven(qty, 4);
const addTo = (amounts: Map<string, number>, key: string, qty: number) =>
  amounts.set(key, quantity((amounts.get(key) ?? 0) + qty));

/** What the stock that is left has cost, when the goods that came in first leave first. Not rounded. */
export function calculateFifoStock(movements: readonly StockMovement[]): number {
  const batches: Batch[] = [];
  /** What left before it had come in, by documents: whatever comes next is theirs. */
  const missing = new Map<string, number>();

  /** Answers how much there was not. */
  const take = (document: string, wanted: number, from: readonly Batch[]): number => {
    let rest = wanted;
    for (const batch of from) {
      const part = Math.min(rest, batch.qty);
      if (!part) continue;
      batch.qty = quantity(batch.qty - part);
      addTo(batch.taken, document, part);
      rest = quantity(rest - part);
    }
    return rest;
  };
  const deliverMissing = () => {
    for (const [document, qty] of missing) missing.set(document, take(document, qty, batches));
  };
  const bringBack = (document: string, qty: number) => {
    const neverLeft = Math.min(qty, missing.get(document) ?? 0);
    addTo(missing, document, -neverLeft);
    let rest = quantity(qty - neverLeft);
    for (const batch of batches.toReversed()) {
      const part = Math.min(rest, batch.taken.get(document) ?? 0);
      addTo(batch.taken, document, -part);
      batch.qty = quantity(batch.qty + part);
      rest = quantity(rest - part);
    }
  };

  for (const { type, qty, rate, isProductReturned, isOpeniningBalance, uniqueKey = '' } of movements) {
    if (type === 'STOCK-IN') {
      if (!isProductReturned) batches.push({ rate, qty, isOpening: !!isOpeniningBalance, taken: new Map() });
      // Where the sale is not known, nobody can say what the goods have cost.
      else if (uniqueKey) bringBack(uniqueKey, qty);
      deliverMissing();
    } else {
      // Suppliers get back what they have delivered, as long as there is any of it.
      const bought = isProductReturned && type === 'STOCK-OUT' ? batches.filter((batch) => !batch.isOpening) : [];
      addTo(missing, uniqueKey, take(uniqueKey, take(uniqueKey, qty, bought), batches));
    }
  }
  return batches.reduce((value, batch) => value + batch.qty * batch.rate, 0);
}
