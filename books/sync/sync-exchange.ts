import type { NamedRecord, SyncNews } from '../../protocol/books.ts';
import { entityOfStore, type Entity, type EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { paths, status, type Headers, type Reply, type ReturnedRecord } from '../../protocol/wire.ts';
import { bearsCopy } from '../records/facts.ts';
import { addressOf } from '../records/money/vouchers.ts';
import { Office } from '../records/office.ts';
import { nameWithChanges } from '../records/told-changes.ts';
import type { StoredBooks } from '../store/stored-books.ts';
import type { Draft } from '../store/draft.ts';
import type { ServerClient } from './server-client.ts';
import { changeSyncState, syncStateOf } from './sync-state.ts';

export type TellNews = <K extends keyof SyncNews>(name: K, value: SyncNews[K]) => void;

/**
 * In bytes, with room for what is added to each record: most proxies let a megabyte through, and a slow line carries as
 * much before the request counts as unanswered.
 */
export const largestRequest = 950_000;

export interface Place {
  store: EntityStore;
  row: Row;
}

export const keyOf = ({ store, row }: Place): string => row[entityOfStore(store)!.key];

/** By which people know a record; empty when it has no name. */
export const nameOf = ({ number }: Entity, record: Row): string =>
  String(record[number ?? 'formatNo'] ?? record['nameOfAccount'] ?? record['productName'] ?? '');

/** All else goes along with something, and is changed with it: write-offs, and payments that are called like their record. */
export const isOpened = (store: EntityStore, row: Row): boolean =>
  !!addressOf(store, row, true) && !bearsCopy(store, row);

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
  readonly books: StoredBooks;
  readonly orgId: number;
  readonly tell: TellNews;
  /** The name by which the server knows this device. */
  readonly device: string;
  /** The server's mark of the last change that it has told of, from which it knows whether it has lost something since. */
  mark: string | undefined;
  private readonly client: ServerClient;
  private readonly accessToken: string;
  private readonly signal: AbortSignal;

  constructor(way: {
    books: StoredBooks;
    client: ServerClient;
    orgId: number;
    accessToken: string;
    signal: AbortSignal;
    tell: TellNews;
    device?: string;
  }) {
    this.books = way.books;
    this.client = way.client;
    this.orgId = way.orgId;
    this.accessToken = way.accessToken;
    this.signal = way.signal;
    this.device = way.device ?? '';
    this.mark = syncStateOf(this).mark;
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

  /** The server's records of these keys, in parts where they are too large for one answer. */
  async records(entity: Entity, keys: readonly string[]): Promise<ReturnedRecord[]> {
    try {
      const reply = await this.post<Record<string, ReturnedRecord[]>>(paths.records, { [entity.entityId]: keys });
      return reply[entity.entityName] ?? [];
    } catch (error) {
      if (!(error instanceof SyncFailure) || error.status !== status.tooLarge || keys.length < 2) throw error;
      const half = Math.ceil(keys.length / 2);
      const first = await this.records(entity, keys.slice(0, half));
      return [...first, ...(await this.records(entity, keys.slice(half)))];
    }
  }

  private async ask<Fields>(method: string, path: string, headers: Headers, body?: object): Promise<Reply & Fields> {
    const shown = {
      ...headers,
      ...(this.mark && { mark: this.mark }),
      accessToken: this.accessToken,
      orgId: String(this.orgId),
    };
    const options = { headers: shown, body, signal: this.signal };
    const answer = await this.client.request<Fields>(method, path, options);
    this.signal.throwIfAborted();
    if (answer.status !== status.done) throw new SyncFailure(answer.status, answer.httpError ?? answer);
    const reply = answer as Reply & Fields;
    this.mark = reply.mark ?? this.mark;
    return reply;
  }

  /** An edit that was made here has given way to a later one: how the record stood here, and how it stands now. */
  tellYielded({ store }: Entity, before: Row, now: Row): void {
    const named = this.named({ store, row: now });
    const told = nameWithChanges(named.name, [before, now], new Office(this.books).settings);
    if (named.name) this.tell('editYielded', { ...named, told });
  }

  /** What was done here is wrong together with what others have done. */
  tellMet(textKey: string, places: readonly Place[]): void {
    const records = places.map((place) => this.named(place));
    if (records.every(({ name }) => name)) this.tell('met', { textKey, records });
  }

  /** What was deleted here is there all the same, for what others have done with it. */
  tellStays({ store }: Entity, key: string): void {
    const row = this.books.row(store, key);
    if (row && isOpened(store, row)) this.tellMet('DELETION_YIELDED', [{ store, row }]);
  }

  private named({ store, row }: Place): NamedRecord {
    const office = new Office(this.books);
    const party = office.accountOfClient(row['uniqueKeyFKClient'] ?? row['uniqueKeyClient']);
    return {
      name: nameOf(entityOfStore(store)!, row),
      party: party?.nameOfAccount,
      address: addressOf(store, row, office.linksPayments),
    };
  }

  /**
   * One transaction, in which the mark is stored together with what the server has said. Nothing is stored any more once
   * the user has left.
   */
  write<Answer>(work: (draft: Draft) => Answer, options = { outlivesPowerCut: false }): Answer {
    this.signal.throwIfAborted();
    try {
      return this.books.write((draft) => {
        if (this.mark !== syncStateOf(this).mark) changeSyncState(draft, this.orgId, () => ({ mark: this.mark }));
        return work(draft);
      }, options);
    } catch (error) {
      throw new SyncFailure(-1, error);
    }
  }
}

/** The records of one save bear nearly the same time, whatever the clock of its device says. */
export const isSameSave = (one: number, other: number): boolean => !(Math.abs(one - other) > 1000);

export function* slices<T>(list: readonly T[], size: number): Generator<T[]> {
  for (let from = 0; from < list.length; from += size) yield list.slice(from, from + size);
}
