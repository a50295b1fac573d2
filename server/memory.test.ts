import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { connect, type AddressInfo, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { buildApp } from './app.ts';
import { settingsFrom } from './settings.ts';

const dataFolder = mkdtempSync(join(tmpdir(), 'quirewell-memory-'));
const app = await buildApp({ ...settingsFrom({}), dataFolder });
app.get('/large', () => 'x'.repeat(60_000_000));
app.post('/large', { bodyLimit: 60_000_000 }, () => 'taken');
app.get('/slow', () => setTimeout(100, 'done'));
await app.listen({ port: 0 });
afterAll(async () => {
  await app.close();
  rmSync(dataFolder, { recursive: true });
});

const { port } = app.server.address() as AddressInfo;
const begin = (request: string) => {
  const socket = connect(port, '127.0.0.1');
  socket.on('error', () => undefined).write(request);
  return socket;
};
const ask = async () => (await fetch(`http://127.0.0.1:${port}/health`)).status;

test('refuses more while the requests of a caller are still to come', async () => {
  const head = 'POST /large HTTP/1.1\r\nHost: x\r\nContent-Type: text/plain\r\nContent-Length: 60000000\r\n\r\n';
  const sockets = [1, 2, 3].map(() => begin(head));
  const refusal = await Promise.race(sockets.map((socket) => once(socket, 'data')));
  expect(String(refusal)).toContain('429');
  for (const socket of sockets) socket.destroy();
  await expect.poll(ask).toBe(200);
});

test('refuses more while a caller takes none of the answers, and closes their connections after a minute', async () => {
  const idle: Socket[] = [];
  const callers: Socket[] = [];
  for (let place = 0; place < 2; place++) {
    const called = once(app.server, 'connection');
    idle.push(begin('GET /large HTTP/1.1\r\nHost: x\r\n\r\n'));
    callers.push((await called)[0]);
    // The answer is there, and nobody reads it.
    await once(idle[place], 'readable');
  }
  expect(await ask()).toBe(429);
  // From now on their time runs a hundred times as fast.
  for (const caller of callers) caller.setTimeout(caller.timeout! / 100);
  await expect.poll(ask).toBe(200);
  for (const socket of idle) socket.destroy();
});

test.each([
  ['was refused to a page of another origin', 'POST /login HTTP/1.1\r\nHost: x\r\nOrigin: https://any.example\r\n\r\n'],
  ['nobody waited for', 'GET /slow HTTP/1.1\r\nHost: x\r\n\r\n'],
])('forgets a request that %s', async (_, request) => {
  for (let round = 0; round < 30; round++) {
    const sockets = Array.from({ length: 40 }, () => begin(request));
    await Promise.all(sockets.map((socket) => once(socket, 'connect')));
    await setTimeout(20);
    for (const socket of sockets) socket.destroy();
  }
  await expect.poll(ask).toBe(200);
});
