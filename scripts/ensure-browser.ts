import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { findBrowser } from '../desktop/browser.ts';

/** The browser that shows and tests the interface. Debian's is installed when it is missing and we may. */
export function ensureBrowser(): string | null {
  const find = () => findBrowser(process.env['QUIREWELL_BROWSER'] ?? null);
  if (!find() && process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    console.log('Installing Chromium ...');
    spawnSync('apt-get update -qq && DEBIAN_FRONTEND=noninteractive apt-get install -y -qq chromium', {
      stdio: 'inherit',
      shell: true,
    });
  }
  if (!find()) {
    console.error(
      'For a window of its own Quirewell needs Chromium, Chrome, Edge or Brave; QUIREWELL_BROWSER can name where one is.',
    );
  }
  return find();
}
