import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';
import { entityOfStore, keyColumn, storeNames, type StoreName } from '../../protocol/entities.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { readJson } from '../core/json-text.ts';
import { readable } from '../records/row-shapes.ts';

/** What belongs to the device and not to an organisation lies elsewhere; vouchers lie in their records. */
const elsewhere: readonly StoreName[] = ['user', 'userAccounts', 'ledger'];
export const fileStores = storeNames.filter((store) => !elsewhere.includes(store));

/** By which a row is told from the others of its store; a settings store has only one. */
export const keyOf = (store: StoreName, row: Row): string => String(row[keyColumn(store) ?? ''] ?? '');

const codeOf = (error: unknown): number => (error as { errcode?: number }).errcode ?? 0;
/** There is no room left to write; what is written can still be read. */
export const isDiskFull = (error: unknown): boolean => (codeOf(error) & 255) === 13;
/** Another program works with it. */
export const isBusy = (error: unknown): boolean => (codeOf(error) & 255) === 5;
/** The file may not be written, or the folder around it. */
export const isClosed = (error: unknown): boolean => [3, 8, 14].includes(codeOf(error) & 255);
/** What lies on the disk is no book any more, or not all of it. */
export const isDamaged = (error: unknown): boolean => [11, 26].includes(codeOf(error) & 255);

const tables = fileStores
  .map(
    (store) => `
  CREATE TABLE IF NOT EXISTS ${store} (
    _uuid INTEGER PRIMARY KEY, key TEXT NOT NULL UNIQUE, number TEXT, unsent INTEGER NOT NULL, record TEXT NOT NULL,
    -- Of what was changed here: the server's record as it was before.
    base TEXT
  ) STRICT;
  CREATE INDEX IF NOT EXISTS ${store}_unsent ON ${store} (unsent) WHERE unsent;
  CREATE INDEX IF NOT EXISTS ${store}_number ON ${store} (number) WHERE number IS NOT NULL;`,
  )
  .join('').concat(`
  -- Counts whose day has changed elsewhere, until all of that has come.
  CREATE TABLE IF NOT EXISTS overtaken (key TEXT PRIMARY KEY) STRICT, WITHOUT ROWID;`);

/** The database takes more than it can give back, and sums are larger than their parts. */
const largest = 1e15;

/** In milliseconds, for another process that writes. */
const patience = 5000;

/** A row as it lies in the file, with its number there. */
export interface Stored {
  uuid: number;
  row: Row;
  /** Only its key is known: its text is damaged. */
  isBroken?: boolean;
}

/** A broken record is named in the log, and keeps nobody from the others. */
function parsed(store: StoreName, text: unknown): Row[] {
  try {
    return [readable(store, JSON.parse(text as string))];
  } catch (error) {
    console.error(`A record of ${store} cannot be read:`, error);
    return [];
  }
}

/** An organisation's file: a table for each kind of record, which holds the records as JSON text. */
export class BooksFile {
  readonly path: string;
  /** Called whenever something is met that cannot be read any more. */
  onDamage: () => void = () => undefined;
  private readonly connection: DatabaseSync;
  private readonly statements = new Map<string, StatementSync>();

  constructor(path: string, { readOnly = false } = {}) {
    this.path = path;
    this.connection = new DatabaseSync(path, { readOnly, timeout: patience });
    try {
      if (readOnly) return;
      this.exec('PRAGMA page_size = 8192; PRAGMA journal_mode = WAL');
      // Pages that a part of a transaction may bring back wait in memory, and not in a file of their own.
      this.exec('PRAGMA temp_store = MEMORY');
      this.exec(`BEGIN; ${tables} CREATE TABLE IF NOT EXISTS answer (
        place INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, text TEXT NOT NULL
      ) STRICT;
      -- Records as they were sent, whose answers have not come.
      CREATE TABLE IF NOT EXISTS sent (
        store TEXT NOT NULL, key TEXT NOT NULL, text TEXT NOT NULL, PRIMARY KEY (store, key)
      ) STRICT, WITHOUT ROWID; COMMIT`);
    } catch (error) {
      this.connection.close();
      throw error;
    }
  }

  get isOpen(): boolean {
    return this.connection.isOpen;
  }

  close(): void {
    this.connection.close();
  }

  /**
   * Changes lie beside the file first. From now on they are in it, for whoever copies it. Nobody is waited for: answers
   * whether everything is there, which a reader can prevent.
   */
  gather(): boolean {
    this.exec('PRAGMA busy_timeout = 0');
    try {
      return this.one('PRAGMA wal_checkpoint(TRUNCATE)')![0] === 0;
    } finally {
      this.exec(`PRAGMA busy_timeout = ${patience}`);
    }
  }

  exec(sql: string): void {
    this.watch(() => this.connection.exec(sql));
  }

  all(sql: string, ...values: SQLInputValue[]): SQLInputValue[][] {
    return this.watch(() => this.prepared(sql).all(...values)) as unknown as SQLInputValue[][];
  }

  one(sql: string, ...values: SQLInputValue[]): SQLInputValue[] | undefined {
    return this.watch(() => this.prepared(sql).get(...values)) as unknown as SQLInputValue[] | undefined;
  }

  /** Row by row, so that only one is in memory at a time. */
  *each(sql: string, ...values: SQLInputValue[]): Iterable<SQLInputValue[]> {
    const rows = this.watch(() => this.prepared(sql).iterate(...values)) as unknown as Iterator<SQLInputValue[]>;
    try {
      for (let next = this.watch(() => rows.next()); !next.done; next = this.watch(() => rows.next())) yield next.value;
    } finally {
      // Whoever stops early would go on reading the books as they are now.
      rows.return?.();
    }
  }

  run(sql: string, ...values: SQLInputValue[]): number {
    if (values.some((value) => typeof value === 'number' && Math.abs(value) > largest)) {
      throw new RangeError('A figure is too large for the books');
    }
    return Number(this.watch(() => this.prepared(sql).run(...values)).lastInsertRowid);
  }

  private watch<Answer>(work: () => Answer): Answer {
    try {
      return work();
    } catch (error) {
      if (isDamaged(error)) this.onDamage();
      throw error;
    }
  }

  begin({ outlivesPowerCut = true } = {}): void {
    this.exec(`PRAGMA synchronous = ${outlivesPowerCut ? 'FULL' : 'NORMAL'}; BEGIN IMMEDIATE`);
  }

  commit(): void {
    this.exec('COMMIT');
  }

  /** Nothing when the changes are on the disk, or when the database has given up by itself, as it does on a full one. */
  rollback(): void {
    if (this.connection.isTransaction) this.exec('ROLLBACK');
  }

  /** All that `work` changes is on the disk when this returns, or nothing of it ever is. */
  transaction<T>(work: () => T, options?: { outlivesPowerCut: boolean }): T {
    this.begin(options);
    try {
      const answer = work();
      this.commit();
      return answer;
    } finally {
      this.rollback();
    }
  }

  /** Whatever is saved meanwhile, `work` reads the books as they are now. */
  atOnce<T>(work: () => T): T {
    this.exec('BEGIN');
    try {
      return work();
    } finally {
      this.rollback();
    }
  }

  /** A part of a transaction that may fail alone: nothing of it is left then. Answers whether it could be done. */
  attempt(work: () => void): boolean {
    this.run('SAVEPOINT attempt');
    try {
      work();
    } catch (error) {
      if (isDiskFull(error) || isDamaged(error)) throw error;
      console.error(error);
      this.exec('ROLLBACK TO attempt; RELEASE attempt');
      return false;
    }
    this.run('RELEASE attempt');
    return true;
  }

  find(store: StoreName, key: string): Stored | undefined {
    // Where others name a record, anything may stand.
    if (typeof key !== 'string') return undefined;
    const found = this.one(`SELECT _uuid, record FROM ${store} WHERE key = ?`, key);
    const [row] = found ? parsed(store, found[1]) : [];
    return found && { uuid: found[0] as number, row: row ?? { [keyColumn(store) ?? '']: key }, isBroken: !row };
  }

  /** All rows, in the order in which they came. */
  rows(store: StoreName): Row[] {
    return this.rowsBy(store, '1');
  }

  /** The same one by one, in any order. */
  *eachRow(store: StoreName): Iterable<Row> {
    for (const [text] of this.each(`SELECT record FROM ${store}`)) yield* parsed(store, text);
  }

  /** The same in parts, for whoever lets others read between: as long as rows are read, the books stay as they are. */
  *parts(store: StoreName): Iterable<Iterable<Row>> {
    const sql = `SELECT _uuid, record FROM ${store} WHERE _uuid > ? ORDER BY _uuid LIMIT 500`;
    const seen = { last: 0, count: 0 };
    do {
      seen.count = 0;
      yield this.partAfter(store, sql, seen);
    } while (seen.count);
  }

  private *partAfter(store: StoreName, sql: string, seen: { last: number; count: number }): Iterable<Row> {
    for (const [uuid, text] of this.each(sql, seen.last)) {
      seen.last = uuid as number;
      seen.count++;
      yield* parsed(store, text);
    }
  }

  rowsBy(store: StoreName, condition: string, ...values: SQLInputValue[]): Row[] {
    const found = this.all(`SELECT record FROM ${store} WHERE ${condition} ORDER BY _uuid`, ...values);
    return found.flatMap(([text]) => parsed(store, text));
  }

  /** The record's text is kept as it was written; `before` is the row that it replaces. */
  put(store: StoreName, row: Row, before: Stored | undefined): number {
    const number = row[entityOfStore(store)?.number ?? ''] ?? null;
    const values = [number && String(number), isUnsent(row) ? 1 : 0, JSON.stringify(row)];
    if (!before) {
      return this.run(
        `INSERT INTO ${store} (key, number, unsent, record) VALUES (?, ?, ?, ?)`,
        keyOf(store, row),
        ...values,
      );
    }
    this.run(
      `UPDATE ${store} SET number = ?1, base = iif(unsent, base, iif(?2, record, NULL)), unsent = ?2, record = ?3
       WHERE _uuid = ?4`,
      ...values,
      before.uuid,
    );
    return before.uuid;
  }

  /** The server's record from which an edit was made; the edit may have been sent since. */
  baseOf(store: StoreName, key: string): Row | undefined {
    const text = this.one(`SELECT base FROM ${store} WHERE key = ?`, key)?.[0] as string | null | undefined;
    // It may be a damaged one that was replaced.
    return readJson<Row>(text) ?? undefined;
  }

  setBase(store: StoreName, key: string, row: Row): void {
    this.run(`UPDATE ${store} SET base = ? WHERE key = ?`, JSON.stringify(row), key);
  }

  remove(store: StoreName, uuid: number): void {
    this.run(`DELETE FROM ${store} WHERE _uuid = ?`, uuid);
  }

  private prepared(sql: string): StatementSync {
    let statement = this.statements.get(sql);
    if (!statement) {
      this.statements.set(sql, (statement = this.connection.prepare(sql)));
      statement.setReturnArrays(true);
    }
    return statement;
  }
}
