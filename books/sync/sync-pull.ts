import { setImmediate as breathe } from 'node:timers/promises';
import { entities, entityOfIdList, type Entity, type EntityStore } from '../../protocol/entities.ts';
import { batch, type ChangedKeys, type ReturnedRecord } from '../../protocol/wire.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { deletionOf } from '../records/deletion.ts';
import { bearsCopy, isPaidBy } from '../records/facts.ts';
import { madeAgainst, staysForOthers } from '../records/money/vouchers.ts';
import { changed } from '../records/office.ts';
import { keysNeededBy, needsOthers } from '../records/references.ts';
import type { Draft } from '../store/draft.ts';
import { changedKeys } from './changed-keys.ts';
import { bringBack, findNamed, followDocuments, isLasting, keepUsed } from './lasting-records.ts';
import { arrivalsOf, tellMeetings, type Arrivals } from './meetings.ts';
import { dropSetAside, fileOrSetAside } from './refused.ts';
import { hasOnlyFollowed } from './sync-deletions.ts';
import { slices, type Exchange } from './sync-exchange.ts';
import { levelRow } from './sync-push.ts';
import { syncStateOf } from './sync-state.ts';
import { hasYielded } from './yielded.ts';

const keysIn = (changes: ChangedKeys, { id }: Entity) => (changes[id] ?? []) as string[];

/**
 * When the line breaks in between, the books balance: links settle nothing before all is here that they name, where a
 * write-off without its link would take from what a customer owes and leave the invoice open.
 */
const fetchedLast: readonly EntityStore[] = ['paymentLink', 'writeOff'];

/** Fetches what changed on the server after a time, and answers the time up to which that is everything. */
export async function pullChanges(exchange: Exchange, after: number): Promise<number> {
  exchange.tell('pullReceiveRecordResponse', { showLoader: true, pullRecordList: null });
  const changes = await changedKeys(exchange, after);

  const lists = entities
    .map((entity) => ({ entity, keys: newerKeys(exchange, entity, changes) }))
    .filter(({ keys }) => keys.length)
    .toSorted((a, b) => fetchedLast.indexOf(a.entity.store) - fetchedLast.indexOf(b.entity.store));
  const pullRecordList = Object.fromEntries(lists.map(({ entity, keys }) => [entity.store, keys.length]));
  exchange.tell('pullReceiveRecordResponse', { showLoader: false, pullRecordList });
  exchange.tell('pullEntityData', pullRecordList);

  exchange.tell('lastSyncedTime', changes.serverTime);

  for (const { entity, keys } of lists) {
    exchange.tell('currentStartPullEntity', entity.entityId);
    const parts = [...slices(keys, batch)];
    let coming = fetchRecords(exchange, entity, parts[0]);
    for (const [place, part] of parts.entries()) {
      const records = await coming;
      // The server works on the next answer while this one is being stored.
      if (parts[place + 1]) coming = fetchRecords(exchange, entity, parts[place + 1]);
      // The question leaves when nothing else is being done.
      await breathe();
      takeOver(exchange, entity, records, changes.serverTime);
      exchange.tell('receiveResponseData', { [entity.store]: part.length });
    }
    exchange.tell('currentEndPullEntity', entity.entityId);
  }
  const deletedIds = await deletionsFor(exchange, changes, after);
  // After the changes: what goes with a deleted payment is told by the records as they are now. Last what others name.
  const place = ({ store }: Entity) => (isLasting(store) ? 2 : Number(staysForOthers(store)));
  for (const entity of entities.toSorted((a, b) => place(a) - place(b))) {
    for (const keys of slices(deletedIds[entity.entityId] ?? [], batch)) {
      deleteHere(exchange, entity, keys, changes.serverTime);
      await breathe();
    }
  }
  return changes.serverTime;
}

function fetchRecords(exchange: Exchange, entity: Entity, keys: string[]): Promise<ReturnedRecord[]> {
  const records = exchange.records(entity, keys);
  // A failure counts when it is this answer's turn, which never comes when storing another one fails.
  records.catch(() => undefined);
  return records;
}

/** The changed keys without those whose change came from here. */
function newerKeys(exchange: Exchange, entity: Entity, changes: ChangedKeys): string[] {
  const keys = keysIn(changes, entity);
  const times = changes.times[entity.id] ?? [];
  return keys.filter((key, place) => exchange.books.levelOf(entity.store, key) !== times[place]);
}

/** Stores the server's records, except where something was changed or deleted here that it does not know yet. */
function takeOver(exchange: Exchange, entity: Entity, records: ReturnedRecord[], until: number): void {
  const giveWay = records.flatMap((record) => {
    // Whoever fetches the books anew has been told before, and what still has to be sent is joined to it first.
    const here = record['yieldedOn'] ? exchange.books.row(entity.store, record.uniqueKey) : undefined;
    return here && !isUnsent(here) && hasYielded(record, here, exchange.device) ? [here] : [];
  });
  const arrivals = arrivalsOf(
    exchange,
    entity,
    records.map(({ uniqueKey }) => uniqueKey),
  );
  exchange.write((draft) => {
    const deleted = draft.deletedKeys();
    const isWanted = (record: Row, present: Row | undefined) =>
      present ? !isUnsent(present) && !isNewer(present, record) : !deleted.has(record[entity.key]);
    fileOrSetAside(exchange, draft, entity, records, (some) => {
      draft.upsert([[entity.store, some.map(levelRow)]], isWanted);
    });
    // What has changed since the server was asked may come before its document.
    const level = records.filter(({ serverUpdatedTime }) => serverUpdatedTime <= until);
    const isFollowing = entity.store === 'writeOff' && !!syncStateOf(exchange).serverTime;
    const followers = isFollowing ? followDocuments(exchange.books, draft, level) : [];
    const others = records.filter(({ uniqueKey }) => !followers.includes(uniqueKey));
    bringBack(exchange.books, draft, [[entity.store, others]]);
  });
  for (const before of giveWay)
    exchange.tellYielded(entity, before, exchange.books.row(entity.store, before[entity.key]) ?? before);
  tellMeetings(exchange, entity, arrivals);
  if (!isLasting(entity.store)) tellCameBack(exchange, entity, records, arrivals);
}

/** What was deleted here comes back when somebody changes it who had not heard of that. */
function tellCameBack(exchange: Exchange, entity: Entity, records: ReturnedRecord[], arrivals: Arrivals): void {
  if (syncStateOf(exchange).serverTime === undefined) return;
  for (const { uniqueKey: key, deletedOn } of records) {
    if ((deletedOn as Row | undefined)?.[exchange.device] && !arrivals.get(key)?.before)
      exchange.tellStays(entity, key);
  }
}

const isNewer = (row: Row, other: Row) => (row.serverUpdatedTime ?? 0) > other.serverUpdatedTime!;

/**
 * What was deleted since the last pull, and earlier, if something has come since that cannot stay without it: whoever
 * sent that did not know, and may never come back to clear it away.
 */
async function deletionsFor(
  exchange: Exchange,
  changes: ChangedKeys,
  after: number,
): Promise<ChangedKeys['deletedIds']> {
  const { books } = exchange;
  // Whoever fetches the books anew hears of every deletion anyway.
  const late = after ? entities.filter(({ store }) => needsOthers(store)) : [];
  const missing = new Set<string>();
  for (const entity of late) {
    for (const keys of slices(keysIn(changes, entity), batch)) {
      const rows = keys.flatMap((key) => books.row(entity.store, key) ?? []);
      const needed = rows.flatMap((row) => keysNeededBy(entity.store, row));
      for (const key of needed) if (!books.facts.links.isThere(key)) missing.add(key);
      await breathe();
    }
  }
  if (!missing.size) return changes.deletedIds;
  const all = await changedKeys(exchange, changes.serverTime, 0);
  const earlier = (list: string) => (all.deletedIds[list] ?? []).filter((key) => missing.has(key));
  return Object.fromEntries(
    entities.map(({ entityId: list }) => [list, [...(changes.deletedIds[list] ?? []), ...earlier(list)]]),
  );
}

/** An invoice that was deleted where nobody knew that its goods had come back is sent again. */
function keepReturned(exchange: Exchange, draft: Draft, { store, key }: Entity, row: Row | undefined): boolean {
  if (!row || !madeAgainst(store, row[key], exchange.books).length) return false;
  draft.rebase(store, changed(row), row);
  return true;
}

/**
 * Applies deletions made elsewhere, except where the record was changed here or made anew since; of an account or a
 * product a change is not enough, it has to be used. What this device has made for the record meanwhile, such as its
 * payment's link, goes along; the server has to hear of that.
 */
function deleteHere(exchange: Exchange, entity: Entity, keys: string[], until: number): void {
  const { books } = exchange;
  const { store } = entity;
  const lasting = isLasting(store) ? keys.flatMap((key) => books.row(store, key) ?? []) : [];
  if (store === 'account' && lasting.length) {
    const { links } = books.facts;
    const theirs = keys.flatMap((key) =>
      links
        .placesOf(key)
        .flatMap(([from, uuid]) => (from === 'writeOff' ? (links.recordAt(from, uuid)?.row ?? []) : []))
        .filter((row) => row['uniqueKeyClientAccountEntity'] === key),
    );
    exchange.write((draft) => followDocuments(books, draft, theirs, keys));
  }
  exchange.write((draft) => {
    const isWanted = (row: Row, key: string, base = draft.baseOf(store, key)) =>
      isUnsent(row) && !(isLasting(store) && base) && !hasOnlyFollowed(store, base, row);
    const gone = keys.filter((key) => {
      const row = draft.find(store, key);
      // One that never arrived may have left its payment's link here.
      if (!row) return true;
      const base = draft.baseOf(store, key);
      // Its text may have been sent before that deletion: once more as it was, it would count as nothing new.
      if (isWanted(row, key) && base) draft.rebase(store, changed(row), base);
      const isMeant = !isWanted(row, key) && (row.serverUpdatedTime ?? 0) <= until;
      return isMeant && !keepReturned(exchange, draft, entity, row);
    });
    // One that is on credit by now, or has another payment, outlives this one.
    const isOnly = (payment: Row) =>
      !books
        .naming('payment', payment['otherUniqueKeyFK'])
        .some((other) => bearsCopy('payment', other) && !gone.includes(other['uniqueKeyPayment']));
    const takesOwner = (owner: Row, payment: Row) => isPaidBy(owner, payment) && isOnly(payment);
    const deletion = deletionOf([[store, gone, true]], books, takesOwner);
    const named = findNamed(books, entity, lasting);
    const used = gone.filter((key) => {
      const row = isLasting(store) && draft.find(store, key);
      return row && keepUsed(books, draft, entity, row, draft.baseOf(store, key) ?? row, named.has(key));
    });
    const unused = (all: readonly string[]) => all.filter((key) => !used.includes(key));
    draft.remove(entity, unused(gone), false);
    dropSetAside(draft, keys);
    for (const [list, others] of Object.entries(deletion)) draft.remove(entityOfIdList(list)!, unused(others!), true);
  });
}

/**
 * Takes back what was deleted here and used elsewhere before anyone there could hear of it. The server does not know of
 * these deletions yet, and still has the records.
 */
export async function takeBack(exchange: Exchange, deletions: readonly Row[]): Promise<void> {
  for (const entity of entities) {
    const deleted = deletions.filter(
      ({ entityType, uniqueKeyEntity: key }) =>
        entityType === entity.store &&
        (isLasting(entityType) || madeAgainst(entityType, key, exchange.books).length > 0),
    );
    for (const notes of slices(deleted, batch)) {
      const known = new Map(notes.map((note) => [note['uniqueKeyEntity'] as string, note['record'] as Row]));
      const records = await fetchRecords(exchange, entity, [...known.keys()]);
      const kept = new Map<string, undefined>();
      exchange.write((draft) => {
        const named = findNamed(exchange.books, entity, records);
        for (const record of records) {
          const row = levelRow(record);
          const key = row[entity.key];
          const isMadeAnew = draft.find(entity.store, key);
          if (isMadeAnew) continue;
          // What has to be set aside stays on the server, too.
          let isKept = true;
          fileOrSetAside(exchange, draft, entity, [record], () => {
            isKept = isLasting(entity.store)
              ? keepUsed(exchange.books, draft, entity, row, known.get(key) ?? row, named.has(key))
              : keepReturned(exchange, draft, entity, row);
          });
          if (!isKept) continue;
          draft.drop('deleteRecord', key);
          kept.set(key, undefined);
        }
      });
      tellMeetings(exchange, entity, kept);
      if (!isLasting(entity.store)) for (const key of kept.keys()) exchange.tellStays(entity, key);
    }
  }
}
