/**
 * How much of each product there is and what it has cost, by first in first out or by average cost: the one place that
 * knows. Lists and reports have a `Source`, here `books`, and ask
 *
 *   books.stocks('2026-03-31').get(product)       the stock at the end of a day; without a day, as it is now
 *   books.stockHistory.at(days)                   the same for many days at once, which takes as long as for one
 *   stockSteps(books.movements(product), rules)   each movement with its cost and the stock after it: the ledger of a
 *                                                 product, or, of all products, what each document has cost
 *                                                 (`step.movement.record`, `.party`, `.order`, `.day`; `step.cost`)
 *
 * with `rules = stockRules(books.office.settings)`. Products without tracking have figures, too: leave them out.
 */
import { dayNumber, dayOf } from '../../core/days/days.ts';
import { monthOf } from '../../core/days/years.ts';
import type { DeviceSettings } from '../../core/settings/settings.ts';
import { movementOrder, type MovementFact } from '../facts.ts';
import { averageCost, type AverageYear } from './stock-average.ts';
import { firstInFirstOut, type Shelf } from './stock-fifo.ts';
import { runningStock, type StockStep } from './stock-steps.ts';

export { quantity, type Priced, type StockStep } from './stock-steps.ts';
export { averageYears, type AverageYear } from './stock-average.ts';

export interface Stock {
  qty: number;
  /** What it has cost; 0 when there is less than none. */
  value: number;
  /** All that came in and went out, without the stock that the books began with. */
  received: number;
  issued: number;
  /** Whether there ever was less than none. */
  wasShort: boolean;
}
export const noStock: Stock = { qty: 0, value: 0, received: 0, issued: 0, wasShort: false };

export interface StockRules {
  byAverage: boolean;
  /** The day on which the books begin: what is older does not count. */
  firstDay: number;
  /** In which the financial year begins; 0 for January. */
  firstMonth: number;
  /** Whether each step says from which purchases its goods were taken. */
  tellsBatches?: boolean;
}

export const stockRules = (
  settings: Pick<DeviceSettings, 'inventoryValuationMethod' | 'bookKeepingStartDate' | 'fyYearFromDate'>,
): StockRules => ({
  byAverage: settings.inventoryValuationMethod === 1,
  firstDay: dayNumber(settings.bookKeepingStartDate),
  firstMonth: monthOf(dayOf(settings.fyYearFromDate)),
});

/**
 * Two devices may count the same shelf on one day, or write two documents in the same moment: keys tell which came
 * first, so that all devices show the same stock.
 */
const inOrder = (a: MovementFact, b: MovementFact): number =>
  a.day - b.day ||
  a.order - b.order ||
  a.created - b.created ||
  Number(a.record > b.record) - Number(a.record < b.record);

/** How a product stands at the end of a month. */
export interface Standing extends Shelf {
  qty: number;
  /** What has moved it in a year that goes on, and what there was before: later goods change that year's average. */
  year?: Pick<AverageYear, 'steps' | 'brought'>;
}

/** Product by product, as the movements come; of some it is known how they stood before. */
export function* productSteps(
  movements: Iterable<MovementFact>,
  rules: StockRules,
  standing: (product: string) => Standing | undefined = () => undefined,
): Generator<{ steps: readonly StockStep[]; after: Standing }> {
  let together: MovementFact[] = [];
  const valued = () => {
    const before = standing(together[0].product);
    const steps = runningStock(together.sort(inOrder), before?.qty);
    const { qty } = steps.at(-1)!;
    if (!rules.byAverage) return { steps, after: { ...firstInFirstOut(steps, rules.tellsBatches, before), qty } };
    averageCost([...(before?.year?.steps ?? []), ...steps], rules.firstMonth, before?.year?.brought);
    return { steps, after: { batches: [], missing: [], worth: steps.at(-1)!.worth, qty } };
  };
  for (const movement of movements) {
    if (movement.day < rules.firstDay && movement.order !== movementOrder.opening) continue;
    if (together.length && together[0].product !== movement.product) {
      yield valued();
      together = [];
    }
    together.push(movement);
  }
  if (together.length) yield valued();
}

/** Every movement that counts, with what it has cost and the stock after it. */
export function* stockSteps(movements: Iterable<MovementFact>, rules: StockRules): Generator<StockStep> {
  for (const { steps } of productSteps(movements, rules)) yield* steps;
}
