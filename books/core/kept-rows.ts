import type { Row } from '../../protocol/rows.ts';

/** A store's rows in memory, by their keys. */
export class KeptRows {
  private readonly byKey: Map<string, Row>;
  private readonly keyOf: (row: Row) => string;
  private snapshot: readonly Row[] | null = null;

  constructor(rows: readonly Row[], keyOf: (row: Row) => string) {
    this.keyOf = keyOf;
    this.byKey = new Map(rows.map((row) => [keyOf(row), row]));
  }

  /** The same list until a row changes, so that whoever compares it sees whether one has. */
  list(): readonly Row[] {
    return (this.snapshot ??= [...this.byKey.values()]);
  }

  find(key: string): Row | undefined {
    return this.byKey.get(key);
  }

  apply(put: readonly Row[], removed: readonly string[]): void {
    for (const key of removed) this.byKey.delete(key);
    for (const row of put) this.byKey.set(this.keyOf(row), row);
    this.snapshot = null;
  }
}
