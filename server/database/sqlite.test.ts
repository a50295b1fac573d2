import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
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

test('refuses a backup beside the changes that a crash has left, at each start', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sqlite-'));
  const file = join(folder, 'quirewell.db');
  const write = async (database: Sqlite) => {
    for (let note = 0; note < 200; note++) await database.run('INSERT INTO note VALUES (?)', 'text '.repeat(100));
  };
  let database = new Sqlite(folder);
  await database.run('CREATE TABLE note (text TEXT)');
  await write(database);
  await database.close();
  copyFileSync(file, `${file}-backup`);

  database = new Sqlite(folder);
  await write(database);
  new DatabaseSync(file).exec('PRAGMA wal_checkpoint(TRUNCATE)');
  await write(database);
  const crashed = join(folder, 'crashed');
  mkdirSync(crashed);
  for (const name of ['quirewell.db', 'quirewell.db-wal']) copyFileSync(join(folder, name), join(crashed, name));
  await database.close();
  const wal = readFileSync(join(crashed, 'quirewell.db-wal'));

  database = new Sqlite(crashed);
  expect(await database.one('SELECT count(*) AS notes FROM note')).toEqual({ notes: 600 });
  await database.close();

  copyFileSync(`${file}-backup`, file);
  writeFileSync(`${file}-wal`, wal);
  for (let start = 0; start < 2; start++) expect(() => new Sqlite(folder)).toThrow('malformed');
  rmSync(folder, { recursive: true });
});
