import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { moveData } from './data-folder.ts';
import { Sqlite } from './database/sqlite.ts';

let folder: string;
beforeAll(() => (folder = mkdtempSync(join(tmpdir(), 'quirewell-moved-'))));
afterAll(() => rmSync(folder, { recursive: true }));

test('data move to their new folder once, and not from under a server that runs', async () => {
  const [from, to] = [join(folder, 'program/data'), join(folder, 'person/data')];
  const running = new Sqlite(from);
  writeFileSync(join(from, 'picture'), 'logo');
  expect(() => moveData(to, from)).toThrow(/still runs/);
  expect(existsSync(to)).toBe(false);
  await running.close();

  moveData(to, from);
  expect(existsSync(from)).toBe(false);
  expect(readFileSync(join(to, 'picture'), 'utf8')).toBe('logo');
  await new Sqlite(to).close();

  // Whoever has both goes on with the newer, and hears of the other.
  await new Sqlite(from).close();
  const told = vi.spyOn(console, 'log');
  moveData(to, from);
  expect(existsSync(from)).toBe(true);
  expect(told).toHaveBeenCalledWith(expect.stringContaining(from));
});
