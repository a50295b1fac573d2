import { dayNumber, stampOf, type Day } from '../core/days.ts';
import { round2, roundToEven } from '../core/rounding.ts';
import { movementOrder, type MovementFact } from './facts.ts';

export interface Stock {
  qty: number;
  /** The quantity at the prices of what came in last; 0 when there is less than none. */
  amount: number;
}

/** Quantities have four decimals at most; what binary fractions leave beyond them is nothing. */
export const quantity = (qty: number): number => roundToEven(qty, 4);
const nothing = 0.00005;

/** What came in at one price. */
interface Batch {
  line: string;
  qty: number;
  rate: number;
}

interface Shelf {
  qty: number;
  /** Oldest first. */
  bought: Batch[];
  /** How much of each purchased line went back to the supplier. */
  returned: Map<string, number>;
}

function move(shelf: Shelf, { order, qty, rate, line }: Movement): void {
  if (order === movementOrder.count) {
    const found = quantity(qty - shelf.qty);
    if (found > 0) shelf.bought.push({ line: '', qty: found, rate: 0 });
    shelf.qty = qty;
    return;
  }
  shelf.qty += qty;
  if (order === movementOrder.opening) shelf.bought.push({ line: '', qty, rate });
  else if (line === null) return;
  else if (qty > 0) shelf.bought.push({ line, qty, rate });
  else shelf.returned.set(line, (shelf.returned.get(line) ?? 0) - qty);
}

function valueOf({ qty, bought, returned }: Shelf): number {
  let amount = 0;
  let rest = quantity(qty);
  for (let place = bought.length - 1; place >= 0 && rest > nothing; place--) {
    const batch = bought[place];
    const taken = Math.min(rest, batch.qty - (returned.get(batch.line) ?? 0));
    amount += round2(taken * batch.rate);
    rest -= taken;
  }
  return round2(amount);
}

type Movement = Pick<MovementFact, 'product' | 'day' | 'order' | 'created' | 'qty' | 'rate' | 'line'>;

export const inOrder = (a: Movement, b: Movement): number =>
  a.day - b.day || a.order - b.order || a.created - b.created;

/** The stock of all products at the end of a day, or of all days, from what moved it, in order. */
export function stocks(movements: Iterable<Movement>, until: Day | '' = ''): Map<string, Stock> {
  const last = until ? dayNumber(stampOf(until)) : Infinity;
  const shelves = new Map<string, Shelf>();
  for (const movement of movements) {
    if (movement.day > last) continue;
    let shelf = shelves.get(movement.product);
    if (!shelf) shelves.set(movement.product, (shelf = { qty: 0, bought: [], returned: new Map() }));
    move(shelf, movement);
  }
  return new Map([...shelves].map(([key, shelf]) => [key, { qty: quantity(shelf.qty), amount: valueOf(shelf) }]));
}
