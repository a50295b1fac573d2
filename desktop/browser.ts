import { accessSync, constants } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, isAbsolute, join } from 'node:path';

const { env } = process;
/** Where programs lie that were installed for everybody, and for one person alone. */
const folders: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['/Applications', join(homedir(), 'Applications')],
  win32: [
    env['ProgramFiles'] ?? 'C:\\Program Files',
    env['ProgramFiles(x86)'] ?? 'C:\\Program Files (x86)',
    env['LOCALAPPDATA'] ?? join(homedir(), 'AppData\\Local'),
  ],
};

/** The names under which systems know the browsers that can show the window. */
const names: Partial<Record<NodeJS.Platform, string[]>> = {
  linux: ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge', 'brave-browser'],
  darwin: [
    'Chromium.app/Contents/MacOS/Chromium',
    'Google Chrome.app/Contents/MacOS/Google Chrome',
    'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: [
    'Chromium\\Application\\chrome.exe',
    'Google\\Chrome\\Application\\chrome.exe',
    'Microsoft\\Edge\\Application\\msedge.exe',
  ],
};

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** They show pages, but no window that is the program's own. */
const ofOtherKinds = /firefox|safari|librewolf|epiphany/i;

/** The program that `setting` names, else the first browser of this system; null when there is none that fits. */
export function findBrowser(setting: string | null): string | null {
  const onPath = (env['PATH'] ?? '').split(delimiter).filter(Boolean);
  const searched = setting ? onPath : (folders[process.platform] ?? onPath);
  const places = (name: string) => (isAbsolute(name) ? [name] : searched.map((folder) => join(folder, name)));
  const wanted = setting ? [setting].filter((name) => !ofOtherKinds.test(name)) : (names[process.platform] ?? []);
  return wanted.flatMap(places).find(isProgram) ?? null;
}

/** Nothing of the browser's own comes between a person and the books. */
export const browserFlags = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--password-store=basic',
  // In an administrator's terminal it would start itself anew, and leave the pipe behind by which it is spoken to.
  ...(process.platform === 'win32' ? ['--do-not-de-elevate'] : []),
  // As root the browser does not start with its sandbox; the second flag hides the bar that warns of it.
  ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
];
