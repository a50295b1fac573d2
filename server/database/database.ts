import type { Settings } from '../settings.ts';

export type Value = string | number | null;
export type Row = Record<string, Value>;

/** What a transaction can do. Every engine reads the same SQL. */
export interface Transaction {
  one<R = Row>(sql: string, ...values: Value[]): Promise<R | undefined>;
  all<R = Row>(sql: string, ...values: Value[]): Promise<R[]>;
  run(sql: string, ...values: Value[]): Promise<void>;
}

/** The server's one store. A statement that is not part of a transaction is one by itself. */
export interface Database extends Transaction {
  /**
   * Everything that `work` changes is stored, or nothing when it fails. Those of one organisation run one after another.
   * Inside, wait for nothing but `transaction`, because others wait for the end; and change nothing else, because `work`
   * is done anew when somebody else's came first. One caller never occupies all connections.
   */
  transaction<T>(work: (transaction: Transaction) => Promise<T>, organisation?: number, caller?: string): Promise<T>;
  close(): Promise<void>;
}

/** Where the data lie. */
export type DatabasePlace = Pick<Settings, 'database' | 'dataFolder'>;

/** The database that the settings name, or a file in the server's folder. */
export async function openDatabase({ database, dataFolder }: DatabasePlace): Promise<Database> {
  if (!database) return new (await import('./sqlite.ts')).Sqlite(dataFolder);
  const { Postgres } = await import('./postgres.ts');
  return Postgres.open(database);
}
