import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import type { Readable, Writable } from 'node:stream';
import { browserFlags } from './browser.ts';

/** Whether this session can show a window at all. */
export const hasDisplay = (environment: NodeJS.ProcessEnv): boolean =>
  process.platform !== 'linux' || Boolean(environment['DISPLAY'] || environment['WAYLAND_DISPLAY']);

interface Target {
  targetId: string;
  type: string;
  url: string;
}

/**
 * The interface as a window of its own. The shell holds the browser by a pair of pipes that no other program
 * can reach: through them it raises and closes the window, and when the shell dies the browser ends with it.
 */
export class AppWindow {
  /** Settles when the browser has ended, its profile is on disk, and answers whether there was a window at all. */
  readonly closed: Promise<boolean>;
  private readonly orders: Writable;
  private readonly origin: string;
  /** Those of the interface; a PDF has a window, too. */
  private readonly pages = new Set<string>();
  private opened = false;

  constructor(browser: string, address: string, profile: string) {
    this.origin = new URL(address).origin;
    const firstTime = !existsSync(profile);
    const child = spawn(
      browser,
      [
        ...browserFlags,
        `--app=${address}`,
        `--user-data-dir=${profile}`,
        '--class=Quirewell',
        '--disable-background-mode',
        '--remote-debugging-pipe',
        ...(firstTime ? ['--start-maximized'] : []),
      ],
      { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
    );
    this.closed = new Promise((resolve, reject) => {
      child.once('error', reject);
      child.once('exit', () => resolve(this.opened));
    });
    this.orders = child.stdio[3] as Writable;
    this.orders.on('error', () => {}); // The browser may end at any moment; `closed` tells of it.
    this.listen(child.stdio[4] as Readable);
    // The books must not be what the browser clears away when the disk runs full.
    this.order('Browser.grantPermissions', { origin: this.origin, permissions: ['durableStorage'] });
    this.order('Target.setDiscoverTargets', { discover: true });
  }

  bringForward(): void {
    for (const targetId of this.pages) this.order('Target.activateTarget', { targetId });
  }

  close(): void {
    this.order('Browser.close');
  }

  private order(method: string, params = {}): void {
    this.orders.write(`${JSON.stringify({ id: 1, method, params })}\0`);
  }

  private listen(reports: Readable): void {
    let rest = '';
    reports.setEncoding('utf8').on('data', (text: string) => {
      const frames = (rest + text).split('\0');
      rest = frames.pop()!;
      for (const frame of frames) this.hear(JSON.parse(frame));
    });
  }

  private hear({ method, params }: { method?: string; params?: { targetInfo?: Target; targetId?: string } }): void {
    const target = params?.targetInfo;
    if (target?.type === 'page' && target.url.startsWith(`${this.origin}/`)) {
      this.pages.add(target.targetId);
      this.opened = true;
    }
    // The browser would go on with a PDF that is still open, on some systems even without a window.
    if (method === 'Target.targetDestroyed' && this.pages.delete(params!.targetId!) && !this.pages.size) this.close();
  }
}
