import { fold } from '../../../../books/core/tables/choices.ts';

interface Searchable {
  title: string;
  /** All that people may call it, the title included, in their language and in English. */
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
  const keys = [(row.titleKey ?? row.labelKey)!, ...wordKeys];
  const words = keys.flatMap((key) => [say(key), english[key] ?? '']);
  return { title: words[0], words: words.filter((word) => word) };
}

/** "email" is "E-mail". */
const plain = (text: string): string => fold(text).replaceAll('-', '');

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

/** Pages and what stands on them, by a part of any of their words. Blanks alone find all pages. */
export function findSettings(pages: readonly SearchablePage[], typed: string): FoundEntry[] {
  const term = plain(typed.trim());
  const fits = ({ words }: Searchable) => words.some((word) => plain(word).includes(term));
  const piecesOf = (title: string) => (term ? title.split(new RegExp(`(${escaped(typed.trim())})`, 'gi')) : [title]);
  return pages.flatMap(({ address, fields, ...page }) => [
    ...(fits(page) ? [{ address, page: null, name: null, pieces: piecesOf(page.title) }] : []),
    ...(term ? fields.filter(fits) : []).map(({ name, title }) => ({
      address,
      page: page.title,
      name,
      pieces: piecesOf(title),
    })),
  ]);
}
