import { setImmediate as breathe } from 'node:timers/promises';
import { entityOfStore, singletonStores, type SingletonStore, type StoreName } from '../protocol/entities.ts';
import type { Row } from '../protocol/rows.ts';
import type { StoredBooks } from './store/stored-books.ts';
import { fileStores } from './store/file.ts';
import type { TakeOver } from './take-over.ts';

const isSingleton = (store: StoreName): boolean => singletonStores.includes(store as SingletonStore);

/** By these a record, and what lies in it, says whose it is. */
const owners = ['orgId', 'organizationId', 'id'];

/** Hands books on to another organisation, as if all of it had been made there and its server were still to get it. */
export async function openAnew(books: StoredBooks, orgId: number, takeOver: TakeOver, tell: (share: number) => void) {
  const handOn = (name: string, value: unknown) => {
    if (!owners.includes(name) || Number(value) !== books.orgId) return value;
    return typeof value === 'string' ? String(orgId) : orgId;
  };
  const known: Record<string, Row> = {};
  const stores = fileStores.filter((store) => store !== 'syncState');
  for (const [place, store] of stores.entries()) {
    tell(place / stores.length);
    for (const texts of books.texts(store)) {
      const rows = texts.map((text): Row => ({ orgId, ...JSON.parse(text, handOn) }));
      const isSent = entityOfStore(store) || isSingleton(store);
      const unsent = isSent ? { syncFlag: 1, serverUpdatedTime: 0 } : store === 'profileImages' && { isLost: true };
      takeOver.put(
        store,
        rows.map((row) => ({ ...row, ...unsent })),
      );
      if (isSingleton(store)) known[store] = { ...rows[0], serverUpdatedTime: 0 };
      await breathe();
    }
  }
  // These books have begun long ago, and what another device has chosen there since stands.
  takeOver.put('syncState', [{ orgId, known }]);
}
