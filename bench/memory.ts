import { existsSync, readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import type { Program } from '../e2e/program.ts';

/** Only Linux tells how much of the memory that programs share falls to each. */
export const canMeasureMemory = existsSync('/proc/self/smaps_rollup');

const gigabytesOf = (id: number | string): number =>
  Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8'))![1]) / 1e6;

/** What the books and the window take up together, in gigabytes. */
export async function memoryOf({ process: shell }: Program, page: Page): Promise<number> {
  const children = readFileSync(`/proc/${shell.pid}/task/${shell.pid}/children`, 'utf8').trim().split(' ');
  const books = children.find((id) => readFileSync(`/proc/${id}/cmdline`, 'utf8').includes('books/main.ts'))!;
  const browser = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => gigabytesOf(id));
  // The browser keeps smaller ones ready for pages to come.
  return gigabytesOf(books) + Math.max(...pages);
}
