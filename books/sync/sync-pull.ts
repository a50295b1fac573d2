import { setImmediate as breathe } from 'node:timers/promises';
import { entities, entityOfIdList, entityOfStore, singletonStores, type Entity } from '../../protocol/entities.ts';
import { batch, paths, type ChangedKeys, type ReturnedRecord } from '../../protocol/wire.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { readJson } from '../core/json-text.ts';
import { deletionOf } from '../records/deletion.ts';
import { bringBack, findNamed, isLasting, keepUsed } from './lasting-records.ts';
import { slices, type Exchange } from './sync-exchange.ts';
import { levelRow } from './sync-push.ts';
import { changeSyncState, type SyncState } from './sync-settings.ts';

/** Up to where the server's changes are here, and the newest of them, which it has to know as long as it is here. */
export type Level = Pick<SyncState, 'serverTime' | 'newest'>;

const keysIn = (changes: ChangedKeys, { id }: Entity) => (changes[id] ?? []) as string[];

function newestIn(changes: ChangedKeys): Level['newest'] {
  const last = entities.flatMap((entity) => {
    const key = keysIn(changes, entity).at(-1);
    return key === undefined ? [] : { store: entity.store, key, time: changes.times[entity.id].at(-1)! };
  });
  return last.toSorted((a, b) => b.time - a.time)[0];
}

/** Fetches what changed on the server since a level, and answers the level up to which that is everything. */
export async function pullChanges(exchange: Exchange, { serverTime: after = 0, newest }: Level): Promise<Level> {
  exchange.tell('pullReceiveRecordResponse', { showLoader: true, pullRecordList: null });
  const sinceNewest = ({ store }: Entity) => (store === newest?.store ? Math.min(after, newest.time - 1) : after);
  const watermarks = Object.fromEntries(entities.map((entity) => [entity.watermark, sinceNewest(entity)]));
  const changes = await exchange.post<ChangedKeys>(paths.changes, { ...watermarks, deleteEpoch: after });
  if (newest && isMissing(exchange, newest, changes)) {
    await sendAgain(exchange, after);
    return pullChanges(exchange, {});
  }

  const lists = entities
    .map((entity) => ({ entity, keys: newerKeys(exchange, entity, changes) }))
    .filter(({ keys }) => keys.length);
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
      takeOver(exchange, entity, records);
      exchange.tell('receiveResponseData', { [entity.store]: part.length });
    }
    exchange.tell('currentEndPullEntity', entity.entityId);
  }
  // After the changes: what goes with a deleted payment is told by the records as they are now. Last what others name.
  const place = ({ store }: Entity) => Number(isLasting(store));
  for (const entity of entities.toSorted((a, b) => place(a) - place(b))) {
    for (const keys of slices(changes.deletedIds[entity.entityId] ?? [], batch)) {
      await deleteHere(exchange, entity, keys, changes.serverTime);
      await breathe();
    }
  }
  // When it was deleted, the newest of all that is left takes its place.
  const newestNow = newestIn(changes) ?? newestIn(await exchange.post<ChangedKeys>(paths.changes, {}));
  return { serverTime: changes.serverTime, newest: newestNow };
}

/** Whether the server has forgotten what it had told: somebody has put an earlier copy of its data in their place. */
function isMissing({ books }: Exchange, { store, key }: NonNullable<Level['newest']>, changes: ChangedKeys): boolean {
  const entity = entityOfStore(store)!;
  const isTold = keysIn(changes, entity).includes(key) || changes.deletedIds[entity.entityId]?.includes(key);
  return !isTold && books.levelOf(entity.store, key) !== undefined;
}

/**
 * Marks what is newer here than there: all of it or nothing, since once the newest has been sent nobody would notice that
 * anything else is missing. What was deleted since that copy was made comes back, on all devices: they are told of it
 * like of a change. Only what others have deleted there by now stays so; that is later than anything heard of here.
 */
async function sendAgain(exchange: Exchange, heardUntil: number): Promise<void> {
  const changes = await exchange.post<ChangedKeys>(paths.changes, { deleteEpoch: heardUntil });
  const back: (readonly [Entity, Row[]])[] = [];
  for (const entity of entities) {
    const gone = keysIn(changes, entity).filter((key) => exchange.books.levelOf(entity.store, key) === undefined);
    for (const keys of slices(gone, batch)) {
      back.push([entity, (await fetchRecords(exchange, entity, keys)).map(levelRow)]);
    }
  }
  exchange.write((draft) => {
    for (const entity of entities) {
      const { store, key } = entity;
      const there = new Map(keysIn(changes, entity).map((known, place) => [known, changes.times[entity.id][place]]));
      for (const deleted of changes.deletedIds[entity.entityId] ?? []) there.set(deleted, Infinity);
      const isLost = (row: Row | null): row is Row =>
        !!row && !isUnsent(row) && row.serverUpdatedTime! > (there.get(row[key]) ?? 0);
      for (const texts of exchange.books.texts(store)) {
        const lost = texts.map((text) => readJson<Row>(text)).filter(isLost);
        for (const row of lost) draft.put(store, { ...row, syncFlag: 2 });
      }
    }
    const deleted = draft.deletedKeys();
    for (const [{ store, key }, rows] of back) {
      for (const row of rows) if (!deleted.has(row[key]) && !draft.find(store, row[key])) draft.rebase(store, row, row);
    }
    for (const store of singletonStores) {
      const row = draft.singleton(store);
      if (row) draft.put(store, { ...row, syncFlag: 1 });
    }
    changeSyncState(draft, exchange.orgId, () => ({ serverTime: 0, newest: undefined }));
  });
  exchange.tell('serverPutBack', true);
}

function fetchRecords(exchange: Exchange, entity: Entity, keys: string[]): Promise<ReturnedRecord[]> {
  const reply = exchange.post<Record<string, ReturnedRecord[]>>(paths.records, { [entity.entityId]: keys });
  const records = reply.then((lists) => lists[entity.entityName] ?? []);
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
function takeOver(exchange: Exchange, entity: Entity, records: ReturnedRecord[]): void {
  for (const record of records) {
    // Whoever fetches the books anew has been told before.
    const isHere = () => exchange.books.row(entity.store, record.uniqueKey);
    if (isOverruled(record, exchange.device) && isHere()) exchange.tellYielded(entity, record);
  }
  exchange.write((draft) => {
    const deleted = draft.deletedKeys();
    draft.upsert([[entity.store, records.map(levelRow)]], (record, present) =>
      present ? !isUnsent(present) && !isNewer(present, record) : !deleted.has(record[entity.key]),
    );
    bringBack(exchange.books, draft, [[entity.store, records]]);
  });
}

/** Somebody else's later edit has taken the place of one that was made here. */
const isOverruled = ({ overruled }: ReturnedRecord, device: string) => !!device && overruled === device;

const isNewer = (row: Row, other: Row) => (row.serverUpdatedTime ?? 0) > other.serverUpdatedTime!;

/**
 * Applies deletions made elsewhere, except where the record was changed here or made anew since; of an account or a
 * product a change is not enough, it has to be used. What this device has made for the record meanwhile, such as its
 * payment's link, goes along; the server has to hear of that.
 */
async function deleteHere(exchange: Exchange, entity: Entity, keys: string[], until: number): Promise<void> {
  const { books } = exchange;
  const { store } = entity;
  const lasting = isLasting(store) ? keys.flatMap((key) => books.row(store, key) ?? []) : [];
  const namedNow = await findNamed(books, entity, lasting);
  exchange.write((draft) => {
    const isWanted = (row: Row, key: string) => isUnsent(row) && !(isLasting(store) && draft.baseOf(store, key));
    const gone = keys.filter((key) => {
      const row = draft.find(store, key);
      // One that never arrived may have left its payment's link here.
      return !row || (!isWanted(row, key) && (row.serverUpdatedTime ?? 0) <= until);
    });
    const deletion = deletionOf([[store, gone]], books, savedTogether);
    const named = namedNow();
    const used = gone.filter((key) => {
      const row = isLasting(store) && draft.find(store, key);
      return row && keepUsed(books, draft, entity, row, draft.baseOf(store, key) ?? row, named.has(key));
    });
    const unused = (all: readonly string[]) => all.filter((key) => !used.includes(key));
    draft.remove(entity, unused(gone), false);
    for (const [list, others] of Object.entries(deletion)) draft.remove(entityOfIdList(list)!, unused(others!), true);
  });
}

/**
 * Takes back what was deleted here and used elsewhere before anyone there could hear of it. The server does not know of
 * these deletions yet, and still has the records.
 */
export async function takeBack(exchange: Exchange, deletions: readonly Row[]): Promise<void> {
  for (const entity of entities) {
    const deleted = deletions.filter(({ entityType }) => entityType === entity.store);
    for (const notes of slices(deleted, batch)) {
      const known = new Map(notes.map((note) => [note['uniqueKeyEntity'] as string, note['record'] as Row]));
      const rows = (await fetchRecords(exchange, entity, [...known.keys()])).map(levelRow);
      const namedNow = await findNamed(exchange.books, entity, rows);
      exchange.write((draft) => {
        const named = namedNow();
        for (const row of rows) {
          const key = row[entity.key];
          const isMadeAnew = draft.find(entity.store, key);
          if (isMadeAnew) continue;
          const isKept = keepUsed(exchange.books, draft, entity, row, known.get(key) ?? row, named.has(key));
          if (isKept) draft.drop('deleteRecord', key);
        }
      });
    }
  }
}

/**
 * The records of one save bear nearly the same time, whatever the clock of its device says. One that was saved again
 * since is on credit now, or has another payment: it outlives this one.
 */
const savedTogether = (a: Row, b: Row) => !(Math.abs(a['device_modified_on'] - b['device_modified_on']) > 1000);
