import {
  entities,
  entityOfIdList,
  entityOfList,
  keyColumn,
  storeNames,
  type SingletonStore,
  type StoreName,
} from '../../../protocol/entities.ts';
import { furthest, goOnFrom, numberedBy, NumberTaker, reachedBy, readNumbering } from '../core/numbering.ts';
import { isUnsent, openDatabase, ownerOf, type Database, type Row } from './database.ts';
import { Draft, type Changes, type Transaction } from './draft.ts';
import { readStore } from './read-store.ts';
import { readable } from './row-shapes.ts';
import { StoreRows } from './store-rows.ts';

/** Records to save, by list name: `{ saleList: [...], paymentList: [...] }`. */
export type RecordLists = Readonly<Record<string, readonly Row[] | undefined>>;
/** Keys to delete, by list name: `{ saleIdList: [...] }`. */
export type KeyLists = Readonly<Record<string, readonly string[] | undefined>>;

/** Status 200 with what is stored now, under the names of the lists; or 0, and nothing has changed. */
export type SaveResult = { status: 200; data: Record<string, Row[]> } | Failure;
export type DeleteResult = { status: 200; data: Record<string, readonly string[]> } | Failure;
export interface Failure {
  status: 0;
  error: unknown;
}

/** Tells other windows and the worker which rows to read again. */
type Notice = { store: StoreName; uuids: number[] }[];

/** Rows of these belong to the device, whoever is signed in. */
const deviceStores: readonly StoreName[] = ['user', 'userAccounts'];
const organisationStores = storeNames.filter((store) => !deviceStores.includes(store));
const entityStores = entities.map((entity) => entity.store);

const nobody = 0;

declare const ngDevMode: boolean | undefined;
const inDevelopment = typeof ngDevMode === 'undefined' || !!ngDevMode;

function freeze<T>(value: T): T {
  if (inDevelopment && value && typeof value === 'object' && !Object.isFrozen(value)) {
    Object.freeze(value);
    Object.values(value).forEach(freeze);
  }
  return value;
}

/**
 * The signed-in organisation's books: kept in the local database, read once, answered from
 * memory. Everything that is stored or deleted goes through here: database first, then
 * memory, then one notice to whoever shows it, in this window and in the others.
 */
export class LocalBooks {
  private db!: Database;
  private channel!: BroadcastChannel;
  private readonly listeners = new Set<(changes: Changes) => void>();
  private readonly stores = new Map<StoreName, StoreRows>();
  private organisation: number | null = null;
  private closed = false;
  private loading: Promise<void> = Promise.resolve();
  /** Stores whose rows are in memory, or on their way. */
  private readonly known = new Set<StoreName>();

  constructor() {
    this.forget(storeNames);
  }

  static async open(name?: string): Promise<LocalBooks> {
    const books = new LocalBooks();
    await books.connect(name);
    return books;
  }

  /** Opens the local database; rejects when the device cannot keep one. */
  async connect(name?: string, onSuperseded?: () => void): Promise<void> {
    this.db = await openDatabase(name, onSuperseded);
    this.channel = new BroadcastChannel(`books:${this.db.name}`);
    this.channel.onmessage = ({ data }: MessageEvent<Notice>) => void this.follow(data);
    await Promise.all(deviceStores.map((store) => this.read(store)));
  }

  close(): void {
    this.closed = true;
    this.channel.close();
    this.db.close();
  }

  get databaseName(): string {
    return this.db.name;
  }

  get orgId(): number | null {
    return this.organisation;
  }

  /**
   * Reads an organisation's rows into memory, in slices between which the window answers.
   * `progress` hears the share that is done.
   */
  async load(orgId: number, progress?: (share: number) => void): Promise<void> {
    this.turnTo(orgId);
    let read = 0;
    const tell = () => progress?.(++read / organisationStores.length);
    await Promise.all(organisationStores.map((store) => this.need([store]).then(tell)));
  }

  /** Turns to an organisation without reading anything yet. */
  turnTo(orgId: number): void {
    this.organisation = orgId;
    this.forget(organisationStores);
    this.loading = this.loading.catch(() => undefined);
  }

  /** Reads the stores that have not been read yet. Whoever has loaded everything need not ask. */
  need(stores: readonly StoreName[]): Promise<void> {
    const missing = stores.filter((store) => !this.known.has(store));
    for (const store of missing) this.known.add(store);
    const orgId = this.organisation;
    return (this.loading = this.loading.then(async () => {
      for (const store of missing) if (this.organisation === orgId) await this.read(store);
    }));
  }

  /** Nobody is signed in any more: the rows stay on the device, but not in memory. */
  unload(): void {
    this.organisation = null;
    this.forget(organisationStores);
  }

  private forget(stores: readonly StoreName[]): void {
    for (const store of stores) {
      this.stores.set(store, new StoreRows(keyColumn(store)));
      this.known.delete(store);
    }
  }

  private async read(store: StoreName): Promise<void> {
    const rows = this.stores.get(store)!;
    await readStore(this.db, store, (row) => {
      if (this.isOurs(store, row)) rows.put(freeze(readable(store, row)));
    });
  }

  private isOurs(store: StoreName, row: Row): boolean {
    return deviceStores.includes(store) || ownerOf(store, row) === this.organisation;
  }

  /** All rows of a store. They are never changed in place: whoever edits makes a copy. */
  rows(store: StoreName): readonly Row[] {
    return this.stores.get(store)!.list();
  }

  row(store: StoreName, key: string): Row | undefined {
    return this.stores.get(store)!.find(key);
  }

  /** The organisation's one row of a settings store. */
  singleton(store: SingletonStore): Row | undefined {
    return this.rows(store).at(-1);
  }

  /** Hears of every change once, after it is stored. Answers how to stop listening. */
  onChange(listener: (changes: Changes) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /**
   * Saves all lists with their vouchers and deletes what goes with them, whole or not at all.
   * A function receives the number series, from which it takes numbers in the same transaction.
   */
  async storeMultipleDataToDB(
    lists: RecordLists | ((numbers: NumberTaker) => RecordLists),
    remove: KeyLists = {},
  ): Promise<SaveResult> {
    const numbered = typeof lists === 'function';
    const touched = numbered ? [...entityStores, 'transactionNo' as const] : storesOf(lists, entityOfList);
    return this.write([...touched, ...storesOf(remove, entityOfIdList)], async (draft) => {
      const records = numbered ? await this.takeNumbers(draft, lists) : lists;
      const known = Object.entries(records).filter(([list, rows]) => rows?.length && entityOfList(list));
      const stored = await draft.upsert(known.map(([list, rows]) => [entityOfList(list)!.store, rows!]));
      await this.removeKeys(draft, remove);
      return { status: 200, data: Object.fromEntries(known.map(([list], place) => [list, stored[place]])) };
    });
  }

  private async takeNumbers(draft: Draft, build: (numbers: NumberTaker) => RecordLists): Promise<RecordLists> {
    const row = await draft.singleton('transactionNo');
    const settings = readNumbering(row?.['formatNameSettings']);
    const reached = furthest(row?.['reached'], reachedBy(settings));
    const numbers = new NumberTaker(goOnFrom(settings, reached), (series, number) => {
      const { store, number: field } = numberedBy(series);
      return !!field && !!this.stores.get(store)!.find(number, field);
    });
    const lists = build(numbers);
    if (numbers.advanced) {
      await draft.put('transactionNo', {
        pushFlag: 2,
        recordVersion: 0,
        serverUpdatedTime: 0,
        ...row,
        orgId: String(this.organisation),
        formatNameSettings: JSON.stringify(numbers.formatNameSettings),
        reached: furthest(reached, reachedBy(numbers.formatNameSettings)),
        syncFlag: 1,
        deviceModifiedDate: Date.now(),
      });
    }
    return lists;
  }

  /** Deletes records with their vouchers and notes each deletion for the server. */
  async deleteMultipleDataToDB(keys: KeyLists): Promise<DeleteResult> {
    return this.write(storesOf(keys, entityOfIdList), async (draft) => {
      await this.removeKeys(draft, keys);
      const data = Object.entries(keys).filter(([list, values]) => values?.length && entityOfIdList(list));
      return { status: 200, data: Object.fromEntries(data) as Record<string, readonly string[]> };
    });
  }

  private async removeKeys(draft: Draft, keys: KeyLists): Promise<void> {
    for (const [list, values] of Object.entries(keys)) {
      const entity = entityOfIdList(list);
      if (entity && values?.length) await draft.remove(entity, values, true);
    }
  }

  /**
   * One transaction over the given stores, then memory and the notice. Saves and deletions
   * are made of it; the synchronisation calls it for what the server answers, which need not
   * outlive a power failure because it would be answered again.
   */
  async write<T extends { status: 200 }>(
    stores: readonly StoreName[],
    work: (draft: Draft) => Promise<T>,
    durability: IDBTransactionDurability = 'strict',
  ): Promise<T | Failure> {
    let transaction: Transaction | undefined;
    try {
      await this.loading;
      const orgId = this.organisation ?? nobody;
      if (orgId === nobody && !stores.every((store) => deviceStores.includes(store))) {
        throw new Error('Nobody is signed in');
      }
      const scope = [...new Set<StoreName>([...stores, 'ledger', 'deleteRecord'])];
      transaction = this.db.transaction(scope, 'readwrite', { durability });
      const draft = new Draft(transaction, orgId);
      const answer = await work(draft);
      await this.dropOrphans(draft);
      // Others hear of it before it is stored, or they would miss it if this window closed in between:
      // the database lets them read only afterwards.
      this.channel.postMessage(noticeOf(draft.changes));
      await transaction.done;
      this.apply(draft.changes);
      return answer;
    } catch (error) {
      try {
        transaction?.abort();
      } catch {
        // It has already ended by itself.
      }
      await transaction?.done.catch(() => undefined);
      // Of a save that the database gave up, it alone knows the reason.
      return { status: 0, error: transaction?.error ?? error };
    }
  }

  /**
   * Deletes everything of an organisation from this device, unless some of it is nowhere else.
   * Answers how many rows the server does not know; with `evenUnsent` they go too.
   */
  async removeOrganisation(orgId: number, evenUnsent = false): Promise<number> {
    const transaction = this.db.transaction(organisationStores, 'readwrite', { durability: 'strict' });
    const stores = await Promise.all(
      organisationStores.map(async (name) => {
        const store = transaction.objectStore(name);
        const rows: Row[] = await (store.indexNames.contains('orgId')
          ? store.index('orgId').getAll(orgId)
          : store.getAll());
        return { name, store, rows: rows.filter((row) => ownerOf(name, row) === orgId) };
      }),
    );
    // What the server refused is nowhere else either.
    const unsent = stores.flatMap(({ name, rows }) => (name === 'unsyncRecords' ? rows : rows.filter(isUnsent))).length;
    if (!unsent || evenUnsent) {
      await Promise.all(stores.flatMap(({ store, rows }) => rows.map((row) => store.delete(row._uuid!))));
      this.channel.postMessage(noticeOf(new Map(stores.map(({ name, rows }) => [name, { put: [], removed: rows }]))));
    }
    await transaction.done;
    return unsent;
  }

  /** A record and its payment may share one voucher; it lives as long as one of them does. */
  private async dropOrphans(draft: Draft): Promise<void> {
    const orphans = draft.orphans;
    if (!orphans.size) return;
    for (const store of entityStores) {
      const change = draft.changes.get(store);
      const overtaken = new Set([...(change?.put ?? []), ...(change?.removed ?? [])].map((row) => row._uuid));
      const bears = (row: Row) => row['ledgerEntity'] && orphans.delete(row['ledgerEntity'].uniqueKeyLedger);
      for (const row of this.rows(store)) if (!overtaken.has(row._uuid)) bears(row);
      change?.put.forEach(bears);
    }
    for (const key of orphans) {
      const voucher = await draft.find('ledger', key);
      if (voucher) await draft.drop('ledger', voucher);
    }
  }

  /** Another window has written: read what it changed. */
  private async follow(notice: Notice): Promise<void> {
    // What is still being read may be older than the change.
    await this.loading;
    if (!notice.length || this.closed) return;
    // One transaction, or a row that is saved here meanwhile would be followed by its older self.
    const transaction = this.db.transaction(notice.map(({ store }) => store));
    const reading = notice.map(({ store, uuids }) =>
      Promise.all(uuids.map((uuid) => transaction.objectStore(store).get(uuid) as Promise<Row | undefined>)),
    );
    const found = await Promise.all(reading);
    const changes: Changes = new Map();
    for (const [place, { store, uuids }] of notice.entries()) {
      const gone = uuids.filter((_, index) => !found[place][index]).map((uuid) => this.stores.get(store)!.get(uuid));
      changes.set(store, {
        put: found[place].filter((row) => row !== undefined),
        removed: gone.filter((row) => row !== undefined),
      });
    }
    this.apply(changes);
  }

  private apply(changes: Changes): void {
    for (const [store, change] of changes) {
      const rows = this.stores.get(store)!;
      change.put = change.put.filter((row) => this.isOurs(store, row)).map((row) => freeze(readable(store, row)));
      for (const row of change.put) rows.put(row);
      for (const row of change.removed) rows.remove(row._uuid!);
    }
    for (const listener of this.listeners) {
      try {
        listener(changes);
      } catch (error) {
        // The rows are stored, whatever comes of showing them.
        console.error(error);
      }
    }
  }
}

function storesOf(lists: object, entityOf: (list: string) => { store: StoreName } | undefined): StoreName[] {
  return Object.keys(lists).flatMap((list) => entityOf(list)?.store ?? []);
}

const noticeOf = (changes: Changes): Notice =>
  [...changes].map(([store, { put, removed }]) => ({ store, uuids: [...put, ...removed].map((row) => row._uuid!) }));
