import { setImmediate as breathe } from 'node:timers/promises';
import { entities, singletonStores, type EntityStore } from '../../protocol/entities.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import type { ChangedKeys } from '../../protocol/wire.ts';
import { readJson } from '../core/json-text.ts';
import type { Draft } from '../store/draft.ts';
import { changedKeys } from './changed-keys.ts';
import type { Exchange } from './sync-exchange.ts';
import { changeSyncState, syncStateOf } from './sync-state.ts';

/** Whether these books come from a version that knew of no marks: nobody can say what their server has lost since. */
export function isUnmarked(exchange: Exchange): boolean {
  const { serverTime, mark } = syncStateOf(exchange);
  return !!serverTime && mark === undefined;
}

/**
 * After the server was put back to an earlier copy: what is newer here than there is to be sent again, all of it or
 * nothing. What was deleted since that copy was made comes back on every device, unless it has been deleted once more.
 * What is newer there may have been made from that copy, without the edits that were lost with the rest: those from here
 * are joined to it. `copied` is the last mark of that copy, where the server tells it.
 */
export async function sendAgain(exchange: Exchange, isPutBack: boolean, copied?: string): Promise<void> {
  exchange.mark = copied;
  // Marks begin with their time.
  const lastCopied = (isPutBack && parseInt(copied ?? '')) || 0;
  const { lost, overtaken } = await compare(exchange, await changedKeys(exchange), lastCopied);
  // A server of an earlier version gives none.
  exchange.mark ??= '';
  const isBehind = isPutBack || lost.length > 0;
  exchange.write((draft) => {
    // What waits here to be sent may have been made from what was lost.
    const waiting = isPutBack ? unsentEdits(exchange) : [];
    markUnsent(draft, lost, lastCopied);
    if (isPutBack) markUnsent(draft, [...overtaken, ...waiting], lastCopied, true);
    if (!isBehind) return;
    const known = { ...syncStateOf(exchange).known };
    for (const store of singletonStores) {
      const row = draft.singleton(store);
      const told = known[store];
      if (!row || (told?.serverUpdatedTime ?? Infinity) <= lastCopied) continue;
      // Of what was lost before, other devices may know more.
      const wholeUpTo = told?.['wholeUpTo'] > lastCopied ? told!['wholeUpTo'] : told?.serverUpdatedTime;
      if (told) known[store] = { ...told, lost: { after: lastCopied, upTo: told.serverUpdatedTime }, wholeUpTo };
      draft.put(store, { ...row, syncFlag: 1, wholeUpTo });
    }
    for (const row of exchange.books.rows('profileImages')) draft.put('profileImages', { ...row, isLost: true });
    // What has changed there since is looked for among everything: its times may be earlier than that.
    changeSyncState(draft, exchange.orgId, () => ({ serverTime: 0, known }));
  });
  if (isBehind) exchange.tell('serverPutBack', true);
}

/**
 * Looks through all records here and on the server, whatever earlier runs have told: what is missing or older there is
 * sent with the rest of this run, what is missing or older here is fetched.
 */
export async function compareAll(exchange: Exchange): Promise<void> {
  const { lost } = await compare(exchange, await changedKeys(exchange));
  exchange.write((draft) => {
    markUnsent(draft, lost);
    changeSyncState(draft, exchange.orgId, () => ({ serverTime: 0 }));
  });
}

type Place = readonly [EntityStore, string];

/**
 * What was there before an edit. Of what has come after the copy much is missing there, which says nothing: nobody has
 * taken it out. What the copy had and is missing by now somebody has.
 */
const asCopied = (before: Row, lastCopied: number): Row =>
  (before.serverUpdatedTime ?? Infinity) > lastCopied ? { ...before, hasLost: true } : before;

const unsentEdits = ({ books }: Exchange): Place[] =>
  entities.flatMap(({ store }) =>
    books.unsent(store).flatMap(({ key, isEdit }) => (isEdit ? [[store, key] as const] : [])),
  );

/** An edit becomes once more what it was, so that it is joined to whatever is there when it arrives. */
function markUnsent(draft: Draft, places: readonly Place[], lastCopied = 0, onlyEdits = false): void {
  for (const [store, key] of places) {
    const row = readJson<Row>(draft.textOf(store, key));
    if (!row) continue;
    const before = draft.beforeEdit(store, key);
    const known = isUnsent(row) ? (before?.['known'] ?? before) : row;
    if (before) draft.rebase(store, row, { ...asCopied(before, lastCopied), known });
    else if (!onlyEdits && !isUnsent(row)) draft.put(store, { ...row, syncFlag: 2 });
  }
}

/**
 * `lost` is what the server has told of and does not know any more, or only as it was before; `overtaken` what it has
 * from a later edit, which may have been made without the one from here: that came after the last change that was copied.
 */
async function compare(
  { books }: Exchange,
  changes: ChangedKeys,
  lastCopied = 0,
): Promise<{ lost: Place[]; overtaken: Place[] }> {
  const lost: Place[] = [];
  const overtaken: Place[] = [];
  for (const { store, id, entityId } of entities) {
    const timesOf = (name: string, keys: readonly string[] = []) =>
      // A server of an earlier version does not say when something was deleted.
      new Map(keys.map((key, place) => [key, changes.times[name]?.[place] ?? Infinity]));
    const there = timesOf(id, changes[id] as string[] | undefined);
    const deleted = timesOf(entityId, changes.deletedIds[entityId]);
    for (const levels of books.levels(store)) {
      for (const [key, changed] of levels) {
        if (changed > (deleted.get(key) ?? there.get(key) ?? 0)) lost.push([store, key]);
        else if (changed > lastCopied && changed < (there.get(key) ?? 0)) overtaken.push([store, key]);
      }
      await breathe();
    }
  }
  return { lost, overtaken };
}
