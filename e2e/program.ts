import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const main = join(import.meta.dirname, '../desktop/main.ts');

/** Journeys run side by side, each process in a range of its own: a free port is nobody's until it is used. */
let nextPort = 12_000 + 1000 * Number(process.env['TEST_PARALLEL_INDEX'] ?? 10 + (process.pid % 10));

export async function freePort(): Promise<number> {
  const port = nextPort++;
  const server = createServer().listen(port, '127.0.0.1');
  const isFree = await once(server, 'listening').then(
    () => true,
    () => false,
  );
  server.close();
  return isFree ? port : freePort();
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
      ...environment,
    };
  }

  static async prepare(environment: NodeJS.ProcessEnv = {}): Promise<Program> {
    return new Program(await freePort(), await freePort(), environment);
  }

  start(sign: RegExp): Promise<ChildProcess> {
    this.said = '';
    const child = spawn(process.execPath, [main], { env: this.environment });
    this.process = child;
    return whenSaid(child, sign, (text) => {
      this.said += text;
      if (/key=/.test(text)) running.set(new URL(this.address).origin, this);
      return this.said;
    });
  }

  get address(): string {
    return /http:\S+key=\S+/.exec(this.said)![0];
  }

  /** Where its own server is, unless it was told of another one. */
  get server(): string {
    return this.environment['QUIREWELL_SERVER'] ?? `http://127.0.0.1:${this.serverPort}/`;
  }

  clean(): void {
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
