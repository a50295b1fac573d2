/** Devices on which the whole program runs, without a window, beside a server: each test begins with new ones. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, vi } from 'vitest';
import { Session } from '../books/session.ts';
import { TestServer } from './test-server.ts';

export let folder: string;
export let server: TestServer;
let sessions: Session[];

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  folder = await mkdtemp(join(tmpdir(), 'sessions-'));
  server = new TestServer(folder, Math.random);
  await server.start();
  await server.signUp();
  sessions = [];
});
afterEach(async () => {
  vi.restoreAllMocks();
  for (const session of sessions) await session.end();
  await server.stop();
  await rm(folder, { recursive: true });
});

export async function device(name: string): Promise<Session> {
  const session = new Session(
    { folder: join(folder, name), server: `${server.address}/`, geolocationUrl: '', version: '1', facts: {} as never },
    () => undefined,
  );
  sessions.push(session);
  const { user } = await server.signIn(name, session.client);
  await session.signIn(user.orgId, { isOnboardingCompleted: true });
  return session;
}
