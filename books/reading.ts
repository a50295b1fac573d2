import { Worker } from 'node:worker_threads';
import { JsonText } from '../protocol/line.ts';
import type { Changes } from './store/draft.ts';
import { keyOf } from './store/file.ts';

/** What the reading thread is told. */
export type ReadingOrder =
  | { id: number; name: string; asked: object }
  | { touched: readonly string[]; accounts: readonly string[]; hasSettings: boolean };
export type ReadingReply = { id: number; text: string } | { id: number; error: string } | { isDamaged: true };

/** A second pair of eyes on the file: questions that take their time never hold up a save. */
export class Reading {
  private readonly thread: Worker;
  private readonly waiting = new Map<number, { resolve(answer: JsonText): void; reject(reason: Error): void }>();
  private lastId = 0;

  constructor(path: string, onDamage: () => void) {
    this.thread = new Worker(new URL('./reading-thread.ts', import.meta.url), { workerData: path });
    this.thread.on('message', (reply: ReadingReply) => {
      if ('isDamaged' in reply) return onDamage();
      const request = this.waiting.get(reply.id);
      this.waiting.delete(reply.id);
      if ('text' in reply) request?.resolve(new JsonText(reply.text));
      else request?.reject(new Error(reply.error));
    });
    this.thread.on('error', (error) => {
      console.error(error);
      this.giveUp(error as Error);
    });
  }

  ask(name: string, asked: object): Promise<JsonText> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject });
      this.send({ id, name, asked });
    });
  }

  /** Everything that is asked from now on is answered from the books as they are after these changes. */
  follow(changes: Changes, touched: ReadonlySet<string>): void {
    const accounts = changes.get('account');
    this.send({
      touched: [...touched],
      accounts: accounts ? [...accounts.put, ...accounts.removed].map((row) => keyOf('account', row)) : [],
      hasSettings: changes.has('setting'),
    });
  }

  async close(): Promise<void> {
    this.giveUp(new Error('These books are closed.'));
    await this.thread.terminate();
  }

  private send(order: ReadingOrder): void {
    this.thread.postMessage(order);
  }

  private giveUp(reason: Error): void {
    for (const request of this.waiting.values()) request.reject(reason);
    this.waiting.clear();
  }
}
