import { keyColumn, type SingletonStore, type StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { settledBy, worthOf } from './facts.ts';
import type { ReadableBooks } from './office.ts';
import { keysNamedBy } from './references.ts';

export type HeldRows = Partial<Record<StoreName, readonly Row[]>>;

/** A few rows that answer like whole books: those around one document, for example. */
export class HeldBooks implements ReadableBooks {
  readonly orgId: number | null;
  private readonly held: HeldRows;

  constructor(orgId: number | null, held: HeldRows) {
    this.orgId = orgId;
    this.held = held;
  }

  rows(store: StoreName): readonly Row[] {
    return this.held[store] ?? [];
  }

  row(store: StoreName, key: string): Row | undefined {
    const column = keyColumn(store)!;
    return this.rows(store).find((row) => row[column] === key);
  }

  singleton(store: SingletonStore): Row | undefined {
    return this.rows(store).at(-1);
  }

  naming(store: StoreName, key: string): readonly Row[] {
    return this.rows(store).filter((row) => keysNamedBy(store, row).includes(key));
  }

  unsettled(store: StoreName, party: string): readonly Row[] {
    const column = keyColumn(store)!;
    return this.rows(store).filter((row) => {
      const worth = worthOf(store, row);
      if (worth?.party !== party) return false;
      const links = this.naming('paymentLink', row[column]);
      return links.reduce((rest, link) => rest - settledBy('paymentLink', link), worth.cents) > 0;
    });
  }
}
