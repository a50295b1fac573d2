import type { EntityStore } from '../../../../protocol/entities.ts';
import type { Row } from '../../../../protocol/rows.ts';
import { SessionCache } from '../../core/caches.ts';

/** Lines of an order that were chosen to be delivered, with the quantities and rates of the new document. */
export interface ChosenLines {
  selectedLineItemList: readonly Row[];
}
interface Kept extends ChosenLines {
  /** Whose lines they are. */
  order: string;
}

/** Under this name the window keeps them until their document is saved. */
const keyOf = (store: EntityStore) => `${store.replace('Order', '_order')}_line_item_data`;

export const keepChosen = (store: EntityStore, chosen: Kept): void =>
  SessionCache.setCache(keyOf(store), JSON.stringify(chosen));

export const forgetChosen = (store: EntityStore): void => SessionCache.destroyCache(keyOf(store));

/** What was chosen last, if it was of this order. */
export function chosenOf(store: EntityStore, order: string): ChosenLines {
  const chosen: Kept | null = JSON.parse(SessionCache.getCache(keyOf(store)) ?? 'null');
  return chosen?.order === order ? chosen : { selectedLineItemList: [] };
}
