import { round2, roundToEven } from '../../core/money/rounding.ts';
import { movementOrder, type MovementFact } from '../facts.ts';

/** Quantities have four decimals at most; what binary fractions leave beyond them is nothing. */
export const perUnit = 10_000;
export const quantity = (qty: number): number => roundToEven(qty, 4);

/** Goods that came in at one price. */
export interface Priced {
  qty: number;
  rate: number;
}

/** Of most steps nobody wants to know that, and there are many of them. */
const nothing: Priced[] = [];

/** What averages are made of. */
export type Moved = Pick<MovementFact, 'day' | 'order' | 'rate'>;

/** One movement, and what it made of a product's stock. */
export class StockStep<Movement extends Moved = MovementFact> {
  readonly movement: Movement;
  /** What came in or, below 0, went out; of a count, what was found or missed. */
  readonly change: number;
  /** What is there afterwards. */
  readonly qty: number;
  /** What that has cost, not rounded yet. */
  worth = 0;
  /** What the goods that left have cost, not rounded yet. */
  spent = 0;
  /** Where somebody wants to know: from which purchases that was taken or, of returns, to which it went back. */
  taken = nothing;
  /** The same of what is left of them afterwards. */
  left = nothing;

  constructor(movement: Movement, change: number, qty: number) {
    this.movement = movement;
    this.change = change;
    this.qty = qty;
  }

  /** What is there afterwards is worth this. */
  get value(): number {
    return round2(this.worth);
  }

  /**
   * What the goods that left have cost, also when they came in only later; below 0 for those that came back.
   * Of purchases it is 0.
   */
  get cost(): number {
    return round2(this.spent);
  }
}

/** The movements of one product with its running stock, of which there was some before. */
export function runningStock(movements: readonly MovementFact[], qty = 0): StockStep[] {
  return movements.map((movement) => {
    const change = quantity(movement.order === movementOrder.count ? movement.qty - qty : movement.qty);
    qty = quantity(qty + change);
    return new StockStep(movement, change, qty);
  });
}
