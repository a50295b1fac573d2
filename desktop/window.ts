import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { keyName } from '../protocol/shell.ts';
import { browserFlags } from './browser.ts';
import { BrowserPipe } from './browser-pipe.ts';
import { openingPath, type Door } from './door.ts';

/** Whether this session can show a window, and is to. */
export const hasDisplay = (environment: NodeJS.ProcessEnv): boolean =>
  environment['QUIREWELL_WINDOW'] !== 'none' &&
  (process.platform !== 'linux' || Boolean(environment['DISPLAY'] || environment['WAYLAND_DISPLAY']));

interface Target {
  targetId: string;
  type: string;
  url: string;
}

/**
 * The interface as a window of its own. The shell holds the browser by a pair of pipes that no other program
 * can reach: through them it lets the window in, raises and closes it, and when the shell dies the browser ends too.
 */
export class AppWindow {
  /** Settles when the browser has ended, its profile is on disk, and answers whether there was a window at all. */
  readonly closed: Promise<boolean>;
  private readonly pipe: BrowserPipe;
  private readonly door: Door;
  /** Those of the interface; a PDF has a window, too. */
  private readonly pages = new Set<string>();
  private opened = false;

  constructor(browser: string, door: Door, profile: string) {
    this.door = door;
    const firstTime = !existsSync(profile);
    const child = spawn(
      browser,
      [
        ...browserFlags,
        `--app=${door.address}${openingPath}`,
        `--user-data-dir=${profile}`,
        '--class=Quirewell',
        '--disable-background-mode',
        '--remote-debugging-pipe',
        ...(firstTime ? ['--start-maximized'] : []),
      ],
      { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
    );
    this.closed = new Promise((resolve) => {
      for (const end of ['error', 'exit']) child.once(end, () => resolve(this.opened));
    });
    this.pipe = new BrowserPipe(child);
    this.pipe.onEvent = (method, params) => this.hear(method, params);
    this.pipe.tell('Target.setDiscoverTargets', { discover: true });
  }

  bringForward(): void {
    for (const targetId of this.pages) this.pipe.tell('Target.activateTarget', { targetId });
  }

  close(): void {
    this.pipe.tell('Browser.close');
  }

  /** The page finds the key where it looks for it, and loses no time with an address that would bring it along. */
  private letIn(targetId: string): Promise<string> {
    const { address, key } = this.door;
    const script = `if (location.origin === '${address}') localStorage.setItem('${keyName}', '${key}')`;
    return this.pipe.enter(targetId, `${address}/`, script);
  }

  private hear(method: string, params: { targetInfo?: Target; targetId?: string }): void {
    const target = params.targetInfo;
    if (target?.type === 'page' && target.url.startsWith(`${this.door.address}/`) && !this.pages.has(target.targetId)) {
      this.pages.add(target.targetId);
      if (!this.opened) this.letIn(target.targetId).catch(console.error);
      this.opened = true;
    }
    // The browser would go on with a PDF that is still open, on some systems even without a window.
    if (method === 'Target.targetDestroyed' && this.pages.delete(params.targetId!) && !this.pages.size) this.close();
  }
}
