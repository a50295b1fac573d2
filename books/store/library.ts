import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { setImmediate as breathe } from 'node:timers/promises';
import type { Owner } from '../../protocol/books.ts';
import { entityOfStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { readJson } from '../core/json-text.ts';
import { finishMerges } from './merge-masters.ts';
import { StoredBooks } from './stored-books.ts';
import { Facts } from './facts.ts';
import { BooksFile, isDamaged, isDiskFull } from './file.ts';
import { clearAway, whenLetGo } from './held-files.ts';
import { salvage } from './salvage.ts';
import { keepSpareSpace, withSpareSpace } from './spare-space.ts';

/** A file is these, while it is open. */
const parts = ['', '-wal', '-shm'];

/** In milliseconds: whoever has opened the books has seen the first of them by then. */
const settled = 10_000;
const often = 600_000;

/** Months end while the books are open, and what is changed in an earlier one is to be worked out again. */
function closeNowAndThen(books: StoredBooks, wait = settled): void {
  const close = async () => {
    if (await books.closeYears()) closeNowAndThen(books, often);
  };
  setTimeout(() => void close().catch(console.error), wait).unref();
}

/** Whole or not at all: what lies beside the file holds its newest changes. */
function move(from: string, to: string): void {
  const moved: string[] = [];
  try {
    for (const part of parts) {
      if (!existsSync(from + part)) continue;
      whenLetGo(() => renameSync(from + part, to + part));
      moved.push(part);
    }
  } catch (error) {
    for (const part of moved) whenLetGo(() => renameSync(to + part, from + part));
    throw error;
  }
}

function drop(path: string): void {
  for (const part of parts) whenLetGo(() => rmSync(path + part, { force: true }));
}

/** What became of a damaged file: where it lies now, if there was anything in it, and what only this device had. */
export interface Mended {
  file: string | null;
  unsent: number;
  saved: number;
}

/** The books on this device: a file for each organisation, which only their owner can read. */
export class Library {
  private readonly folder: string;

  constructor(folder: string) {
    this.folder = folder;
    mkdirSync(folder, { recursive: true });
    chmodSync(folder, 0o700);
  }

  pathOf = (orgId: number): string => join(this.folder, `${orgId}.db`);

  has = (orgId: number): boolean => existsSync(this.pathOf(orgId));

  /** Somebody has deleted or emptied the file, with what had not been sent. */
  isLost = (orgId: number): boolean => this.isEmpty(orgId) && this.unsentOf(orgId) > 0;

  /** Opens an organisation's books, or begins them. What has to be made before is told, share by share. */
  async open(orgId: number, tell: (share: number) => void = () => undefined): Promise<StoredBooks> {
    const books = await withSpareSpace(this.folder, () => this.read(orgId, tell), isDiskFull);
    keepSpareSpace(this.folder);
    return books;
  }

  private async read(orgId: number, tell: (share: number) => void): Promise<StoredBooks> {
    const path = this.pathOf(orgId);
    // The power may have failed while others were to take their place.
    if (!this.has(orgId)) move(this.formerPath(orgId), path);
    const file = new BooksFile(path);
    try {
      const facts = new Facts(file);
      if (facts.isOutdated()) {
        for (const share of facts.makingAnew()) {
          tell(share);
          await breathe();
        }
      }
      await facts.closeYears(true);
    } finally {
      file.close();
    }
    for (const part of parts) if (existsSync(path + part)) chmodSync(path + part, 0o600);
    const books = new StoredBooks(path, orgId);
    await finishMerges(books, tell);
    closeNowAndThen(books);
    return books;
  }

  /** Puts a damaged file aside, and begins a new one with what was only there; the server has the rest. */
  async mend(orgId: number): Promise<{ books: StoredBooks; mended: Mended }> {
    const path = this.pathOf(orgId);
    const day = new Date().toISOString().replace(/\..*/, '').replaceAll(':', '-');
    const file = join(this.folder, `${orgId} damaged ${day}.db`);
    const isEmpty = this.isEmpty(orgId);
    move(path, file);
    let books: StoredBooks | undefined;
    try {
      const { stores, unsent, saved } = salvage(file);
      const known = this.unsentOf(orgId);
      books = await this.open(orgId);
      books.write((draft) => {
        /** Settings rows as the server last told them. */
        const told: Record<string, Row> = {};
        for (const { store, rows } of stores) {
          for (const { row, base } of rows) {
            if (base && entityOfStore(store)) draft.rebase(store, row, base);
            else draft.put(store, row);
            if (base && !entityOfStore(store)) told[store] = base;
          }
        }
        draft.put('syncState', { orgId, known: told });
      });
      return { books, mended: { file: isEmpty ? null : file, unsent: Math.max(unsent, known), saved } };
    } catch (error) {
      // On a full disk, for example. Next time what was only there has to be found again.
      books?.close();
      drop(path);
      move(file, path);
      throw error;
    }
  }

  /** A number beside the file, for the case that nobody can ask the file any more. */
  noteUnsent(orgId: number, count: number): void {
    if (count === this.unsentOf(orgId)) return;
    try {
      writeFileSync(this.notePath(orgId), String(count), { mode: 0o600 });
    } catch (error) {
      console.error(error);
    }
  }

  unsentOf(orgId: number): number {
    return existsSync(this.notePath(orgId)) ? Number(readFileSync(this.notePath(orgId), 'utf8')) || 0 : 0;
  }

  /** Also beside the file, for a server that has forgotten whose the books are. */
  noteOwner({ orgId, email, organisation }: Owner): void {
    const text = JSON.stringify({ orgId, email, organisation });
    if (this.readOwner(orgId) === text) return;
    try {
      writeFileSync(this.ownerPath(orgId), text, { mode: 0o600 });
    } catch (error) {
      console.error(error);
    }
  }

  /** They have gone on as another organisation's. */
  forgetOwner = (orgId: number): void => rmSync(this.ownerPath(orgId), { force: true });

  ownerOf = (orgId: number): Owner | null => readJson<Owner>(this.readOwner(orgId));

  owners(): Owner[] {
    const numbers = readdirSync(this.folder).map((name) => Number(/^(\d+)\.owner$/.exec(name)?.[1]));
    return numbers.flatMap((orgId) => (this.has(orgId) ? (this.ownerOf(orgId) ?? []) : []));
  }

  private readOwner = (orgId: number): string | null =>
    existsSync(this.ownerPath(orgId)) ? readFileSync(this.ownerPath(orgId), 'utf8') : null;

  /** With everything that was ever kept of them, copies of damaged files too. */
  remove(orgId: number): void {
    const own = new RegExp(`^${orgId}(\\.| damaged )`);
    for (const name of readdirSync(this.folder).filter((one) => own.test(one))) {
      whenLetGo(() => rmSync(join(this.folder, name), { force: true }));
    }
  }

  /** Books that are still to come, beside those that are here. */
  beginComing(orgId: number): StoredBooks {
    this.dropComing(orgId);
    return new StoredBooks(this.comingPath(orgId), orgId);
  }

  /** They take the place of those that are here, which go only then. */
  takeComing(orgId: number): void {
    const [path, former] = [this.pathOf(orgId), this.formerPath(orgId)];
    drop(former);
    move(path, former);
    try {
      move(this.comingPath(orgId), path);
    } catch (error) {
      move(former, path);
      throw error;
    }
    clearAway(() => drop(former));
  }

  dropComing = (orgId: number): void => drop(this.comingPath(orgId));

  private comingPath = (orgId: number): string => `${this.pathOf(orgId)}.coming`;
  private formerPath = (orgId: number): string => `${this.pathOf(orgId)}.former`;

  private isEmpty = (orgId: number): boolean => !statSync(this.pathOf(orgId), { throwIfNoEntry: false })?.size;

  private ownerPath = (orgId: number): string => join(this.folder, `${orgId}.owner`);

  private notePath = (orgId: number): string => join(this.folder, `${orgId}.unsent`);
}

export { isDamaged, isDiskFull };
