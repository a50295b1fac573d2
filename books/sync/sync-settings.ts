import { isUnsent, type Row } from '../../protocol/rows.ts';
import type { FirstData } from './first-data.ts';
import { isDamaged } from '../core/settings/settings.ts';
import { changeSyncState, syncStateOf } from './sync-state.ts';
import { joinRows, singletons, withChanges, withLost, type Singleton } from './singletons.ts';
import { activeNow } from './device-facts.ts';
import type { Exchange } from './sync-exchange.ts';

/** This account's books begin on another device, which has to send them first. */
export class Unprepared extends Error {}

/**
 * Brings the settings rows level with the server's, field by field, whoever changed them. Answers the mark that the server
 * gave with the first.
 */
export async function levelSettings(
  exchange: Exchange,
  firstData: () => FirstData | null,
): Promise<string | undefined> {
  let mark: string | undefined;
  for (const kind of singletons) {
    const { sent, known } = syncStateOf(exchange);
    if (sent?.[kind.store]) await push(exchange, kind, sent[kind.store]!);
    const who = kind.store === 'setting' && { uuid: exchange.device, lastActiveTime: activeNow() };
    const reply = await exchange.get<Record<string, Row | null>>(kind.pull, { ...since(exchange, kind), ...who });
    mark ??= reply.mark;
    const theirs = reply[kind.reply];
    if (theirs) {
      exchange.tell('pullSettingEntityData', { [kind.store]: 1 });
      adopt(exchange, kind, theirs, syncStateOf(exchange).known?.[kind.store]);
      exchange.tell('receiveResponseData', { [kind.store]: 1 });
    } else if (!known?.[kind.store]) {
      begin(exchange, kind, firstData);
    }
    // Several devices may send at once: whoever stands on an older row joins the newer one and sends again.
    for (let attempt = 0; attempt < 5; attempt++) {
      const row = noteUnsent(exchange, kind);
      if (!row) break;
      await push(exchange, kind, row);
    }
  }
  return mark;
}

/** The row to send, which is noted first. */
function noteUnsent(exchange: Exchange, { store }: Singleton): Row | undefined {
  const row = exchange.books.singleton(store);
  if (!row || !isUnsent(row)) return undefined;
  exchange.write((draft) =>
    changeSyncState(draft, exchange.orgId, ({ sent }) => ({ sent: { ...sent, [store]: row } })),
  );
  return row;
}

/** In the place of a damaged row the server's is wanted, however old it is. */
function since(exchange: Exchange, { store }: Singleton) {
  const known = isDamaged(exchange.books.singleton(store)) ? undefined : syncStateOf(exchange).known?.[store];
  return { lastEpoch: String(known?.serverUpdatedTime ?? 0) };
}

/**
 * A row whose answer was lost is sent once more as it was: the server knows it again, and only
 * then can we tell what others have made of it from what they made without it.
 */
async function push(exchange: Exchange, kind: Singleton, row: Row): Promise<void> {
  const { syncFlag, ...sent } = row;
  const body = kind.store === 'organization' ? { org: sent } : sent;
  const headers = { ...since(exchange, kind), ...(kind.isTimed && { 'Device-Time': String(Date.now()) }) };
  const reply = await exchange.post<Record<string, Row> & { outdated?: boolean }>(kind.push, body, headers);
  adopt(exchange, kind, reply[kind.reply], reply.outdated ? syncStateOf(exchange).known?.[kind.store] : row);
  if (!reply.outdated) exchange.tell('postResponseData', { [kind.store]: 1 });
}

/** `base` is the row from which both the server's and ours were made. */
function adopt(exchange: Exchange, kind: Singleton, told: Row, base: Row | undefined): void {
  exchange.write((draft) => {
    const ours = draft.singleton(kind.store);
    const theirs = withLost(told, base);
    const isLost = theirs !== told;
    const row = joinRows(base, ours, theirs);
    draft.put(kind.store, isLost ? { ...row, syncFlag: 1 } : row);
    changeSyncState(draft, exchange.orgId, ({ known, sent }) => {
      // Until the server has it again, it may be told without it once more.
      const now = { ...withChanges(theirs, known?.[kind.store]), ...(isLost && { lost: base!['lost'] }) };
      return { known: { ...known, [kind.store]: now }, sent: { ...sent, [kind.store]: undefined } };
    });
  });
}

/** The server has no row yet: a new organisation begins with ours, or with the usual one. */
function begin(exchange: Exchange, { store }: Singleton, firstData: () => FirstData | null): void {
  if (store !== 'setting' && store !== 'transactionNo') return;
  const first = firstData();
  if (!first && exchange.books.singleton(store)) return;
  if (!first) throw new Unprepared();
  exchange.write((draft) => {
    if (!draft.singleton(store)) draft.put(store, first[store]);
    if (store === 'transactionNo') changeSyncState(draft, exchange.orgId, () => ({ begun: true }));
  });
}
