import { mkdtempSync, rmSync } from 'node:fs';
import { connect, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { buildApp } from './app.ts';
import { settingsFrom } from './settings.ts';

test('who is being answered when the server ends gets the answer, and a line that nobody uses holds up nothing', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'quirewell-ending-'));
  const app = await buildApp({ ...settingsFrom({}), dataFolder });
  app.get('/slow', async () => setTimeout(1000, 'done'));
  await app.listen({ port: 0 });
  const { port } = app.server.address() as AddressInfo;
  const unused = connect(port, '127.0.0.1');
  const answer = fetch(`http://127.0.0.1:${port}/slow`);
  await setTimeout(300);
  const begun = performance.now();
  await app.close();
  expect(performance.now() - begun).toBeLessThan(4000);
  expect(await (await answer).text()).toBe('done');
  unused.destroy();
  rmSync(dataFolder, { recursive: true });
});
