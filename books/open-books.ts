import { entities } from '../protocol/entities.ts';
import {
  isKept,
  keptStores,
  type BooksMessages,
  type KeptChange,
  type KeptRows,
  type Obstacle,
  type Standing,
} from '../protocol/books.ts';
import { Reading } from './reading.ts';
import { touchedBy } from './records/touched.ts';
import type { Changes } from './store/draft.ts';
import { keyOf } from './store/file.ts';
import { isDamaged, isDiskFull, type Library, type Mended } from './store/library.ts';
import type { StoredBooks } from './store/stored-books.ts';

export type Tell = <Channel extends keyof BooksMessages>(channel: Channel, payload: BooksMessages[Channel]) => void;

/** Changes come in bursts, as in a synchronisation; how the books stand is told after a while. */
const calm = 100;

const nothing: Standing = { unsent: 0, levelAt: 0, begun: [] };

/** The books that are open: damaged ones are mended, and windows hear what changes in them. */
export class OpenBooks {
  /** Why there are none, though somebody is signed in. */
  obstacle: Obstacle | null = null;
  private open: { books: StoredBooks; reading: Reading } | null = null;
  /** What became of damaged books, until a window has told it. */
  private mended: Mended | null = null;
  private toTell: ReturnType<typeof setTimeout> | undefined;
  private readonly library: Library;
  private readonly tell: Tell;
  private readonly onDamage: (books: StoredBooks) => void;

  constructor(library: Library, tell: Tell, onDamage: (books: StoredBooks) => void) {
    this.library = library;
    this.tell = tell;
    this.onDamage = onDamage;
  }

  get books(): StoredBooks | undefined {
    return this.open?.books;
  }

  get reading(): Reading | undefined {
    return this.open?.reading;
  }

  async begin(orgId: number): Promise<void> {
    this.obstacle = null;
    if (this.library.isLost(orgId)) return this.mend(orgId);
    try {
      this.take(await this.library.open(orgId, (share) => this.tell('opening', share)));
    } catch (error) {
      console.error(error);
      if (isDamaged(error)) return this.mend(orgId);
      this.obstacle = isDiskFull(error) ? 'BOOKS_NEED_ROOM' : 'BOOKS_UNREADABLE';
    }
  }

  /** The damaged file is kept aside; what the server knows comes back with the next run. */
  async mend(orgId: number): Promise<void> {
    await this.end();
    try {
      const { books, mended } = await this.library.mend(orgId);
      this.mended = mended;
      this.take(books);
    } catch (error) {
      console.error(error);
      this.obstacle = isDiskFull(error) ? 'BOOKS_NEED_ROOM' : 'BOOKS_UNREADABLE';
    }
  }

  async end(): Promise<void> {
    try {
      if (this.toTell) this.tellStanding();
    } catch (error) {
      console.error(error); // Damaged books cannot tell how they stand.
    }
    const { open } = this;
    this.open = null;
    open?.books.close();
    await open?.reading.close();
  }

  rows(): KeptRows | null {
    const { books } = this;
    return books ? (Object.fromEntries(keptStores.map((store) => [store, books.rows(store)])) as KeptRows) : null;
  }

  standing(): Standing {
    const { books } = this;
    if (!books) return nothing;
    return {
      unsent: books.countUnsent(entities.map(({ store }) => store)),
      levelAt: Number(books.singleton('syncState')?.['serverTime'] ?? 0),
      begun: entities.map(({ store }) => store).filter((store) => books.has(store)),
    };
  }

  /** What a new window has to say to the person who opened it. */
  takeNotice(): BooksMessages['notice'] | null {
    const { mended } = this;
    this.mended = null;
    if (!mended) return null;
    const lost = mended.unsent - mended.saved;
    const key = !mended.file ? 'BOOKS_LOST' : lost ? 'BOOKS_MENDED_WITH_LOSS' : 'BOOKS_MENDED';
    return { key, of: { ...mended, lost }, isGrave: true };
  }

  private take(books: StoredBooks): void {
    const mend = () => this.onDamage(books);
    books.onDamage = mend;
    const reading = new Reading(books.path, mend);
    this.open = { books, reading };
    books.onChange((changes, touched) => {
      const kept = keptChanges(changes);
      if (kept.length) this.tell('changes', kept);
      // The server's answer to a save changes nothing that lists and reports show.
      if (touched.size) {
        reading.follow(changes, touched);
        this.tell('records', { touched: touchedBy(changes.keys(), touched) });
      }
      this.toTell ??= setTimeout(() => this.tellStanding(), calm);
    });
  }

  private tellStanding(): void {
    clearTimeout(this.toTell);
    this.toTell = undefined;
    const standing = this.standing();
    if (this.books) this.library.noteUnsent(this.books.orgId, standing.unsent);
    this.tell('standing', standing);
  }
}

const keptChanges = (changes: Changes): KeptChange[] =>
  [...changes].flatMap(([store, { put, removed }]) =>
    isKept(store) ? [{ store, put, removed: removed.map((row) => keyOf(store, row)) }] : [],
  );
