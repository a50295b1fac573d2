/*
 * Runs short histories of one product through calculateFifoStock and compares what the remaining
 * goods have cost. The helpers build the movements, and each row lists them in the order in which
 * they happened, because the calculation does not sort.
 */
import { expect, test } from 'vitest';
import { calculateFifoStock, type StockMovement } from './stock-batches.ts';

const opening = (qty: number, rate: number): StockMovement => ({ ...bought(qty, rate), isOpeniningBalance: true });
const bought = (qty: number, rate: number): StockMovement => ({ type: 'STOCK-IN', qty, rate });
const sold = (qty: number, uniqueKey = 'sale'): StockMovement => ({ type: 'STOCK-OUT', qty, rate: 0, uniqueKey });
const lost = (qty: number): StockMovement => ({ type: 'inventory-loss', qty, rate: 0 });
const sentBack = (qty: number): StockMovement => ({ ...sold(qty, 'return'), isProductReturned: true });
/**
 * The rate of 0 is never read: returned goods go back into the batches from which their sale took
 * them, at the rates of those.
 */
const broughtBack = (qty: number, uniqueKey = 'sale'): StockMovement => ({
  ...bought(qty, 0),
  isProductReturned: true,
  uniqueKey,
});

// Goods come back into the newest batch first. With 2 bought at 5 and 5 at 6, a sale of 4 takes 2
// of each; of the 3 brought back, 2 return at 6 and 1 at 5, so 5 * 6 + 1 * 5 = 35.
test.each<[string, StockMovement[], number]>([
  ['the oldest goods leave first', [bought(10, 5), bought(10, 6), sold(15)], 30],
  ['small quantities count', [bought(10, 5), sold(0.125)], 49.375],
  ['suppliers get back what they delivered', [opening(5, 4), bought(5, 6), sentBack(3), sold(4)], 16],
  ['and the rest from what there was before', [opening(5, 4), bought(5, 6), sentBack(7)], 12],
  ['more cannot be lost than there is', [bought(10, 5), lost(12)], 0],
  ['what was sold too early comes off the next delivery', [bought(10, 5), sold(12), bought(5, 6)], 18],
  ['goods come back at the price at which they left', [bought(2, 5), bought(5, 6), sold(4), broughtBack(3)], 35],
  ['also when they were sold too early', [bought(10, 5), sold(12), bought(5, 6), broughtBack(12)], 80],
  ['what never left does not come back', [bought(10, 5), sold(12), broughtBack(5)], 15],
  ['of an unknown sale nothing does', [bought(10, 5), lost(4), broughtBack(3, '')], 30],
  ['what others wait for is theirs', [bought(2, 5), sold(2), sold(1, 'other'), broughtBack(2)], 5],
])('%s', (_, movements, value) => expect(calculateFifoStock(movements)).toBe(value));
