import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listen } from './free-port.ts';
import { LocalServer } from './local-server.ts';
import { settingsFrom } from './settings.ts';

let folder: string;
let server: LocalServer | undefined;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'quirewell-local-'))));
afterEach(async () => {
  await server?.stop();
  rmSync(folder, { recursive: true });
});

const start = (serverHost = '127.0.0.1', serverPort = 0) =>
  LocalServer.start({ ...settingsFrom({ QUIREWELL_DATA: folder }), serverHost, serverPort });
const health = (address: string) => fetch(`${address}health`, { headers: { connection: 'close' } });

// Windows has no `pgrep`.
test.skipIf(process.platform === 'win32')('whoever waits for the server to end cannot take its place', async () => {
  const stranger = createServer();
  const port = await listen(stranger, 0);
  server = await start('127.0.0.1', port);
  const { address } = server;
  const other = Number(new URL(address).port);
  expect(other).not.toBe(port);
  expect((await health(address)).status).toBe(200);

  const [running] = execFileSync('pgrep', ['-P', String(process.pid), '-f', 'run-server'])
    .toString()
    .split('\n');
  process.kill(Number(running), 'SIGKILL');
  stranger.close();
  const attempt = createServer().listen(other, '127.0.0.1');
  expect((await once(attempt, 'error'))[0]).toMatchObject({ code: 'EADDRINUSE' });
  await vi.waitFor(async () => expect((await health(address)).status).toBe(200), 30_000);
});

test.each([
  ['127.0.0.2', '127.0.0.2'],
  ['0.0.0.0', '127.0.0.1'],
])('a server that listens at %s is called at %s', async (host, called) => {
  // Only Linux answers for all of 127.0.0.0/8 by itself.
  if (process.platform !== 'linux' && host === '127.0.0.2') return;
  server = await start(host);
  expect(new URL(server.address).hostname).toBe(called);
  expect((await health(server.address)).status).toBe(200);
});

test('a server that cannot start says why, and turns callers away at once', async () => {
  mkdirSync(join(folder, 'server'));
  writeFileSync(join(folder, 'server/quirewell.db'), 'x'.repeat(8192));
  server = await start();
  const told = vi.fn();
  server.onTrouble = told;
  await vi.waitFor(() => expect(told).toHaveBeenCalled(), 30_000);
  expect(server.trouble).toMatchObject({ key: 'SERVER_DAMAGED', of: { folder: join(folder, 'server') } });
  await expect(health(server.address)).rejects.toThrow();
});
