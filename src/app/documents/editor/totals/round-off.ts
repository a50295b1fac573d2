export interface RoundOff {
  total: number;
  /** What it adds; negative when it takes off. */
  change: number;
}

const steps = [0.1, 0.5, 1, 5, 10, 50];

const inCents = (amount: number): number => Number(amount.toFixed(2));

/** The totals below and above that somebody may round to, from the nearest step to the widest, each change only once. */
export function roundOffSuggestions(total: number): RoundOff[] {
  const suggestions = (total > 100 ? [...steps, 100] : steps)
    .flatMap((step) => [Math.floor(total / step) * step, Math.ceil(total / step) * step])
    .map((rounded) => ({ total: inCents(rounded), change: inCents(rounded - total) }))
    .filter((rounded) => rounded.total && rounded.change);
  return suggestions.filter(({ change }, place) => suggestions.findIndex((other) => other.change === change) === place);
}
