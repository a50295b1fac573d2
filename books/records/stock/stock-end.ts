import { dayNumber, dayNumbered, stampOf, type Day } from '../../core/days/days.ts';
import { financialYear } from '../../core/days/years.ts';
import { round2 } from '../../core/money/rounding.ts';
import { movementOrder, worthInCents, type MovementFact, type MovementOrder } from '../facts.ts';
import { productSteps, type Standing, type StockRules } from './stock.ts';
import { quantity, StockStep, type Moved } from './stock-steps.ts';

/** One movement after the other as numbers, so that those of ten years are small enough to be kept. */
export type Steps = Float64Array<ArrayBuffer>;

/** Some of the figures of steps: whoever wants to know what is on the shelves reads nothing of who bought it. */
interface Side {
  width: number;
  holds(step: StockStep<Moved>): boolean;
  numbers(step: StockStep): readonly number[];
  /** The place of the one figure that goods which come later may change. */
  valuePlace: number;
  valueOf(step: StockStep<Moved>): number;
}

export const sides = {
  /** What is there after each movement: its day, the quantity and what that has cost. */
  level: {
    width: 3,
    holds: () => true,
    numbers: ({ movement, qty, value }) => [movement.day, qty, value],
    valuePlace: 2,
    valueOf: ({ value }) => value,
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
    valuePlace: 3,
    valueOf: ({ cost }) => cost,
  },
} as const satisfies Record<string, Side>;
export type SideName = keyof typeof sides;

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

/** What had moved a product until a month was over, and how it stood then: worked out once, and kept as numbers. */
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

/** How a shelf stands with what came first leaving first. */
function shelfAfter(steps: readonly StockStep[], { worth, qty, batches, missing }: Standing): number[] {
  const places = new Map(missing.length ? steps.filter(sides.issue.holds).map((step, at) => [step, at]) : []);
  return [
    ...[worth, qty, 3 * batches.length],
    ...batches.flatMap(({ units, rate, isOpening }) => [units, rate, Number(isOpening)]),
    ...missing.flatMap(({ step, units }) => [places.get(step as StockStep)!, step.spent, units]),
  ];
}

/** What there was before the year that goes on after a day, and what has moved since. */
function yearUntil(last: number, steps: readonly StockStep[], firstMonth: number): number[] {
  const begun = dayNumber(stampOf(financialYear(firstMonth, dayNumbered(last + 1)).startDate as Day));
  const own = steps.filter(({ movement }) => movement.day >= begun);
  const { qty, worth } = steps[steps.length - own.length - 1] ?? { qty: 0, worth: 0 };
  return [worth, qty, ...own.flatMap(({ movement: { day, order, rate }, change }) => [day, order, rate, change])];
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
    const rest = new Float64Array(
      rules.byAverage ? yearUntil(last, steps, rules.firstMonth) : shelfAfter(steps, after),
    );
    yield (name) => ({ product, last, steps: numbersOf(name, steps), rest });
  }
}

/** A product that goes on from the end of a month. */
export class Continued {
  readonly before: Standing;
  private readonly end: StockEnd;
  /** What had left before it came in, with the places of its steps: later goods tell what it has cost. */
  private readonly late: { place: number; step: Standing['missing'][number]['step'] }[] = [];

  constructor(end: StockEnd, { byAverage }: StockRules) {
    this.end = end;
    this.before = byAverage ? this.yearBefore() : this.shelfBefore();
  }

  private shelfBefore(): Standing {
    const { rest } = this.end;
    const [batches, missing]: [Standing['batches'], Standing['missing']] = [[], []];
    const afterBatches = 3 + rest[2];
    for (let at = 3; at < rest.length; at += 3) {
      if (at < afterBatches) {
        batches.push({ units: rest[at], rate: rest[at + 1], isOpening: !!rest[at + 2] });
        continue;
      }
      const step = { spent: rest[at + 1], taken: [], movement: { record: '' } };
      this.late.push({ place: rest[at], step });
      missing.push({ step, units: rest[at + 2] });
    }
    return { worth: rest[0], qty: rest[1], batches, missing };
  }

  private yearBefore(): Standing {
    const { rest } = this.end;
    const brought = { worth: rest[0], qty: rest[1] };
    const steps: StockStep<Moved>[] = [];
    let { qty } = brought;
    for (let at = 2; at < rest.length; at += 4) {
      const movement = { day: rest[at], order: rest[at + 1] as MovementOrder, rate: rest[at + 2] };
      qty = quantity(qty + rest[at + 3]);
      steps.push(new StockStep(movement, rest[at + 3], qty));
    }
    return { ...brought, qty, batches: [], missing: [], year: { steps, brought } };
  }

  /** All steps, with those that have followed. */
  with(name: SideName, steps: readonly StockStep[]): Steps {
    const { width, holds, valuePlace, valueOf }: Side = sides[name];
    const all = numbersOf(name, steps, this.end.steps);
    const year = this.before.year?.steps.filter(holds) ?? [];
    const begun = this.end.steps.length - year.length * width;
    for (const [at, step] of year.entries()) all[begun + at * width + valuePlace] = valueOf(step);
    if (name !== 'issue') return all;
    for (const { place, step } of this.late) all[place * width + valuePlace] = round2(step.spent);
    return all;
  }
}
