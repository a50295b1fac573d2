import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Settings } from './settings.ts';

/** Before the server is started again, in milliseconds. */
const pauses = { first: 1000, longest: 60_000 };

/** The server in a process of its own, so that heavy work there never holds up the window. */
export class ServerProcess {
  private readonly environment: NodeJS.ProcessEnv;
  private child: ChildProcess;
  private stopping = false;

  constructor({ port, serverPort, dataFolder }: Settings) {
    this.environment = {
      ...process.env,
      QUIREWELL_SERVER_PORT: String(serverPort),
      QUIREWELL_SERVER_DATA: join(dataFolder, 'server'),
      QUIREWELL_ORIGINS: `http://127.0.0.1:${port}`,
    };
    this.child = this.start();
  }

  /** Settles when the server answers; from then on it is kept running. */
  async ready(): Promise<void> {
    await new Promise((resolve, reject) => {
      this.child.once('message', resolve);
      this.child.once('exit', () => reject(new Error('The server did not start; it says why above.')));
    });
    this.keepRunning();
  }

  async stop(): Promise<void> {
    this.stopping = true;
    if (this.child.exitCode !== null || this.child.signalCode !== null) return;
    this.child.kill('SIGTERM');
    await once(this.child, 'exit');
  }

  private start(): ChildProcess {
    return spawn(process.execPath, [join(import.meta.dirname, 'run-server.ts')], {
      env: this.environment,
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    });
  }

  /** One that ends again and again, because the disk is full for example, is given ever more time. */
  private keepRunning(pause = pauses.first): void {
    const started = Date.now();
    this.child.once('exit', async () => {
      const next = Date.now() - started > pauses.longest ? pauses.first : Math.min(pause * 2, pauses.longest);
      await wait(pause, undefined, { ref: false });
      if (this.stopping) return;
      console.error('The server ended unexpectedly and is started again.');
      this.child = this.start();
      this.keepRunning(next);
    });
  }
}
