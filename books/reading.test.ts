import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { stampOf, today } from './core/days/days.ts';
import { usualFilter } from './core/tables/list-filter.ts';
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

test('a whole report tells how far it is, also the second one, and holds the books as they are then', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-reading-'));
  const books = new StoredBooks(join(folder, 'books.db'), 1);
  const shares: number[] = [];
  const reading = new Reading(
    books.path,
    () => undefined,
    (share) => shares.push(share),
  );
  const wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
  const asked = { report: 'detailed-sales-report', filter: usualFilter(), wording };
  for (const count of [600, 1200]) {
    const saleList = Array.from({ length: count }, (_, at) => ({
      uniqueKeySales: `s${at}`,
      amount: 5,
      createDate: stampOf(today()),
    }));
    books.storeMultipleDataToDB({ saleList });
    shares.length = 0;
    const { answer } = JSON.parse((await reading.ask('report', asked)).text);
    expect(answer.rows).toHaveLength(count);
    expect(shares).toEqual(Array.from({ length: Math.ceil(count / 500) }, (_, at) => (at * 500) / count));
  }
  await reading.close();
  books.close();
  rmSync(folder, { recursive: true });
});
