import { fold } from '../../../../books/core/tables/choices.ts';

/** Where the names are with a word that begins so: first those that begin so themselves, and a whole word before its part. */
function placesOf(names: readonly string[], text: string): readonly number[] {
  const places = [...names.keys()].filter((place) => ` ${names[place]}`.includes(` ${text}`));
  const rank = (place: number) =>
    (names[place].startsWith(text) ? 0 : 2) + (` ${names[place]} `.includes(` ${text} `) ? 0 : 1);
  return places.sort((one, other) => rank(one) - rank(other));
}

/**
 * Which of these names is meant by what was typed; -1 when there is none. One letter leads on from the present one, however
 * often it is pressed; figures are a number.
 */
export function meantPlace(names: readonly string[], typed: string, present: number): number {
  const folded = names.map(fold);
  const text = fold(typed);
  // An accent, or the dot of a Hindi letter, alone.
  if (!text) return -1;
  const found = placesOf(folded, text);
  const isOneLetter = !/\d/.test(text) && text === text[0].repeat(text.length) && (typed.length === 1 || !found.length);
  if (!isOneLetter) return found[0] ?? -1;
  const inTurn = placesOf(folded, text[0]);
  return inTurn[(inTurn.indexOf(present) + 1) % inTurn.length] ?? -1;
}
