import { Worker } from 'node:worker_threads';
import { JsonText } from '../protocol/line.ts';
import type { Changes } from './store/draft.ts';
import { keyOf } from './store/file.ts';

/** What the reading thread is told. */
export type ReadingOrder =
  | { id: number; name: string; asked: object }
  | { touched: readonly string[]; accounts: readonly string[]; hasSettings: boolean };
export type ReadingReply = { id: number; text: string } | { id: number; error: string } | { isDamaged: true };

/**
 * Lists are asked for while somebody types, and again after every save: they have a thread of their own, in which no
 * report is ahead of them. What is in stock is worked out like a report.
 */
const isQuick = (name: string, { list }: { list?: string }): boolean =>
  ['rows', 'keys', 'getReady'].includes(name) && list !== 'stock';

/** Whoever reads through everything leaves much behind. Cleared away in small portions it takes up far less, in the same time. */
const resourceLimits = { maxYoungGenerationSizeMb: 12 };

export interface ReadingPart {
  path: string;
  isQuick: boolean;
}

/** More pairs of eyes on the file: questions that take their time never hold up a save. */
export class Reading {
  private readonly quick: Worker;
  private readonly slow: Worker;
  private readonly waiting = new Map<number, { resolve(answer: JsonText): void; reject(reason: Error): void }>();
  private lastId = 0;

  constructor(path: string, onDamage: () => void) {
    const begin = (isQuick: boolean) => {
      const workerData: ReadingPart = { path, isQuick };
      const thread = new Worker(new URL('./reading-thread.ts', import.meta.url), { workerData, resourceLimits });
      thread.on('message', (reply: ReadingReply) => this.hear(reply, onDamage));
      thread.on('error', (error) => {
        console.error(error);
        this.giveUp(error as Error);
      });
      return thread;
    };
    this.quick = begin(true);
    this.slow = begin(false);
  }

  ask(name: string, asked: object): Promise<JsonText> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject });
      const order: ReadingOrder = { id, name, asked };
      (isQuick(name, asked) ? this.quick : this.slow).postMessage(order);
    });
  }

  /** Everything that is asked from now on is answered from the books as they are after these changes. */
  follow(changes: Changes, touched: ReadonlySet<string>): void {
    const accounts = changes.get('account');
    const order: ReadingOrder = {
      touched: [...touched],
      accounts: accounts ? [...accounts.put, ...accounts.removed].map((row) => keyOf('account', row)) : [],
      hasSettings: changes.has('setting'),
    };
    for (const thread of [this.quick, this.slow]) thread.postMessage(order);
  }

  async close(): Promise<void> {
    this.giveUp(new Error('These books are closed.'));
    await Promise.all([this.quick.terminate(), this.slow.terminate()]);
  }

  private hear(reply: ReadingReply, onDamage: () => void): void {
    if ('isDamaged' in reply) return onDamage();
    const request = this.waiting.get(reply.id);
    this.waiting.delete(reply.id);
    if ('text' in reply) request?.resolve(new JsonText(reply.text));
    else request?.reject(new Error(reply.error));
  }

  private giveUp(reason: Error): void {
    for (const request of this.waiting.values()) request.reject(reason);
    this.waiting.clear();
  }
}
