import { openDB, type IDBPDatabase, type IDBPTransaction } from 'idb';
import { entities, localStores, storeNames, type StoreName } from '../../../protocol/entities.ts';

export const databaseName = 'Quirewell';
export const databaseVersion = 10;

export type Database = IDBPDatabase<unknown>;

/** A stored record. `_uuid` is its key on this device alone and is never sent. */
export interface Row {
  _uuid?: number;
  orgId?: number | string;
  syncFlag?: number;
  serverUpdatedTime?: number;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- records are open: each kind's own type says what is in it
  [field: string]: any;
}

/** Made or changed on this device, and the server does not know it yet. */
export const isUnsent = (row: Row): boolean => row.syncFlag === 1 || row.syncFlag === 2;

/** Without room to write, the browser neither stores rows nor opens the database at all. */
export const isDiskFull = (error: unknown): boolean => (error as Error).name === 'QuotaExceededError';

/** The number of the organisation that a row belongs to; some stores keep it as text. */
export const ownerOf = (store: StoreName, row: Row): number => Number(store === 'organization' ? row['id'] : row.orgId);

interface IndexRow {
  name: string;
  path: string | string[];
  unique?: boolean;
}

/** Built-in records bear the same key in every organisation, so a key counts within its own. */
const withinOrganisation = (key: string): IndexRow => ({ name: key, path: ['orgId', key] });

function indexesOf(store: StoreName): IndexRow[] {
  const byOrganisation: IndexRow = { name: 'orgId', path: 'orgId' };
  const entity = entities.find((row) => row.store === store);
  if (entity) return [byOrganisation, withinOrganisation(entity.key)];
  switch (store) {
    case 'organization':
    case 'transactionNo':
      return [];
    case 'ecommSetting':
      return [byOrganisation, { name: 'ecommSetting', path: 'ecommSetting' }];
    case 'unsyncRecords':
      return [byOrganisation, { name: 'uniqueUnsyncedEntity', path: 'uniqueUnsyncedEntity', unique: true }];
    default: {
      const key = localStores[store as keyof typeof localStores];
      return key ? [byOrganisation, withinOrganisation(key)] : [byOrganisation];
    }
  }
}

const samePath = (a: string | string[], b: string | string[]) => [a].flat().join() === [b].flat().join();

/**
 * Brings a database of any earlier version to the present stores and indexes. Rows are never
 * touched: an index can be made again from them at any time.
 */
function upgrade(db: Database, transaction: IDBPTransaction<unknown, string[], 'versionchange'>): void {
  for (const name of storeNames) {
    const store = db.objectStoreNames.contains(name)
      ? transaction.objectStore(name)
      : db.createObjectStore(name, { keyPath: '_uuid', autoIncrement: true });
    for (const { name: index, path, unique = false } of indexesOf(name)) {
      if (store.indexNames.contains(index)) {
        const present = store.index(index);
        if (samePath(present.keyPath, path) && present.unique === unique) continue;
        store.deleteIndex(index);
      }
      store.createIndex(index, path, { unique });
    }
  }
}

/** Opens the local database; rejects when the device cannot keep one. */
export function openDatabase(name = databaseName, onSuperseded?: () => void): Promise<Database> {
  return openDB(name, databaseVersion, {
    upgrade: (db, _from, _to, transaction) => upgrade(db, transaction),
    // A newer version in another window waits for this one to let go.
    blocking: (_current, _wanted, event) => {
      (event.target as IDBDatabase).close();
      onSuperseded?.();
    },
  });
}
