import type { Row } from './database.ts';

/** One store's rows in memory, found by their local number or by their global key. */
export class StoreRows {
  private readonly rows = new Map<number, Row>();
  private readonly key: string | null;
  private keys: Map<string, Row> | null = null;
  private snapshot: readonly Row[] | null = null;

  constructor(key: string | null) {
    this.key = key;
  }

  /** The same list until a row changes, so that whoever compares it sees whether one has. */
  list(): readonly Row[] {
    return (this.snapshot ??= [...this.rows.values()]);
  }

  get(uuid: number): Row | undefined {
    return this.rows.get(uuid);
  }

  find(key: string): Row | undefined {
    if (!this.key) return undefined;
    if (!this.keys) {
      this.keys = new Map();
      for (const row of this.rows.values()) this.keys.set(String(row[this.key]), row);
    }
    return this.keys.get(key);
  }

  put(row: Row): void {
    this.rows.set(row._uuid!, row);
    if (this.key) this.keys?.set(String(row[this.key]), row);
    this.snapshot = null;
  }

  remove(uuid: number): Row | undefined {
    const row = this.rows.get(uuid);
    if (!row) return undefined;
    this.rows.delete(uuid);
    const key = this.key && String(row[this.key]);
    // Another row may have taken the key over.
    if (key && this.keys?.get(key) === row) this.keys.delete(key);
    this.snapshot = null;
    return row;
  }
}
