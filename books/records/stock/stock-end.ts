import { round2 } from '../../core/money/rounding.ts';
import { movementOrder, worthInCents, type MovementFact } from '../facts.ts';
import { productSteps, type Standing, type StockRules } from './stock.ts';
import type { StockStep } from './stock-steps.ts';

/** One movement after the other as numbers, so that those of ten years are small enough to be kept. */
export type Steps = Float64Array<ArrayBuffer>;

/** Some of the figures of steps: whoever wants to know what is on the shelves reads nothing of who bought it. */
interface Side {
  width: number;
  holds(step: StockStep): boolean;
  numbers(step: StockStep): readonly number[];
}

export const sides = {
  /** What is there after each movement: its day, the quantity and what that has cost. */
  level: {
    width: 3,
    holds: () => true,
    numbers: ({ movement, qty, value }) => [movement.day, qty, value],
  },
  /** What has left, and what customers brought back: when, how, how much, its cost and price, with what and to whom. */
  issue: {
    width: 7,
    holds: ({ movement, change }) => change < 0 || movement.order > movementOrder.purchase,
    numbers: ({ movement, change, cost }) => [
      movement.day,
      movement.order,
      change,
      cost,
      worthInCents(movement),
      ...(movement.numbers ?? [0, 0]),
    ],
  },
} as const satisfies Record<string, Side>;
export type SideName = keyof typeof sides;
const costPlace = 3;

/** Behind those that are there already. */
export function numbersOf(name: SideName, steps: readonly StockStep[], known: Steps = new Float64Array()): Steps {
  const { width, holds, numbers }: Side = sides[name];
  const own = steps.filter(holds);
  const all = new Float64Array(known.length + own.length * width);
  all.set(known);
  let at = known.length;
  for (const step of own) for (const figure of numbers(step)) all[at++] = figure;
  return all;
}

/** What had moved a product until a year was over, and how it stood then: worked out once, and kept as numbers. */
export interface StockEnd {
  product: string;
  /** The day up to which it knows everything. */
  last: number;
  steps: Steps;
  rest: Steps;
}

/** Where the history of stock goes on: of all products or of one. */
export interface StockEnds {
  ends(side: SideName, rules: StockRules, product?: string): Iterable<StockEnd>;
  /** What has moved since, or at all where no end is known. */
  movementsSince(side: SideName, rules: StockRules, product?: string): Iterable<MovementFact>;
  /** Of the keys of anything those of products that have moved. */
  productsAmong(keys: ReadonlySet<string>): Iterable<string>;
}

/** How all products stood at the end of a day, by one side of their steps or the other. */
export function* stockEnds(
  movements: readonly MovementFact[],
  rules: StockRules,
  last: number,
): Generator<(name: SideName) => StockEnd> {
  const until = movements.filter(({ day }) => day <= last);
  for (const { steps, after } of productSteps(until, rules)) {
    const { product } = steps[0].movement;
    const places = new Map(after.missing.length ? steps.filter(sides.issue.holds).map((step, at) => [step, at]) : []);
    const batches = after.batches.flatMap(({ units, rate, isOpening }) => [units, rate, Number(isOpening)]);
    const missing = after.missing.flatMap(({ step, units }) => [places.get(step as StockStep)!, step.spent, units]);
    const rest = new Float64Array([after.worth, after.qty, batches.length, ...batches, ...missing]);
    yield (name) => ({ product, last, steps: numbersOf(name, steps), rest });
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
    const { rest } = end;
    const [batches, missing]: [Standing['batches'], Standing['missing']] = [[], []];
    const afterBatches = 3 + rest[2];
    for (let at = 3; at < rest.length; at += 3) {
      if (at < afterBatches) {
        batches.push({ units: rest[at], rate: rest[at + 1], isOpening: !!rest[at + 2] });
        continue;
      }
      const step = { spent: rest[at + 1], taken: [], movement: { record: '' } };
      this.late.push({ place: rest[at], spent: step.spent, step });
      missing.push({ step, units: rest[at + 2] });
    }
    this.before = { worth: rest[0], qty: rest[1], batches, missing };
  }

  /** All steps, with those that have followed. */
  with(name: SideName, steps: readonly StockStep[]): Steps {
    const all = numbersOf(name, steps, this.end.steps);
    if (name !== 'issue') return all;
    for (const { place, spent, step } of this.late) {
      if (step.spent !== spent) all[place * sides.issue.width + costPlace] = round2(step.spent);
    }
    return all;
  }
}
