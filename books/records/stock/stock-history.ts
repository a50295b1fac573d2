import { dayNumber, stampOf, type Day } from '../../core/days/days.ts';
import { round2 } from '../../core/money/rounding.ts';
import { movementOrder, worthInCents, type MovementFact, type MovementOrder } from '../facts.ts';
import { noStock, quantity, stockSteps, type Stock, type StockRules } from './stock.ts';
import { averageCost } from './stock-average.ts';
import { StockStep, type Moved } from './stock-steps.ts';

/** One movement as numbers, so that those of ten years are small enough to be kept. */
const numbersOf = ({ movement, change, qty, value, cost }: StockStep, record: number) => [
  movement.day,
  movement.order,
  change,
  qty,
  value,
  cost,
  record,
  worthInCents(movement),
  movement.rate,
];
const width = 9;
type Steps = Float64Array;

/** What a document has sold, in cents: without taxes and before discounts, and what that had cost. */
export interface Sold {
  day: number;
  worth: number;
  /** Only of products that are wanted: of others nobody knows. */
  cost: number;
}

const { sale, saleReturn } = movementOrder;

/** After changes of so many products all is worked out anew. */
const mostSingle = 500;
/** It takes a moment, too, to see that something else is no product. */
const mostKeys = 20_000;

const numberOf = (day: Day | '', open: number) => (day ? dayNumber(stampOf(day)) : open);

function stockAfter(steps: Steps, last: number): Stock | null {
  if (steps[0] > last) return null;
  const stock = { ...noStock };
  for (let at = 0; at < steps.length && steps[at] <= last; at += width) {
    const [order, change] = [steps[at + 1], steps[at + 2]];
    stock.qty = steps[at + 3];
    stock.value = steps[at + 4];
    if (stock.qty < 0) stock.wasShort = true;
    if (change < 0) stock.issued -= change;
    else if (order !== movementOrder.opening) stock.received += change;
  }
  return { ...stock, received: quantity(stock.received), issued: quantity(stock.issued) };
}

/** The stock of every product on every day. It is worked out once, and again only for what has changed. */
export class StockHistory {
  private readonly movements: (product?: string) => Iterable<MovementFact>;
  private readonly rules: () => StockRules;
  private readonly products = new Map<string, Steps>();
  private readonly changed = new Set<string>();
  private workedOutBy = '';
  /** Sales and what came back of them, each known by a number. */
  private readonly documents: string[] = [];
  private readonly places = new Map<string, number>();

  constructor(movements: StockHistory['movements'], rules: StockHistory['rules']) {
    this.movements = movements;
    this.rules = rules;
  }

  /** Something has changed about these records, among them perhaps products; without their keys, about any. */
  forget(touched?: Iterable<string>): void {
    if (touched) for (const key of touched) this.changed.add(key);
    else this.workedOutBy = '';
  }

  /** Before anybody asks. */
  getReady(): void {
    this.steps();
  }

  /** At the end of each of the days, by the products' keys; without a day, of all days. */
  at(days: readonly (Day | '')[]): Map<string, Stock>[] {
    const products = days.length ? this.steps() : [];
    return days.map((day) => {
      const last = numberOf(day, Infinity);
      const stocks = new Map<string, Stock>();
      for (const [product, steps] of products) {
        const stock = stockAfter(steps, last);
        if (stock) stocks.set(product, stock);
      }
      return stocks;
    });
  }

  /** What was reported as lost between two days, and what counts have found missing. */
  losses(from: Day | '', to: Day | ''): Map<string, { qty: number; value: number }> {
    const [first, last] = [numberOf(from, -Infinity), numberOf(to, Infinity)];
    const losses = new Map<string, { qty: number; value: number }>();
    for (const [product, steps] of this.steps()) {
      let [qty, value] = [0, 0];
      for (let at = 0; at < steps.length; at += width) {
        const [day, order, change] = [steps[at], steps[at + 1], steps[at + 2]];
        if (order < movementOrder.loss || change >= 0 || day < first || day > last) continue;
        qty -= change;
        value += steps[at + 5];
      }
      if (qty) losses.set(product, { qty: quantity(qty), value: round2(value) });
    }
    return losses;
  }

  /** What each sale of a period has brought and cost, and each return taken back: by their keys, negative for returns. */
  sold(from: Day | '', to: Day | '', wanted: Pick<ReadonlySet<string>, 'has'>): Map<string, Sold> {
    const [first, last] = [numberOf(from, -Infinity), numberOf(to, Infinity)];
    const products = this.steps();
    // Numbers side by side: an object for each of many thousand documents takes several times as long.
    const [days, worths, costs] = Array.from({ length: 3 }, () => new Float64Array(this.documents.length));
    days.fill(NaN);
    for (const [product, steps] of products) {
      const isWanted = wanted.has(product);
      for (let at = 0; at < steps.length; at += width) {
        const [day, order] = [steps[at], steps[at + 1]];
        if ((order !== sale && order !== saleReturn) || day < first || day > last) continue;
        const place = steps[at + 6];
        days[place] = day;
        worths[place] += order === sale ? steps[at + 7] : -steps[at + 7];
        if (isWanted) costs[place] += Math.round(steps[at + 5] * 100);
      }
    }
    const sold = new Map<string, Sold>();
    for (const [place, day] of days.entries()) {
      if (!Number.isNaN(day)) sold.set(this.documents[place], { day, worth: worths[place], cost: costs[place] });
    }
    return sold;
  }

  /** The steps of a product at the average cost of each financial year, however all others are valued. */
  atAverage(product: string): StockStep<Moved>[] {
    const numbers = this.steps().get(product) ?? [];
    const steps: StockStep<Moved>[] = [];
    for (let at = 0; at < numbers.length; at += width) {
      const movement = { day: numbers[at], order: numbers[at + 1] as MovementOrder, rate: numbers[at + 8] };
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
    if (name !== this.workedOutBy || known.length > mostSingle || this.changed.size > mostKeys) {
      this.products.clear();
      this.workOut(this.movements(), rules);
    } else {
      // Of whatever else has changed there are no movements.
      for (const product of this.changed) {
        this.products.delete(product);
        this.workOut(this.movements(product), rules);
      }
    }
    this.workedOutBy = name;
    this.changed.clear();
    return this.products;
  }

  private placeOf({ order, record }: MovementFact): number {
    if (order !== sale && order !== saleReturn) return -1;
    let place = this.places.get(record);
    if (place === undefined) this.places.set(record, (place = this.documents.push(record) - 1));
    return place;
  }

  private workOut(movements: Iterable<MovementFact>, rules: StockRules): void {
    let product = '';
    let numbers: number[] = [];
    const keep = () => void (numbers.length && this.products.set(product, new Float64Array(numbers)));
    for (const step of stockSteps(movements, rules)) {
      if (step.movement.product !== product) {
        keep();
        [product, numbers] = [step.movement.product, []];
      }
      numbers.push(...numbersOf(step, this.placeOf(step.movement)));
    }
    keep();
  }
}
