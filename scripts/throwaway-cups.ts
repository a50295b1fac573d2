import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, globSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { gunzipSync } from 'node:zlib';
import { findCups } from './ensure-cups.ts';

/** A printing system of its own with one printer, "Counter", whose pages come out as files. */
export class TrialPrinter {
  private readonly folder = mkdtempSync(join(tmpdir(), 'quirewell-cups-'));
  /** By which the printing commands find it. */
  readonly socket = join(this.folder, 'cups.sock');
  private readonly page = join(this.folder, 'page.pdf');
  private system!: ChildProcess;

  async start(): Promise<void> {
    const folders = {
      ServerRoot: 'root',
      RequestRoot: 'spool',
      TempDir: 'temporary',
      CacheDir: 'cache',
      StateDir: 'state',
    };
    for (const name of Object.values(folders)) mkdirSync(join(this.folder, name));
    execFileSync('chmod', ['-R', '777', this.folder]);
    const places = Object.entries(folders).map(([setting, name]) => `${setting} ${join(this.folder, name)}`);
    const logs = ['ErrorLog', 'AccessLog', 'PageLog'].map((log) => `${log} ${join(this.folder, log)}`);
    const rules = ['<Location />', 'Order allow,deny', '</Location>'];
    const policy = ['<Policy default>', '<Limit All>', 'Order deny,allow', '</Limit>', '</Policy>'];
    const write = (name: string, lines: string[]) => {
      const file = join(this.folder, name);
      writeFileSync(file, lines.join('\n') + '\n');
      return file;
    };
    const files = write('files.conf', [...places, ...logs, 'FileDevice Yes']);
    const settings = write('system.conf', [`Listen ${this.socket}`, 'DefaultAuthType None', ...rules, ...policy]);
    this.system = spawn(findCups()!, ['-f', '-c', settings, '-s', files], { stdio: 'ignore' });
    while (!existsSync(this.socket)) await wait(50);
    // It hands on the finished pages, and takes paper of any length, as printers with a roll do.
    const driver = write('counter.ppd', [driverText()]);
    this.run('lpadmin', '-p', 'Counter', '-E', '-v', `file://${this.page}`, '-P', driver);
  }

  private run = (command: string, ...words: string[]) =>
    execFileSync(command, words, { env: { ...process.env, CUPS_SERVER: this.socket }, stdio: 'ignore' });

  pause = () => this.run('cupsdisable', 'Counter');

  /** Width and length of what has come out, in millimetres. */
  async printed(): Promise<number[]> {
    for (;;) {
      const text = existsSync(this.page) ? readFileSync(this.page, 'latin1') : '';
      const size = /\/MediaBox \[\s*0 0 ([\d.]+) ([\d.]+)\s*\]/.exec(text);
      if (size && /%%EOF\s*$/.test(text)) {
        rmSync(this.page);
        return size.slice(1).map((points) => Math.round((Number(points) / 72) * 25.4));
      }
      await wait(50);
    }
  }

  async stop(): Promise<void> {
    const ended = once(this.system, 'close');
    this.system.kill();
    await ended;
    rmSync(this.folder, { recursive: true, force: true });
  }
}

function driverText(): string {
  const [file] = globSync('/usr/share/ppd/cups-pdf/CUPS-PDF_opt.ppd*');
  const bytes = readFileSync(file);
  const text = (file.endsWith('gz') ? gunzipSync(bytes) : bytes).toString('latin1');
  return text.replace(/^\*% cupsFilter:.*/m, '*cupsFilter: "application/vnd.cups-pdf 0 -"');
}
