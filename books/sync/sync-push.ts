import { entities, type Entity } from '../../protocol/entities.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { batch, paths, refusal, status, type ReturnedRecord } from '../../protocol/wire.ts';
import { joinEdits } from '../core/joining.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { readable } from '../records/row-shapes.ts';
import { bearsCopy, isPaidBy } from '../records/facts.ts';
import { joinedWriteOff } from '../records/money/payment-records.ts';
import type { Draft } from '../store/draft.ts';
import type { UnsentRecord } from '../store/stored-books.ts';
import { isLasting } from './lasting-records.ts';
import { isRefusal, only, postKnown } from './known-kinds.ts';
import { arrivalsOf, tellMeetings } from './meetings.ts';
import { fileOrSetAside, park, tellSupport } from './refused.ts';
import { isSameSave, largestRequest, slices, SyncFailure, type Exchange } from './sync-exchange.ts';
import { takenOff } from './taken-off.ts';
import { hasYielded, isMadeFrom, notedSince, signed, yieldedOn } from './yielded.ts';

/** So many records of one save go at once. */
const mostTogether = 5 * batch;

interface Waiting {
  entity: Entity;
  record: UnsentRecord;
}

const sizeOf = (records: readonly Waiting[]) => sumOf(records, ({ record }) => record.size);

/** One save after the other, accounts and products before what names them. */
function saves(records: readonly Waiting[]): Waiting[][] {
  const place = ({ entity }: Waiting) => Number(!isLasting(entity.store));
  const inOrder = records.toSorted((a, b) => place(a) - place(b) || a.record.savedAt - b.record.savedAt);
  const all: Waiting[][] = [];
  for (const next of inOrder) {
    const last = all.at(-1)?.at(-1);
    if (last && isSameSave(last.record.savedAt, next.record.savedAt)) all.at(-1)!.push(next);
    else all.push([next]);
  }
  return all;
}

/**
 * What was saved together goes in one request: when the line breaks, no other device has half of it. Fewer records go at
 * once where they are large, or one long invoice after the other would hold up all books for ever.
 */
function* requests(records: readonly Waiting[]): Generator<Waiting[]> {
  let request: Waiting[] = [];
  for (const save of saves(records)) {
    const isWhole = save.length <= mostTogether && sizeOf(save) <= largestRequest;
    for (const part of isWhole ? [save] : save.map((one) => [one])) {
      const isFull = request.length + part.length > batch || sizeOf(request) + sizeOf(part) > largestRequest;
      if (request.length && isFull) {
        yield request;
        request = [];
      }
      request.push(...part);
    }
  }
  if (request.length) yield request;
}

/** Cut between two saves, where there are two. */
function halves(request: readonly Waiting[]): Waiting[][] {
  const distance = (place: number) => Math.abs(place - request.length / 2);
  const isCut = ({ record }: Waiting, place: number) =>
    place > 0 && !isSameSave(request[place - 1].record.savedAt, record.savedAt);
  const cuts = request.flatMap((one, place) => (isCut(one, place) ? [place] : []));
  const [cut = Math.ceil(request.length / 2)] = cuts.toSorted((a, b) => distance(a) - distance(b));
  return [request.slice(0, cut), request.slice(cut)];
}

/** Other servers take one list at a time. */
const oneKindEach = (records: readonly Waiting[]): Waiting[][] =>
  [...Map.groupBy(records, ({ entity }) => entity).values()].flatMap((part) => [...slices(part, batch)]);

/** They give no mark either. */
async function isOther(exchange: Exchange): Promise<boolean> {
  if (exchange.mark === undefined) await exchange.get(paths.epochs, {});
  return !(exchange.mark ??= '');
}

const counts = (lists: readonly { entity: Entity; count: number }[]) =>
  Object.fromEntries(lists.map(({ entity, count }) => [entity.store, count]));

/** The texts of a request, which the file holds until there is an answer: the program may end before. */
const noteSent = (exchange: Exchange, request: readonly Waiting[]) =>
  exchange.write(
    (draft) =>
      [...Map.groupBy(request, ({ entity }) => entity)]
        .map(([entity, part]) => {
          const keys = part.map(({ record }) => record.key);
          return { entity, texts: draft.textsToSend(entity.store, keys) };
        })
        .filter(({ texts }) => texts.size),
    { outlivesPowerCut: true },
  );

/** So often an edit is joined to a newer record and sent again; other devices may change it all the while. */
const mostRounds = 5;

/** Sends what was made or changed on this device, kind by kind, as far as it is due. */
export async function pushRecords(
  exchange: Exchange,
  dueOf: (entity: Entity, records: UnsentRecord[]) => UnsentRecord[] = (_, records) => records,
  round = 1,
): Promise<void> {
  const lists = entities
    .map((entity) => ({ entity, records: dueOf(entity, exchange.books.unsent(entity.store)) }))
    .filter(({ records }) => records.length);
  if (!lists.length) return;
  exchange.tell('pullPostRecordResponse', { showLoader: true, postRecordList: null });
  const postRecordList = counts(lists.map(({ entity, records }) => ({ entity, count: records.length })));
  exchange.tell('pullPostRecordResponse', { showLoader: false, postRecordList });

  const refused: { entity: Entity; records: ReturnedRecord[] }[] = [];
  let hasOutdated = false;
  const waiting = lists.flatMap(({ entity, records }) => records.map((record) => ({ entity, record })));
  const due = (await isOther(exchange)) ? oneKindEach(waiting) : [...requests(waiting)];
  for (let request = due.shift(); request; request = due.shift()) {
    const sent = noteSent(exchange, request);
    if (!sent.length) continue;
    const recordsOf = ({ store }: Entity, texts: ReadonlyMap<string, string>) =>
      Array.from(texts, ([key, text]) => {
        const record = withoutMarks(JSON.parse(text));
        const off = takenOff(store, record, exchange.books.baseOf(store, key), exchange.device);
        return { ...signed(record, exchange.device), ...(off && { takenOff: off }) };
      });
    const body = Object.fromEntries(sent.map(({ entity, texts }) => [entity.entityName, recordsOf(entity, texts)]));
    const some = (lists: readonly string[]) => only(body, lists);
    const reply = await postKnown<Record<string, ReturnedRecord[]>>(exchange, paths.add, Object.keys(body), some, {
      edits: 'joined',
    }).catch((error) => {
      if (!isRefusal(error)) throw error;
      exchange.write((draft) => sent.forEach(({ entity, texts }) => draft.answered(entity.store, texts.keys())));
      if ((error as SyncFailure).status !== status.tooLarge) throw error;
      return null;
    });
    if (!reply && request.length > 1) {
      due.unshift(...halves(request));
      continue;
    }
    for (const { entity, texts } of sent) {
      const returned = reply ? (reply[entity.entityName] ?? []) : body[entity.entityName].map(tooLarge(entity));
      hasOutdated ||= returned.some(({ outdated }) => outdated);
      const parked = await settle(exchange, entity, texts, returned);
      if (parked.length) refused.push({ entity, records: parked });
      exchange.tell('postResponseData', { [entity.store]: texts.size });
    }
  }
  if (refused.length) await report(exchange, refused);
  // Before anything else is sent that was saved with them.
  if (hasOutdated && round < mostRounds) await pushRecords(exchange, dueOf, round + 1);
}

/** What no proxy on the way lets through is refused like what the server refuses. */
const tooLarge =
  ({ key }: Entity) =>
  (record: Row): ReturnedRecord => ({
    ...record,
    uniqueKey: record[key],
    serverUpdatedTime: record.serverUpdatedTime ?? 0,
    rejectedFor: refusal.tooLarge,
  });

/** For the people who mend such records; the user has them on the list already. */
async function report(exchange: Exchange, refused: { entity: Entity; records: ReturnedRecord[] }[]): Promise<void> {
  exchange.tell('recordsRefused', counts(refused.map(({ entity, records }) => ({ entity, count: records.length }))));
  const all = refused.flatMap(({ entity, records }) => records.map((record) => ({ entity, record })));
  await tellSupport(exchange, all).catch(() => undefined);
}

/**
 * Earlier versions have left a verdict in it that names a device. Who has deleted it the server knows by itself, and an
 * older one would tell others by which name it knows this device.
 */
const withoutMarks = ({ syncFlag, overruled, deletedOn, ...record }: Row): Row => record;

/**
 * The server's copy takes the place of a row, joined with what was changed here since, or while somebody else had
 * changed the same record. Answers what was refused.
 */
async function settle(
  exchange: Exchange,
  entity: Entity,
  sent: ReadonlyMap<string, string>,
  returned: ReturnedRecord[],
): Promise<ReturnedRecord[]> {
  const refused = returned.filter((record) => record.rejectedFor);
  const accepted = returned.filter((record) => !record.rejectedFor);
  const standing = refused.length ? await standingRecords(exchange, entity, refused) : new Map();

  const arrivals = arrivalsOf(
    exchange,
    entity,
    accepted.map(({ uniqueKey }) => uniqueKey),
  );
  exchange.write((draft) => {
    const isAsSent = (key: string) => draft.textOf(entity.store, key) === sent.get(key);
    draft.answered(entity.store, sent.keys());
    fileOrSetAside(exchange, draft, entity, accepted, (some) => {
      for (const record of some) join(exchange, draft, entity, record, sent.get(record.uniqueKey)!);
    });
    for (const record of refused) {
      const key = record.uniqueKey;
      if (!isAsSent(key)) continue;
      park(draft, entity, record, exchange.orgId);
      const before = standing.has(key) ? [standing.get(key)] : [];
      fileOrSetAside(exchange, draft, entity, before, (some) => draft.upsert([[entity.store, some.map(levelRow)]]));
    }
  });
  tellMeetings(exchange, entity, arrivals);
  return refused;
}

function join(exchange: Exchange, draft: Draft, entity: Entity, record: ReturnedRecord, sent: string): void {
  const { outdated, ...returned } = record;
  const key = record.uniqueKey;
  const ours = draft.textOf(entity.store, key);
  if (ours === undefined) return;
  const theirs = levelRow(returned as ReturnedRecord);
  // What was sent and not taken was made from an older record; else the server's was made from what was sent.
  const before = outdated ? draft.baseOf(entity.store, key) : JSON.parse(sent);
  // Of what a server had lost that was put back nothing is missing there when somebody has gone on from it.
  const base = before?.['known'] && isMadeFrom(theirs, before['known']) ? before['known'] : before;
  // An edit is made from what was read: a field that it has only filled in is none that it has changed.
  const read = (version: Row) => readable(entity.store, version);
  const edit = read(JSON.parse(ours));
  const joined = joinEdits(base && read(base), edit, read(theirs), { isBaseLost: !!base?.['hasLost'] });
  const isWriteOff = entity.store === 'writeOff';
  const { row, isOurs, yielded } = isWriteOff ? joinedWriteOff(joined, [edit, read(theirs)]) : joined;
  const [here, there] = [edit, theirs].map((version) => Number(version['device_modified_on']) || 0);
  // Also when it says nothing new: by the time of the last save others know which edit is later.
  if (isOurs || here > there) {
    const giving = yielded === 'theirs' && base ? yieldedOn(theirs, base.serverUpdatedTime) : theirs['yieldedOn'];
    const noted = { ...giving, ...notedSince(base, edit, theirs) };
    const verdict = Object.keys(noted).length && { yieldedOn: noted };
    draft.rebase(entity.store, { ...row, device_modified_on: Math.max(here, there), ...verdict }, theirs);
  } else draft.upsert([[entity.store, [theirs]]]);
  if (isWriteOff && !row['amount']) draft.remove(entity, [key], true);
  if (yielded === 'ours') keepPayment(exchange, draft, row, key);
  const hasGivenWay = (yielded === 'ours' && base) || hasYielded(theirs, edit, exchange.device);
  if (hasGivenWay) exchange.tellYielded(entity, edit, row);
}

/**
 * Whoever puts something on credit deletes the payment that it had made. Where that edit gives way to one that says
 * otherwise, so does the deletion.
 */
function keepPayment({ books }: Exchange, draft: Draft, record: Row, key: string): void {
  const notes = books.rows('deleteRecord').filter(isUnsent);
  const payments = notes.filter(
    ({ record: payment }) =>
      payment?.['otherUniqueKeyFK'] === key && bearsCopy('payment', payment) && isPaidBy(record, payment),
  );
  const keys = payments.map((note) => note['uniqueKeyEntity']);
  const links = notes.filter((note) => keys.includes(note['record']?.['uniqueKeyFKPaymentEntity']));
  for (const { entityType, uniqueKeyEntity, record: deleted } of [...payments, ...links]) {
    draft.put(entityType, deleted);
    draft.drop('deleteRecord', uniqueKeyEntity);
  }
}

/** What the server holds of refused records, so that the version before the refused one comes back. */
async function standingRecords(exchange: Exchange, entity: Entity, refused: ReturnedRecord[]) {
  const keys = refused.map((record) => record.uniqueKey);
  return new Map((await exchange.records(entity, keys)).map((record) => [record.uniqueKey, record]));
}

/** The server's record as it is kept here. */
export const levelRow = ({ uniqueKey, rejectedFor, ...record }: ReturnedRecord): Row => ({ ...record, syncFlag: 3 });
