import { roundToEven } from './rounding.ts';
import type { DeviceSettings } from '../settings/settings.ts';

export type MoneySettings = Pick<DeviceSettings, 'currencyFormat' | 'currencySymbol'>;
export type Amount = number | string | null | undefined;

const exchangeMarks = (text: string) => text.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.'));

/** The number layouts, in the order of the setting options "currencyFormat". */
const layouts = [
  { locale: 'en-US' },
  { locale: 'en-IN' },
  { locale: 'de-DE' },
  { locale: 'en-IN', finish: exchangeMarks },
  { locale: 'fr' },
];

/** The decimal mark in the organisation's number format. */
export const decimalMarkOf = ({ currencyFormat }: Pick<MoneySettings, 'currencyFormat'>): '.' | ',' =>
  currencyFormat < 2 ? '.' : ',';

const formats = new Map<string, Intl.NumberFormat>();

/** Making a number format costs a hundred times more than using it, and lists show thousands of amounts. */
function numberFormat(locale: string, decimals: number): Intl.NumberFormat {
  const name = `${locale} ${decimals}`;
  let format = formats.get(name);
  if (!format) {
    format = new Intl.NumberFormat(locale, {
      minimumFractionDigits: decimals,
      maximumFractionDigits: Math.max(decimals, 2),
    });
    formats.set(name, format);
  }
  return format;
}

/**
 * An amount in the organisation's number layout, always without a minus: whoever shows negative
 * amounts marks them. Without settings, and for what is no number, there is nothing to show.
 */
export function moneyText(
  value: Amount,
  settings: MoneySettings | null | undefined,
  rounding = false,
  decimals = 2,
  withSymbol = true,
): string {
  if (!settings || !Object.keys(settings).length || (rounding && (value === null || value === undefined))) return '';
  const amount = Number((rounding && withSymbol ? roundToEven(value, decimals) : value) ?? 0);
  if (Number.isNaN(amount)) return '';
  const layout = layouts[settings.currencyFormat];
  const text = layout ? numberFormat(layout.locale, decimals).format(Math.abs(amount)) : String(amount);
  const finished = layout?.finish ? layout.finish(text) : text;
  // Some businesses write no sign.
  return withSymbol ? `${settings.currencySymbol} ${finished}`.trim() : finished;
}

/** A quantity or a rate, with its minus and all the decimals that it has. */
export function numberText(value: number, settings: MoneySettings, leastDecimals = 0): string {
  const decimals = String(value).split('.')[1]?.length ?? 0;
  return (value < 0 ? '−' : '') + moneyText(value, settings, false, Math.max(leastDecimals, decimals), false);
}

/** A percentage is written the same everywhere, and no line ends before its sign. */
export const percentText = (value: number, settings: MoneySettings, leastDecimals = 0): string =>
  `${numberText(value, settings, leastDecimals)}\u00a0%`;
