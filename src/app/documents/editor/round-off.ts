const steps = [0.1, 0.5, 1, 5, 10, 50];

export interface RoundOff {
  total: number;
  /** What it adds; negative when it takes off. */
  change: number;
}

const cents = (amount: number) => Number(amount.toFixed(2));

/** Rounder totals for a document, the nearest steps first, each change only once. */
export function roundOffSuggestions(total: number): RoundOff[] {
  const suggestions = [...steps, ...(total > 100 ? [100] : [])]
    .flatMap((step) => [Math.floor(total / step) * step, Math.ceil(total / step) * step])
    .map((rounded) => ({ total: cents(rounded), change: cents(rounded - total) }))
    .filter((suggestion) => suggestion.total && suggestion.change);
  return suggestions.filter(({ change }, place) => suggestions.findIndex((other) => other.change === change) === place);
}
