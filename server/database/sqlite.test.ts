import { mkdtempSync, rmSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { Sqlite } from './sqlite.ts';

test('of those that are stored together, what fails leaves nothing behind, and who is answered is on the disk', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sqlite-'));
  const database = new Sqlite(folder);
  await database.run('CREATE TABLE note (text TEXT)');
  const elsewhere = new DatabaseSync(join(folder, 'quirewell.db'), { readOnly: true }).prepare('SELECT text FROM note');
  const write = async (text: string, fails = false) => {
    await database.transaction(async (transaction) => {
      await transaction.run('INSERT INTO note VALUES (?)', text);
      if (fails) throw new Error(text);
    });
    return elsewhere.all().map((row) => row['text']);
  };
  // However slow the first is, the others come along.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  const ended = await Promise.allSettled([write('a'), write('b', true), database.run('nonsense'), write('c')]);
  const both = { status: 'fulfilled', value: ['a', 'c'] };
  clock.mockRestore();
  expect(ended).toMatchObject([both, { reason: { message: 'b' } }, { status: 'rejected' }, both]);
  await database.close();
  await expect(write('late')).rejects.toThrow('not open');
  rmSync(folder, { recursive: true });
});
