import { cpSync, existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Environment } from '../protocol/environment.ts';

/** Where this system keeps what programs store for a person. */
export function dataHome(environment: Environment): string {
  if (process.platform === 'win32') return join(environment['LOCALAPPDATA'] ?? homedir(), 'Quirewell');
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support/Quirewell');
  return join(environment['XDG_DATA_HOME'] || join(homedir(), '.local/share'), 'quirewell');
}

/** The folder of a server that runs alone: "server" beside it is that of the application's own. */
export const ownFolder = (environment: Environment): string => join(dataHome(environment), 'shared-server');

/** Earlier versions kept it among the program's files, where whoever deletes the program deletes it, too. */
const formerFolder = join(import.meta.dirname, '../.data/server');

function isInUse(folder: string): boolean {
  const database = new DatabaseSync(join(folder, 'quirewell.db'));
  try {
    database.exec('PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE; COMMIT');
    return false;
  } catch {
    return true;
  } finally {
    database.close();
  }
}

/** Brings a server's data to its folder from where an earlier version kept them; never from under a server that runs. */
export function moveData(to: string, from = formerFolder): void {
  if (!existsSync(join(from, 'quirewell.db'))) return;
  if (existsSync(to)) {
    console.log(`There are other data in ${from}. To serve those, name that folder in QUIREWELL_SERVER_DATA.`);
    return;
  }
  if (isInUse(from)) throw new Error(`a server still runs on ${from}. Stop it; then its data move to ${to}.`);
  mkdirSync(dirname(to), { recursive: true, mode: 0o700 });
  const coming = `${to}-coming`;
  rmSync(coming, { recursive: true, force: true });
  // It may lie on another disk. What has come whole takes its place at once.
  cpSync(from, coming, { recursive: true, preserveTimestamps: true });
  renameSync(coming, to);
  rmSync(from, { recursive: true, force: true });
  console.log(`The server's data have moved from ${from} to ${to}.`);
}

/** For a server that nobody has given a folder or another database. */
export function moveFormerData(environment: Environment): void {
  if (!environment['QUIREWELL_SERVER_DATA'] && !environment['QUIREWELL_DATABASE']) moveData(ownFolder(environment));
}
