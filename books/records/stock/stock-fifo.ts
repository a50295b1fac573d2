import { movementOrder, type MovementFact } from '../facts.ts';
import { perUnit, type StockStep } from './stock-steps.ts';

/** What came in at one price, and what is left of it. */
export interface Batch {
  units: number;
  readonly rate: number;
  readonly isOpening: boolean;
}

/** What a document took of a batch. */
interface Part {
  readonly batch: Batch;
  units: number;
}

/** What had left before it came in: the next goods that arrive are those. */
export interface Missing {
  readonly step: Pick<StockStep, 'spent' | 'taken'> & { movement: Pick<MovementFact, 'record'> };
  units: number;
}

/** How things stand after some steps: others can go on from there. */
export interface Shelf {
  batches: Batch[];
  missing: Missing[];
  /** What the goods on it have cost, not rounded yet. */
  worth: number;
}

/**
 * What came in first leaves first. `tells` has each step say from which purchases, which takes its time. Nothing comes
 * back that left `before`. Answers how things stand then.
 */
export function firstInFirstOut(steps: readonly StockStep[], tells = false, before?: Shelf): Shelf {
  const batches: Batch[] = before?.batches ?? [];
  /** All batches before this one are empty. */
  let first = 0;
  const missing: Missing[] = before?.missing ?? [];
  /** All before this one have come in since. */
  let firstMissing = 0;
  let worth = before?.worth ?? 0;
  /** What the documents took that something came back of. */
  const taken = new Map<string, Part[]>();
  for (const { movement } of steps) if (movement.returned) taken.set(movement.returned, []);

  /** Answers how much there was not. */
  const take = (step: Missing['step'], wanted: number, fromSupplier = false): number => {
    const parts = taken.get(step.movement.record);
    let rest = wanted;
    for (let place = first; place < batches.length && rest; place++) {
      const batch = batches[place];
      const units = fromSupplier && batch.isOpening ? 0 : Math.min(rest, batch.units);
      if (!units) continue;
      batch.units -= units;
      rest -= units;
      parts?.push({ batch, units });
      if (tells) step.taken.push({ qty: units / perUnit, rate: batch.rate });
      const amount = (units / perUnit) * batch.rate;
      step.spent += amount;
      worth -= amount;
    }
    while (first < batches.length && !batches[first].units) first++;
    return rest;
  };
  const deliverMissing = () => {
    for (; firstMissing < missing.length; firstMissing++) {
      const entry = missing[firstMissing];
      entry.units = take(entry.step, entry.units);
      if (entry.units) return;
    }
  };
  const receive = (units: number, rate: number, isOpening = false) => {
    batches.push({ units, rate, isOpening });
    worth += (units / perUnit) * rate;
  };
  /** What they took that was not there. */
  const missed = new Map(Array.from(taken.keys(), (record) => [record, [] as Missing[]]));
  /** Answers how much of it nobody knows the price of. */
  const bringBack = (step: StockStep, wanted: number): number => {
    const sale = step.movement.returned;
    let rest = wanted;
    for (const entry of (sale && missed.get(sale)) || []) {
      const neverLeft = Math.min(rest, entry.units);
      entry.units -= neverLeft;
      rest -= neverLeft;
    }
    const parts = (sale && taken.get(sale)) || [];
    for (let part = parts.at(-1); part && rest; part = parts.at(-1)) {
      const units = Math.min(rest, part.units);
      part.units -= units;
      part.batch.units += units;
      const place = batches.lastIndexOf(part.batch, first);
      if (place >= 0) first = place;
      rest -= units;
      if (tells) step.taken.push({ qty: units / perUnit, rate: part.batch.rate });
      const amount = (units / perUnit) * part.batch.rate;
      step.spent -= amount;
      worth += amount;
      if (!part.units) parts.pop();
    }
    return rest;
  };

  for (const step of steps) {
    if (tells) [step.taken, step.left] = [[], []];
    const { order, rate } = step.movement;
    const units = Math.round(step.change * perUnit);
    if (units < 0) {
      // Suppliers get back what they have delivered, as long as there is any of it.
      const rest = order === movementOrder.purchaseReturn ? take(step, -units, true) : -units;
      const short = take(step, rest);
      const entry = { step, units: short };
      if (short) missing.push(entry);
      if (short) missed.get(step.movement.record)?.push(entry);
    } else if (units > 0) {
      if (order === movementOrder.saleReturn) {
        const unknown = bringBack(step, units);
        if (unknown) receive(unknown, 0);
        if (unknown && tells) step.taken.push({ qty: unknown / perUnit, rate: 0 });
      } else receive(units, order === movementOrder.count ? 0 : rate, order === movementOrder.opening);
      deliverMissing();
    }
    // What binary fractions leave in an empty shelf is nothing.
    if (step.qty <= 0) worth = 0;
    step.worth = worth;
    if (!tells) continue;
    for (const { units, rate } of batches.slice(first)) if (units) step.left.push({ qty: units / perUnit, rate });
  }
  const isThere = ({ units }: { units: number }) => units > 0;
  return { batches: batches.filter(isThere), missing: missing.filter(isThere), worth };
}
