import 'fake-indexeddb/auto';
import { MessageChannel } from 'node:worker_threads';
import { expect, test, vi } from 'vitest';
import { JobLine, serveJobs } from './jobs.ts';
import { LocalBooks } from './local-books.ts';

test('the worker answers every question once, from books that follow the window', async () => {
  const name = `jobs-${Math.random()}`;
  const books = await LocalBooks.open(name);
  await books.load(1);
  const { port1, port2 } = new MessageChannel();
  const jobs = {
    count: { needs: () => ['sale'] as const, answer: (copy: LocalBooks) => copy.rows('sale').length },
    fail: {
      needs: () => [],
      answer() {
        throw new Error('no such list');
      },
    },
  };
  serveJobs(port1 as never, jobs, name);
  const line = new JobLine(port2 as never);
  const changed = vi.fn();
  line.onChange(changed);

  expect(await line.ask(1, 'count', null)).toBe(0);
  await expect(line.ask(1, 'fail', null)).rejects.toThrow('no such list');
  await books.storeMultipleDataToDB({ saleList: [{ uniqueKeySales: 'a' }] });
  await vi.waitFor(() => expect(changed).toHaveBeenCalledWith(['sale']));
  expect(await line.ask(1, 'count', null)).toBe(1);
  expect(await line.ask(2, 'count', null)).toBe(0);

  port1.close();
  books.close();
});
