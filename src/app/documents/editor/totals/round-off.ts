import { round2 } from '../../../../../books/core/rounding.ts';

export interface RoundOff {
  total: number;
  /** What it adds; negative when it takes off. */
  change: number;
}

const steps = [1, 5, 10, 50, 100];

/** Nobody rounds a bill by more than this part of it, except to the next whole amount. */
const most = 0.01;

/** The whole amounts beside a total, then the rounder ones near it, each only once. */
export function roundOffSuggestions(total: number): RoundOff[] {
  const near = steps
    .flatMap((step) => [Math.floor(total / step) * step, Math.ceil(total / step) * step])
    .filter((rounded) => rounded && (Math.abs(rounded - total) < 1 || Math.abs(rounded - total) <= total * most));
  return [...new Set(near)]
    .map((rounded) => ({ total: rounded, change: round2(rounded - total) }))
    .filter(({ change }) => change);
}
