import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { taken } from '../protocol/line.ts';
import type { BooksOrder } from './main.ts';

let folder: string;
let books: ChildProcess;
const send = (order: BooksOrder, line?: Socket) => books.send(order, line, { keepOpen: true });

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirewell-books-'));
  books = spawn(process.execPath, [join(import.meta.dirname, 'main.ts')], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  const begin = { folder, server: 'http://127.0.0.1:1/', geolocationUrl: '', version: '1', facts: {} as never };
  send({ begin });
});
afterEach(() => rmSync(folder, { recursive: true }));

test('books whose shell is gone before they answer it close like others', async () => {
  books.disconnect();
  expect(await once(books, 'exit')).toEqual([0, null]);
});

test('greets a window only when the shell no longer reads from its line', async () => {
  await once(books, 'message');
  const port = createServer().listen(0, '127.0.0.1');
  await once(port, 'listening');
  const window = connect((port.address() as AddressInfo).port, '127.0.0.1');
  const [line] = await once(port, 'connection');
  const headers = { upgrade: 'websocket', 'sec-websocket-version': '13', 'sec-websocket-key': 'a'.repeat(22) + '==' };
  send({ knock: { method: 'GET', url: '/books', headers } }, line);
  expect(await once(books, 'message')).toContain(taken);
  const greeting = once(window, 'data');
  expect(await Promise.race([greeting, wait(200)])).toBeUndefined();
  line.destroy();
  send(taken);
  expect(String(await greeting)).toContain('101 Switching Protocols');
  window.destroy();
  port.close();
  books.disconnect();
  await once(books, 'exit');
});
