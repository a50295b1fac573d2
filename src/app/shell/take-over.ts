import type { StoreName } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';
import type { BooksLine } from '../core/books/books-line.ts';

/** The window's own database, in which earlier versions kept the books. */
const name = 'Quirewell';
const uuidKey = 'QWB_BROWSER_UUID';
/** What else they left in the browser. */
const leftovers = [uuidKey, 'QWB_BROWSER_FINGERPRINT', 'osDetails'];
const batch = 500;

const settled = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
    if (request instanceof IDBOpenDBRequest) request.onblocked = () => reject(new Error('Another window is open.'));
  });

/**
 * Brings books that an earlier version has begun in the browser to where all books are now: once, and whole, with what
 * the server does not know yet. Whatever goes wrong on the way, they stay as they are until the next start. Answers whether any have come over.
 */
export async function takeOver(line: BooksLine, tell: (share: number) => void): Promise<boolean> {
  if (!(await indexedDB.databases()).some((database) => database.name === name)) return false;
  try {
    const database = await settled(indexedDB.open(name));
    await send(database, line, tell);
    database.close();
    await settled(indexedDB.deleteDatabase(name));
    for (const key of leftovers) localStorage.removeItem(key);
    document.cookie = `${uuidKey}=;max-age=0;path=/`;
    return true;
  } catch (error) {
    console.error(error);
    return false;
  }
}

async function send(database: IDBDatabase, line: BooksLine, tell: (share: number) => void): Promise<void> {
  const from = localStorage.getItem(uuidKey) ?? '';
  if (!(await line.ask('take-over', { from }))) return;
  const stores = [...database.objectStoreNames] as StoreName[];
  const rowsOf = (store: string) => database.transaction(store).objectStore(store);
  const counts = await Promise.all(stores.map((store) => settled(rowsOf(store).count())));
  const total = counts.reduce((sum, count) => sum + count, 0);
  let sent = 0;
  for (const store of stores) {
    let range: IDBKeyRange | undefined;
    for (;;) {
      const rows: Row[] = await settled(rowsOf(store).getAll(range, batch));
      if (!rows.length) break;
      await line.ask('take-over', { store, rows });
      range = IDBKeyRange.lowerBound(rows.at(-1)!['_uuid'], true);
      tell((sent += rows.length) / total);
    }
  }
  await line.ask('take-over', { isAll: true });
}
