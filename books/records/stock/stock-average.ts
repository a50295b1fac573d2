import { dayNumber, dayNumbered, stampOf, type Day } from '../../core/days/days.ts';
import { financialYear } from '../../core/days/years.ts';
import { round2 } from '../../core/money/rounding.ts';
import { movementOrder } from '../facts.ts';
import type { Moved, StockStep } from './stock-steps.ts';

const { opening, purchase, purchaseReturn, count } = movementOrder;

/** Whether it changes what a year's goods have cost; all else is used up at their average, or found for nothing. */
const isBought = ({ movement: { order } }: StockStep<Moved>): boolean =>
  order === opening || order === purchase || order === purchaseReturn;
const costOf = ({ change, movement }: StockStep<Moved>): number => round2(change * movement.rate);

/** How the average of a financial year comes about. */
export interface AverageYear {
  steps: readonly StockStep<Moved>[];
  startDate: Day;
  endDate: Day;
  /** What was there before, and that with what came in. */
  brought: { qty: number; worth: number };
  total: { qty: number; worth: number };
  average: number;
}

const years = new Map<string, { startDate: Day; endDate: Day; lastDay: number }>();

/** The same years again for thousands of products. */
function yearWith(day: number, firstMonth: number) {
  const name = `${day} ${firstMonth}`;
  let year = years.get(name);
  if (!year) {
    const { startDate, endDate } = financialYear(firstMonth, dayNumbered(day));
    years.set(name, (year = { startDate, endDate, lastDay: dayNumber(stampOf(endDate)) }));
  }
  return year;
}

/** The financial years in which a product has moved, after those that brought something along. */
export function* averageYears(
  steps: readonly StockStep<Moved>[],
  firstMonth: number,
  brought = { qty: 0, worth: 0 },
): Generator<AverageYear> {
  for (let from = 0; from < steps.length;) {
    const { startDate, endDate, lastDay } = yearWith(steps[from].movement.day, firstMonth);
    let to = from;
    while (to < steps.length && steps[to].movement.day <= lastDay) to++;
    const year = steps.slice(from, to);

    let qty = Math.max(brought.qty, 0);
    let worth = brought.worth;
    for (const step of year) {
      if (isBought(step)) worth += costOf(step);
      if (isBought(step) || (step.movement.order === count && step.change > 0)) qty += step.change;
    }
    const average = Math.abs(qty) < 0.00005 ? 0 : round2(worth) / qty;
    yield { steps: year, startDate, endDate, brought, total: { qty, worth }, average };
    brought = year.at(-1)!;
    from = to;
  }
}

/** All goods of a financial year cost the same: the average of what was there and of what came in. */
export function averageCost(
  steps: readonly StockStep<Moved>[],
  firstMonth: number,
  before?: AverageYear['brought'],
): void {
  for (const { steps: year, brought, average } of averageYears(steps, firstMonth, before)) {
    // What left the year before without having come in is taken from what comes now.
    let used = Math.max(-brought.qty, 0);
    let bought = brought.worth;
    for (const step of year) {
      if (isBought(step)) bought += costOf(step);
      else if (step.movement.order !== count || step.change < 0) {
        used -= step.change;
        step.spent = -step.change * average;
      }
      // Dearer goods of later in the year make the earlier ones dearer, too; what is left is still worth something.
      step.worth = step.qty > 0 ? Math.max(0, round2(bought) - round2(used * average)) : 0;
    }
  }
}
