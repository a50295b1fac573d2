import { entityOfStore, type Entity } from '../../protocol/entities.ts';
import { withoutNotes, type Row } from '../../protocol/rows.ts';
import { batch, paths, refusal, type ReturnedRecord } from '../../protocol/wire.ts';
import { generateUUID } from '../core/keys.ts';
import { canMend, setAsideHere } from '../records/refused-records.ts';
import type { Draft } from '../store/draft.ts';
import { largestRequest, SyncFailure, type Exchange } from './sync-exchange.ts';

/** From this status on the server has understood and cannot do it now. */
const noServiceFrom = 500;

/** A few at a time, as much as a request may hold. */
function* parts<Parked extends { row: Row }>(all: readonly Parked[]): Generator<Parked[]> {
  let [part, size]: [Parked[], number] = [[], 0];
  for (const one of all) {
    const more = Buffer.byteLength(JSON.stringify(one.row['entityObject']));
    if (part.length && (part.length === batch || size + more > largestRequest)) {
      yield part;
      [part, size] = [[], 0];
    }
    part.push(one);
    size += more;
  }
  if (part.length) yield part;
}

/** A refused record leaves the books, with its voucher, for the list where it can be tried again. */
export function park(
  draft: Draft,
  entity: Entity,
  record: ReturnedRecord,
  orgId: number,
  name = generateUUID('UnsyncRec'),
): void {
  draft.remove(entity, [record.uniqueKey], false);
  draft.put('unsyncRecords', {
    uniqueUnsyncedEntity: name,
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

const asideName = (key: string) => `UnsyncRec ${key}`;

export function dropSetAside(draft: Draft, keys: readonly string[]): void {
  for (const key of keys) draft.drop('unsyncRecords', asideName(key));
}

/**
 * Files what the server has. One that cannot be filed is named on that list and holds up no other: it stays on the server
 * as it is, and is tried again when it changes there.
 */
export function fileOrSetAside(
  exchange: Exchange,
  draft: Draft,
  entity: Entity,
  records: readonly ReturnedRecord[],
  file: (records: readonly ReturnedRecord[]) => void,
): void {
  const keys = records.map(({ uniqueKey }) => uniqueKey);
  if (draft.attempt(() => file(records))) return dropSetAside(draft, keys);
  if (records.length > 1) {
    for (const record of records) fileOrSetAside(exchange, draft, entity, [record], file);
    return;
  }
  park(draft, entity, { ...records[0], rejectedFor: setAsideHere }, exchange.orgId, asideName(keys[0]));
  exchange.tell('recordsRefused', { [entity.store]: 1 });
}

/** For the people who mend such records, whom it does not concern by which name the server knows this device. */
export async function tellSupport(exchange: Exchange, refused: readonly { entity: Entity; record: Row }[]) {
  const lists = Map.groupBy(refused, ({ entity }) => entity.entityName);
  const body = Object.fromEntries(
    [...lists].map(([list, rows]) => [list, rows.map(({ record }) => withoutNotes(record))]),
  );
  await exchange.post(paths.reportRefused, body);
}

const parked = ({ books }: Exchange) =>
  books.rows('unsyncRecords').flatMap((row) => {
    const entity = entityOfStore(row['entityType']);
    return entity ? [{ entity, row }] : [];
  });

/** What earlier answers and versions have left in a refused record, and the server does not want. */
const leftovers = new Set(
  `uniqueKey rejectedFor accessToken version syncFlag processed_flag recordVersion documentId paymentListUnSync
  paymentLinkListUnSync`.split(/\s+/),
);

/** With what the server missed in it: without a key of its own it gets the same one each time. */
function mended({ key }: Entity, orgId: number, parked: Row): Row {
  const { entityObject: record, uniqueKeyEntity, uniqueUnsyncedEntity: name } = parked;
  const content = Object.entries(record as Row).filter(([field]) => !leftovers.has(field));
  const own = record[key] || record['uniqueKey'] || uniqueKeyEntity || name;
  return { ...Object.fromEntries(content), [key]: own, orgId, organizationId: orgId };
}

/**
 * Sends refused records once more, all or those with the given keys. Each is settled by itself: what the server takes
 * leaves the list and comes back with the next fetch, all others stay as they are. Answers how many were taken.
 */
export async function retryRefused(exchange: Exchange, keys?: readonly string[]): Promise<number> {
  const isWanted = ({ row }: { row: Row }) =>
    canMend(row['rejectedFor']) && (!keys || keys.includes(row['uniqueUnsyncedEntity']));
  let taken = 0;
  for (const [entity, all] of Map.groupBy(parked(exchange).filter(isWanted), (one) => one.entity)) {
    for (const part of parts(all)) {
      const records = part.map(({ row }) => mended(entity, exchange.orgId, row));
      const reply = await exchange.post<Record<string, ReturnedRecord[]>>(
        paths.add,
        { [entity.entityName]: records },
        { edits: 'joined' },
      );
      const returned = reply[entity.entityName] ?? [];
      exchange.write((draft) => {
        for (const [place, { row }] of part.entries()) {
          const answer = returned[place];
          if (answer && !answer.rejectedFor && !answer.outdated) {
            draft.drop('unsyncRecords', row['uniqueUnsyncedEntity']);
            taken++;
          } else {
            const rejectedFor = answer?.rejectedFor || row['rejectedFor'];
            draft.put('unsyncRecords', { ...row, rejectedFor, retryFixedNum: row['retryFixedNum'] + 1 });
          }
        }
      });
    }
  }
  return taken;
}

/**
 * Tries all of them once more and reports those that stay, each once. Answers how many were reported; null when the
 * server passes no reports on, which keeps nothing else from being sent.
 */
export async function reportRefused(exchange: Exchange): Promise<number | null> {
  await retryRefused(exchange);
  // What is too large for the server is too large for a report.
  const unknown = parked(exchange).filter(({ row }) => !row['isReported'] && row['rejectedFor'] !== refusal.tooLarge);
  for (const part of parts(unknown)) {
    const records = part.map(({ entity, row }) => ({ entity, record: row['entityObject'] }));
    try {
      await tellSupport(exchange, records);
    } catch (error) {
      if (error instanceof SyncFailure && error.status >= noServiceFrom) return null;
      throw error;
    }
    exchange.write((draft) => {
      for (const { row } of part) draft.put('unsyncRecords', { ...row, isReported: true });
    });
  }
  return unknown.length;
}
