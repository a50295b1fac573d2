import { round2 } from '../../core/money/rounding.ts';
import { worthInCents, type MovementFact } from '../facts.ts';
import { productSteps, type Standing, type StockRules } from './stock.ts';
import type { StockStep } from './stock-steps.ts';

/** One movement after the other as numbers, so that those of ten years are small enough to be kept. */
export type Steps = Float64Array<ArrayBuffer>;
export const width = 10;
const costPlace = 5;

/** Behind those that are there already. */
export function numbersOf(steps: readonly StockStep[], known: Steps = new Float64Array()): Steps {
  const all = new Float64Array(known.length + steps.length * width);
  all.set(known);
  let at = known.length;
  for (const { movement, change, qty, value, cost } of steps) {
    const [record, party] = movement.numbers ?? [0, 0];
    all[at++] = movement.day;
    all[at++] = movement.order;
    all[at++] = change;
    all[at++] = qty;
    all[at++] = value;
    all[at++] = cost;
    all[at++] = record;
    all[at++] = party;
    all[at++] = worthInCents(movement);
    all[at++] = movement.rate;
  }
  return all;
}

/** All that has moved a product until a year was over, and how it stood then: worked out once, and kept as numbers. */
export interface StockEnd {
  product: string;
  /** The day up to which it knows everything. */
  last: number;
  steps: Steps;
  rest: Steps;
}

/** Where the history of stock goes on: by rules that are given as text, of all products or of one. */
export interface StockEnds {
  ends(rules: string, product?: string): Iterable<StockEnd>;
  /** What has moved since, or at all where no end is known. */
  movementsSince(rules: string, product?: string): Iterable<MovementFact>;
  /** Of the keys of anything those of products that have moved. */
  productsAmong(keys: ReadonlySet<string>): Iterable<string>;
}

export function* stockEnds(movements: readonly MovementFact[], rules: StockRules, last: number): Generator<StockEnd> {
  const until = movements.filter(({ day }) => day <= last);
  for (const { steps, after } of productSteps(until, rules)) {
    const places = new Map(after.missing.length ? steps.map((step, place) => [step, place]) : []);
    const batches = after.batches.flatMap(({ units, rate, isOpening }) => [units, rate, Number(isOpening)]);
    const missing = after.missing.flatMap(({ step, units }) => [places.get(step as StockStep)!, step.spent, units]);
    yield {
      product: steps[0].movement.product,
      last,
      steps: numbersOf(steps),
      rest: new Float64Array([after.worth, batches.length, ...batches, ...missing]),
    };
  }
}

/** A product that goes on from the end of a year. */
export class Continued {
  readonly before: Standing;
  private readonly end: StockEnd;
  /** What had left before it came in, with the places of its steps: later goods tell what it has cost. */
  private readonly late: { place: number; spent: number; step: Standing['missing'][number]['step'] }[] = [];

  constructor(end: StockEnd) {
    this.end = end;
    const { steps, rest } = end;
    const [worth, length] = rest;
    const triples = Array.from({ length: (rest.length - 2) / 3 }, (_, at) => rest.subarray(2 + 3 * at, 5 + 3 * at));
    const batches = triples
      .slice(0, length / 3)
      .map(([units, rate, isOpening]) => ({ units, rate, isOpening: !!isOpening }));
    const missing = triples.slice(length / 3).map(([place, spent, units]) => {
      const step = { spent, taken: [], movement: { record: '' } };
      this.late.push({ place, spent, step });
      return { step, units };
    });
    this.before = { worth, batches, missing, qty: steps[steps.length - width + 3] };
  }

  /** All steps, with those that have followed. */
  with(steps: readonly StockStep[]): Steps {
    const all = numbersOf(steps, this.end.steps);
    for (const { place, spent, step } of this.late) {
      if (step.spent !== spent) all[place * width + costPlace] = round2(step.spent);
    }
    return all;
  }
}
