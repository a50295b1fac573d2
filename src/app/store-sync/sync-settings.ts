import { isUnsent, type Row } from './database.ts';
import type { FirstData } from './first-data.ts';
import { joinRows, singletons, type Singleton } from './singletons.ts';
import type { Exchange } from './sync-exchange.ts';

/** How far an organisation's books on this device are level with the server's. */
export interface SyncState extends Row {
  /** Everything that changed on the server up to this time is here. */
  serverTime?: number;
  /** The settings rows as the server last told them. */
  known?: Partial<Record<string, Row>>;
  /** The books have begun on this device, and their first accounts are still to be made. */
  begun?: boolean;
}

export const syncStateOf = (exchange: Exchange): SyncState => exchange.books.rows('syncState').at(-1) ?? {};

/** This account's books begin on another device, which has to send them first. */
export class Unprepared extends Error {}

/** Brings the settings rows level with the server's, field by field, whoever changed them. */
export async function levelSettings(exchange: Exchange, firstData: () => FirstData | null): Promise<void> {
  for (const kind of singletons) {
    const known = syncStateOf(exchange).known?.[kind.store];
    const reply = await exchange.get<Record<string, Row | null>>(kind.pull, sinceOf(known));
    const theirs = reply[kind.reply];
    if (theirs) await adopt(exchange, kind, theirs, known);
    else if (!known) await begin(exchange, kind, firstData);
    if (theirs) {
      exchange.tell('pullSettingEntityData', { [kind.store]: 1 });
      exchange.tell('receiveResponseData', { [kind.store]: 1 });
    }
    await push(exchange, kind);
  }
}

const sinceOf = (known: Row | undefined) => ({ lastEpoch: String(known?.serverUpdatedTime ?? 0) });

/** Several devices may send at once; whoever stands on an older row joins the newer one and sends again. */
async function push(exchange: Exchange, kind: Singleton): Promise<void> {
  for (let attempt = 0; attempt < 5; attempt++) {
    const sent = exchange.books.singleton(kind.store);
    if (!sent || !isUnsent(sent)) return;
    const known = syncStateOf(exchange).known?.[kind.store];
    const { _uuid, syncFlag, ...row } = sent;
    const body = kind.store === 'organization' ? { org: row } : row;
    const reply = await exchange.post<Record<string, Row> & { outdated?: boolean }>(kind.push, body, sinceOf(known));
    await adopt(exchange, kind, reply[kind.reply], reply.outdated ? known : sent);
    if (!reply.outdated) exchange.tell('postResponseData', { [kind.store]: 1 });
  }
}

/** `base` is the row from which both the server's and ours were made. */
async function adopt(exchange: Exchange, kind: Singleton, theirs: Row, base: Row | undefined): Promise<void> {
  await exchange.write([kind.store, 'syncState'], async (draft) => {
    const ours = await draft.singleton(kind.store);
    const state: SyncState | undefined = await draft.singleton('syncState');
    await draft.putSingleton(kind.store, joinRows(base, ours, theirs));
    const known = { ...state?.known, [kind.store]: theirs };
    await draft.putSingleton('syncState', { ...state, orgId: exchange.orgId, known });
  });
}

/** The server has no row yet: a new organisation begins with ours, or with the usual one. */
async function begin(exchange: Exchange, { store }: Singleton, firstData: () => FirstData | null): Promise<void> {
  if (store !== 'setting' && store !== 'transactionNo') return;
  const first = firstData();
  if (!first && exchange.books.singleton(store)) return;
  if (!first) throw new Unprepared();
  await exchange.write([store, 'syncState'], async (draft) => {
    if (!(await draft.singleton(store))) await draft.putSingleton(store, first[store]);
    const state = await draft.singleton('syncState');
    if (store === 'transactionNo') {
      await draft.putSingleton('syncState', { ...state, orgId: exchange.orgId, begun: true });
    }
  });
}
