import { fold } from '../../../../books/core/tables/choices.ts';

interface Searchable {
  /** Its title as it is shown, and in English. */
  titles: readonly string[];
  /** All that people may call it, the titles included, in their language and in English. */
  words: readonly string[];
}

export interface SearchablePage extends Searchable {
  address: string;
  fields: readonly (Searchable & { name: string })[];
}

export interface FoundEntry {
  address: string;
  /** The page on which it stands, for a field. */
  page: string | null;
  name: string | null;
  /** Its title in pieces: every second one is what was searched. */
  pieces: readonly string[];
}

/** What a page or a field is called, and what else it is found by. */
export function searchable(
  { wordKeys = [], ...row }: { titleKey?: string; labelKey?: string; wordKeys?: readonly string[] },
  say: (key: string) => string,
  english: Readonly<Record<string, string>>,
): Searchable {
  const said = (key: string) => [say(key), english[key] ?? ''].filter((word) => word);
  const titles = said((row.titleKey ?? row.labelKey)!);
  return { titles, words: [...titles, ...wordKeys.flatMap(said)] };
}

/** "email" is "E-mail". */
const plain = (text: string): string => fold(text).replaceAll('-', '');

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

/** Whether one of their words begins so. */
const begin = (texts: readonly string[], term: string): boolean =>
  texts.some((text) => ` ${plain(text)}`.includes(` ${term}`));

/**
 * What is meant most likely comes first: a page that is called so, one with that word in its title, what is called so on a
 * page, what has another word that begins so, and last what only contains it.
 */
function rankOf({ titles, words }: Searchable, term: string, isPage: boolean): number {
  const isCalled = words.some((word) => plain(word).split(', ').includes(term));
  return [isPage && isCalled, isPage && begin(titles, term), isCalled, begin(words, term), true].indexOf(true);
}

/** Whether each of the terms begins a word of it, or of the page on which it stands; that page alone is not meant. */
function hasAll(terms: readonly string[], { words }: Searchable, page: Searchable): boolean {
  return terms.every((term) => begin([...words, ...page.words], term)) && terms.some((term) => begin(words, term));
}

/** Pages and what stands on them, by a part of any of their words, or by several. Blanks alone find all pages. */
export function findSettings(pages: readonly SearchablePage[], typed: string): FoundEntry[] {
  const term = plain(typed).trim();
  const terms = term.split(/\s+/);
  const piecesOf = (title: string) => (term ? title.split(new RegExp(`(${escaped(typed.trim())})`, 'gi')) : [title]);
  const entry = (row: Searchable, page: SearchablePage, name: string | null = null) => ({
    fits: row.words.some((word) => plain(word).includes(term)) || hasAll(terms, row, page),
    rank: rankOf(row, term, row === page),
    found: { address: page.address, page: row === page ? null : page.titles[0], name, pieces: piecesOf(row.titles[0]) },
  });
  return pages
    .flatMap((page) => [entry(page, page), ...(term ? page.fields : []).map((field) => entry(field, page, field.name))])
    .filter(({ fits }) => fits)
    .sort((one, other) => one.rank - other.rank)
    .map(({ found }) => found);
}
