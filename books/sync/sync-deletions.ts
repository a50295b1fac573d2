import { entityOfIdList, entityOfStore, type Entity, type StoreName } from '../../protocol/entities.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { batch, paths, type ReturnedRecord } from '../../protocol/wire.ts';
import { keysNamedBy, keysNeededBy } from '../records/references.ts';
import { isSameWriteOff } from '../records/money/payment-records.ts';
import { isSameCount } from '../records/stock/counts.ts';
import { isRefusal, only, postKnown } from './known-kinds.ts';
import { isLasting } from './lasting-records.ts';
import { tellMeetings } from './meetings.ts';
import type { Draft } from '../store/draft.ts';
import type { UnsentRecord } from '../store/stored-books.ts';
import { fileOrSetAside } from './refused.ts';
import { isSameSave, slices, type Exchange } from './sync-exchange.ts';
import { levelRow } from './sync-push.ts';
import { changeSyncState } from './sync-state.ts';

const keyOf = (note: Row): string => note['uniqueKeyEntity'];

/**
 * Tells the server what was deleted on this device. The note of a deletion goes when the server knows; of an account or a
 * product it is all that is left anywhere. What was deleted along with something comes after it, and stays with it.
 */
export async function pushDeletions(exchange: Exchange, deletions: readonly Row[]): Promise<void> {
  const isPending = (note: Row) => {
    const present = exchange.books.row('deleteRecord', keyOf(note));
    return present?.['createdDate'] === note['createdDate'] && present?.['entityType'] === note['entityType'];
  };
  for (let rest = deletions.filter(isPending); rest.length; rest = rest.filter(isPending)) {
    const going = new Map(rest.map((note) => [keyOf(note), note]));
    const first = rest.filter((note) => !namedBy(note).some((key) => isAlong(note, going.get(key))));
    // An invoice and its estimate name each other.
    const due = first.length ? first : rest;
    for (const notes of slices(due, batch)) await push(exchange, notes, isPending);
    rest = rest.filter((note) => !due.includes(note));
  }
}

/** Some deletions, and those of everything that went along. */
export function withAlong(some: readonly Row[], deletions: readonly Row[]): Row[] {
  const naming = new Map<string, Row[]>();
  for (const note of deletions) for (const key of namedBy(note)) naming.set(key, [...(naming.get(key) ?? []), note]);
  const all = new Set(some);
  for (const note of all) {
    for (const other of naming.get(keyOf(note)) ?? []) if (isAlong(other, note)) all.add(other);
  }
  return [...all];
}

const namedBy = ({ entityType, record }: Row): string[] => (record ? keysNamedBy(entityType, record) : []);

const isAlong = (note: Row, other: Row | undefined): boolean =>
  !!other && other !== note && isSameSave(note['createdDate'], other['createdDate']);

async function push(exchange: Exchange, notes: readonly Row[], isPending: (note: Row) => boolean): Promise<void> {
  const { books } = exchange;
  const keys: Record<string, string[]> = {};
  const times: Record<string, number[]> = {};
  const versions: Record<string, number[]> = {};
  for (const { entityType, uniqueKeyEntity, createdDate, syncFlag, serverUpdatedTime } of notes) {
    const entity = entityOfStore(entityType);
    // A record that was made anew under its old key lives on.
    if (!entity || syncFlag !== 1 || books.row(entity.store, uniqueKeyEntity)) continue;
    (keys[entity.entityId] ??= []).push(uniqueKeyEntity);
    (times[entity.entityId] ??= []).push(createdDate);
    // Of accounts and products a change is not enough, they have to be used.
    if (!isLasting(entity.store)) (versions[entity.entityId] ??= []).push(serverUpdatedTime ?? 0);
  }
  const changed = Object.keys(keys).length ? await send(exchange, keys, times, versions) : [];
  const staying = await withoutFollowing(exchange, changed, notes);
  const along = staying.length ? await wentWith(exchange, staying) : [];
  exchange.write((draft) => {
    for (const note of notes.filter(isPending)) {
      if (isLasting(note['entityType'])) draft.put('deleteRecord', { ...note, syncFlag: 3 });
      else draft.drop('deleteRecord', keyOf(note));
    }
    for (const [entity, record] of [...staying, ...along]) {
      const { store } = entity;
      fileOrSetAside(exchange, draft, entity, [record], () => {
        const isThere = exchange.books.facts.links.isThere;
        // Somebody may have made it anew meanwhile.
        if (isThere(record.uniqueKey)) return;
        // Something else that it needs is deleted as well. Whether that stays so is told by the next fetch, which brings it.
        if (!keysNeededBy(store, record).every(isThere)) return fetchFrom(exchange, draft, record);
        draft.upsert([[store, [levelRow(record)]]]);
        draft.drop('deleteRecord', record.uniqueKey);
      });
    }
  });
  for (const [entity, { uniqueKey }] of [...staying, ...along]) {
    tellMeetings(exchange, entity, new Map([[uniqueKey, undefined]]));
  }
  for (const [entity, { uniqueKey }] of staying) exchange.tellStays(entity, uniqueKey);
}

const fetchFrom = (exchange: Exchange, draft: Draft, { serverUpdatedTime: changed = 0 }: ReturnedRecord): void =>
  changeSyncState(draft, exchange.orgId, ({ serverTime }) => ({
    serverTime: serverTime && Math.min(serverTime, changed - 1),
    level: undefined,
  }));

type Standing = readonly [Entity, ReturnedRecord];

/**
 * These change with documents, which is no reason to keep them: something was sold after a count, or is not given up any
 * more. Each tells whether that was all.
 */
const followers: Partial<Record<StoreName, (before: Row | undefined, after: Row) => boolean>> = {
  reconcile: isSameCount,
  writeOff: isSameWriteOff,
};
export const isFollower = (store: StoreName): boolean => store in followers;
export const hasOnlyFollowed = (store: StoreName, before: Row | undefined, after: Row): boolean =>
  !!followers[store]?.(before, after);

/**
 * All but the write-offs to which others still have links that are deleted here. They may claim more than is given up by
 * now, and would take it from those that stay.
 */
export const withoutClaimed =
  ({ books }: Exchange) =>
  ({ store }: Entity, records: UnsentRecord[]): UnsentRecord[] => {
    if (store !== 'writeOff' || !records.length) return records;
    const notes = books.rows('deleteRecord').filter(isUnsent);
    const claimed = new Set(notes.map(({ record }) => record?.['uniqueKeyFKPaymentEntity']));
    return records.filter(({ key }) => !claimed.has(key));
  };

/** What has only followed others is deleted as it is now. */
async function withoutFollowing(exchange: Exchange, changed: Standing[], notes: readonly Row[]): Promise<Standing[]> {
  const noteOf = new Map(notes.map((note) => [keyOf(note), note]));
  const isFollowing = ([{ store }, record]: Standing) =>
    hasOnlyFollowed(store, noteOf.get(record.uniqueKey)!['record'], record);
  const following = changed.filter(isFollowing);
  if (!following.length) return changed;
  const lists = [...Map.groupBy(following, ([{ entityId }]) => entityId)];
  const ofEach = <Value>(valueOf: (record: ReturnedRecord) => Value) =>
    Object.fromEntries(lists.map(([list, some]) => [list, some.map(([, record]) => valueOf(record))]));
  const staying = await send(
    exchange,
    ofEach(({ uniqueKey }) => uniqueKey),
    ofEach(({ uniqueKey }): number => noteOf.get(uniqueKey)!['createdDate']),
    ofEach(({ serverUpdatedTime }) => serverUpdatedTime),
  );
  return [...changed.filter((one) => !isFollowing(one)), ...staying];
}

/** What was deleted along with some records, as the server has it: it has not heard of that yet. */
async function wentWith(exchange: Exchange, staying: readonly Standing[]): Promise<Standing[]> {
  const all = exchange.books.rows('deleteRecord').filter(isUnsent);
  const keys = staying.map(([, record]) => record.uniqueKey);
  const along = withAlong(
    all.filter((note) => keys.includes(keyOf(note))),
    all,
  ).filter((note) => !keys.includes(keyOf(note)));
  const found = new Map<string, Standing>();
  for (const [store, notes] of Map.groupBy(along, (note) => note['entityType'] as string)) {
    const entity = entityOfStore(store)!;
    for (const part of slices(notes.map(keyOf), batch)) {
      for (const record of await exchange.records(entity, part)) found.set(record.uniqueKey, [entity, record]);
    }
  }
  // What something else needs comes before it.
  return along.map((note) => found.get(keyOf(note))).filter((one) => !!one);
}

type Numbers = Record<string, number[]>;

/** Answers what stays, because others have changed it since the version that was deleted here. */
async function send(
  exchange: Exchange,
  keys: Record<string, string[]>,
  times: Numbers,
  versions: Numbers,
): Promise<Standing[]> {
  const ask = (beside: (lists: readonly string[]) => object) => {
    const bodyOf = (lists: readonly string[]) => ({ ...only(keys, lists), ...beside(lists) });
    return postKnown<Record<string, string[]>>(exchange, paths.remove, Object.keys(keys), bodyOf);
  };
  const reply = await ask((lists) => ({ times: only(times, lists), versions: only(versions, lists) })).catch(
    (error) => {
      if (!isRefusal(error)) throw error;
      // An older server deletes whatever it has.
      return ask((lists) => ({ times: only(times, lists) }));
    },
  );
  const staying: Standing[] = [];
  for (const [list, all] of Object.entries(keys)) {
    const entity = entityOfIdList(list)!;
    const left = all.filter((key) => reply[list] && !reply[list].includes(key));
    const records = left.length ? await exchange.records(entity, left) : [];
    staying.push(...records.map((record) => [entity, record] as const));
  }
  return staying;
}
