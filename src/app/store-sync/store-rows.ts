import type { Row } from './database.ts';

/** One store's rows in memory, found by their local number, by their global key, or by another field. */
export class StoreRows {
  private readonly rows = new Map<number, Row>();
  private readonly key: string | null;
  /** By field; each is made when somebody first looks for a row by it. */
  private readonly indexes = new Map<string, Map<string, Row>>();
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

  find(value: string, field = this.key): Row | undefined {
    if (!field) return undefined;
    let index = this.indexes.get(field);
    if (!index) {
      index = new Map();
      for (const row of this.rows.values()) index.set(String(row[field]), row);
      this.indexes.set(field, index);
    }
    return index.get(value);
  }

  put(row: Row): void {
    this.forget(this.rows.get(row._uuid!));
    this.rows.set(row._uuid!, row);
    for (const [field, index] of this.indexes) index.set(String(row[field]), row);
    this.snapshot = null;
  }

  remove(uuid: number): Row | undefined {
    const row = this.rows.get(uuid);
    if (!row) return undefined;
    this.rows.delete(uuid);
    this.forget(row);
    this.snapshot = null;
    return row;
  }

  private forget(row: Row | undefined): void {
    if (!row) return;
    for (const [field, index] of this.indexes) {
      const value = String(row[field]);
      // Another row may have taken the value over.
      if (index.get(value) === row) index.delete(value);
    }
  }
}
