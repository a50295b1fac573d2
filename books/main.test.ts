import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { BooksOrder } from './main.ts';

test('books whose shell is gone before they answer it close like others', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-books-'));
  const books = spawn(process.execPath, [join(import.meta.dirname, 'main.ts')], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  const begin = { folder, server: 'http://127.0.0.1:1/', geolocationUrl: '', version: '1', facts: {} as never };
  books.send({ begin } satisfies BooksOrder);
  books.disconnect();
  expect(await once(books, 'exit')).toEqual([0, null]);
  rmSync(folder, { recursive: true });
});
