import { dayNumber, stampOf, type Day } from '../../core/days/days.ts';
import { round2 } from '../../core/money/rounding.ts';
import { movementOrder, type MovementFact } from '../facts.ts';
import { KeptSteps } from './kept-steps.ts';
import { Sold } from './sold.ts';
import { noStock, quantity, type Stock, type StockRules } from './stock.ts';
import { sides, type StockEnds, type Steps } from './stock-end.ts';

const { sale, saleReturn } = movementOrder;
const [{ width: levelWidth }, { width: issueWidth }] = [sides.level, sides.issue];

const numberOf = (day: Day | '', open: number) => (day ? dayNumber(stampOf(day)) : open);

/** The stock after each of some days, the earliest first; null as long as nothing had moved. */
function stocksAfter(levels: Steps, lasts: readonly number[]): (Stock | null)[] {
  const stock = { ...noStock };
  let at = 0;
  return lasts.map((last) => {
    for (; at < levels.length && levels[at] <= last; at += levelWidth) {
      const qty = levels[at + 1];
      const change = qty - stock.qty;
      stock.qty = qty;
      stock.value = levels[at + 2];
      if (qty < 0) stock.wasShort = true;
      if (change < 0) stock.issued -= change;
      // What was there when the books began stands on day 0.
      else if (levels[at]) stock.received += change;
    }
    return at ? { ...stock, received: quantity(stock.received), issued: quantity(stock.issued) } : null;
  });
}

/** Where the steps of a day begin, or those after it. */
function placeOf(day: number, steps: Steps, width: number): number {
  let [from, to] = [0, steps.length / width];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (steps[middle * width] < day) from = middle + 1;
    else to = middle;
  }
  return from * width;
}

type Wanted = Pick<ReadonlySet<string>, 'has'>;

/** The stock of every product on every day. */
export class StockHistory {
  private readonly movements: (product?: string) => Iterable<MovementFact>;
  private readonly rules: () => StockRules;
  private readonly known: StockEnds | undefined;
  private readonly levels: KeptSteps;
  private readonly issues: KeptSteps;

  /** What is known of years that are over is not worked out again. */
  constructor(movements: StockHistory['movements'], rules: StockHistory['rules'], known?: StockEnds) {
    this.movements = movements;
    this.rules = rules;
    this.known = known;
    this.levels = new KeptSteps('level', movements, rules, known);
    this.issues = new KeptSteps('issue', movements, rules, known);
  }

  /** Something has changed about these records, among them perhaps products; without their keys, about any. */
  forget(touched?: Iterable<string>): void {
    const keys = touched && [...touched];
    this.levels.forget(keys);
    this.issues.forget(keys);
  }

  /** The same at the average cost of each financial year or, without it, where what came first leaves first. */
  valued(byAverage: boolean): StockHistory {
    if (this.rules().byAverage === byAverage) return this;
    return new StockHistory(this.movements, () => ({ ...this.rules(), byAverage }), this.known);
  }

  /** Before anybody asks. */
  getReady(): void {
    this.levels.all();
  }

  /** At the end of each of the days, by the products' keys; without a day, of all days. */
  at(days: readonly (Day | '')[]): Map<string, Stock>[] {
    const products = days.length ? this.levels.all() : [];
    const stocks = days.map(() => new Map<string, Stock>());
    const inOrder = days
      .map((day, place) => ({ last: numberOf(day, Infinity), place }))
      .sort((one, other) => (one.last < other.last ? -1 : 1));
    const lasts = inOrder.map(({ last }) => last);
    for (const [product, levels] of products) {
      for (const [at, stock] of stocksAfter(levels, lasts).entries()) {
        if (stock) stocks[inOrder[at].place].set(product, stock);
      }
    }
    return stocks;
  }

  /** What some products are worth together at the end of each of the days, in cents. */
  worth(days: readonly (Day | '')[], wanted: Wanted): number[] {
    const products = days.length ? this.levels.all() : [];
    return days.map((day) => {
      const next = numberOf(day, Infinity) + 1;
      let cents = 0;
      for (const [product, levels] of products) {
        const last = placeOf(next, levels, levelWidth) - levelWidth;
        if (last >= 0 && wanted.has(product)) cents += Math.round(levels[last + 2] * 100);
      }
      return cents;
    });
  }

  /** The products of which more had left than there was, at any time until the end of a day. */
  short(until: Day | '', wanted: Wanted): Set<string> {
    const last = numberOf(until, Infinity);
    const short = new Set<string>();
    for (const [product, levels] of this.levels.all()) {
      let at = 0;
      while (at < levels.length && levels[at] <= last && levels[at + 1] >= 0) at += levelWidth;
      if (at < levels.length && levels[at] <= last && wanted.has(product)) short.add(product);
    }
    return short;
  }

  /** What was reported as lost between two days, and what counts have found missing. */
  losses(from: Day | '', to: Day | ''): Map<string, { qty: number; value: number }> {
    const [first, last] = [numberOf(from, -Infinity), numberOf(to, Infinity)];
    const losses = new Map<string, { qty: number; value: number }>();
    for (const [product, issues] of this.issues.all()) {
      let [qty, value] = [0, 0];
      for (let at = placeOf(first, issues, issueWidth); at < issues.length && issues[at] <= last; at += issueWidth) {
        if (issues[at + 1] < movementOrder.loss || issues[at + 2] >= 0) continue;
        qty -= issues[at + 2];
        value += issues[at + 3];
      }
      if (qty) losses.set(product, { qty: quantity(qty), value: round2(value) });
    }
    return losses;
  }

  /** What the sales of a period have brought and cost, and returns taken back, document by document or by customer. */
  sold(by: 'document' | 'customer', from: Day | '', to: Day | '', wanted: Wanted): Sold {
    const [first, last] = [numberOf(from, -Infinity), numberOf(to, Infinity)];
    const products = this.issues.all();
    const field = by === 'document' ? 5 : 6;
    let most = 0;
    for (const issues of products.values()) {
      for (let at = placeOf(first, issues, issueWidth); at < issues.length && issues[at] <= last; at += issueWidth) {
        most = Math.max(most, issues[at + field]);
      }
    }
    const sold = new Sold(most);
    for (const [product, issues] of products) {
      const isWanted = wanted.has(product);
      for (let at = placeOf(first, issues, issueWidth); at < issues.length && issues[at] <= last; at += issueWidth) {
        const order = issues[at + 1];
        if (order !== sale && order !== saleReturn) continue;
        const cost = isWanted ? Math.round(issues[at + 3] * 100) : 0;
        sold.add(issues[at + field], order === saleReturn, issues[at], issues[at + 4], cost);
      }
    }
    return sold;
  }

  /** By how many cents each day of a period has changed what some products are worth. */
  changes(from: Day | '', to: Day | '', wanted: Wanted): [day: number, cents: number][] {
    const [first, last] = [numberOf(from, -Infinity), numberOf(to, Infinity)];
    const places = new Map<number, number>();
    const changes: number[] = [];
    for (const [product, levels] of this.levels.all()) {
      if (!wanted.has(product)) continue;
      let at = placeOf(first, levels, levelWidth);
      let before = at ? Math.round(levels[at - levelWidth + 2] * 100) : 0;
      for (; at < levels.length && levels[at] <= last; at += levelWidth) {
        const value = Math.round(levels[at + 2] * 100);
        let place = places.get(levels[at]);
        if (place === undefined) {
          places.set(levels[at], (place = changes.length));
          changes.push(0);
        }
        changes[place] += value - before;
        before = value;
      }
    }
    return Array.from(places, ([day, place]) => [day, changes[place]]);
  }
}
