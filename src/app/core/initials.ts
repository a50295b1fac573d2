const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

/** The first letters of the first two words, past an "&"; a letter may be made of several signs. */
export function initialsOf(name: string): string {
  const words = name
    .split(/\s+/)
    .filter((word) => /^[\p{L}\p{N}]/u.test(word))
    .slice(0, 2);
  return words.map((word) => [...letters.segment(word)][0].segment.toUpperCase()).join('');
}
