import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { connect, type AddressInfo, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { buildApp } from './app.ts';
import { settingsFrom } from './settings.ts';

const dataFolder = mkdtempSync(join(tmpdir(), 'quirewell-memory-'));
const app = await buildApp({ ...settingsFrom({}), dataFolder });
app.get('/large', () => 'x'.repeat(20_000_000));
app.post('/large', { bodyLimit: 20_000_000 }, () => 'taken');
await app.listen({ port: 0 });
afterAll(async () => {
  await app.close();
  rmSync(dataFolder, { recursive: true });
});

const { port } = app.server.address() as AddressInfo;
const begin = (request: string) => {
  const socket = connect(port, '127.0.0.1');
  socket.write(`${request}\r\nHost: x\r\n\r\n`);
  return socket;
};
const ask = async () => {
  const reply = await fetch(`http://127.0.0.1:${port}/large`);
  await reply.arrayBuffer();
  return reply.status;
};

test('nobody fills the memory with requests that are still to come', async () => {
  const sockets = [1, 2, 3].map(() =>
    begin('POST /large HTTP/1.1\r\nContent-Type: text/plain\r\nContent-Length: 20000000'),
  );
  const refusal = await Promise.race(sockets.map((socket) => once(socket, 'data')));
  expect(String(refusal)).toContain('429');
  for (const socket of sockets) socket.destroy();
  await expect.poll(ask).toBe(200);
});

test('whoever takes none of their answers gets no more, and is let go after a minute', async () => {
  const idle: Socket[] = [];
  const callers: Socket[] = [];
  for (let place = 0; place < 2; place++) {
    const called = once(app.server, 'connection');
    idle.push(begin('GET /large HTTP/1.1'));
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
