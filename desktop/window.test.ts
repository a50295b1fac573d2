import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Door } from './door.ts';
import { AppWindow } from './window.ts';

test.skipIf(process.platform === 'win32')('everybody may read with which words the window is started', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-window-'));
  const browser = join(folder, 'browser');
  writeFileSync(browser, `#!/bin/sh\necho "$@" > '${folder}/words'\n`, { mode: 0o755 });
  const door = new Door('http://127.0.0.1:4300');
  await new AppWindow(browser, door, join(folder, 'profile')).closed;
  const words = readFileSync(join(folder, 'words'), 'utf8');
  expect(words).toContain('--app=http://127.0.0.1:4300/opening ');
  expect(words).not.toMatch(new RegExp(`key=|${door.key}`));
  rmSync(folder, { recursive: true });
});
