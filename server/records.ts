import { hash } from 'node:crypto';
import { parties } from '../books/core/accounts/account-types.ts';
import type { Entity } from '../protocol/entities.ts';
import { withoutNotes, type Row } from '../protocol/rows.ts';
import { refusal, type ReturnedRecord } from '../protocol/wire.ts';
import type { Transaction } from './database/database.ts';
import { leaveMark } from './marks.ts';
import { tooLarge } from './refusal.ts';
import { fingerprint } from './secrets.ts';

export type Content = Record<string, unknown>;

/** Who sends or asks: always read from the token, never from what came with it. */
export interface Sender {
  organisation: number;
  device: string;
}

/** In bytes: twice an invoice of 5,000 lines. What the online store shows is for strangers, who ask for all of it at once. */
const largestOf = (kind: string): number => (kind === 'ecommProduct' ? 100_000 : 10_000_000);
/** In bytes, of stored records. One is always answered, however large it was when it came. */
const largestAnswer = 20_000_000;

interface StoredRow {
  content: string;
  changed: number;
  deleted: number;
  arrivals: string;
}

/** The times of an organisation's next changes, of which the last leaves a mark. Answers the first. */
export async function takeTimes(transaction: Transaction, sender: Sender, count: number): Promise<number> {
  const first = await passTimes(transaction, sender.organisation, count);
  await leaveMark(transaction, sender, first + count - 1);
  return first;
}

/** No change ever bears these times again, whatever the clock does, so that "changed after" never skips one. */
export async function passTimes(transaction: Transaction, organisation: number, count: number): Promise<number> {
  const now = Date.now();
  const row = await transaction.one<{ last_change: number }>(
    `UPDATE organisation SET last_change = CASE WHEN last_change < ? THEN ? ELSE last_change + ? END
     WHERE id = ? RETURNING last_change`,
    ...[now, now + count - 1, count, organisation],
  );
  return row!.last_change - count + 1;
}

const find = (transaction: Transaction, organisation: number, kind: string, key: string) =>
  transaction.one<StoredRow>(
    'SELECT content, changed, deleted, arrivals FROM record WHERE organisation = ? AND kind = ? AND record_key = ?',
    organisation,
    kind,
    key,
  );

const replacing = `ON CONFLICT (organisation, kind, record_key) DO UPDATE SET
  changed = excluded.changed, deleted = excluded.deleted, content = excluded.content, arrivals = excluded.arrivals`;

/** Built once, because every save looks it up. */
const insertion = `INSERT INTO record (organisation, kind, record_key, changed, deleted, content, arrivals) VALUES (?, ?, ?, ?, ?, ?, ?)
     ${replacing}`;

const write = (transaction: Transaction, organisation: number, kind: string, key: string, row: StoredRow) =>
  transaction.run(insertion, organisation, kind, key, row.changed, row.deleted, row.content, row.arrivals);

type Arrivals = Record<string, string | string[]>;

/** So many of each device's messages about a record are known again. */
const mostRemembered = 5;

/**
 * What each device sent last for a record. A device whose answer was lost sends the same once more, and a server that
 * stood still, or a proxy, may bring it when more has come from that device since: neither may undo what was done in
 * between. Only a message that bears its moment is known for certain to be late; others may be meant anew.
 */
function arrival(arrivals: Arrivals, sender: Sender, sent: string, bearsMoment: boolean) {
  // An earlier version remembered one.
  const earlier = [arrivals[sender.device] ?? []].flat();
  const repeated = earlier[0] === sent || (bearsMoment && earlier.includes(sent));
  const all = [sent, ...earlier.filter((one) => one !== sent)].slice(0, mostRemembered);
  return { repeated, arrivals: { ...arrivals, [sender.device]: all } };
}

/**
 * Stores one record as it was sent, or merged with what stands, and answers it as it now stands.
 * A sender who knows the record only as it was at `known` gets null when it has changed since.
 */
export async function store(
  transaction: Transaction,
  sender: Sender,
  kind: string,
  key: string,
  sent: Content,
  time: number,
  merge: (standing: Content, sent: Content) => Content = (_, sent) => sent,
  known = Infinity,
  text = JSON.stringify(sent),
): Promise<Content | null> {
  const standing = await find(transaction, sender.organisation, kind, key);
  const bearsMoment = !!(sent['device_modified_on'] || sent['deviceModifiedDate']);
  const print = hash('sha256', text, 'base64').slice(0, 16);
  const { repeated, arrivals } = arrival(JSON.parse(standing?.arrivals ?? '{}'), sender, print, bearsMoment);
  if (repeated)
    return standing!.deleted ? { ...sent, serverUpdatedTime: standing!.changed } : JSON.parse(standing!.content);
  // Whoever changes what another device has deleted wants it back.
  if (standing && !standing.deleted && standing.changed > known) return null;

  const record = { ...merge(standing ? JSON.parse(standing.content) : {}, sent), serverUpdatedTime: time };
  const row = { content: JSON.stringify(record), changed: time, deleted: 0, arrivals: JSON.stringify(arrivals) };
  await write(transaction, sender.organisation, kind, key, row);
  return record;
}

/** Fields without which a record of the kind means nothing to the books. */
const needed: Partial<Record<string, readonly [field: string, code: number]>> = {
  product: ['productName', refusal.noProductName],
  reconcile: ['uniqueKeyProductEntity', refusal.noProduct],
  sale: ['uniqueKeyFKClient', refusal.noClient],
  saleReturn: ['uniqueKeyFKClient', refusal.noClient],
  purchase: ['uniqueKeyFKClient', refusal.noClient],
  purchaseReturn: ['uniqueKeyFKClient', refusal.noClient],
};

export const isKey = (key: unknown): key is string =>
  typeof key === 'string' && !!key && key.length <= 200 && !key.includes('\0');

function verdict(entity: Entity, record: Content, organisation: number, size: number): number {
  const claimed = [record['orgId'], record['organizationId']].filter(Boolean);
  if (claimed.some((id) => Number(id) !== organisation)) return refusal.otherOrganisation;
  if (!isKey(record[entity.key])) return refusal.noKey;
  if (size > largestOf(entity.store)) return refusal.tooLarge;
  const isClient = entity.store === 'account' && parties.includes(Number(record['accountType']));
  const [field, code] = isClient ? (['nameOfAccount', refusal.noClientName] as const) : (needed[entity.store] ?? []);
  return field && !record[field] ? code! : refusal.accepted;
}

/**
 * What devices have noted of each other's edits. Phones hand none of it on, and put their record in the place of whatever
 * has come since they heard of it: those edits give way.
 */
function notesAfter(standing: Row, sent: Content): Row {
  const { editedOn, serverUpdatedTime: at, made, takenOff, yieldedOn } = standing;
  if (!editedOn) return {};
  const edits: Record<string, number> = { ...standing['edits'], [editedOn]: at };
  const known = Number(sent['serverUpdatedTime']) || Infinity;
  const since = Object.entries(edits).filter(([name, time]) => time > known && !(yieldedOn?.[name] >= time));
  return {
    edits,
    made: made && { at, ...made },
    takenOff: takenOff?.map((one: Row) => ({ at, ...one })),
    yieldedOn: since.length ? { ...yieldedOn, ...Object.fromEntries(since.map(([name]) => [name, at])) } : yieldedOn,
  };
}

/** Stores a device's records; each comes back whole, with the verdict on it. */
export async function pushRecords(
  transaction: Transaction,
  sender: Sender,
  entity: Entity,
  records: readonly Content[],
  joinsEdits = false,
): Promise<ReturnedRecord[]> {
  let time = await takeTimes(transaction, sender, records.length);
  // Whatever the device says: this is what others may know of it, and who had deleted it.
  const signed = (standing: Content, sent: Content) => ({
    ...(joinsEdits ? sent : { ...withoutNotes(sent), ...notesAfter(standing, sent) }),
    deletedOn: standing['deletedOn'],
    editedOn: fingerprint(sender.device),
  });
  const answers: ReturnedRecord[] = [];
  for (const { _uuid, syncFlag, rejectedFor: _, ...sent } of records) {
    const key = String(sent[entity.key] ?? '');
    const own = { ...sent, orgId: sender.organisation };
    const text = JSON.stringify(own);
    const code = verdict(entity, sent, sender.organisation, Buffer.byteLength(text));
    const known = joinsEdits ? Number(sent['serverUpdatedTime'] ?? 0) : Infinity;
    const record = code
      ? { serverUpdatedTime: 0, ...sent }
      : ((await store(transaction, sender, entity.store, key, own, time++, signed, known, text)) ?? {
          ...(await singleton(transaction, sender.organisation, entity.store, 0, key)),
          outdated: true,
        });
    answers.push({ ...record, uniqueKey: key, rejectedFor: code } as ReturnedRecord);
  }
  return answers;
}

/** What a deletion needs to know of a record, which may be too large to read. */
interface Trace {
  changed: number;
  deleted: number;
  arrivals: Arrivals;
  /** When each device has deleted it, if it is deleted. */
  content: { deletedOn?: Record<string, number> };
}
const trace = `'{"changed":' || changed || ',"deleted":' || deleted || ',"arrivals":' || arrivals ||
  ',"content":' || CASE deleted WHEN 1 THEN content ELSE '{}' END || '}'`;

/**
 * Deletes records. The deletion is stored for the other devices, even if the record is unknown: it may still arrive. If
 * the device says so, `times` are when it deleted each record, and `versions` which version it knew: newer ones stay.
 * Returns the keys of records that stay, and whether the books have grown.
 */
export async function deleteRecords(
  transaction: Transaction,
  sender: Sender,
  { store: kind }: Entity,
  keys: readonly string[],
  times: readonly number[] = [],
  versions: readonly number[] = [],
): Promise<{ staying: Set<string>; hasGrown: boolean }> {
  const { organisation } = sender;
  const own = fingerprint(sender.device);
  let time = await takeTimes(transaction, sender, keys.length);
  const found = await eachOf<string>(transaction, organisation, kind, keys, trace, '0, 1');
  const traces = new Map([...found].map(([key, text]) => [key, JSON.parse(text) as Trace]));
  const written = new Set<string>();
  const staying = new Set<string>();
  for (const [index, key] of keys.entries()) {
    const standing = traces.get(key);
    if (!standing && !isKey(key)) continue;
    const sent = `deleted ${times[index] ?? time}`;
    const { repeated, arrivals } = arrival(standing?.arrivals ?? {}, sender, sent, true);
    const isNewer = standing && !standing.deleted && standing.changed > (versions[index] ?? Infinity);
    // A record that was restored after this deletion stays, too.
    const stays = repeated
      ? !standing!.deleted
      : isNewer && (await singleton(transaction, organisation, kind, 0, key))!['editedOn'] !== own;
    if (stays) staying.add(key);
    if (stays || repeated) continue;
    const content = { deletedOn: { ...standing?.content.deletedOn, [own]: time } };
    // Deleted records are written again, too, or the repetition would undo what comes after it.
    traces.set(key, { content, changed: standing?.deleted ? standing.changed : time++, deleted: 1, arrivals });
    written.add(key);
  }
  const rows = [...written].map((key) => {
    const { changed, content, arrivals } = traces.get(key)!;
    return [key, changed, JSON.stringify(content), JSON.stringify(arrivals)];
  });
  await transaction.run(
    `INSERT INTO record (organisation, kind, record_key, changed, deleted, content, arrivals)
     SELECT CAST(? AS BIGINT), ?, value ->> 0, CAST(value ->> 1 AS BIGINT), 1, value ->> 2, value ->> 3
     FROM json_each(?) AS written WHERE true ${replacing}`,
    ...[organisation, kind, JSON.stringify(rows)],
  );
  return { staying, hasGrown: traces.size > found.size };
}

/** What stands in some records, of those that there are. */
async function eachOf<Found>(
  transaction: Transaction,
  organisation: number,
  kind: string,
  keys: readonly string[],
  column: string,
  deleted = '0',
): Promise<Map<string, Found>> {
  // One by one: asked for all at once, PostgreSQL soon takes reading everything of that kind for the better way.
  const rows = await transaction.all<{ key: string; found: Found | null }>(
    `SELECT asked.value AS key, (SELECT ${column} FROM record
       WHERE organisation = ? AND kind = ? AND record_key = asked.value AND deleted IN (${deleted})) AS found
     FROM json_each(?) AS asked`,
    ...[organisation, kind, JSON.stringify(keys)],
  );
  return new Map(rows.flatMap(({ key, found }) => (found === null ? [] : [[key, found]])));
}

/** Refuses what would have more answered than fits into the memory of a busy server. */
export async function checkAnswer(
  transaction: Transaction,
  organisation: number,
  asked: readonly (readonly [entity: Entity, keys: readonly string[]])[],
): Promise<void> {
  if (asked.flatMap(([, keys]) => keys).length < 2) return;
  let size = 0;
  for (const [entity, keys] of asked) {
    const sizes = await eachOf<number>(transaction, organisation, entity.store, keys, 'octet_length(content)');
    for (const key of keys) size += sizes.get(key) ?? 0;
  }
  if (size > largestAnswer) throw tooLarge();
}

export async function recordsByKey(
  transaction: Transaction,
  organisation: number,
  entity: Entity,
  keys: readonly string[],
): Promise<ReturnedRecord[]> {
  const contents = await eachOf<string>(transaction, organisation, entity.store, keys, 'content');
  return [...contents].map(([key, content]) => ({ ...JSON.parse(content), uniqueKey: key }));
}

/** When a kind last changed; a deletion is a change too. Asked like this, the index answers at once. */
export async function lastChange(transaction: Transaction, organisation: number, kind: string): Promise<number> {
  const sql = 'SELECT MAX(changed) AS changed FROM record WHERE organisation = ? AND kind = ? AND deleted = ?';
  const last = async (deleted: number) =>
    (await transaction.one<{ changed: number | null }>(sql, organisation, kind, deleted))?.changed ?? 0;
  return Math.max(await last(0), await last(1));
}

export async function singleton(
  transaction: Transaction,
  organisation: number,
  kind: string,
  after = 0,
  key = kind,
): Promise<Content | null> {
  const row = await find(transaction, organisation, kind, key);
  return row && row.changed > after ? JSON.parse(row.content) : null;
}

/** All records of a kind, a few at a time: together they may be more than fits into the memory. */
export async function* recordsOf(
  transaction: Transaction,
  organisation: number,
  kind: string,
): AsyncGenerator<Content> {
  const few = 100;
  for (let last: string | undefined = ''; last !== undefined;) {
    const rows: { record_key: string; content: string }[] = await transaction.all(
      `SELECT record_key, content FROM record WHERE organisation = ? AND kind = ? AND record_key > ? AND deleted = 0
         AND octet_length(content) <= ? ORDER BY record_key LIMIT ?`,
      ...[organisation, kind, last, largestOf(kind), few],
    );
    for (const { content } of rows) yield JSON.parse(content);
    last = rows[few - 1]?.record_key;
  }
}
