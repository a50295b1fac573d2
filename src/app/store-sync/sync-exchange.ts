import type { StoreName } from '../../../protocol/entities.ts';
import { status, type Reply } from '../../../protocol/wire.ts';
import type { Row } from './database.ts';
import type { Draft } from './draft.ts';
import type { LocalBooks } from './local-books.ts';
import type { Headers, ServerClient } from './server-client.ts';

/** What a run tells about itself, by the names under which the window hears of it. */
export interface SyncNews {
  syncProcessStart: boolean;
  syncProcessFailed: boolean;
  syncProcessComplete: boolean;
  /** Records about to be sent, by list name; null while they are looked for. */
  pullPostRecordResponse: { showLoader: boolean; postRecordList: Record<string, readonly Row[]> | null };
  /** Records that the server has taken, by store. */
  postResponseData: Record<string, number>;
  /** Keys that changed on the server, by `id` name; null while it is asked. */
  pullReceiveRecordResponse: { showLoader: boolean; pullRecordList: Record<string, readonly string[]> | null };
  /** Records about to be fetched, by store. */
  pullEntityData: Record<string, number>;
  pullSettingEntityData: Record<string, number>;
  /** Records that are stored here now, by store. */
  receiveResponseData: Record<string, number>;
  /** The list whose records are being fetched, or have been. */
  currentStartPullEntity: string;
  currentEndPullEntity: string;
  /** The server's time up to which the books are level. */
  lastSyncedTime: number;
  /** The server does not take some records; they wait among the unsynchronised ones. */
  recordsRefused: Record<string, readonly Row[]>;
}
export type TellNews = <K extends keyof SyncNews>(name: K, value: SyncNews[K]) => void;

/** Ends a run: the server's status, 0 when nobody answered, or -1 when this device could not store. */
export class SyncFailure extends Error {
  readonly status: number;

  constructor(status: number, cause?: unknown) {
    super(`The synchronisation ended with status ${status}`, { cause });
    this.status = status;
  }
}

/** A run's way to the server and to the books of one organisation. What fails ends the run. */
export class Exchange {
  readonly books: LocalBooks;
  readonly orgId: number;
  readonly tell: TellNews;
  private readonly client: ServerClient;
  private readonly accessToken: string;
  private readonly signal: AbortSignal;

  constructor(way: {
    books: LocalBooks;
    client: ServerClient;
    orgId: number;
    accessToken: string;
    signal: AbortSignal;
    tell: TellNews;
  }) {
    this.books = way.books;
    this.client = way.client;
    this.orgId = way.orgId;
    this.accessToken = way.accessToken;
    this.signal = way.signal;
    this.tell = (name, value) => {
      if (this.signal.aborted) return;
      try {
        way.tell(name, value);
      } catch (error) {
        // The books go on, whatever a screen makes of the news.
        console.error(error);
      }
    };
  }

  get<Fields>(path: string, headers: Headers): Promise<Reply & Fields> {
    return this.ask('GET', path, headers);
  }

  post<Fields>(path: string, body: object, headers: Headers = {}): Promise<Reply & Fields> {
    return this.ask('POST', path, headers, body);
  }

  private async ask<Fields>(method: string, path: string, headers: Headers, body?: object): Promise<Reply & Fields> {
    const options = { headers: { ...headers, accessToken: this.accessToken }, body, signal: this.signal };
    const answer = await this.client.request<Fields>(method, path, options);
    this.signal.throwIfAborted();
    if (answer.status !== status.done) throw new SyncFailure(answer.status, answer.httpError ?? answer);
    return answer as Reply & Fields;
  }

  /** The rows that are still there, as the database holds them: memory may lag behind another window. */
  async present(store: StoreName, keys: readonly string[]): Promise<Row[]> {
    let rows: (Row | undefined)[] = [];
    await this.write([store], async (draft) => {
      rows = await Promise.all(keys.map((key) => draft.find(store, key)));
    });
    return rows.filter((row) => row !== undefined);
  }

  /** One transaction, never in another organisation's books. */
  async write(
    stores: readonly StoreName[],
    work: (draft: Draft) => Promise<void>,
    durability: IDBTransactionDurability = 'relaxed',
  ): Promise<void> {
    const stored = await this.books.write(
      stores,
      async (draft) => {
        this.signal.throwIfAborted();
        if (this.books.orgId !== this.orgId) throw new Error('Another organisation is signed in');
        await work(draft);
        return { status: status.done };
      },
      durability,
    );
    if (stored.status !== status.done) throw new SyncFailure(-1, (stored as { error: unknown }).error);
  }
}

export function* slices<T>(list: readonly T[], size: number): Generator<T[]> {
  for (let from = 0; from < list.length; from += size) yield list.slice(from, from + size);
}
