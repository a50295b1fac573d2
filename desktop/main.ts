import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isClosed, isDiskFull } from '../books/store/file.ts';
import { clearAway } from '../books/store/held-files.ts';
import { withSpareSpace } from '../books/store/spare-space.ts';
import { writeWholeFile } from '../books/store/whole-file.ts';
import { explainListenError } from '../protocol/environment.ts';
import { findBrowser } from './browser.ts';
import { frontPath, type Door } from './door.ts';
import { prepareFolder, takeFolder } from './only-one.ts';
import { openEarlyPort } from './early-port.ts';
import { settingsFrom, type Settings } from './settings.ts';
import type { Shell } from './shell.ts';
import { AppWindow, hasDisplay } from './window.ts';

function readSettings(): Settings {
  try {
    return settingsFrom(process.env);
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}

const settings = readSettings();
// A company's proxy may lead to a server elsewhere, but never to the programs of this machine, wherever they listen.
for (const name of ['no_proxy', 'NO_PROXY']) {
  process.env[name] = ['127.0.0.1', 'localhost', settings.serverHost, process.env[name]].filter(Boolean).join();
}
/** Lets a second start, which may read this person's files, speak with the first. */
const runFile = join(settings.dataFolder, 'running.json');

type Run = Pick<Door, 'address' | 'key'>;

let appWindow: AppWindow | undefined;

function bringForward(): boolean {
  appWindow?.bringForward();
  return !!appWindow;
}

async function start(): Promise<void> {
  prepareFolder(settings.dataFolder);
  if (!takeFolder(settings.dataFolder)) return greetRunningShell();
  const earlyPort = await openEarlyPort(settings.port);
  const ended = new Promise<void>((resolve) => {
    // More than once, since npm may pass on what the terminal has sent already.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => resolve());
  });
  // The window first: it takes longest.
  const browser = findBrowser(settings.browser);
  if (browser && hasDisplay(process.env)) openWindow(browser, earlyPort.door, ended);
  const { startShell } = await import('./shell.ts');
  const shell = await startShell(settings, earlyPort, join(import.meta.dirname, '../dist/app'), bringForward);
  try {
    await Promise.all([showInterface(browser, shell, ended), shell.ready, noteRun(shell.door)]);
  } finally {
    await shell.stop();
    clearAway(() => rmSync(runFile, { recursive: true, force: true }));
  }
}

function openWindow(browser: string, door: Door, ended: Promise<void>): void {
  console.log('Quirewell opens in its own window.');
  const opened = new AppWindow(browser, door, join(settings.dataFolder, 'window'));
  void ended.then(() => opened.close());
  appWindow = opened;
}

async function noteRun({ address, key }: Run): Promise<void> {
  try {
    const text = JSON.stringify({ address, key });
    await withSpareSpace(join(settings.dataFolder, 'books'), () => writeWholeFile(runFile, text));
  } catch (error) {
    console.error(error); // Only a second start would miss it.
  }
}

const browserExample = 'Example: QUIREWELL_BROWSER=/usr/bin/chromium';

/** Settles when the person has closed the window, or ended the program. */
async function showInterface(browser: string | null, shell: Shell, ended: Promise<void>): Promise<void> {
  let obstacle = browser
    ? 'No window is opened here.'
    : settings.browser
      ? `QUIREWELL_BROWSER names no program that can show the window. ${browserExample}`
      : `No Chromium, Chrome, Edge or Brave was found for a window of its own. ${browserExample}`;
  if (appWindow) {
    if (await appWindow.closed) return;
    appWindow = undefined;
    obstacle = `${browser} could not open it. Another program can be named. ${browserExample}`;
  }
  await shell.ready;
  console.log(obstacle);
  console.log(`Open Quirewell in any browser, Firefox, too: ${shell.door.invite()}`);
  shell.door.onEntry = () => console.log(`A browser has opened it. For another one: ${shell.door.invite()}`);
  await ended;
}

/** The first start may only just have begun. */
async function greetRunningShell(): Promise<void> {
  for (let attempt = 0; attempt < 20; attempt++) {
    try {
      const run: Run = JSON.parse(readFileSync(runFile, 'utf8'));
      const reply = await fetch(run.address + frontPath, {
        headers: { authorization: run.key },
        signal: AbortSignal.timeout(5000),
      });
      const { invitation } = await reply.json();
      console.log(`Quirewell is running already${invitation ? `: ${invitation}` : '.'}`);
      return;
    } catch {
      await wait(500);
    }
  }
  console.error(`Quirewell is running already, but does not answer. Its files are in ${settings.dataFolder}.`);
  process.exitCode = 1;
}

/** What the system says of a folder that it does not let anybody write to, or that is none. */
const closedFolder = ['EACCES', 'EPERM', 'EROFS', 'ENOTDIR', 'EEXIST', 'ENOENT'];

function whyNot(error: NodeJS.ErrnoException): string {
  const { code = '', path } = error;
  if (code === 'ENOSPC' || isDiskFull(error)) {
    return 'This computer has no room left. Free some disk space and start again.';
  }
  // Without a path it is about a port.
  if (!(path && closedFolder.includes(code)) && !isClosed(error)) return explainListenError(error);
  return `Quirewell cannot keep its files in ${settings.dataFolder}. Make sure that this folder is yours and that you may write there, or name another one in QUIREWELL_DATA.`;
}

await start().catch((error) => {
  console.error(whyNot(error));
  // What has started already would go on without ever opening a window.
  process.exit(1);
});
