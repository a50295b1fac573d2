import { setTimeout } from 'node:timers/promises';
import { Client, DatabaseError, Pool, types, type PoolClient } from 'pg';
import type { Database, Transaction, Value } from './database.ts';
import { diskFull, Refusal, wrongRequest } from '../refusal.ts';
import { schema } from './schema.ts';
import { Turns } from './turns.ts';

for (const type of [types.builtins.INT8, types.builtins.NUMERIC]) types.setTypeParser(type, Number);

/** Somebody else's transaction came first, or made the same table. Who tries again sees what it did. */
const overtaken = ['40001', '40P01', '23505', '42710', '42P07'];
const mostAttempts = 10;

/** As many are served as the database takes on. */
const crowded = '53300';

const connections = 20;

/** In milliseconds. A process that is gone without a word gives its locks back after this time. */
const patience = 30_000;

/** In milliseconds, for the first answer of all. */
const firstPatience = 10_000;

/** Ends the start with what whoever reads it can do about it. Later on the same is told to devices as a short failure. */
async function tryOut(connectionString: string): Promise<void> {
  const line = new Client({ connectionString, connectionTimeoutMillis: firstPatience });
  line.on('error', () => undefined);
  try {
    await line.connect();
  } catch (error) {
    const { code = '', message } = error as NodeJS.ErrnoException;
    if (code === crowded) return;
    // The second is a password that is missing.
    if (code.startsWith('28') || message.startsWith('SASL'))
      throw new Error('the database refuses the user or the password in QUIREWELL_DATABASE.');
    throw new Error(`the database in QUIREWELL_DATABASE cannot be reached: ${message || code}`);
  } finally {
    // One that never answered is not waited for.
    void line.end().catch(() => undefined);
  }
}

/** Whoever asked comes again: what had begun is undone, or known again when it is sent once more. */
function later(error: Error): Refusal {
  console.error(new Date().toISOString(), 'The database does not serve:', error.message);
  return new Refusal(503, 'The server cannot reach its data. Please try again in a few minutes.');
}

/** What an error of the database means for the request. Of classes 23 and 42 the program is to blame. */
function meaningOf(error: unknown): unknown {
  if (!(error instanceof DatabaseError)) return error;
  const code = error.code ?? '';
  if (code.startsWith('22')) return wrongRequest('This cannot be stored.');
  if (code === '53100') return diskFull();
  return /^(23|42)/.test(code) ? error : later(error);
}

/** The line to the database is broken, unless the database says what is wrong. */
const onLine = <T>(answer: Promise<T>): Promise<T> =>
  answer.catch((error: Error) => {
    throw error instanceof DatabaseError ? error : later(error);
  });

/** Replaces what SQLite calls differently: one row for each entry of a JSON list, of texts or of other lists. */
const inOwnWords = (sql: string): string =>
  sql
    .replace('json_each(?) AS asked', 'json_array_elements_text(?) AS asked (value)')
    .replace('json_each(?) AS written', 'json_array_elements(?) AS written (value)');

/** Each statement with a name, by which a connection knows it again, and numbered places for its values. */
const statements = new Map<string, { name: string; text: string }>();
function prepared(sql: string) {
  let statement = statements.get(sql);
  if (!statement) {
    let place = 0;
    statement = { name: `s${statements.size}`, text: inOwnWords(sql).replaceAll('?', () => `$${++place}`) };
    statements.set(sql, statement);
  }
  return statement;
}

function operationsOn(line: Pool | PoolClient): Transaction {
  const ask = async (sql: string, values: Value[]) => (await onLine(line.query({ ...prepared(sql), values }))).rows;
  return {
    one: async (sql, ...values) => (await ask(sql, values))[0],
    all: (sql, ...values) => ask(sql, values),
    run: async (sql, ...values) => void (await ask(sql, values)),
  };
}

/** PostgreSQL, or an engine that speaks its protocol, for any number of processes. */
export class Postgres implements Database {
  private readonly pool: Pool;
  private readonly organisations = new Turns<number>(1);
  private readonly callers = new Turns<string>(connections / 2);

  private constructor(connectionString: string, patience: number) {
    this.pool = new Pool({
      connectionString,
      max: connections,
      keepAlive: true,
      connectionTimeoutMillis: patience,
      statement_timeout: patience,
      idle_in_transaction_session_timeout: patience,
      // Of a database that says nothing any more.
      query_timeout: 1.2 * patience,
    });
    // Whoever uses the line hears of it from their own question.
    this.pool.on('error', () => undefined).on('connect', (line) => line.on('error', () => undefined));
  }

  static async open(address: string): Promise<Postgres> {
    await tryOut(address);
    // A step may take as long as it needs.
    const beginning = new Postgres(address, 0);
    await beginning.upgrade().finally(beginning.close);
    return new Postgres(address, patience);
  }

  /** A transaction that waits for its organisation or its caller occupies no connection meanwhile. */
  transaction<T>(work: (transaction: Transaction) => Promise<T>, organisation?: number, caller?: string): Promise<T> {
    const whole = () => this.persist(() => this.attempt(work, organisation));
    const limited = () => (caller === undefined ? whole() : this.callers.take(caller, whole));
    return organisation === undefined ? limited() : this.organisations.take(organisation, limited);
  }

  one = <R>(sql: string, ...values: Value[]) => this.persist(() => operationsOn(this.pool).one<R>(sql, ...values));
  all = <R>(sql: string, ...values: Value[]) => this.persist(() => operationsOn(this.pool).all<R>(sql, ...values));
  run = (sql: string, ...values: Value[]) => this.persist(() => operationsOn(this.pool).run(sql, ...values));

  close = (): Promise<void> => this.pool.end();

  private async persist<T>(work: () => Promise<T>): Promise<T> {
    const latest = performance.now() + patience;
    for (let attempt = 1; ; attempt++) {
      try {
        return await work();
      } catch (error) {
        const code = error instanceof DatabaseError ? error.code! : '';
        const mayHelp =
          code === crowded ? performance.now() < latest : overtaken.includes(code) && attempt < mostAttempts;
        if (!mayHelp) throw meaningOf(error);
      }
      await setTimeout(Math.random() * Math.min(10 * attempt, 500));
    }
  }

  private async attempt<T>(work: (transaction: Transaction) => Promise<T>, organisation?: number): Promise<T> {
    const line = await onLine(this.pool.connect());
    try {
      // Other processes wait here for their turn.
      const lock =
        organisation === undefined ? '' : `SELECT id FROM organisation WHERE id = ${organisation} FOR UPDATE`;
      await onLine(line.query(`BEGIN; ${lock}`));
      const answer = await work(operationsOn(line));
      const { command } = await onLine(line.query('COMMIT'));
      if (command !== 'COMMIT') throw new Error('A failed transaction was taken for done.');
      line.release();
      return answer;
    } catch (error) {
      // Nobody waits for a line that is broken.
      void line.query('ROLLBACK').then(
        () => line.release(),
        () => line.release(true),
      );
      throw error;
    }
  }

  /** Takes every step of the schema that this database has not seen, each whole, and once. */
  private async upgrade(): Promise<void> {
    await this.run('CREATE TABLE IF NOT EXISTS upgrade (id SMALLINT PRIMARY KEY, steps BIGINT NOT NULL)');
    await this.run('INSERT INTO upgrade (id, steps) VALUES (1, 0) ON CONFLICT (id) DO NOTHING');
    const next = () =>
      this.transaction(async (transaction) => {
        const { steps } = (await transaction.one<{ steps: number }>('SELECT steps FROM upgrade FOR UPDATE'))!;
        if (steps > schema.length) throw new Error('The data were written by a newer version of the server.');
        if (steps === schema.length) return false;
        for (const statement of schema[steps].split(';')) await transaction.run(statement);
        await transaction.run('UPDATE upgrade SET steps = ?', steps + 1);
        return true;
      });
    while (await next());
  }
}
