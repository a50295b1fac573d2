import { type ChildProcess, type Serializable, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { taken } from '../protocol/line.ts';

/** Before a program is started again, in milliseconds. */
const pauses = { first: 100, longest: 60_000 };

interface Program {
  /** How messages call it. */
  name: string;
  script: string;
  environment?: NodeJS.ProcessEnv;
  /** What each new process is told first. */
  begin?: Serializable;
  hear?: (report: unknown) => void;
}

/** A program that runs beside the shell, so that its work never holds up the window, for as long as the shell does. */
export class KeptProcess {
  private child: ChildProcess;
  private readonly program: Program;
  private isStopping = false;
  /** Lines on their way to the program, in their order. When it ends before it takes one, nobody else would hang up. */
  private given: Socket[] = [];

  constructor(program: Program) {
    this.program = program;
    this.child = this.start();
    this.keepRunning();
  }

  /** Settles when the program answers for the first time. */
  ready(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.child.once('message', () => resolve());
      this.child.once('exit', () => reject(new Error(`The ${this.program.name} did not start; it says why above.`)));
    });
  }

  /** Hands over whoever is at the other end of a line. The program says when it has taken it. */
  hand(order: Serializable, line: Socket): void {
    if (this.hasEnded()) return void line.destroy();
    this.given.push(line);
    this.child.send(order, line, { keepOpen: true }, (error) => error && line.destroy());
  }

  async stop(): Promise<void> {
    this.isStopping = true;
    if (this.hasEnded()) return;
    // Its sign to end. Windows knows no signals that a program could heed.
    if (this.child.connected) this.child.disconnect();
    await once(this.child, 'exit');
  }

  private hasEnded = () => this.child.exitCode !== null || this.child.signalCode !== null;

  private start(): ChildProcess {
    const { script, environment, begin, hear } = this.program;
    const child = spawn(process.execPath, [join(import.meta.dirname, script)], {
      env: { ...process.env, ...environment },
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      // Windows would kill it together with a shell that is killed. It ends by itself, and closes its files before.
      detached: process.platform === 'win32',
    });
    child.on('error', (error) => console.error(error));
    if (begin) child.send(begin);
    const given: Socket[] = (this.given = []);
    child.on('message', (report) => {
      if (report !== taken) return hear?.(report);
      given.shift()?.destroy();
      // Until now the shell may have read from the line, too.
      child.send(taken);
    });
    child.once('exit', () => {
      for (const line of given) line.destroy();
    });
    return child;
  }

  /** One that ends again and again, because the disk is full for example, is given ever more time. */
  private keepRunning(pause = pauses.first): void {
    const started = Date.now();
    this.child.once('exit', async () => {
      const next = Date.now() - started > pauses.longest ? pauses.first : Math.min(pause * 2, pauses.longest);
      await wait(pause, undefined, { ref: false });
      if (this.isStopping) return;
      console.error(`The ${this.program.name} ended unexpectedly and is started again.`);
      this.child = this.start();
      this.keepRunning(next);
    });
  }
}
