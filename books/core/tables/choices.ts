/** One thing to pick: a customer, a product, a country. */
export interface Choice {
  key: string;
  name: string;
  /** What tells it from others of the same name; searched, too. */
  note?: string;
  /** A figure on the right, such as the stock or the balance. */
  figure?: string;
}

const isPlain = (text: string) => /^[ -~]*$/.test(text);

/** Letters without accents and case. Only accents of Latin letters go: Hindi vowels are marks, too. */
export const fold = (text: string) =>
  // Most of ten thousand names have no accents to look for.
  (isPlain(text) ? text : text.normalize('NFD').replace(/[\u0300-\u036f]/g, '')).toLowerCase();

export const sameName = (a: string, b: string) => fold(a.trim()) === fold(b.trim());

/**
 * Searches thousands of choices while someone types: by the whole text, or by words that begin like each of those typed.
 * Inside of words these say nothing: who types "Ann Ryan" does not mean Joanne Bryan. Names that begin with the text come
 * first, then names with a word that begins so. Without a text all choices count, in their order.
 */
export function choiceFinder(choices: readonly Choice[]) {
  const folded = choices.map(({ name, note }) => ({ name: fold(name), text: fold(`${name} ${note ?? ''}`) }));

  return (typed: string, limit: number): { found: Choice[]; total: number } => {
    const term = fold(typed.trim());
    if (!term) return { found: choices.slice(0, limit), total: choices.length };
    const words = term.split(/\s+/);
    const ranks: Choice[][] = [[], [], []];
    folded.forEach(({ name, text }, place) => {
      if (!text.includes(term) && !words.every((word) => ` ${text}`.includes(` ${word}`))) return;
      ranks[name.startsWith(term) ? 0 : ` ${name}`.includes(` ${term}`) ? 1 : 2].push(choices[place]);
    });
    const found = ranks.flat();
    return { found: found.slice(0, limit), total: found.length };
  };
}
