import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** Before a program is started again, in milliseconds. */
const pauses = { first: 100, longest: 60_000 };

interface Program {
  /** How messages call it. */
  name: string;
  script: string;
  environment?: NodeJS.ProcessEnv;
  /** What each new process is told first. */
  greet?: (child: ChildProcess) => void;
}

/** A program that runs beside the shell, so that its work never holds up the window, for as long as the shell does. */
export class KeptProcess {
  child: ChildProcess;
  private readonly program: Program;
  private stopping = false;

  constructor(program: Program) {
    this.program = program;
    this.child = this.start();
  }

  /** Settles when the program answers; from then on it is kept running. */
  async ready(): Promise<void> {
    const { child } = this;
    await new Promise((resolve, reject) => {
      child.once('message', resolve);
      child.once('exit', () => reject(new Error(`The ${this.program.name} did not start; it says why above.`)));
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
    const child = spawn(process.execPath, [join(import.meta.dirname, this.program.script)], {
      env: { ...process.env, ...this.program.environment },
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    });
    child.on('error', (error) => console.error(error));
    this.program.greet?.(child);
    return child;
  }

  /** One that ends again and again, because the disk is full for example, is given ever more time. */
  private keepRunning(pause = pauses.first): void {
    const started = Date.now();
    this.child.once('exit', async () => {
      const next = Date.now() - started > pauses.longest ? pauses.first : Math.min(pause * 2, pauses.longest);
      await wait(pause, undefined, { ref: false });
      if (this.stopping) return;
      console.error(`The ${this.program.name} ended unexpectedly and is started again.`);
      this.child = this.start();
      this.keepRunning(next);
    });
  }
}
