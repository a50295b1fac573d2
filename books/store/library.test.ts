import {
  closeSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test, vi } from 'vitest';
import { Facts } from './facts.ts';
import { Library } from './library.ts';

test('what only damaged books had is still found when there was no room to mend them at first', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-library-'));
  const library = new Library(folder);
  const damaged = await library.open(1);
  damaged.storeMultipleDataToDB({ productList: [{ uniqueKeyProduct: 'tea', syncFlag: 1 }] });
  damaged.close();
  vi.spyOn(library, 'open').mockRejectedValueOnce(new Error('The disk is full'));
  await expect(library.mend(1)).rejects.toThrow('The disk is full');
  const { books, mended } = await library.mend(1);
  expect(mended).toMatchObject({ unsent: 1, saved: 1 });
  expect(books.rows('product')).toHaveLength(1);
  books.close();
  rmSync(folder, { recursive: true });
});

test('books that cannot be read are let go of: whoever puts them aside has to rename the file', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-library-'));
  const library = new Library(folder);
  (await library.open(1)).close();
  const path = library.pathOf(1);
  const file = new DatabaseSync(path);
  const { size } = file.prepare('SELECT page_size AS size FROM pragma_page_size').get() as { size: number };
  const { root } = file.prepare(`SELECT rootpage AS root FROM sqlite_schema WHERE name = 'account'`).get() as {
    root: number;
  };
  file.close();
  const bytes = openSync(path, 'r+');
  writeSync(bytes, Buffer.alloc(size, 'x'), 0, size, (root - 1) * size);
  closeSync(bytes);

  await expect(library.open(1)).rejects.toThrow('malformed');
  // It lies there as long as anybody has the books open.
  expect(existsSync(`${path}-shm`)).toBe(false);
  rmSync(folder, { recursive: true });
});

test('damaged books stay together when another program keeps a part of them from being put aside', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-library-'));
  const library = new Library(folder);
  (await library.open(1)).close();
  const newest = `${library.pathOf(1)}-wal`;
  writeFileSync(newest, 'What was saved last');
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1), toFake: ['Date'] });
  mkdirSync(join(folder, '1 damaged 2026-01-01T00-00-00.db-wal'));
  await expect(library.mend(1)).rejects.toThrow();
  vi.useRealTimers();
  expect([library.pathOf(1), newest].map((file) => existsSync(file))).toEqual([true, true]);
  rmSync(folder, { recursive: true });
});

test('of an account that is removed nothing stays, copies of damaged books neither', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-library-'));
  const library = new Library(folder);
  for (const orgId of [1, 12]) (await library.open(orgId)).close();
  (await library.mend(1)).books.close();
  library.noteUnsent(1, 3);
  library.noteOwner({ orgId: 1, email: 'a@b.example', organisation: 'Maple Row' });
  library.remove(1);
  expect(readdirSync(folder).filter((name) => /^1\D/.test(name))).toEqual([]);
  expect(library.has(12)).toBe(true);
  rmSync(folder, { recursive: true });
});

test('years that are over are closed when the books open next, and a busy file opens all the same', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-library-'));
  const library = new Library(folder);
  const begun = await library.open(1);
  const saleProductList = [{ uniqueKeyFKProduct: 'tea', qty: 1, rate: 2, total: 2 }];
  begun.storeMultipleDataToDB({
    saleList: [{ uniqueKeySales: 'a', createDate: Date.UTC(2020, 4, 1), saleProductList }],
  });
  begun.close();
  const closing = vi.spyOn(Facts.prototype, 'closeYear').mockImplementationOnce(() => {
    throw new Error('The database is locked');
  });
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const unclosed = await library.open(1);
  closing.mockRestore();
  log.mockRestore();
  expect(unclosed.facts.closeYear()).toBe(true);
  unclosed.close();
  const books = await library.open(1);
  expect(books.facts.closeYear()).toBe(false);
  books.close();
  rmSync(folder, { recursive: true });
});

test('in a new month nobody waits for the stock of the last one, which is worked out while the books are open', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-library-'));
  const library = new Library(folder);
  vi.useFakeTimers({ now: Date.UTC(2026, 4, 20), toFake: ['Date', 'setTimeout'] });
  const begun = await library.open(1);
  const sold = (uniqueKeySales: string) => ({
    saleList: [
      {
        uniqueKeySales,
        createDate: Date.UTC(2026, 3, 1),
        saleProductList: [{ uniqueKeyFKProduct: 'tea', qty: 1, rate: 2, total: 2 }],
      },
    ],
  });
  begun.storeMultipleDataToDB(sold('a'));
  begun.close();
  (await library.open(1)).close();

  vi.setSystemTime(Date.UTC(2026, 5, 2));
  const books = await library.open(1);
  const closing = vi.spyOn(books.facts, 'closeYear');
  const worksOut = async (minutes: number) => {
    closing.mockClear();
    await vi.advanceTimersByTimeAsync(minutes * 60_000);
    const answers = () => closing.mock.results.map(({ value }) => value as boolean);
    await vi.waitFor(() => expect(answers().at(-1)).toBe(false), 10_000);
    return answers().includes(true);
  };
  expect(await worksOut(1)).toBe(true);
  expect(await worksOut(15)).toBe(false);
  books.storeMultipleDataToDB(sold('b'));
  expect(await worksOut(15)).toBe(true);
  vi.useRealTimers();
  books.close();
  rmSync(folder, { recursive: true });
});
