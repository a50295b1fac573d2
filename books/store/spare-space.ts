import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Even those who only read need a little, and a full disk keeps nobody from reading. */
const size = 1_000_000;
const fileIn = (folder: string) => join(folder, 'room');

/** Keeps some of the disk for the day when there is nothing else left. */
export function keepSpareSpace(folder: string): void {
  if (existsSync(fileIn(folder))) return;
  try {
    writeFileSync(fileIn(folder), Buffer.alloc(size));
  } catch {
    rmSync(fileIn(folder), { force: true }); // Then there is none to be kept.
  }
}

/** Does the work; when that fails because the disk is full, once more with the room that was kept. */
export async function withSpareSpace<Answer>(
  folder: string,
  work: () => Answer | Promise<Answer>,
  isFull: (error: unknown) => boolean = (error) => (error as NodeJS.ErrnoException).code === 'ENOSPC',
): Promise<Answer> {
  try {
    return await work();
  } catch (error) {
    if (!isFull(error) || !existsSync(fileIn(folder))) throw error;
    rmSync(fileIn(folder));
    return work();
  }
}
