/** What the sign beside a figure says that it counts. */
export type Unit = 'money' | 'percent';

/** A figure without its signs, which may be letters: "Rs. 500", "-R$ 12,50", "12 kr" and "10 %". */
function withoutSigns(text: string, signs: readonly string[]): string {
  // Some end as others do: "BWP" and "P".
  const longestFirst = signs.toSorted((a, b) => b.length - a.length);
  return longestFirst.reduce((typed, sign) => {
    if (!/[\p{L}\p{Sc}%]/u.test(sign)) return typed;
    const letters = sign.replace(/\.$/, '').replace(/[$()*+./?[\\\]^{|}]/g, '\\$&');
    // The point of an abbreviation is no decimal mark.
    const written = /[\p{L}/]$/u.test(letters) ? `${letters}\\.?` : letters;
    // Behind a figure a K says thousands, also where it is the currency.
    const places = [`^([-−]?)\\s*${written}`, ...(/^k$/i.test(sign) ? [] : [`${written}$`])];
    return typed.replace(new RegExp(places.join('|'), 'iu'), '$1').trim();
  }, text.trim());
}

/** Nothing where none was typed. */
export function typedUnit(text: string, currency: readonly string[]): Unit | null {
  if (text.includes('%')) return 'percent';
  return /\p{Sc}/u.test(text) || withoutSigns(text, currency) !== text.trim() ? 'money' : null;
}

/**
 * The number that someone means who types 1,250.5 or 1.250,5, pastes "$ 12,34,567.50" or leaves the groups out;
 * the organisation's decimal mark settles what "1.250" is. Nothing typed is null; what is no number is undefined. What
 * is written beside such figures may stand there as well.
 */
export function amountFromText(
  text: string,
  decimalMark: '.' | ',',
  signs: readonly string[] = [],
): number | null | undefined {
  const typed = withoutSigns(text, signs)
    .replace(/[\s\p{Sc}]/gu, '')
    // Swiss groups: 1’250.00.
    .replace(/(?<=\d)['’](?=\d{3})/g, '')
    .replace(/[०-९]/g, (digit) => String(digit.charCodeAt(0) - 0x966))
    .replace('−', '-');
  if (!typed) return null;
  if (!/^-?[\d.,]*$/.test(typed) || !/\d/.test(typed)) return undefined;

  const marks = typed.replace(/[^.,]/g, '');
  const last = marks.at(-1);
  const isRepeated = marks.length > 1 && new Set(marks).size === 1;
  // Groups begin with one to three digits, and not with 0: 0.345 and 1250.125 have decimals everywhere.
  const isGrouped = /^-?[1-9]\d{0,2}([.,]\d{2,3})*[.,]\d{3}$/.test(typed);
  // A slip such as 12..5, or a day.
  if (isRepeated && !isGrouped) return undefined;
  const onlyGroups = isRepeated || (marks === last && last !== decimalMark && isGrouped);
  const end = last && !onlyGroups ? typed.lastIndexOf(last) : typed.length;
  const whole = typed.slice(0, end).replace(/[.,]/g, '');
  return Number(`${whole}.${typed.slice(end + 1)}`);
}
