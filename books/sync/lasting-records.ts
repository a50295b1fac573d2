/**
 * Accounts and products live as long as any record names them: money would stand on nothing without them. A device that
 * deletes one, or makes it one with another, cannot know what others are making with it.
 */
import { entityOfStore, type Entity, type EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { changed } from '../records/office.ts';
import type { Books } from '../store/books.ts';
import type { Draft } from '../store/draft.ts';

const lasting: readonly EntityStore[] = ['account', 'product'];

export const isLasting = (store: string): boolean => lasting.includes(store as EntityStore);

/** What the online store offers is a copy that goes its own way. */
const namingNothing: readonly EntityStore[] = [...lasting, 'ecommProduct'];

/** Whether a record names it, or the customer or supplier that is nobody else's. */
function isNamed(books: Books, { key }: Entity, row: Row): boolean {
  const client = row['uniqueKeyFKOtherTable'];
  const isOthers = (account: Row) => account[key] !== row[key] && account['uniqueKeyFKOtherTable'] === client;
  const names = client && !books.rows('account').some(isOthers) ? [row[key], client] : [row[key]];
  return names.some((name) => books.holding(name, 1).some(({ store }) => !namingNothing.includes(store)));
}

/**
 * Keeps a record that was deleted if it is still named, and answers whether it is. What there was of it when the books
 * began is deleted all the same, or counts with whatever has taken its place.
 */
export function keepNamed(books: Books, draft: Draft, entity: Entity, row: Row): boolean {
  if (!isNamed(books, entity, row)) return false;
  const { clientEntity } = row;
  const opening =
    entity.store === 'product'
      ? { openingStockQty: 0 }
      : { accountOpeningBalance: null, clientEntity: clientEntity && { ...clientEntity, openingBalanceAmount: 0 } };
  // The server's first, from which the other is made.
  draft.put(entity.store, row);
  draft.put(entity.store, changed(row, opening));
  // Whatever was settled with it is open again.
  const links = books.naming('paymentLink', row[entity.key]).map((link) => link['uniqueKeyLink']);
  draft.remove(entityOfStore('paymentLink')!, links, true);
  return true;
}
