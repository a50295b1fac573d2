import type { Row } from '../../protocol/rows.ts';
import type { Draft } from '../store/draft.ts';
import type { StoredBooks } from '../store/stored-books.ts';

/** How far an organisation's books on this device are level with the server's. */
export interface SyncState extends Row {
  /** Everything that changed on the server up to this time is here. */
  serverTime?: number;
  /** The server's mark of the last change that is told of here; empty when it gives none. */
  mark?: string;
  /** The mark that was heard before all that is here was fetched. */
  level?: string;
  /** The settings rows as the server last told them. */
  known?: Partial<Record<string, Row>>;
  /** Settings rows that were sent and whose answers have not arrived. */
  sent?: Partial<Record<string, Row>>;
  /** The books have begun on this device, and their first accounts are still to be made. */
  begun?: boolean;
}

export const syncStateOf = ({ books }: { books: StoredBooks }): SyncState => books.singleton('syncState') ?? {};

export function changeSyncState(draft: Draft, orgId: number, change: (state: SyncState) => SyncState): void {
  const state: SyncState = draft.singleton('syncState') ?? {};
  draft.put('syncState', { ...state, ...change(state), orgId });
}
