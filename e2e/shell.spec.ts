import { chromium } from '@playwright/test';
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { once } from 'node:events';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser.ts';
import { Program } from './program.ts';
import { expect, test } from './quirewell.ts';

/** The system's browser, but without needing a display. Beside the program it tells where to reach it. */
function windowlessBrowser(): string {
  const file = join(mkdtempSync(join(tmpdir(), 'quirewell-browser-')), 'browser');
  const browser = `'${findBrowser(process.env['QUIREWELL_BROWSER'] ?? null)}' --headless --remote-debugging-port=0`;
  writeFileSync(file, `#!/bin/sh\nexec ${browser} "$@" 2>> '${file}.log'\n`);
  chmodSync(file, 0o755);
  return file;
}

test('a second start finds the first, which ends tidily', async () => {
  const program = await Program.prepare({ DISPLAY: ':none', QUIREWELL_BROWSER: windowlessBrowser() });
  const first = await program.start(/own window/);
  const second = await program.start(/running already/);
  expect(second.exitCode ?? (await once(second, 'close'))[0]).toBe(0);
  expect(first.exitCode).toBe(null);
  first.kill('SIGTERM');
  expect(await once(first, 'close')).toEqual([0, null]);
  program.clean();
});

test('the program ends with its window, though a PDF is still open', async () => {
  const QUIREWELL_BROWSER = windowlessBrowser();
  const program = await Program.prepare({ DISPLAY: ':none', QUIREWELL_BROWSER });
  const running = await program.start(/own window/);
  const place = () => /ws:\S+/.exec(readFileSync(`${QUIREWELL_BROWSER}.log`, 'utf8'))?.[0];
  await expect(async () => expect(place()).toBeTruthy()).toPass();
  const [context] = (await chromium.connectOverCDP(place()!)).contexts();
  const [page] = context.pages();
  await page.getByRole('heading').first().waitFor();
  const pdf = context.waitForEvent('page');
  await page.evaluate(() => void window.open(URL.createObjectURL(new Blob(['A PDF'], { type: 'text/plain' }))));
  await pdf;
  const end = once(running, 'close');
  await page.close();
  expect(await end).toEqual([0, null]);
  program.clean();
});

test('a start that fails says why', async () => {
  const QUIREWELL_DATA = mkdtempSync(join(tmpdir(), 'quirewell-data-'));
  mkdirSync(join(QUIREWELL_DATA, 'running.json'));
  const program = await Program.prepare({ QUIREWELL_DATA });
  const start = await program.start(/running\.json/);
  expect(await once(start, 'close')).toEqual([1, null]);
  rmSync(QUIREWELL_DATA, { recursive: true });
  program.clean();
});

test('when its port is in other hands, the next free one serves', async ({ browser }) => {
  const program = await Program.prepare();
  const stranger = createServer((_, response) => response.writeHead(404).end('{}')).listen(program.port, '127.0.0.1');
  await once(stranger, 'listening');
  const running = await program.start(/key=\S+\n/);
  expect(new URL(program.address).port).not.toBe(String(program.port));
  const page = await browser.newPage();
  await page.goto(program.address);
  await expect(page.getByLabel('E-mail')).toBeVisible();
  running.kill('SIGTERM');
  await once(running, 'close');
  stranger.close();
  program.clean();
});
