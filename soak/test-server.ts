import type { FastifyInstance } from 'fastify';
import { entities, entityOfIdList, entityOfList } from '../protocol/entities.ts';
import { batch, paths, status, type ChangedKeys, type Reply, type ReturnedRecord } from '../protocol/wire.ts';
import { buildApp } from '../server/app.ts';
import { settingsFrom } from '../server/settings.ts';
import { ServerClient } from '../books/sync/server-client.ts';
import { slices } from '../books/sync/sync-exchange.ts';

/** What can be changed of a record by itself; its amount and its voucher are one thing, which "edit" stands for. */
export const fields = ['edit', 'notes', 'poNumber'] as const;

export const account = { email: 'books@soak.test', password: 'quite a long one' };

/** How likely a request breaks before it arrives, and how likely after it was handled. */
export interface Weather {
  before: number;
  after: number;
  /** The longest delay, in milliseconds. */
  delay: number;
  /** How long a device stays offline at most after a request was lost. */
  outage: number;
}
export const calm: Weather = { before: 0, after: 0, delay: 0, outage: 0 };

/** Said of a deletion that came after a newer edit. */
export const inVain = ' in vain';

/**
 * The real server on a real port, behind a network that loses requests and replies. It remembers
 * in which order edits and deletions reached it for the first time.
 */
export class TestServer {
  weather: Weather = calm;
  /** The place in the order of arrival, by edit, or by the key and moment of a deletion. */
  readonly arrivals = new Map<string, number>();
  address = '';
  protected readonly folder: string;
  private readonly random: () => number;
  private app!: FastifyInstance;

  constructor(folder: string, random: () => number) {
    this.folder = folder;
    this.random = random;
  }

  async start(): Promise<void> {
    this.app = await buildApp({ ...settingsFrom({}), dataFolder: this.folder });
    this.app.addHook('preSerialization', async (request, _, payload) => {
      const isDone = (payload as Reply).status === status.done;
      if (isDone) this.note(request.url.slice(1), request.body, payload as Record<string, ReturnedRecord[]>);
      return payload;
    });
    // One that is left from before a restart would break the next request.
    this.app.addHook('onRequest', async (_, reply) => void reply.header('connection', 'close'));
    const port = Number(new URL(this.address || 'http://any:0').port);
    this.address = await this.app.listen({ host: '127.0.0.1', port });
  }

  async stop(): Promise<void> {
    const closed = this.app.close();
    this.app.server.closeAllConnections();
    await closed;
  }

  private note(path: string, body: unknown, answer: Record<string, ReturnedRecord[]>): void {
    const arrive = (what: string) => {
      if (!this.arrivals.has(what)) this.arrivals.set(what, this.arrivals.size);
    };
    if (path === paths.add) {
      for (const [list, records] of Object.entries(body as Record<string, ReturnedRecord[]>)) {
        if (!entityOfList(list)) continue;
        const taken = records.filter((_, place) => !answer[list][place].outdated);
        for (const record of taken) for (const field of fields) arrive(String(record[field]));
      }
    }
    if (path === paths.remove) {
      const { times, ...lists } = body as Record<string, string[]> & { times: Record<string, number[]> };
      for (const [list, keys] of Object.entries(lists)) {
        if (!entityOfIdList(list)) continue;
        const stays = (key: string) => !(answer[list] as unknown as string[]).includes(key);
        keys.forEach((key, place) => arrive(`${key} deleted ${times[list][place]}${stays(key) ? inVain : ''}`));
      }
    }
  }

  /** A way to the server that goes through the weather. */
  client(): ServerClient {
    let offlineUntil = 0;
    const lost = (what: string) => {
      offlineUntil = Date.now() + this.random() * this.weather.outage;
      throw new TypeError(`The ${what} was lost`);
    };
    return new ServerClient(`${this.address}/`, async (address, options) => {
      const { before, after, delay, outage } = this.weather;
      if (delay) await new Promise((done) => setTimeout(done, this.random() * delay));
      if (outage && Date.now() < offlineUntil) throw new TypeError('The device is offline');
      if (this.random() < before) lost('request');
      const response = await fetch(address, options);
      if (this.random() < after) {
        await response.text();
        lost('reply');
      }
      return response;
    });
  }

  async signUp(): Promise<void> {
    const user = { email: account.email, pass: account.password, userName: 'Soak' };
    const answer = await this.client().request('POST', paths.register, { body: { user } });
    if (answer.status !== 200) throw new Error(`Nobody could sign up: ${answer.status}`);
  }

  async signIn(
    device: string,
    client = new ServerClient(`${this.address}/`),
  ): Promise<{ access_token: string; user: { orgId: number; createdTime: number } }> {
    const answer = await client.request<{ login_info: never }>('POST', paths.login, {
      headers: { 'User-Name': account.email, Password: account.password },
      body: { DeviceUUIDInfo: { uuid: device } },
    });
    if (!answer.login_info) throw new Error(`${device} could not sign in: ${answer.status}`);
    return answer.login_info;
  }

  /** Everything that the server holds, by kind and key. */
  async records(accessToken: string): Promise<Map<string, ReturnedRecord>> {
    const client = new ServerClient(`${this.address}/`);
    const post = (path: string, body: object) =>
      client.request<ChangedKeys & Record<string, ReturnedRecord[]>>('POST', path, { headers: { accessToken }, body });
    const changes = await post(paths.changes, {});
    const all = new Map<string, ReturnedRecord>();
    for (const entity of entities) {
      const keys = (changes[entity.id] ?? []) as unknown as string[];
      for (const part of slices(keys, batch)) {
        const reply = await post(paths.records, { [entity.entityId]: part });
        for (const record of reply[entity.entityName]!) all.set(`${entity.store} ${record.uniqueKey}`, record);
      }
    }
    return all;
  }
}
