import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const main = join(import.meta.dirname, '../desktop/main.ts');

/** Whether the program runs under Windows' rules, there or in Wine: no script can stand in for a browser. */
export const onWindows = process.platform === 'win32' || 'WINEPREFIX' in process.env;

async function listenAt(port: number): Promise<Server | null> {
  const server = createServer().listen(port, '127.0.0.1');
  return once(server, 'listening').then(
    () => server,
    () => null,
  );
}

/** A free port is nobody's until it is used: each process takes its own from a range whose first one it keeps. */
async function ownRange(first = 12_000): Promise<number> {
  const kept = await listenAt(first);
  return kept ? (kept.unref(), first) : ownRange(first + 500);
}

let range: Promise<number> | undefined;
let taken = 0;

export async function freePort(): Promise<number> {
  const port = (await (range ??= ownRange())) + ++taken;
  const server = await listenAt(port);
  server?.close();
  return server ? port : freePort();
}

/** Settles when a process has said `sign`, or fails with what it said instead. `hear` gets all of it. */
export function whenSaid(child: ChildProcess, sign: RegExp, hear: (text: string) => string): Promise<ChildProcess> {
  let said = '';
  return new Promise((resolve, reject) => {
    for (const stream of [child.stdout, child.stderr]) {
      stream!.on('data', (text) => {
        said = hear(String(text));
        if (sign.test(said)) resolve(child);
      });
    }
    child.once('close', () => reject(new Error(`The program ended: ${said}`)));
  });
}

/** Those that run, by their addresses: what a page shows lies in the folder of its program. */
const running = new Map<string, Program>();
export const programAt = (address: string): Program => running.get(new URL(address).origin)!;

/** A device of its own: the whole program as a person starts it, with ports and data of its own. */
export class Program {
  readonly port: number;
  readonly serverPort: number;
  said = '';
  process!: ChildProcess;
  readonly folder: string;
  private readonly environment: NodeJS.ProcessEnv;

  private constructor(port: number, serverPort: number, environment: NodeJS.ProcessEnv) {
    this.port = port;
    this.serverPort = serverPort;
    this.folder = environment['QUIREWELL_DATA'] ?? mkdtempSync(join(tmpdir(), 'quirewell-e2e-'));
    this.environment = {
      PATH: process.env['PATH'],
      HOME: this.folder,
      QUIREWELL_PORT: String(port),
      QUIREWELL_SERVER_PORT: String(serverPort),
      QUIREWELL_DATA: this.folder,
      QUIREWELL_WINDOW: 'none',
      ...environment,
    };
  }

  static async prepare(environment: NodeJS.ProcessEnv = {}): Promise<Program> {
    return new Program(await freePort(), await freePort(), environment);
  }

  start(sign: RegExp): Promise<ChildProcess> {
    const child = spawn(process.execPath, [main], { env: this.environment });
    return this.follow(child, sign);
  }

  /** With everything that `npm start` looks after first. */
  startWithNpm(sign: RegExp): Promise<ChildProcess> {
    return this.follow(spawn('npm', ['start'], { env: this.environment }), sign);
  }

  private follow(child: ChildProcess, sign: RegExp): Promise<ChildProcess> {
    this.said = '';
    this.process = child;
    // A journey that fails never comes to its end, but the process that ran it does.
    const end = () => child.kill('SIGTERM');
    process.once('exit', end);
    child.once('close', () => process.off('exit', end));
    return whenSaid(child, sign, (text) => {
      this.said += text;
      if (/key=/.test(text)) running.set(new URL(this.address).origin, this);
      return this.said;
    });
  }

  async stop(): Promise<void> {
    this.process.kill('SIGTERM');
    await once(this.process, 'close');
  }

  get address(): string {
    // Each lets one browser in; then the program tells the next one.
    return this.said.match(/http:\S+key=\S+/g)!.at(-1)!;
  }

  /** PDF files are made by a browser of this system, which Wine lacks. */
  get makesPdf(): boolean {
    return !this.said.includes('No Chromium');
  }

  /** Where its own server is, unless it was told of another one. */
  get server(): string {
    return this.environment['QUIREWELL_SERVER'] ?? `http://127.0.0.1:${this.serverPort}/`;
  }

  clean(): void {
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
