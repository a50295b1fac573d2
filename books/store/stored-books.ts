import {
  entities,
  entityOfIdList,
  entityOfList,
  singletonStores,
  type EntityStore,
  type SingletonStore,
  type StoreName,
} from '../../protocol/entities.ts';
import { isKept, keptStores } from '../../protocol/books.ts';
import type { KeyLists, RecordLists, Row } from '../../protocol/rows.ts';
import { KeptRows } from '../core/kept-rows.ts';
import {
  furthest,
  goOnFrom,
  numberedBy,
  NumberTaker,
  reachedBy,
  reachedIn,
  readNumbering,
  type Series,
} from '../core/settings/numbering.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { bearsCopy } from '../records/facts.ts';
import { Refused } from '../records/money/voucher.ts';
import type { HeldRecord, ReadableBooks } from '../records/office.ts';
import type { PostedLine } from '../records/source.ts';
import { readable, rewritten } from '../records/row-shapes.ts';
import { keepCounts } from './counts-in-step.ts';
import { Draft, type Changes } from './draft.ts';
import { Facts } from './facts.ts';
import { BooksFile, keyOf } from './file.ts';

/** Status 200 with what is stored now, under the names of the lists; or 0, and nothing has changed. */
export type SaveResult = { status: 200; data: Record<string, Row[]> } | Failure;
export interface Failure {
  status: 0;
  error: unknown;
}

export interface UnsentRecord {
  key: string;
  /** In characters. */
  size: number;
  /** Whether the server knows the record as it was before. */
  isEdit: boolean;
  /** By this device's clock. */
  savedAt: number;
}

const sentStores: readonly StoreName[] = [...entities.map(({ store }) => store), ...singletonStores, 'deleteRecord'];

/** In milliseconds without a change. */
const quiet = 1000;

/** More saves are never on their way at once. */
const answersKept = 20;

export type ChangeListener = (changes: Changes, touched: ReadonlySet<string>) => void;

/** An organisation's books. Everything that is stored or deleted goes through here, in one transaction each. */
export class StoredBooks implements ReadableBooks {
  readonly orgId: number;
  readonly facts: Facts;
  private readonly file: BooksFile;
  private readonly kept: ReadonlyMap<StoreName, KeptRows>;
  private readonly listeners = new Set<ChangeListener>();
  private toGather: ReturnType<typeof setTimeout> | undefined;

  /** Opens the file at `path`, or begins one there. */
  constructor(path: string, orgId: number) {
    this.orgId = orgId;
    this.file = new BooksFile(path);
    try {
      this.facts = new Facts(this.file);
      if (this.facts.isOutdated()) this.facts.makeAnew();
      this.kept = new Map(
        keptStores.map((store) => [store, new KeptRows(this.file.rows(store), (row) => keyOf(store, row))]),
      );
    } catch (error) {
      // Whoever puts a damaged file aside has to rename it, which Windows does with none that is open.
      this.file.close();
      throw error;
    }
  }

  get path(): string {
    return this.file.path;
  }

  set onDamage(listener: () => void) {
    this.file.onDamage = listener;
  }

  close(): void {
    // Whoever still reads the file closes it last, and leaves everything where it is.
    this.gather();
    clearTimeout(this.toGather);
    this.listeners.clear();
    this.file.close();
  }

  /** All rows of a store. They are never changed in place: whoever edits makes a copy. */
  rows(store: StoreName): readonly Row[] {
    return this.kept.get(store)?.list() ?? this.file.rows(store);
  }

  row(store: StoreName, key: string): Row | undefined {
    return isKept(store) ? this.kept.get(store)!.find(key) : this.file.find(store, key)?.row;
  }

  /** The notes of the records that were deleted from a store. Those of earlier versions don't say what was deleted. */
  deletedFrom(store: EntityStore): Row[] {
    const condition = `iif(json_valid(record), record ->> 'entityType', '') = ?`;
    return this.file.rowsBy('deleteRecord', condition, store).filter((note) => note['record']);
  }

  singleton(store: SingletonStore | 'syncState'): Row | undefined {
    return this.row(store, '');
  }

  naming(store: StoreName, key: string): readonly Row[] {
    return this.facts.links.naming(store, key);
  }

  unsettled(store: StoreName, party: string): readonly Row[] {
    return this.facts.links.unsettled(store, party);
  }

  postedOn = (account: string): PostedLine[] => this.facts.sums.postedOn(account);

  holding = (key: string, most?: number): HeldRecord[] => this.facts.links.holding(key, most);

  /** All readable records of a store as they lie in the file, some at a time, so that saves may go between. */
  *texts(store: StoreName): Generator<string[]> {
    const sql = `SELECT _uuid, record FROM ${store} WHERE _uuid > ? AND json_valid(record) ORDER BY _uuid LIMIT 100`;
    for (let part = this.file.all(sql, 0); part.length; part = this.file.all(sql, part.at(-1)![0])) {
      yield part.map(([, text]) => text as string);
    }
  }

  /** What was made or changed here and the server does not know. A text that is damaged can never be sent. */
  unsent(store: StoreName): UnsentRecord[] {
    // Left to itself, SQLite would go through all records to have them in their order.
    const sql = `SELECT key, octet_length(record), base IS NOT NULL, json_extract(record, '$.device_modified_on')
      FROM ${store} INDEXED BY ${store}_unsent WHERE unsent AND json_valid(record) ORDER BY _uuid`;
    const found = this.file.all(sql) as [string, number, number, unknown][];
    return found.map(([key, size, isEdit, savedAt]) => ({
      key,
      size,
      isEdit: isEdit === 1,
      savedAt: Number(savedAt) || 0,
    }));
  }

  /** The server's record from which an unsent one was made. */
  baseOf(store: StoreName, key: string): Row | undefined {
    const base = this.file.baseOf(store, key);
    return base && readable(store, base);
  }

  /** When the server's version changed that is here; nothing for records that are not. */
  levelOf(store: StoreName, key: string): number | undefined {
    const sql = `SELECT json_extract(record, '$.serverUpdatedTime') FROM ${store} WHERE key = ? AND json_valid(record)`;
    return this.file.one(sql, key)?.[0] as number | undefined;
  }

  /** The same of all that have not been changed here since, some at a time. */
  *levels(store: StoreName): Generator<[key: string, changed: number][]> {
    const sql = `SELECT key, iif(json_valid(record), json_extract(record, '$.serverUpdatedTime'), 0), _uuid FROM ${store}
      WHERE _uuid > ? AND NOT unsent ORDER BY _uuid LIMIT 1000`;
    for (let part = this.file.all(sql, 0); part.length; part = this.file.all(sql, part.at(-1)![2])) {
      yield part.map(([key, changed]) => [key as string, changed as number]);
    }
  }

  /** Records, and unless only some stores are asked for also deletions and settings. */
  countUnsent(stores: readonly StoreName[] = sentStores): number {
    const counts = stores.map((store) => `(SELECT count(*) FROM ${store} WHERE unsent)`);
    return this.file.one(`SELECT ${counts.join(' + ')}`)![0] as number;
  }

  has(store: StoreName): boolean {
    return this.file.one(`SELECT 1 FROM ${store} LIMIT 1`) !== undefined;
  }

  /** Hears of every change once, after it is stored. Answers how to stop listening. */
  onChange(listener: ChangeListener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  isGiven(series: Series, number: string): boolean {
    const { store, number: field } = numberedBy(series);
    return !!field && this.file.one(`SELECT 1 FROM ${store} WHERE number = ?`, number) !== undefined;
  }

  /** The records that bear a number. */
  numbered = (store: EntityStore, number: string): readonly Row[] => this.file.rowsBy(store, 'number = ?', number);

  /** Whether a save would take numbers. */
  takesNumbers(lists: (numbers: NumberTaker) => RecordLists): boolean {
    const numbers = this.numberTaker(this.singleton('transactionNo'));
    lists(numbers);
    return numbers.advanced;
  }

  /** The next numbers of a series, as saves will take them. */
  nextNumbers(series: Series, count: number): string[] {
    const numbers = this.numberTaker(this.singleton('transactionNo'));
    return Array.from({ length: count }, () => numbers.take(series));
  }

  /**
   * Saves all lists with their vouchers and deletes what goes with them, whole or not at all.
   * A function receives the number series, from which it takes numbers in the same transaction. Under `id` the answer
   * is kept for whoever has to ask again. `finish` sees what is stored by then.
   */
  storeMultipleDataToDB(
    lists: RecordLists | ((numbers: NumberTaker) => RecordLists),
    remove: KeyLists = {},
    id?: string,
    finish?: (draft: Draft) => void,
    hear: (share: number) => void = () => undefined,
  ): SaveResult {
    return this.attempt((draft) => {
      const records = typeof lists === 'function' ? this.takeNumbers(draft, lists) : lists;
      if (typeof lists === 'function') this.checkNumbers(records, remove);
      const known = Object.entries(records).filter(([list, rows]) => rows?.length && entityOfList(list));
      const count = sumOf(known, ([, rows]) => rows!.length);
      let done = 0;
      const stored = draft.upsert(
        known.map(([list, rows]) => {
          const { store } = entityOfList(list)!;
          const written = (row: Row) => draft.textOf(store, keyOf(store, row));
          return [store, rows!.map((row) => rewritten(store, row, written(row)))];
        }),
        () => {
          if (++done % 250 === 0) hear(done / count);
          return true;
        },
      );
      removeKeys(draft, remove);
      finish?.(draft);
      const data = Object.fromEntries(known.map(([list], place) => [list, stored[place]]));
      if (id) {
        const place = this.file.run('INSERT INTO answer (id, text) VALUES (?, ?)', id, JSON.stringify(data));
        this.file.run('DELETE FROM answer WHERE place <= ?', place - answersKept);
      }
      return { status: 200, data };
    });
  }

  /** What was stored under an id, if that has happened. */
  answerTo(id: string): SaveResult | undefined {
    const text = this.file.one('SELECT text FROM answer WHERE id = ?', id)?.[0] as string | undefined;
    return text === undefined ? undefined : { status: 200, data: JSON.parse(text) };
  }

  /** Deletes records with their vouchers and notes each deletion for the server. */
  deleteMultipleDataToDB(keys: KeyLists): { status: 200 } | Failure {
    return this.attempt((draft) => {
      removeKeys(draft, keys);
      return { status: 200 };
    });
  }

  /** The same as `write`, but a failure is an answer like any other. */
  attempt<Answer extends { status: 200 }>(work: (draft: Draft) => Answer): Answer | Failure {
    try {
      return this.write((draft) => {
        const answer = work(draft);
        keepCounts(draft, this.facts);
        return answer;
      });
    } catch (error) {
      return { status: 0, error };
    }
  }

  /** After a complete run with the server. Answers whether any count has followed what others have sent of its day. */
  keepOvertakenCounts(): boolean {
    const keys = this.file.all('SELECT key FROM overtaken');
    if (!keys.length) return false;
    return this.write((draft) => {
      for (const [key] of keys) draft.counts.add(key as string);
      this.file.run('DELETE FROM overtaken');
      return keepCounts(draft, this.facts);
    });
  }

  /**
   * One transaction, then the notice to whoever shows what has changed. What the server has answered need not outlive
   * a power cut, because it would be answered again.
   */
  write<Answer>(work: (draft: Draft) => Answer, options?: { outlivesPowerCut: boolean }): Answer {
    const draft = new Draft(this.file, this.facts, this.orgId);
    let answer: Answer;
    try {
      answer = this.file.transaction(() => {
        const done = work(draft);
        this.noteOvertaken(draft);
        return done;
      }, options);
    } catch (error) {
      this.facts.reset();
      throw error;
    }
    this.gatherSoon();
    if (draft.changes.size) this.tell(draft);
    return answer;
  }

  private noteOvertaken({ counts }: Draft): void {
    // Books that are fetched for the first time come as they are.
    if (!counts.size || this.singleton('syncState')?.['serverTime'] === undefined) return;
    for (const key of counts) this.file.run('INSERT OR IGNORE INTO overtaken VALUES (?)', key);
  }

  /** Closes what is over while others save. Answers whether the books are open still. */
  async closeYears(): Promise<boolean> {
    await this.facts.closeYears();
    const { isOpen } = this.file;
    if (isOpen) this.gatherSoon();
    return isOpen;
  }

  private gatherSoon(): void {
    clearTimeout(this.toGather);
    this.toGather = setTimeout(() => this.gather(), quiet);
    this.toGather.unref();
  }

  /** A person who copies the file finds everything in it, whether the program runs or not. */
  private gather(): void {
    try {
      if (!this.file.gather()) this.gatherSoon();
    } catch (error) {
      console.error(error); // Without room it waits beside the file.
    }
  }

  private tell({ changes, touched }: Draft): void {
    for (const [store, { put, removed }] of changes) {
      this.kept.get(store)?.apply(
        put,
        removed.map((row) => keyOf(store, row)),
      );
    }
    for (const listener of this.listeners) {
      try {
        listener(changes, touched);
      } catch (error) {
        // The rows are stored, whatever comes of showing them.
        console.error(error);
      }
    }
  }

  private takeNumbers(draft: Draft, build: (numbers: NumberTaker) => RecordLists): RecordLists {
    const row = draft.singleton('transactionNo');
    const reached = reachedIn(row);
    const numbers = this.numberTaker(row, reached);
    const lists = build(numbers);
    if (numbers.advanced) {
      draft.put('transactionNo', {
        pushFlag: 2,
        recordVersion: 0,
        serverUpdatedTime: 0,
        ...row,
        orgId: String(this.orgId),
        formatNameSettings: JSON.stringify(numbers.formatNameSettings),
        reached: furthest(reached, reachedBy(numbers.formatNameSettings, reached)),
        syncFlag: 1,
        deviceModifiedDate: Date.now(),
      });
    }
    return lists;
  }

  /** A number that somebody has typed may be on another record by now. What had it before keeps it. */
  private checkNumbers(lists: RecordLists, remove: KeyLists): void {
    for (const [list, rows = []] of Object.entries(lists)) {
      const { store, key, number: field, entityId } = entityOfList(list) ?? {};
      const given = new Set<string>();
      for (const row of field ? rows : []) {
        const number = row[field!];
        // Payments that belong to a record are called like it.
        if (!number || bearsCopy(store!, row)) continue;
        const others = this.file.all(`SELECT key FROM ${store} WHERE number = ? AND key <> ?`, number, row[key!]);
        const isGiven = given.has(number) || others.some(([other]) => !remove[entityId!]?.includes(other as string));
        given.add(number);
        if (isGiven && this.row(store!, row[key!])?.[field!] !== number)
          throw new Refused('NUMBER_IS_GIVEN', { number });
      }
    }
  }

  private numberTaker(row: Row | undefined, reached = reachedIn(row)): NumberTaker {
    const settings = goOnFrom(readNumbering(row?.['formatNameSettings']), reached);
    return new NumberTaker(settings, (series, number) => this.isGiven(series, number));
  }
}

function removeKeys(draft: Draft, keys: KeyLists): void {
  for (const [list, values] of Object.entries(keys)) {
    const entity = entityOfIdList(list);
    if (!entity || !values?.length) continue;
    draft.remove(entity, values, true);
    // The merge that has deleted an account or a product is complete.
    if (['account', 'product'].includes(entity.store)) for (const key of values) draft.drop('merges', key);
  }
}
