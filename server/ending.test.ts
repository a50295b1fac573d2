import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { connect, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { buildApp } from './app.ts';
import { settingsFrom } from './settings.ts';

test('who is being answered when the server ends gets the answer, and a line that nobody uses holds up nothing', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'quirewell-ending-'));
  const app = await buildApp({ ...settingsFrom({}), dataFolder });
  const [asked, done] = [Promise.withResolvers<void>(), Promise.withResolvers<string>()];
  app.get('/slow', () => (asked.resolve(), done.promise));
  await app.listen({ port: 0 });
  const { port } = app.server.address() as AddressInfo;
  const unused = connect(port, '127.0.0.1');
  await once(unused, 'connect');
  const answer = fetch(`http://127.0.0.1:${port}/slow`);
  await asked.promise;
  // Nobody's patience ends.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const closed = app.close();
  done.resolve('done');
  expect(await (await answer).text()).toBe('done');
  await closed;
  vi.useRealTimers();
  unused.destroy();
  rmSync(dataFolder, { recursive: true });
});
