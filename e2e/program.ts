import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const main = join(import.meta.dirname, '../desktop/main.ts');

/** Journeys run side by side, each worker in a range of its own: a free port is nobody's until it is used. */
let nextPort = 20_000 + 500 * Number(process.env['TEST_PARALLEL_INDEX'] ?? 20);

async function freePort(): Promise<number> {
  const port = nextPort++;
  const server = createServer().listen(port, '127.0.0.1');
  const isFree = await once(server, 'listening').then(
    () => true,
    () => false,
  );
  server.close();
  return isFree ? port : freePort();
}

/** The whole program, shell and server, as a person starts it, with ports and data of its own. */
export class Program {
  readonly port: number;
  said = '';
  private readonly folder = mkdtempSync(join(tmpdir(), 'quirewell-e2e-'));
  private readonly environment: NodeJS.ProcessEnv;

  private constructor(port: number, serverPort: number, environment: NodeJS.ProcessEnv) {
    this.port = port;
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

  /** Settles when the program has said `sign`, or fails with what it said instead. */
  start(sign: RegExp): Promise<ChildProcess> {
    this.said = '';
    const child = spawn(process.execPath, [main], { env: this.environment });
    return new Promise((resolve, reject) => {
      for (const stream of [child.stdout, child.stderr]) {
        stream.on('data', (text) => {
          this.said += text;
          if (sign.test(this.said)) resolve(child);
        });
      }
      child.once('close', () => reject(new Error(`The program ended: ${this.said}`)));
    });
  }

  get address(): string {
    return /http:\S+key=\S+/.exec(this.said)![0];
  }

  clean(): void {
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
