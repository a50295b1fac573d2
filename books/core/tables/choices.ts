/** One thing to pick: a customer, a product, a country. */
export interface Choice {
  key: string;
  name: string;
  /** What tells it from others of the same name; searched, too. */
  note?: string;
  /** A figure on the right, such as the stock or the balance. */
  figure?: string;
  /** It is only named where it is chosen: whoever looks for something else does not find it. */
  isNew?: true;
}

const isPlain = (text: string) => /^[ -~]*$/.test(text);

/** What people leave out as they type: accents, the dot below Hindi letters, and signs that only join letters or part them. */
const leftOut = /[\u0300-\u036f\u093c\u200c\u200d]/g;

/**
 * Letters as people look for them, without accents and case. Other marks stay: Hindi vowels are such, too. It is for
 * finding and offering alone; which stored names are the same is told by `books/records/people/names.ts`.
 */
export const fold = (text: string) =>
  // Most of ten thousand names have no accents to look for. "माँ" is written "मां", too.
  (isPlain(text) ? text : text.normalize('NFD').replace(leftOut, '').replaceAll('ँ', 'ं')).toLowerCase();

export const sameName = (a: string, b: string) => fold(a.trim()) === fold(b.trim());

/**
 * Searches thousands of choices while someone types: by the whole text, or by words that begin like each of those typed.
 * Inside of words these say nothing: who types "Ann Ryan" does not mean Joanne Bryan. The very name that was typed comes
 * first, then names that begin with the text, then names with a word that begins so. Without a text all choices count, in
 * their order.
 */
export function choiceFinder(choices: readonly Choice[]) {
  const folded = choices.map(({ name, note }) => ({ name: fold(name), text: fold(`${name} ${note ?? ''}`) }));

  return (typed: string, limit: number): { found: Choice[]; total: number } => {
    const term = fold(typed.trim());
    if (!term) return { found: choices.slice(0, limit), total: choices.length };
    const words = term.split(/\s+/);
    const exact = typed.trim().toLowerCase();
    const ranks: Choice[][] = [[], [], [], []];
    folded.forEach(({ name, text }, place) => {
      if (!text.includes(term) && !words.every((word) => ` ${text}`.includes(` ${word}`))) return;
      const isExact = name === term && choices[place].name.toLowerCase() === exact;
      ranks[isExact ? 0 : name.startsWith(term) ? 1 : ` ${name}`.includes(` ${term}`) ? 2 : 3].push(choices[place]);
    });
    const found = ranks.flat();
    return { found: found.slice(0, limit), total: found.length };
  };
}
