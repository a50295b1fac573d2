import { once } from 'node:events';
import { chmodSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { WebSocket as NodeSocket } from 'ws';
import { Door } from './door.ts';
import { prepareFolder } from './only-one.ts';
import { openEarlyPort } from './early-port.ts';
import { TrialShell } from './testing.ts';

const shell = new TrialShell();
let address: string;
beforeAll(async () => {
  await shell.start();
  ({ address } = shell);
});
afterAll(async () => {
  await shell.stop();
  shell.clean();
});

test('only its own page with this run’s key speaks with the shell', async () => {
  const outcome = (socket: NodeSocket) =>
    new Promise((resolve) => {
      socket.on('unexpected-response', (_, response) => resolve(response.statusCode));
      socket.on('message', (text) => resolve(JSON.parse(String(text)).channel));
      socket.on('error', () => {});
    });
  const { key } = shell.door;
  expect(await outcome(shell.socket(address, 'none'))).toBe(403);
  expect(await outcome(shell.socket(address, `${key}x`))).toBe(403);
  expect(await outcome(shell.socket('http://127.0.0.1:8080', key))).toBe(403);
  expect(await outcome(shell.socket('https://example.com', key))).toBe(403);
  expect(await outcome(shell.socket(address, key, '/other'))).toBe(403);
  for (const own of [address, shell.door.guestAddress]) {
    expect(await outcome(shell.socket(own, key))).toBe('shell-started');
  }
});

test('whoever is refused and hangs up at once does not end the shell', async () => {
  const request = 'GET /shell HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n';
  const stranger = connect(shell.port, '127.0.0.1').on('error', () => {});
  stranger.write(request, () => stranger.resetAndDestroy());
  await once(stranger, 'close');
  expect((await fetch(address)).status).toBe(200);
});

test('nobody else listens where a browser may be led', async () => {
  const stranger = createServer().listen(0, '::1');
  if (await once(stranger, 'listening').catch(() => null)) {
    const { port } = stranger.address() as AddressInfo;
    const { door, close } = await openEarlyPort(port);
    expect(door.address).not.toBe(`http://127.0.0.1:${port}`);
    close();
    stranger.close();
    expect((await fetch(`http://[::1]:${shell.port}`)).status).toBe(200);
  }
});

test('an invitation tells one browser the key, once, and what the key guards is seen by nobody else', async () => {
  const { key } = shell.door;
  const visit = async (url: string) => {
    // Only browsers know where names below "localhost" lead.
    const reply = await fetch(url.replace(shell.door.guestAddress, address), { redirect: 'manual' });
    expect(reply.headers.get('set-cookie')).toBeNull();
    return (await reply.text()).includes(key);
  };
  const invitation = shell.door.invite();
  expect(invitation).not.toContain(key);
  // Of what a browser has kept from an earlier run, or from whoever listened here since, nothing answers.
  expect(invitation).toMatch(new RegExp(`^http://[\\da-f]{32}\\.localhost:${shell.port}/\\?key=`));
  expect(new Door(address).guestAddress).not.toBe(shell.door.guestAddress);
  expect(await Promise.all([`${address}/?key=é`, `${address}/?key=${key}`].map(visit))).toEqual([false, false]);
  expect([await visit(invitation), await visit(invitation)]).toEqual([true, false]);
  for (const path of ['/config.json', '/bring-forward']) {
    const ask = async (header: string) => (await fetch(address + path, { headers: { [header]: key } })).status;
    expect(await Promise.all(['cookie', 'authorization'].map(ask))).toEqual([403, 200]);
  }
});

test('the page runs only its own scripts, and styles that carry this answer’s word', async () => {
  const pageAt = async (path: string) => {
    const reply = await fetch(address + path);
    const policy = reply.headers.get('content-security-policy');
    return { policy, nonce: /ngCspNonce="(.+?)"/.exec(await reply.text())![1] };
  };
  const { policy, nonce } = await pageAt('/sale/order/list/1');
  expect(policy).toContain(`style-src 'self' 'nonce-${nonce}'; `);
  expect(policy).toContain("default-src 'none'; script-src 'self'; ");
  expect(policy).toContain(`connect-src 'self' ws://127.0.0.1:${shell.port}; `);
  expect((await pageAt('/')).nonce).not.toBe(nonce);
});

test.each([
  ['/', 200, 'no-store'],
  ['//', 400, null],
  ['/settings/banking-paypal.me', 200, 'no-store'],
  ['/main-ABCD1234.js', 200, 'public, max-age=31536000, immutable'],
  ['/chunk--w1E_5Bx.js', 200, 'public, max-age=31536000, immutable'],
  ['/assets/en.json', 200, 'no-cache'],
  ['/main-OLD00000.js', 404, null],
  ['/..%2f..%2fdata%2fdevice.json', 404, null],
  ['/pictures/list.json', 404, null],
])('%s is answered with %i and kept: %s', async (path, code, kept) => {
  const reply = await fetch(address + path);
  expect([reply.status, reply.headers.get('cache-control')]).toEqual([code, kept]);
});

test('a request settles once, also when the shell goes, and the page finds the shell again', async () => {
  const link = shell.link();
  const greeted = vi.fn();
  const stop = link.on('shell-started', greeted);

  await expect(link.ask('fetch-images', { orgId: '1', productName: 'p' })).resolves.toEqual([]);
  await expect(link.ask('unheard-of' as 'fetch-images', {} as never)).rejects.toThrow('Nobody here knows');
  const unanswered = expect(link.ask('page-to-pdf', { html: '<p>Slow' })).rejects.toThrow('Nobody answers');
  await shell.stop();
  await unanswered;

  await shell.start();
  await vi.waitFor(() => expect(greeted).toHaveBeenCalledTimes(2), 30_000);
  stop();
});

// Windows has no file modes, and keeps a person's folder to that person.
test.skipIf(process.platform === 'win32')(
  'a data folder that was there before is its owner’s to read and write, and nobody else’s',
  () => {
    const folder = mkdtempSync(join(tmpdir(), 'quirewell-open-'));
    chmodSync(folder, 0o755);
    // A copy of what could only be read: nobody could lock it, nor write into its books.
    const files = ['in-use', 'books'].map((name) => join(folder, name));
    for (const file of files) writeFileSync(file, '', { mode: 0o444 });
    prepareFolder(folder);
    expect([folder, ...files].map((path) => statSync(path).mode & 0o777)).toEqual([0o700, 0o600, 0o600]);
    rmSync(folder, { recursive: true });
  },
);
