import type { StoreName } from '../../protocol/entities.ts';

/** In place of the name of a store or the key of an account: whatever there is. */
export const anything = '*';

/** After so many changes at once, as of a synchronisation, everything is asked for again. */
const mostTouched = 500;

/** What a change has touched, in the words in which a watched source tells what was read. */
export const touchedBy = (stores: Iterable<StoreName>, keys: ReadonlySet<string>): string[] =>
  keys.size > mostTouched ? [anything] : [...stores, ...keys];

/** Whether an answer may be another one after a change. */
export const isAffected = (reads: ReadonlySet<string>, touched: readonly string[]): boolean =>
  reads.has(anything) || touched.includes(anything) || touched.some((what) => reads.has(what));
