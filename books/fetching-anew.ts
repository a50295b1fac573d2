import type { PresentBooks } from './present-books.ts';
import { clearAway } from './store/held-files.ts';
import type { StoredBooks } from './store/stored-books.ts';

/** What is on this device alone, and is no change that the server waits for. */
const deviceStores = ['deleteRecord', 'unsyncRecords', 'profileImages'] as const;

/**
 * Fetches all books anew, after what is new here was sent. Those that are here are worked with until the others are
 * complete.
 */
export class FetchingAnew {
  private readonly present: PresentBooks;
  private begun: Promise<boolean> | null = null;

  constructor(present: PresentBooks) {
    this.present = present;
  }

  /** Answers whether they are complete. */
  begin = (): Promise<boolean> => (this.begun ??= this.fetch().finally(() => (this.begun = null)));

  private async fetch(): Promise<boolean> {
    const { present } = this;
    const { books, library, level } = present;
    if ((await level.sync()).end !== 'complete' || present.open.books !== books) return false;
    const { orgId } = books;
    const coming = library.beginComing(orgId);
    const hasCome = await level.fetchInto(coming);
    // Nobody waits for that when they open.
    if (hasCome) await coming.facts.closeYears();
    return present.next(async () => {
      const isReady = hasCome && (await this.hasSentAll(books));
      if (isReady) {
        coming.write((draft) => {
          for (const store of deviceStores) for (const row of books.rows(store)) draft.put(store, row);
        });
      }
      coming.close();
      if (isReady) await present.whileClosed(() => library.takeComing(orgId)).finally(() => present.goOn());
      else clearAway(() => library.dropComing(orgId));
      return isReady;
    });
  }

  /** Nothing may be left behind that was saved while the others were fetched. */
  private async hasSentAll(books: StoredBooks): Promise<boolean> {
    for (let attempt = 0; attempt < 3; attempt++) {
      if (this.present.open.books !== books) return false;
      if (!books.countUnsent()) return true;
      if ((await this.present.level.sync()).end !== 'complete') return false;
    }
    return false;
  }
}
