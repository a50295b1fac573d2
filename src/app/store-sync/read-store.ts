import type { StoreName } from '../../../protocol/entities.ts';
import type { Database, Row } from './database.ts';

/** Rows a slice; unpacking this many takes the window a hundredth of a second or two. */
const slice = 50;
/** Slices asked for ahead, so that the database never waits for us. */
const ahead = 4;

/** Reads a store from its first to its last row and lets the window answer in between. */
export async function readStore(db: Database, store: StoreName, each: (row: Row) => void): Promise<void> {
  const [first, last] = await ends(db, store);
  const read = (from: number): Promise<Row[]> | null =>
    from > last ? null : db.getAll(store, IDBKeyRange.bound(from, Math.min(from + slice - 1, last)));
  const coming = Array.from({ length: ahead }, (_, place) => read(first + place * slice));
  for (let from = first; from <= last; from += slice) {
    const rows = (await coming.shift()!)!;
    coming.push(read(from + ahead * slice));
    rows.forEach(each);
  }
}

async function ends(db: Database, store: StoreName): Promise<[number, number]> {
  const keys = db.transaction(store).store;
  const [first, last] = await Promise.all([keys.openKeyCursor(null, 'next'), keys.openKeyCursor(null, 'prev')]);
  return first && last ? [first.key as number, last.key as number] : [1, 0];
}
