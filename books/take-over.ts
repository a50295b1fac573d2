import type { RememberedAccount } from '../protocol/books.ts';
import { entityOfStore, type StoreName } from '../protocol/entities.ts';
import { isUnsent, type Row } from '../protocol/rows.ts';
import type { StoredBooks } from './store/stored-books.ts';
import { fileStores } from './store/file.ts';
import { clearAway } from './store/held-files.ts';
import type { Library } from './store/library.ts';
import type { StoredLogin } from './store/signed-in.ts';

const isNews = (record: Row, known: Row | undefined): boolean =>
  !known || Number(record['device_modified_on']) > (Number(known['device_modified_on']) || 0);

/**
 * Books from where an earlier version kept them, in the window's own database, all organisations together; or those of
 * an account that is opened anew. They are written beside the others, and take their places when all of them have come.
 */
export class TakeOver {
  login: StoredLogin | null = null;
  accounts: readonly RememberedAccount[] = [];
  private readonly library: Library;
  private readonly coming = new Map<number, StoredBooks>();

  constructor(library: Library) {
    this.library = library;
  }

  put(store: StoreName, rows: readonly Row[]): void {
    if (store === 'user') this.login = (rows.find((row) => row['access_token']) as StoredLogin | undefined) ?? null;
    if (store === 'userAccounts') {
      this.accounts = rows.map(({ email, orgId }) => ({ email, orgId: Number(orgId) }) as RememberedAccount);
    }
    if (!fileStores.includes(store)) return;
    for (const [orgId, own] of Map.groupBy(rows, (row) => Number(row.orgId ?? row['id']))) {
      if (!orgId) continue;
      this.booksOf(orgId).write((draft) => {
        for (const { _uuid, ...row } of own) draft.put(store, row);
      });
    }
  }

  /** Books that are here already only get what nobody else has, and what was changed since. */
  async finish(): Promise<void> {
    for (const [orgId, books] of this.coming) {
      if (this.library.has(orgId)) {
        const present = await this.library.open(orgId);
        present.write((draft) => {
          for (const store of fileStores.filter(entityOfStore)) {
            draft.upsert([[store, books.rows(store).filter(isUnsent)]], isNews);
          }
        });
        present.close();
      }
      books.close();
      if (this.library.has(orgId)) clearAway(() => this.library.dropComing(orgId));
      else this.library.takeComing(orgId);
    }
    this.coming.clear();
  }

  /** What came before the window was closed halfway comes again. */
  giveUp(): void {
    for (const [orgId, books] of this.coming) {
      books.close();
      clearAway(() => this.library.dropComing(orgId));
    }
    this.coming.clear();
  }

  private booksOf(orgId: number): StoredBooks {
    let books = this.coming.get(orgId);
    if (!books) this.coming.set(orgId, (books = this.library.beginComing(orgId)));
    return books;
  }
}
