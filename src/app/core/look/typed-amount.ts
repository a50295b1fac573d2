/**
 * The number that someone means who types 1,250.5 or 1.250,5, pastes "$ 12,34,567.50" or leaves the groups out;
 * the organisation's decimal mark settles what "1.250" is. Nothing typed is null; what is no number is undefined.
 */
export function amountFromText(text: string, decimalMark: '.' | ','): number | null | undefined {
  const typed = text
    .replace(/[\s\p{Sc}]/gu, '')
    .replace(/[०-९]/g, (digit) => String(digit.charCodeAt(0) - 0x966))
    .replace('−', '-');
  if (!typed) return null;
  if (!/^-?[\d.,]*$/.test(typed) || !/\d/.test(typed)) return undefined;

  const marks = typed.replace(/[^.,]/g, '');
  const last = marks.at(-1);
  const isRepeated = marks.length > 1 && new Set(marks).size === 1;
  const isGrouped = /[.,]\d{3}$/.test(typed);
  // A slip such as 12..5, or a day.
  if (isRepeated && !isGrouped) return undefined;
  const onlyGroups = isRepeated || (marks === last && last !== decimalMark && isGrouped);
  const end = last && !onlyGroups ? typed.lastIndexOf(last) : typed.length;
  const whole = typed.slice(0, end).replace(/[.,]/g, '');
  return Number(`${whole}.${typed.slice(end + 1)}`);
}
