import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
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
