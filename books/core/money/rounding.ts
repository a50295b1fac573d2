/**
 * Half to even at a number of decimal places. What binary fractions add or lose does not decide a
 * tie. Without usable places the value comes back as it is.
 */
export function roundToEven(value: number | string | null | undefined, places?: number | null): number {
  const number = value === null ? 0 : Number(value);
  if (places === undefined || Number.isNaN(places) || places! < 0 || Number.isNaN(number)) return value as number;
  const scale = 10 ** (places ?? 0);
  const exact = number * scale;
  // Most values have no more places than they may, or are far from any tie; the way through a text is slow.
  if (Math.abs(exact - Math.floor(exact) - 0.5) > 1e-3) return Math.round(exact) / scale;
  const scaled = Number(exact.toFixed(8));
  const floor = Math.floor(scaled);
  const rest = scaled - floor;
  // Binary fractions are the coarser the larger a number is. Still, what is a thousandth off is no tie.
  const error = Math.min(Math.max(1e-8, Math.abs(scaled) * 5e-16), 5e-4);
  const tie = Math.abs(rest - 0.5) < error;
  return (tie ? floor + (floor % 2 === 0 ? 0 : 1) : Math.round(scaled)) / scale;
}

/** Every amount of money. */
export const round2 = (value: number | string | null | undefined): number => roundToEven(value, 2) || 0;
