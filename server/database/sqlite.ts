import { mkdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync, type StatementSync } from 'node:sqlite';
import { setImmediate } from 'node:timers/promises';
import type { Database, Transaction, Value } from './database.ts';
import { schema } from './schema.ts';

/** In milliseconds: the first of those who are stored together waits so long for the others. */
const longestWait = 10;

interface Waiting {
  work: () => Promise<unknown>;
  resolve(answer: unknown): void;
  reject(error: unknown): void;
}

/**
 * After a crash, changes are left in a file of their own, which fits no other database, such as a restored backup. This
 * connection only reads, so that they stay there and the next start finds the damage, too.
 */
function checkFile(file: string): void {
  const connection = new DatabaseSync(file, { readOnly: true });
  // The check jumps around in the file. Mapped into memory, it is read ten times as fast from a disk.
  connection.exec('PRAGMA mmap_size = 0x7fff0000');
  const { integrity_check: result } = connection.prepare('PRAGMA integrity_check(1)').get()!;
  connection.close();
  if (result !== 'ok') throw Object.assign(new Error(`database disk image is malformed: ${result}`), { errcode: 11 });
}

/**
 * A file, in write-ahead mode, for one process. Transactions run one after another. To reach the disk takes longer than
 * most of them: those that wait at the same time go there together, and are answered when they have arrived.
 */
export class Sqlite implements Database {
  private readonly connection: DatabaseSync;
  private readonly statements = new Map<string, StatementSync>();
  private readonly waiting: Waiting[] = [];
  private working: Promise<void> | null = null;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const file = join(folder, 'quirewell.db');
    if (statSync(`${file}-wal`, { throwIfNoEntry: false })?.size) checkFile(file);
    this.connection = new DatabaseSync(file);
    this.connection.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA busy_timeout = 5000');
    this.upgrade();
  }

  transaction = <T>(work: (transaction: Transaction) => Promise<T>): Promise<T> =>
    this.next(() => work(this.operations));
  one = <R>(sql: string, ...values: Value[]) => this.next(() => this.operations.one<R>(sql, ...values));
  all = <R>(sql: string, ...values: Value[]) => this.next(() => this.operations.all<R>(sql, ...values));
  run = (sql: string, ...values: Value[]) => this.next(() => this.operations.run(sql, ...values));

  private next<T>(work: () => Promise<T>): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      this.waiting.push({ work, resolve: resolve as Waiting['resolve'], reject });
      this.working ??= this.workThrough();
    });
  }

  private async workThrough(): Promise<void> {
    while (this.waiting.length) {
      // Whoever comes in the same moment comes along.
      await setImmediate();
      const begun: Waiting[] = [];
      try {
        for (const answer of await this.together(begun)) answer();
      } catch (error) {
        // Who comes after the end finds it closed.
        if (this.connection.isOpen && this.connection.isTransaction) this.connection.exec('ROLLBACK');
        // Where nobody could begin, nobody can be served.
        for (const { reject } of begun.length ? begun : this.waiting.splice(0)) reject(error);
      }
    }
    this.working = null;
  }

  private async together(begun: Waiting[]): Promise<(() => void)[]> {
    const answers: (() => void)[] = [];
    const since = performance.now();
    this.connection.exec('BEGIN IMMEDIATE');
    while (this.waiting.length && performance.now() - since < longestWait) {
      const next = this.waiting.shift()!;
      begun.push(next);
      answers.push(await this.attempt(next));
    }
    this.connection.exec('COMMIT');
    return answers;
  }

  /** What fails is undone, and nothing else. */
  private async attempt({ work, resolve, reject }: Waiting): Promise<() => void> {
    this.connection.exec('SAVEPOINT attempt');
    try {
      const answer = await work();
      this.connection.exec('RELEASE attempt');
      return () => resolve(answer);
    } catch (error) {
      // A full disk ends them all.
      if (!this.connection.isTransaction) throw error;
      this.connection.exec('ROLLBACK TO attempt; RELEASE attempt');
      return () => reject(error);
    }
  }

  async close(): Promise<void> {
    await this.working;
    this.connection.close();
  }

  private readonly operations: Transaction = {
    one: async <R>(sql: string, ...values: Value[]) => this.prepared(sql).get(...values) as R | undefined,
    all: async <R>(sql: string, ...values: Value[]) => this.prepared(sql).all(...values) as R[],
    run: async (sql, ...values) => void this.prepared(sql).run(...values),
  };

  private prepared(sql: string): StatementSync {
    let statement = this.statements.get(sql);
    if (!statement) this.statements.set(sql, (statement = this.connection.prepare(sql)));
    return statement;
  }

  /** Takes every step of the schema that this database has not seen, each whole or not at all. */
  private upgrade(): void {
    const { user_version: version } = this.connection.prepare('PRAGMA user_version').get() as { user_version: number };
    if (version > schema.length) throw new Error('The data were written by a newer version of the server.');
    for (let step = version; step < schema.length; step++) {
      this.connection.exec(`BEGIN IMMEDIATE; ${schema[step]}; PRAGMA user_version = ${step + 1}; COMMIT`);
    }
  }
}
