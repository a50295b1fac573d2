import { entities, keyColumn, type SingletonStore, type StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { bearsCopy, entriesOf, linkedCents, worthOf } from './facts.ts';
import type { HeldRecord, PostedOn, ReadableBooks } from './office.ts';
import { keysNamedBy, thingsNamedBy } from './references.ts';

export type HeldRows = Partial<Record<StoreName, readonly Row[]>>;

/** A few rows that answer like whole books: those around one document, for example. */
export class HeldBooks implements ReadableBooks {
  readonly orgId: number | null;
  private readonly held: HeldRows;
  /** By store, the rows that name each record; made when somebody asks for them. */
  private readonly byNamed = new Map<StoreName, Map<string, Row[]>>();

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
    let named = this.byNamed.get(store);
    if (!named) {
      this.byNamed.set(store, (named = new Map()));
      for (const row of this.rows(store)) {
        for (const other of keysNamedBy(store, row)) {
          const rows = named.get(other);
          if (rows) rows.push(row);
          else named.set(other, [row]);
        }
      }
    }
    return named.get(key) ?? [];
  }

  postedOn(account: string): PostedOn[] {
    return entities.flatMap(({ store, key }) =>
      this.rows(store)
        .filter((row) => !bearsCopy(store, row))
        .flatMap((row) => entriesOf(row).map((entry) => ({ ...entry, record: row[key] as string })))
        .filter((entry) => entry.account === account),
    );
  }

  holding(key: string): HeldRecord[] {
    return entities.flatMap(({ store }) =>
      this.rows(store)
        .filter((row) => thingsNamedBy(store, row).has(key))
        .map((row) => ({ store, row })),
    );
  }

  unsettled(store: StoreName, party: string): readonly Row[] {
    const column = keyColumn(store)!;
    return this.rows(store).filter((row) => {
      const worth = worthOf(store, row);
      if (worth?.party !== party) return false;
      const links = this.naming('paymentLink', row[column]);
      return links.reduce((rest, link) => rest - linkedCents('paymentLink', link), worth.cents) > 0;
    });
  }
}
