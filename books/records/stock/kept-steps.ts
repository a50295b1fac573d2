import type { MovementFact } from '../facts.ts';
import { productSteps, type StockRules } from './stock.ts';
import { Continued, numbersOf, type SideName, type StockEnd, type StockEnds, type Steps } from './stock-end.ts';
import type { StockStep } from './stock-steps.ts';

/** After changes of so many products all is worked out anew. */
const mostSingle = 500;

/** An end may go while it is read, because something earlier has changed: it counts until all is asked for again. */
function* unknown(movements: Iterable<MovementFact>, ends: ReadonlyMap<string, StockEnd>): Iterable<MovementFact> {
  for (const movement of movements) if (movement.day > (ends.get(movement.product)?.last ?? -Infinity)) yield movement;
}

/** Whether something comes back that was sold before these steps: it lies where it was taken from. */
function bringsBackOlder(steps: readonly StockStep[]): boolean {
  const own = new Set(steps.map(({ movement }) => movement.record));
  return steps.some(({ movement: { returned } }) => returned && !own.has(returned));
}

/** One side of the steps of every product. It is worked out once, and again only for what has changed. */
export class KeptSteps {
  private readonly side: SideName;
  private readonly movements: (product?: string) => Iterable<MovementFact>;
  private readonly rules: () => StockRules;
  private readonly known: StockEnds | undefined;
  private readonly products = new Map<string, Steps>();
  private readonly changed = new Set<string>();
  private workedOutBy = '';

  /** What is known of years that are over is not worked out again. */
  constructor(side: SideName, movements: KeptSteps['movements'], rules: KeptSteps['rules'], known?: StockEnds) {
    this.side = side;
    this.movements = movements;
    this.rules = rules;
    this.known = known;
  }

  /** Something has changed about these records, among them perhaps products; without their keys, about any. */
  forget(touched?: Iterable<string>): void {
    if (touched) for (const key of touched) this.changed.add(key);
    else this.workedOutBy = '';
  }

  all(): ReadonlyMap<string, Steps> {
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
    const { side, known } = this;
    const ends = new Map<string, StockEnd>();
    for (const end of known?.ends(side, rules, product) ?? []) {
      ends.set(end.product, end);
      if (end.steps.length) this.products.set(end.product, end.steps);
    }
    let continued: Continued | undefined;
    const standing = (own: string) => {
      const end = ends.get(own);
      continued = end?.rest.length ? new Continued(end, rules) : undefined;
      return continued?.before;
    };
    const movements = known?.movementsSince(side, rules, product) ?? this.movements(product);
    for (const { steps } of productSteps(unknown(movements, ends), rules, standing)) {
      const own = steps[0].movement.product;
      const all = continued?.with(side, steps) ?? numbersOf(side, steps);
      this.products.set(
        own,
        continued && !rules.byAverage && bringsBackOlder(steps) ? this.fromTheBeginning(own, rules) : all,
      );
    }
  }

  private fromTheBeginning(product: string, rules: StockRules): Steps {
    const [{ steps }] = productSteps(this.movements(product), rules);
    return numbersOf(this.side, steps);
  }
}
