import { chmodSync, existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium } from '@playwright/test';
import { findBrowser } from '../desktop/browser.ts';

/** The system's browser, but without needing a display. Beside the program it tells where to reach it. */
export function windowlessBrowser(): string {
  const file = join(mkdtempSync(join(tmpdir(), 'quirewell-browser-')), 'browser');
  const browser = `'${findBrowser(process.env['QUIREWELL_BROWSER'] ?? null)}' --headless --remote-debugging-port=0`;
  writeFileSync(file, `#!/bin/sh\nexec ${browser} "$@" 2>> '${file}.log'\n`);
  chmodSync(file, 0o755);
  return file;
}

/** Settles as soon as the program has started it. */
export async function connectTo(browser: string): Promise<Browser> {
  const log = `${browser}.log`;
  for (;;) {
    const place = existsSync(log) && /ws:\S+\n/.exec(readFileSync(log, 'utf8'))?.[0];
    if (place) return chromium.connectOverCDP(place.trim());
    await wait(10);
  }
}
