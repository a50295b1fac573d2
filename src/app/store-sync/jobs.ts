import type { StoreName } from '../../../protocol/entities.ts';
import { LocalBooks } from './local-books.ts';

/**
 * One resident worker keeps its own copy of the books and answers small requests from it: a
 * list's slice, a report's figures. Nobody posts whole stores about.
 */
export interface Job {
  /** The stores that it works from. They are read when somebody first asks for something made of them. */
  needs(request: never): readonly StoreName[];
  answer(books: LocalBooks, request: never): unknown;
}
export type Jobs = Readonly<Record<string, Job>>;

interface Question {
  id: number;
  orgId: number;
  job: string;
  request: unknown;
}
/** Exactly one answer a question; `changed` comes unasked when the worker's copy has moved on. */
type Answer = { id: number; result: unknown } | { id: number; error: string } | { changed: StoreName[] };

/** What a worker and the scope inside it have in common. */
interface Line {
  postMessage(message: unknown): void;
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void;
}

/** The worker's side: `self` is the line, `jobs` what it can answer. */
export function serveJobs(line: Line, jobs: Jobs, database?: string): void {
  const opening = LocalBooks.open(database).then((books) => {
    books.onChange((changes) => line.postMessage({ changed: [...changes.keys()] } satisfies Answer));
    return books;
  });

  async function answer({ id, orgId, job: name, request }: Question): Promise<Answer> {
    try {
      const books = await opening;
      if (books.orgId !== orgId) books.turnTo(orgId);
      const job = jobs[name];
      try {
        await books.need(job.needs(request as never));
      } catch (error) {
        // The next question has everything read anew.
        books.turnTo(orgId);
        throw error;
      }
      return { id, result: job.answer(books, request as never) };
    } catch (error) {
      return { id, error: String(error) };
    }
  }
  line.addEventListener('message', ({ data }: MessageEvent<Question>) => {
    void answer(data).then((reply) => line.postMessage(reply));
  });
}

/** The window's side. */
export class JobLine {
  private readonly line: Line;
  private readonly waiting = new Map<number, PromiseWithResolvers<unknown>>();
  private readonly listeners = new Set<(stores: readonly StoreName[]) => void>();
  private last = 0;

  constructor(line: Line) {
    this.line = line;
    line.addEventListener('message', ({ data }: MessageEvent<Answer>) => this.hear(data));
  }

  ask<Result>(orgId: number, job: string, request: unknown): Promise<Result> {
    const id = ++this.last;
    const answer = Promise.withResolvers<unknown>();
    this.waiting.set(id, answer);
    this.line.postMessage({ id, orgId, job, request } satisfies Question);
    return answer.promise as Promise<Result>;
  }

  /** Hears which stores have changed in the worker's copy: time to ask again. */
  onChange(listener: (stores: readonly StoreName[]) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  private hear(answer: Answer): void {
    if ('changed' in answer) {
      for (const listener of this.listeners) listener(answer.changed);
      return;
    }
    const waiting = this.waiting.get(answer.id);
    this.waiting.delete(answer.id);
    if ('error' in answer) waiting?.reject(new Error(answer.error));
    else waiting?.resolve(answer.result);
  }
}
