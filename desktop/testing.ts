import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { WebSocket as NodeSocket } from 'ws';
import type { ShellMessages, ShellRequests } from '../protocol/shell.ts';
import { Line } from '../src/app/core/line.ts';
import { openEarlyPort } from './early-port.ts';
import { settingsFrom } from './settings.ts';
import { type Shell, startShell } from './shell.ts';

/** A shell over a few stand-in pages, with the sockets that a browser's pages would open. */
export class TrialShell {
  readonly folder = mkdtempSync(join(tmpdir(), 'quirewell-shell-'));
  /** Any that is free, and the same one whenever it starts again. */
  port = 0;
  private running!: Shell;

  constructor() {
    for (const part of ['data', 'pages/assets']) mkdirSync(join(this.folder, part), { recursive: true });
    writeFileSync(join(this.folder, 'pages/index.html'), '<app-root></app-root>');
    for (const name of ['main-ABCD1234', 'chunk--w1E_5Bx']) {
      writeFileSync(join(this.folder, `pages/${name}.js`), 'start()');
    }
    writeFileSync(join(this.folder, 'pages/assets/en.json'), '{}');
  }

  get address() {
    return `http://127.0.0.1:${this.port}`;
  }
  get door() {
    return this.running.door;
  }

  async start(): Promise<void> {
    const settings = settingsFrom({
      QUIREWELL_DATA: join(this.folder, 'data'),
      QUIREWELL_BROWSER: process.env['QUIREWELL_BROWSER'],
      QUIREWELL_SERVER: 'http://127.0.0.1:1',
    });
    const earlyPort = await openEarlyPort(this.port);
    this.port = Number(new URL(earlyPort.door.address).port);
    this.running = await startShell(settings, earlyPort, join(this.folder, 'pages'), () => false);
    await this.running.ready;
  }

  stop = () => this.running.stop();
  clean = () => rmSync(this.folder, { recursive: true });

  socket(origin = this.address, key = this.door.key, path = '/shell'): NodeSocket {
    return new NodeSocket(`ws://127.0.0.1:${this.port}${path}`, key, { headers: { origin } });
  }

  link = () => new Line<ShellRequests, ShellMessages>(() => this.socket() as unknown as WebSocket);
}
