import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

/**
 * Takes a folder for this process alone; answers whether it could. The system lets go of it when the process ends,
 * however that happens.
 */
export function takeFolder(folder: string): boolean {
  const lock = new DatabaseSync(join(folder, 'in-use'));
  try {
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE');
    held.push(lock);
    return true;
  } catch {
    lock.close();
    return false;
  }
}

/** Nobody else looks at them, but what is cleared away lets go of its folder. */
const held: DatabaseSync[] = [];
