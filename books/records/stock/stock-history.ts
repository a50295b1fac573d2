import { dayNumber, stampOf, type Day } from '../../core/days/days.ts';
import { round2 } from '../../core/money/rounding.ts';
import { movementOrder, type MovementFact, type MovementOrder } from '../facts.ts';
import { noStock, productSteps, quantity, type Stock, type StockRules } from './stock.ts';
import { averageCost } from './stock-average.ts';
import { Continued, numbersOf, width, type StockEnd, type StockEnds, type Steps } from './stock-end.ts';
import { StockStep, type Moved } from './stock-steps.ts';

/** What was sold with documents, or what came back, in cents: without taxes and before discounts. */
export interface Sold {
  /** By which the file knows the document or the customer. */
  number: number;
  isReturn: boolean;
  day: number;
  sale: number;
  back: number;
  /** What that had cost, only of products that are wanted: of others nobody knows. */
  cost: number;
}

const { sale, saleReturn } = movementOrder;

/** After changes of so many products all is worked out anew. */
const mostSingle = 500;

const numberOf = (day: Day | '', open: number) => (day ? dayNumber(stampOf(day)) : open);

/** The stock after each of some days, the earliest first; null as long as nothing had moved. */
function stocksAfter(steps: Steps, lasts: readonly number[]): (Stock | null)[] {
  const stock = { ...noStock };
  let at = 0;
  return lasts.map((last) => {
    for (; at < steps.length && steps[at] <= last; at += width) {
      const [order, change] = [steps[at + 1], steps[at + 2]];
      stock.qty = steps[at + 3];
      stock.value = steps[at + 4];
      if (stock.qty < 0) stock.wasShort = true;
      if (change < 0) stock.issued -= change;
      else if (order !== movementOrder.opening) stock.received += change;
    }
    return at ? { ...stock, received: quantity(stock.received), issued: quantity(stock.issued) } : null;
  });
}

/** Where the steps of a day begin, or those after it. */
function placeOf(day: number, steps: Steps): number {
  let [from, to] = [0, steps.length / width];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (steps[middle * width] < day) from = middle + 1;
    else to = middle;
  }
  return from * width;
}

/** An end may go while it is read, because something earlier has changed: it counts until all is asked for again. */
function* unknown(movements: Iterable<MovementFact>, ends: ReadonlyMap<string, StockEnd>): Iterable<MovementFact> {
  for (const movement of movements) if (movement.day > (ends.get(movement.product)?.last ?? -Infinity)) yield movement;
}

/** Whether something comes back that was sold before these steps: it lies where it was taken from. */
function bringsBackOlder(steps: readonly StockStep[]): boolean {
  const own = new Set(steps.map(({ movement }) => movement.record));
  return steps.some(({ movement: { returned } }) => returned && !own.has(returned));
}

/** The stock of every product on every day. It is worked out once, and again only for what has changed. */
export class StockHistory {
  private readonly movements: (product?: string) => Iterable<MovementFact>;
  private readonly rules: () => StockRules;
  private readonly products = new Map<string, Steps>();
  private readonly changed = new Set<string>();
  private workedOutBy = '';
  private readonly known: StockEnds | undefined;

  /** What is known of years that are over is not worked out again. */
  constructor(movements: StockHistory['movements'], rules: StockHistory['rules'], known?: StockEnds) {
    this.movements = movements;
    this.rules = rules;
    this.known = known;
  }

  /** Something has changed about these records, among them perhaps products; without their keys, about any. */
  forget(touched?: Iterable<string>): void {
    if (touched) for (const key of touched) this.changed.add(key);
    else this.workedOutBy = '';
  }

  /** The same where the goods that came first leave first. */
  byBatches(): StockHistory {
    return new StockHistory(this.movements, () => ({ ...this.rules(), byAverage: false }), this.known);
  }

  /** Before anybody asks. */
  getReady(): void {
    this.steps();
  }

  /** At the end of each of the days, by the products' keys; without a day, of all days. */
  at(days: readonly (Day | '')[]): Map<string, Stock>[] {
    const products = days.length ? this.steps() : [];
    const stocks = days.map(() => new Map<string, Stock>());
    const inOrder = days
      .map((day, place) => ({ last: numberOf(day, Infinity), place }))
      .sort((one, other) => (one.last < other.last ? -1 : 1));
    const lasts = inOrder.map(({ last }) => last);
    for (const [product, steps] of products) {
      for (const [at, stock] of stocksAfter(steps, lasts).entries()) {
        if (stock) stocks[inOrder[at].place].set(product, stock);
      }
    }
    return stocks;
  }

  /** What some products are worth together at the end of each of the days, in cents. */
  worth(days: readonly (Day | '')[], wanted: Pick<ReadonlySet<string>, 'has'>): number[] {
    const products = days.length ? this.steps() : [];
    return days.map((day) => {
      const next = numberOf(day, Infinity) + 1;
      let cents = 0;
      for (const [product, steps] of products) {
        const last = placeOf(next, steps) - width;
        if (last >= 0 && wanted.has(product)) cents += Math.round(steps[last + 4] * 100);
      }
      return cents;
    });
  }

  /** What was reported as lost between two days, and what counts have found missing. */
  losses(from: Day | '', to: Day | ''): Map<string, { qty: number; value: number }> {
    const [first, last] = [numberOf(from, -Infinity), numberOf(to, Infinity)];
    const losses = new Map<string, { qty: number; value: number }>();
    for (const [product, steps] of this.steps()) {
      let [qty, value] = [0, 0];
      for (let at = placeOf(first, steps); at < steps.length && steps[at] <= last; at += width) {
        const [order, change] = [steps[at + 1], steps[at + 2]];
        if (order < movementOrder.loss || change >= 0) continue;
        qty -= change;
        value += steps[at + 5];
      }
      if (qty) losses.set(product, { qty: quantity(qty), value: round2(value) });
    }
    return losses;
  }

  /** What the sales of a period have brought and cost, and returns taken back, document by document or by customer. */
  sold(by: 'document' | 'customer', from: Day | '', to: Day | '', wanted: Pick<ReadonlySet<string>, 'has'>): Sold[] {
    const [first, last] = [numberOf(from, -Infinity), numberOf(to, Infinity)];
    const products = this.steps();
    const field = by === 'document' ? 6 : 7;
    let most = 0;
    for (const steps of products.values()) {
      for (let at = placeOf(first, steps); at < steps.length; at += width) most = Math.max(most, steps[at + field]);
    }
    // Numbers side by side, sales and returns by turns: with an object for each line it takes several times as long.
    const [days, worths, costs] = Array.from({ length: 3 }, () => new Float64Array(2 * most + 2));
    days.fill(NaN);
    for (const [product, steps] of products) {
      const isWanted = wanted.has(product);
      for (let at = placeOf(first, steps); at < steps.length && steps[at] <= last; at += width) {
        const [day, order] = [steps[at], steps[at + 1]];
        if (order !== sale && order !== saleReturn) continue;
        const place = 2 * steps[at + field] + (order === sale ? 0 : 1);
        days[place] = day;
        worths[place] += steps[at + 8];
        if (isWanted) costs[place] += Math.round(steps[at + 5] * 100);
      }
    }
    const sold: Sold[] = [];
    for (let place = 0; place < days.length; place++) {
      if (Number.isNaN(days[place])) continue;
      const [isReturn, worth] = [place % 2 === 1, worths[place]];
      const [sale, back] = isReturn ? [0, worth] : [worth, 0];
      sold.push({ number: place >> 1, isReturn, day: days[place], sale, back, cost: costs[place] });
    }
    return sold;
  }

  /** The steps of a product at the average cost of each financial year, however all others are valued. */
  atAverage(product: string): StockStep<Moved>[] {
    const numbers = this.steps().get(product) ?? [];
    const steps: StockStep<Moved>[] = [];
    for (let at = 0; at < numbers.length; at += width) {
      const movement = { day: numbers[at], order: numbers[at + 1] as MovementOrder, rate: numbers[at + 9] };
      steps.push(new StockStep(movement, numbers[at + 2], numbers[at + 3]));
    }
    averageCost(steps, this.rules().firstMonth);
    return steps;
  }

  /** By how many cents each day has changed what some products are worth. */
  changes(wanted: Pick<ReadonlySet<string>, 'has'>): Map<number, number> {
    const changes = new Map<number, number>();
    for (const [product, steps] of this.steps()) {
      if (!wanted.has(product)) continue;
      let before = 0;
      for (let at = 0; at < steps.length; at += width) {
        const value = Math.round(steps[at + 4] * 100);
        changes.set(steps[at], (changes.get(steps[at]) ?? 0) + value - before);
        before = value;
      }
    }
    return changes;
  }

  private steps(): ReadonlyMap<string, Steps> {
    const rules = this.rules();
    const name = JSON.stringify(rules);
    const known = [...this.changed].filter((key) => this.products.has(key));
    if (name !== this.workedOutBy || known.length > mostSingle) {
      this.products.clear();
      this.workOut(rules);
    } else if (this.changed.size) {
      for (const product of known) this.products.delete(product);
      for (const product of this.known?.productsAmong(this.changed) ?? this.changed) this.workOut(rules, product);
    }
    this.workedOutBy = name;
    this.changed.clear();
    return this.products;
  }

  /** All products or one. */
  private workOut(rules: StockRules, product?: string): void {
    const name = JSON.stringify(rules);
    const ends = new Map<string, StockEnd>();
    for (const end of this.known?.ends(name, product) ?? []) {
      ends.set(end.product, end);
      if (end.steps.length) this.products.set(end.product, end.steps);
    }
    let continued: Continued | undefined;
    const standing = (own: string) => {
      const end = ends.get(own);
      continued = end?.steps.length ? new Continued(end) : undefined;
      return continued?.before;
    };
    const movements = this.known?.movementsSince(name, product) ?? this.movements(product);
    for (const { steps } of productSteps(unknown(movements, ends), rules, standing)) {
      const own = steps[0].movement.product;
      const all = continued?.with(steps) ?? numbersOf(steps);
      this.products.set(
        own,
        continued && !rules.byAverage && bringsBackOlder(steps) ? this.fromTheBeginning(own, rules) : all,
      );
    }
  }

  private fromTheBeginning(product: string, rules: StockRules): Steps {
    const [{ steps }] = productSteps(this.movements(product), rules);
    return numbersOf(steps);
  }
}
