import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser } from './browser.ts';
import { ServerProcess } from './server-process.ts';
import { settingsFrom } from './settings.ts';
import { frontPath, type Shell, startShell } from './shell.ts';
import { AppWindow, hasDisplay } from './window.ts';

const settings = settingsFrom(process.env);
const address = `http://127.0.0.1:${settings.port}`;
/** Lets a second start, which may read this person's files, speak with the first. */
const runFile = join(settings.dataFolder, 'running.json');

interface Run {
  cookie: string;
  addressForPerson: string;
}

let appWindow: AppWindow | undefined;

function bringForward(): boolean {
  appWindow?.bringForward();
  return !!appWindow;
}

async function start(): Promise<void> {
  const builtPages = join(import.meta.dirname, '../dist/app');
  const shell = await startShell(settings, builtPages, bringForward).catch(async (error) => {
    if (error.code !== 'EADDRINUSE') throw error;
    await greetRunningShell();
  });
  if (!shell) return;

  const run: Run = { cookie: shell.door.cookie, addressForPerson: shell.door.addressForPerson() };
  writeFileSync(runFile, JSON.stringify(run), { mode: 0o600 });
  const ended = new Promise<void>((resolve) => {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => resolve());
  });
  const server = settings.server ? null : new ServerProcess(settings);
  try {
    await server?.ready();
    await showInterface(shell, ended);
  } finally {
    await shell.stop();
    await server?.stop();
    rmSync(runFile, { force: true });
  }
}

/** Settles when the person has closed the window, or ended the program. */
async function showInterface(shell: Shell, ended: Promise<void>): Promise<void> {
  const browser = findBrowser(settings.browser);
  let obstacle = browser ? 'There is no display here.' : 'No Chromium, Chrome or Edge was found on this machine.';
  if (browser && hasDisplay(process.env)) {
    console.log('Quirewell opens in its own window.');
    appWindow = new AppWindow(browser, shell.door.addressForWindow(), join(settings.dataFolder, 'window'));
    void ended.then(() => appWindow?.close());
    if (await appWindow.closed) return;
    appWindow = undefined;
    obstacle = `${browser} could not open it.`;
  }
  console.log(obstacle);
  console.log(`Open Quirewell at ${shell.door.addressForPerson()}`);
  await ended;
}

/** The address belongs to the books, so another program on it cannot be evaded by taking the next port. */
async function greetRunningShell(): Promise<void> {
  try {
    const run: Run = JSON.parse(readFileSync(runFile, 'utf8'));
    const reply = await fetch(address + frontPath, {
      headers: { cookie: run.cookie },
      signal: AbortSignal.timeout(5000),
    });
    const { hasWindow } = await reply.json();
    if (typeof hasWindow !== 'boolean') throw new Error('Not our shell.');
    console.log(`Quirewell is running already${hasWindow ? '.' : `: ${run.addressForPerson}`}`);
  } catch {
    console.error(
      `Another program uses port ${settings.port}, where Quirewell keeps its books. End that program and start again.`,
    );
    process.exitCode = 1;
  }
}

await start().catch(({ code, message }: NodeJS.ErrnoException) => {
  console.error(code === 'ENOSPC' ? 'This computer has no room left. Free some disk space and start again.' : message);
  // What has started already would hold the port without ever opening a window.
  process.exit(1);
});
