import { amountFromText } from '../core/look/typed-amount.ts';

export type DecimalMark = '.' | ',';

export interface NumberFormat {
  /** The decimal mark in the organisation's number format. */
  usualMark: DecimalMark;
  /** The decimal mark of this file, if the user was asked. */
  mark?: DecimalMark;
  /** The currency signs that can stand beside an amount. */
  currency: readonly string[];
}

/** The decimal mark in a figure that can only be read in one way: a comma in 12,50, a point in 1,250,000. */
function marksIn(figure: string): DecimalMark[] {
  const last = /\d([.,])\d+\D*$/.exec(figure)?.[1];
  if (!last) return [];
  const isGroup = figure.split(last).length > 2;
  return [(last === ',') === isGroup ? '.' : ','];
}

/**
 * Decides how figures such as 1,250 are read. They are unclear if the other figures of the file, or without any its
 * separator, don't agree with the organisation's format. Until the user has answered, they count as thousands.
 */
export function findDecimalMark(
  figures: readonly string[],
  separator: string | undefined,
  { usualMark, mark, currency }: NumberFormat,
): { mark: DecimalMark; unclear?: string } {
  if (mark) return { mark };
  const marked = [...new Set(figures)].filter((figure) => /[.,]/.test(figure));
  const isClear = (figure: string) => amountFromText(figure, '.', currency) === amountFromText(figure, ',', currency);
  const unclear = marked.find((figure) => !isClear(figure));
  const shown = marked.filter(isClear).flatMap(marksIn);
  if (!shown.length && separator === ';') shown.push(',');
  if (!shown.length && separator === ',') shown.push('.');
  if (!unclear || shown.every((one) => one === usualMark)) return { mark: usualMark };
  return { mark: unclear.includes(',') ? '.' : ',', unclear };
}
