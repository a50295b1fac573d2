import type { IDBPTransaction } from 'idb';
import { keyColumn, type Entity, type SingletonStore, type StoreName } from '../../../protocol/entities.ts';
import { ownerOf, type Row } from './database.ts';

export type Transaction = IDBPTransaction<unknown, string[], 'readwrite'>;

export interface StoreChange {
  put: Row[];
  removed: Row[];
}
export type Changes = Map<StoreName, StoreChange>;

/**
 * Such a payment bears a copy of the other record's voucher. When two devices save both at once, the copy may be
 * older than the record; only the record's own voucher counts, or the ledgers would differ from device to device.
 */
const isPartOfAnother = (store: StoreName, record: Row): boolean => store === 'payment' && !!record['transactionType'];

/** Everything one save, deletion or reply does to the database: all of it happens, or nothing. */
export class Draft {
  readonly changes: Changes = new Map();
  /** Vouchers that a record has let go; they stay only while another record bears them. */
  readonly orphans = new Set<string>();
  private readonly transaction: Transaction;
  private readonly orgId: number;

  constructor(transaction: Transaction, orgId: number) {
    this.transaction = transaction;
    this.orgId = orgId;
  }

  /** The organisation's row with this key, as the database holds it now. */
  find(store: StoreName, key: string): Promise<Row | undefined> {
    return this.transaction.objectStore(store).index(keyColumn(store)!).get([this.orgId, key]);
  }

  /** The organisation's one row of a settings store. */
  async singleton(store: SingletonStore | 'syncState'): Promise<Row | undefined> {
    const rows: Row[] = await this.transaction.objectStore(store).getAll();
    return rows.findLast((row) => ownerOf(store, row) === this.orgId);
  }

  async putSingleton(store: SingletonStore | 'syncState', row: Row): Promise<Row> {
    const present = await this.singleton(store);
    return this.put(store, { ...row, _uuid: present?._uuid });
  }

  async put(store: StoreName, row: Row): Promise<Row> {
    const { _uuid, ...fields } = row;
    const stored = _uuid === undefined ? fields : { ...fields, _uuid };
    const uuid = (await this.transaction.objectStore(store).put(stored)) as number;
    const written: Row = { ...fields, _uuid: uuid };
    this.changeOf(store).put.push(written);
    return written;
  }

  async drop(store: StoreName, row: Row): Promise<void> {
    await this.transaction.objectStore(store).delete(row._uuid!);
    this.changeOf(store).removed.push(row);
  }

  /**
   * Adds or replaces records by their key, with their vouchers. Of several new records with
   * one key the first counts, and `isWanted` may leave records out for the row that is there.
   * Answers, list by list, the added rows and then the replaced ones.
   */
  async upsert(
    lists: readonly (readonly [StoreName, readonly Row[]])[],
    isWanted: (record: Row, present: Row | undefined) => boolean = () => true,
  ): Promise<Row[][]> {
    const vouchersOf = (records: readonly Row[]): Row[] =>
      records.map((record) => record['ledgerEntity']).filter((voucher) => voucher?.uniqueKeyLedger);
    const vouchers = new Map<string, Promise<Row | undefined>>();
    // Everything is looked up at once: each step that waits for the database costs the user time.
    const lookups = lists.map(([store, records]) => {
      for (const { uniqueKeyLedger: key } of vouchersOf(records)) {
        if (!vouchers.has(key)) vouchers.set(key, this.find('ledger', key));
      }
      return Promise.all(records.map((record) => this.find(store, record[keyColumn(store)!])));
    });
    const present = await Promise.all(lookups);
    const borne = new Map<string, Row>();
    const copies = new Map<string, Row>();
    const written = lists.map(([store, records], place) => {
      const wanted = records.map((record, index) => isWanted(record, present[place][index]));
      const [fresh, replaced] = this.sort(
        store,
        records.filter((_, index) => wanted[index]),
        present[place].filter((_, index) => wanted[index]),
      );
      for (const record of [...fresh, ...replaced]) {
        const bearers = isPartOfAnother(store, record) ? copies : borne;
        for (const voucher of vouchersOf([record])) bearers.set(voucher['uniqueKeyLedger'], voucher);
      }
      return Promise.all([...fresh, ...replaced].map((record) => this.put(store, record)));
    });
    for (const [key, voucher] of new Map([...copies, ...borne])) {
      const standing = await vouchers.get(key);
      if (standing && !borne.has(key)) continue;
      written.push(Promise.all([this.put('ledger', { ...voucher, orgId: this.orgId, _uuid: standing?._uuid })]));
    }
    return (await Promise.all(written)).slice(0, lists.length);
  }

  /** Tells new records from those that replace a stored row, and gives both their place. */
  private sort(store: StoreName, records: readonly Row[], present: readonly (Row | undefined)[]): [Row[], Row[]] {
    const added = new Map<string, Row>();
    const replaced: Row[] = [];
    for (const [place, record] of records.entries()) {
      const row = present[place];
      const placed = { ...record, orgId: this.orgId, _uuid: row?._uuid };
      const key = String(record[keyColumn(store)!]);
      if (row) replaced.push(placed);
      else if (!added.has(key)) added.set(key, placed);
      const before = row?.['ledgerEntity']?.uniqueKeyLedger;
      if (before && before !== record['ledgerEntity']?.uniqueKeyLedger) this.orphans.add(before);
    }
    return [[...added.values()], replaced];
  }

  /** Keys of records that were deleted here; the server does not know it yet. */
  async deletedKeys(): Promise<Set<string>> {
    const notes: Row[] = await this.transaction.objectStore('deleteRecord').index('orgId').getAll(this.orgId);
    return new Set(notes.map((note) => note['uniqueKeyEntity']));
  }

  /** Deletes records by key; with `report` the server hears of it. One that is gone already counts as deleted. */
  async remove(entity: Entity, keys: readonly string[], report: boolean): Promise<Row[]> {
    const rows = (await Promise.all(keys.map((key) => this.find(entity.store, key)))).filter(
      (row) => row !== undefined,
    );
    await Promise.all(
      rows.map(async (row) => {
        const voucher = row['ledgerEntity']?.uniqueKeyLedger;
        if (voucher) this.orphans.add(voucher);
        await this.drop(entity.store, row);
        if (report) await this.note(entity, row);
      }),
    );
    return rows;
  }

  /** The deletion that the next synchronisation tells the server. */
  private async note(entity: Entity, row: Row): Promise<void> {
    const key: string = row[entity.key];
    const pending = await this.find('deleteRecord', key);
    await this.put('deleteRecord', {
      _uuid: pending?._uuid,
      entityType: entity.store,
      uniqueKeyEntity: key,
      syncFlag: 1,
      orgId: this.orgId,
      createdDate: Date.now(),
      serverUpdatedTime: row.serverUpdatedTime ?? 0,
    });
  }

  private changeOf(store: StoreName): StoreChange {
    let change = this.changes.get(store);
    if (!change) this.changes.set(store, (change = { put: [], removed: [] }));
    return change;
  }
}
