import { chmodSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { isBusy, isDamaged } from '../books/store/file.ts';

/** It is locked by whoever works in its folder. */
const lockIn = (folder: string) => join(folder, 'in-use');

/** The folder is its owner's alone, also when it was there before. */
export function prepareFolder(folder: string): void {
  mkdirSync(folder, { recursive: true });
  if (process.platform !== 'win32') chmodSync(folder, 0o700);
  const lock = statSync(lockIn(folder), { throwIfNoEntry: false });
  if (lock && !(lock.mode & 0o200)) openToOwner(folder);
}

/** Copies of what could only be read, from a disc for example, can only be read themselves: several may then lock a file. */
function openToOwner(folder: string): void {
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    if (entry.isDirectory()) chmodSync(path, 0o700);
    if (entry.isFile()) chmodSync(path, 0o600);
  }
}

/**
 * Takes a folder for this process alone; answers whether it could. The system lets go of it when the process ends,
 * however that happens.
 */
export function takeFolder(folder: string): boolean {
  const file = lockIn(folder);
  const lock = new DatabaseSync(file);
  try {
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE');
    held.push(lock);
    return true;
  } catch (error) {
    lock.close();
    if (isBusy(error)) return false;
    if (!isDamaged(error)) throw error;
    // There is nothing in it, so what is there now is no sign of anybody.
    rmSync(file);
    return takeFolder(folder);
  }
}

/** Nobody else looks at them, but what is cleared away lets go of its folder. */
const held: DatabaseSync[] = [];
