import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Reading } from './reading.ts';
import { StoredBooks } from './store/stored-books.ts';

test('a thread that ended leaves no question without an answer, and the next one begins another', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-reading-'));
  const path = join(folder, 'books.db');
  const reading = new Reading(path, () => undefined);
  // Nothing is there to be read yet: both threads end at once.
  const ask = () => Promise.allSettled([reading.ask('recordedDays', {}), reading.ask('profit', {})]);
  for (let time = 0; time < 2; time++)
    expect((await ask()).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  const books = new StoredBooks(path, 1);
  expect((await reading.ask('recordedDays', {})).text).toContain('"first":""');
  await reading.close();
  books.close();
  rmSync(folder, { recursive: true });
});
