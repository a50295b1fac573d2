import { entities, entityOfStore, type Entity } from '../../../protocol/entities.ts';
import { batch, paths, type ReturnedRecord } from '../../../protocol/wire.ts';
import { generateUUID } from '../core/keys.ts';
import { isUnsent, type Row } from './database.ts';
import type { Draft } from './draft.ts';
import { same } from './merge.ts';
import { slices, type Exchange } from './sync-exchange.ts';

/** In characters: a slow line carries as much before the request counts as unanswered. */
const largestBatch = 1_000_000;

/** Fewer records at once where they are large, or one long invoice after the other would hold up all books for ever. */
function* batches(rows: readonly Row[]): Generator<Row[]> {
  let part: Row[] = [];
  let size = 0;
  for (const row of rows) {
    const own = JSON.stringify(row).length;
    if (part.length === batch || (part.length && size + own > largestBatch)) {
      yield part;
      [part, size] = [[], 0];
    }
    part.push(row);
    size += own;
  }
  if (part.length) yield part;
}

/** Sends what was made or changed on this device, kind by kind. */
export async function pushRecords(exchange: Exchange): Promise<void> {
  exchange.tell('pullPostRecordResponse', { showLoader: true, postRecordList: null });
  const lists = entities
    .map((entity) => ({ entity, rows: exchange.books.rows(entity.store).filter(isUnsent) }))
    .filter(({ rows }) => rows.length);
  const postRecordList = Object.fromEntries(lists.map(({ entity, rows }) => [entity.entityName, rows]));
  exchange.tell('pullPostRecordResponse', { showLoader: false, postRecordList });

  const refused: Record<string, ReturnedRecord[]> = {};
  for (const { entity, rows } of lists) {
    for (const part of batches(rows)) {
      const keys = part.map((row) => row[entity.key]);
      const sent = (await exchange.present(entity.store, keys)).filter(isUnsent);
      if (!sent.length) continue;
      const records = sent.map(({ _uuid, syncFlag, ...record }) => record);
      const reply = await exchange.post<Record<string, ReturnedRecord[]>>(paths.add, { [entity.entityName]: records });
      const parked = await settle(exchange, entity, sent, reply[entity.entityName] ?? []);
      if (parked.length) (refused[entity.entityName] ??= []).push(...parked);
      exchange.tell('postResponseData', { [entity.store]: sent.length });
    }
  }
  if (Object.keys(refused).length) {
    exchange.tell('recordsRefused', refused);
    // For the people who mend such records; the user has them on the list already.
    await exchange.post(paths.reportRefused, refused).catch(() => undefined);
  }
}

/**
 * The server's copy takes the place of a row only while the row is still as it was sent: what the
 * user has changed since stays, and goes with the next run. Answers what was refused.
 */
async function settle(
  exchange: Exchange,
  entity: Entity,
  sent: Row[],
  returned: ReturnedRecord[],
): Promise<ReturnedRecord[]> {
  const refused = returned.filter((record) => record.rejectedFor);
  const accepted = returned.filter((record) => !record.rejectedFor);
  const standing = refused.length ? await standingRecords(exchange, entity, refused) : new Map();
  const sentRows = new Map(sent.map((row) => [row[entity.key], row]));
  const isAsSent = (key: string, present: Row | undefined) => same(present, sentRows.get(key));

  await exchange.write([entity.store, 'unsyncRecords'], async (draft) => {
    const level = accepted.map(levelRow);
    await draft.upsert([[entity.store, level]], (record, present) => isAsSent(record[entity.key], present));
    for (const record of refused) {
      const key = record.uniqueKey;
      if (!isAsSent(key, await draft.find(entity.store, key))) continue;
      await park(draft, entity, record, exchange.orgId);
      if (standing.has(key)) await draft.upsert([[entity.store, [levelRow(standing.get(key))]]]);
    }
  });
  return refused;
}

/** What the server holds of refused records, so that the version before the refused one comes back. */
async function standingRecords(exchange: Exchange, entity: Entity, refused: ReturnedRecord[]) {
  const keys = refused.map((record) => record.uniqueKey);
  const reply = await exchange.post<Record<string, ReturnedRecord[]>>(paths.records, { [entity.entityId]: keys });
  return new Map(reply[entity.entityName]?.map((record) => [record.uniqueKey, record]));
}

/** The server's record as it is kept here. */
export const levelRow = ({ uniqueKey, rejectedFor, ...record }: ReturnedRecord): Row => ({ ...record, syncFlag: 3 });

/** A refused record leaves the books, with its voucher, for the list where the user mends it. */
async function park(draft: Draft, entity: Entity, record: ReturnedRecord, orgId: number): Promise<void> {
  await draft.remove(entity, [record.uniqueKey], false);
  await draft.put('unsyncRecords', {
    uniqueUnsyncedEntity: generateUUID('UnsyncRec'),
    createdDate: record['createdDate'] || record['createDate'] || record['deviceCreateDate'] || Date.now(),
    entityType: entity.store,
    orgId,
    serverUpdatedTime: record.serverUpdatedTime,
    syncFlag: 3,
    isReported: false,
    uniqueKeyEntity: record.uniqueKey,
    entityObject: record,
    rejectedFor: record.rejectedFor,
    retryFixedNum: 0,
  });
}

/** Tells the server what was deleted on this device. The note of a deletion goes when the server knows. */
export async function pushDeletions(exchange: Exchange, deletions: readonly Row[]): Promise<void> {
  for (const part of slices(deletions, batch)) {
    const notes = await exchange.present(
      'deleteRecord',
      part.map((note) => note['uniqueKeyEntity']),
    );
    const keys: Record<string, string[]> = {};
    const times: Record<string, number[]> = {};
    for (const { entityType, uniqueKeyEntity, createdDate, syncFlag } of notes) {
      const entity = entityOfStore(entityType);
      if (!entity || syncFlag !== 1) continue;
      // A record that was made anew under its old key lives on.
      if ((await exchange.present(entity.store, [uniqueKeyEntity])).length) continue;
      (keys[entity.entityId] ??= []).push(uniqueKeyEntity);
      (times[entity.entityId] ??= []).push(createdDate);
    }
    if (Object.keys(keys).length) await exchange.post(paths.remove, { ...keys, times });
    await exchange.write([], async (draft) => {
      for (const note of notes) {
        const key = note['uniqueKeyEntity'];
        if (same(await draft.find('deleteRecord', key), note)) await draft.drop('deleteRecord', note);
      }
    });
  }
}
