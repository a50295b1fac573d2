import { Worker } from 'node:worker_threads';
import { JsonText } from '../protocol/line.ts';
import type { Changes } from './store/draft.ts';
import type { QuestionName } from './reports/questions.ts';
import { keyOf } from './store/file.ts';

export interface ReadingQuestion {
  id: number;
  name: QuestionName;
  asked: object;
}
/** What the reading thread is told. */
export type ReadingOrder =
  ReadingQuestion | { touched: readonly string[]; accounts: readonly string[]; hasSettings: boolean };
export type ReadingReply =
  { id: number; share: number } | { id: number; text: string } | { id: number; error: string } | { isDamaged: true };

/**
 * Lists are asked for while somebody types, and again after every save: they have a thread of their own, in which no
 * report is ahead of them. What is in stock, and who has paid ahead, is worked out like a report.
 */
const isQuick = (name: QuestionName, { list }: { list?: string }): boolean =>
  ['rows', 'newestRows', 'keys', 'getReady'].includes(name) && !['stock', 'advances'].includes(list ?? '');

/** Whole reports, for a workbook or for paper, take many times as long as what a screen shows of them. */
const isWhole = (name: QuestionName, asked: object): boolean => name === 'report' && !('view' in asked);

/** Whoever reads through everything leaves much behind. Cleared away in small portions it takes up far less, in the same time. */
const resourceLimits = { maxYoungGenerationSizeMb: 12 };

export interface ReadingPart {
  path: string;
  isQuick: boolean;
  /** Begins when somebody asks: most never do. */
  isForWhole?: true;
}

interface Waiting {
  resolve(answer: JsonText): void;
  reject(reason: Error): void;
  hear?: ((share: number) => void) | undefined;
}

/** A thread and what it has been asked. When it has ended, whyever, the next question begins another. */
class ReadingThread {
  private readonly part: ReadingPart;
  private readonly onDamage: () => void;
  private readonly waiting = new Map<number, Waiting>();
  private thread: Worker | null;
  private lastId = 0;

  constructor(part: ReadingPart, onDamage: () => void) {
    this.part = part;
    this.onDamage = onDamage;
    this.thread = part.isForWhole ? null : this.begin();
  }

  ask(name: QuestionName, asked: object, hear?: Waiting['hear']): Promise<JsonText> {
    this.thread ??= this.begin();
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject, hear });
      this.tell({ id, name, asked });
    });
  }

  tell(order: ReadingOrder): void {
    this.thread?.postMessage(order);
  }

  async close(): Promise<void> {
    await this.thread?.terminate();
  }

  private begin(): Worker {
    const thread = new Worker(new URL('./reading-thread.ts', import.meta.url), {
      workerData: this.part,
      resourceLimits,
    });
    thread.on('message', (reply: ReadingReply) => this.hear(reply));
    thread.on('error', (error) => console.error(error));
    thread.on('exit', () => {
      this.thread = null;
      for (const request of this.waiting.values()) request.reject(new Error('These books are no longer being read.'));
      this.waiting.clear();
    });
    return thread;
  }

  private hear(reply: ReadingReply): void {
    if ('isDamaged' in reply) return this.onDamage();
    const request = this.waiting.get(reply.id);
    if ('share' in reply) return request?.hear?.(reply.share);
    this.waiting.delete(reply.id);
    if ('text' in reply) request?.resolve(new JsonText(reply.text));
    else request?.reject(new Error(reply.error));
  }
}

/** More pairs of eyes on the file: questions that take their time never hold up a save. */
export class Reading {
  private readonly quick: ReadingThread;
  private readonly slow: ReadingThread;
  private readonly whole: ReadingThread;

  constructor(path: string, onDamage: () => void) {
    this.quick = new ReadingThread({ path, isQuick: true }, onDamage);
    this.slow = new ReadingThread({ path, isQuick: false }, onDamage);
    this.whole = new ReadingThread({ path, isQuick: false, isForWhole: true }, onDamage);
  }

  /** Whoever waits for a whole report hears how much of it is done. */
  ask(name: QuestionName, asked: object, hear?: (share: number) => void): Promise<JsonText> {
    if (isWhole(name, asked)) return this.whole.ask(name, asked, hear);
    return (isQuick(name, asked) ? this.quick : this.slow).ask(name, asked);
  }

  /** Everything that is asked from now on is answered from the books as they are after these changes. */
  follow(changes: Changes, touched: ReadonlySet<string>): void {
    const accounts = changes.get('account');
    const order: ReadingOrder = {
      touched: [...touched],
      accounts: accounts ? [...accounts.put, ...accounts.removed].map((row) => keyOf('account', row)) : [],
      hasSettings: changes.has('setting'),
    };
    for (const thread of [this.quick, this.slow, this.whole]) thread.tell(order);
  }

  async close(): Promise<void> {
    await Promise.all([this.quick.close(), this.slow.close(), this.whole.close()]);
  }
}
