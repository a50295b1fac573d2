import { mkdtempSync, rmSync } from 'node:fs';
import { Agent, request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { batch, paths } from '../protocol/wire.ts';
import type { Row } from '../protocol/rows.ts';
import { findPostgres } from '../scripts/ensure-postgres.ts';
import { newDatabase, ThrowawayPostgres } from '../scripts/throwaway-postgres.ts';
import { openDatabase } from '../server/database/database.ts';
import { ServerProcess } from '../soak/server-process.ts';
import { business } from './business.ts';
import { median, ms, report, timed } from './timing.ts';

const organisations = 200;
/** In milliseconds: the first seconds don't count, in which everything is still getting warm. */
const [warming, measured] = [3000, 8000];

interface Load {
  /** Milliseconds from one answer to the next, of all organisations together. */
  each: number;
  /** What half of them wait at most. */
  wait: number;
}

/** A shop with a line of its own, from an address of its own. */
function lineOf(server: string, place: number) {
  const agent = new Agent({ keepAlive: true, maxSockets: 1, localAddress: `127.0.1.${place + 1}` });
  const ask = (method: string, path: string, headers: object, body?: object): Promise<Row> =>
    new Promise((resolve, reject) => {
      const all = { ...(body && { 'content-type': 'application/json' }), ...headers };
      const asked = request(`${server}/${path}`, { agent, method, headers: all }, async (answer) => {
        let text = '';
        for await (const part of answer.setEncoding('utf8')) text += part;
        resolve(JSON.parse(text));
      });
      asked.on('error', reject).end(body && JSON.stringify(body));
    });
  return {
    get: (path: string, headers = {}) => ask('GET', path, headers),
    post: (path: string, body: object, headers = {}) => ask('POST', path, headers, body),
    end: () => agent.destroy(),
  };
}

/** Every one of them sends something, again and again. */
async function press(shops: readonly ((count: number) => Promise<void>)[]): Promise<Load> {
  const waits: number[] = [];
  const start = performance.now() + warming;
  await Promise.all(
    shops.map(async (send) => {
      for (let count = 0, now = 0; now < start + measured; count++) {
        const begun = performance.now();
        await send(count);
        now = performance.now();
        if (begun > start) waits.push(now - begun);
      }
    }),
  );
  return { each: measured / waits.length, wait: median(waits) };
}

const [invoice] = [...business(0, 1)].find(({ store }) => store === 'sale')!.rows;

/** Each organisation sends one invoice after the other; then each asks again and again whether there is anything new. */
async function load(servers: readonly ServerProcess[]): Promise<{ saves: Load; idle: Load }> {
  const lines = Array.from({ length: organisations }, (_, place) =>
    lineOf(servers[place % servers.length].address, place),
  );
  const shops = await Promise.all(
    lines.map(async ({ get, post }, place) => {
      const user = { email: `shop${place}@quirewell.test`, pass: 'bench', userName: `Shop ${place}` };
      const { login_info: login } = await post(paths.register, { user });
      const headers = { accesstoken: login.access_token, edits: 'joined' };
      let heard = '';
      return {
        async save(count: number) {
          const saleList = [{ ...invoice, orgId: 0, uniqueKeySales: `invoice-${count}` }];
          const answer = await post(paths.add, { saleList }, headers);
          if (answer['saleList']?.[0].rejectedFor !== 0) throw new Error('An invoice was not taken.');
          heard = answer['mark'];
        },
        async ask() {
          const { hasNews } = await get(paths.news, { ...headers, since: heard, mark: heard });
          if (hasNews !== false) throw new Error('Something is new that nobody has changed.');
        },
      };
    }),
  );
  const saves = await press(shops.map(({ save }) => save));
  const idle = await press(shops.map(({ ask }) => ask));
  for (const line of lines) line.end();
  return { saves, idle };
}

const [smallOnes, large] = [5000, 100_000];
const upTo = (last: number) =>
  `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${last}) SELECT`;

/** Milliseconds for each record, when a new device fetches large books among many small ones. */
async function fetchLarge(server: ServerProcess, place: { database: string | null; dataFolder: string }) {
  const { post, end } = lineOf(server.address, 0);
  const user = { email: 'large@quirewell.test', pass: 'bench', userName: 'Large' };
  const { login_info: login } = await post(paths.register, { user });
  const database = await openDatabase(place);
  const records = 'INSERT INTO record (organisation, kind, record_key, changed, deleted, content, arrivals)';
  await database.run(`INSERT INTO organisation (id, name, last_change) ${upTo(smallOnes)} i, 'Small', 0 FROM n`);
  await database.run(`${records} ${upTo(40 * smallOnes)} 1 + i / 40, 'sale', 'sale-' || i, i, 0, '{}', '{}' FROM n
    WHERE i < ${40 * smallOnes}`);
  await database.run(
    `${records} ${upTo(large)} CAST(? AS BIGINT), 'sale', 'sale-' || i, i, 0, CAST(? AS TEXT), '{}' FROM n`,
    ...[login.user.orgId, JSON.stringify(invoice)],
  );
  if (place.database) await database.run('ANALYZE');
  await database.close();

  const headers = { accesstoken: login.access_token };
  let fetched = 0;
  const time = await timed(async () => {
    const { saleIds } = await post(paths.changes, { most: large + 1 }, headers);
    for (let from = 0; from < saleIds.length; from += batch) {
      const { saleList } = await post(paths.records, { saleIdList: saleIds.slice(from, from + batch) }, headers);
      fetched += saleList.length;
    }
  });
  end();
  if (fetched !== large) throw new Error(`${fetched} of ${large} records arrived.`);
  return time / large;
}

const times = { say: (ratio: number) => `${ratio.toFixed(2)} x` };

async function measure(name: string, databases: readonly string[], most: number, tell = report): Promise<Load> {
  const folder = mkdtempSync(join(tmpdir(), 'load-'));
  const servers = databases.map((database) => new ServerProcess(folder, database));
  for (const server of servers) await server.start();
  const { saves, idle } = await load(servers);
  const note = `${Math.round(1000 / saves.each)} a second, half within ${ms(saves.wait)}`;
  await tell(`an invoice of ${organisations} shops, ${name}`, saves.each, most, { note });
  if (servers.length === 1) {
    report('... to learn that nothing is new, beside it', idle.each / saves.each, 1, times);
    const place = { database: databases[0] || null, dataFolder: join(folder, 'server') };
    const record = await fetchLarge(servers[0], place);
    report('... a record of large books, beside it', record / saves.each, 0.5, times);
  }
  for (const server of servers) await server.stop();
  rmSync(folder, { recursive: true, force: true });
  return saves;
}

/** The file alone takes 2,900 invoices a second, a database elsewhere half as many. */
const most = 1000 / 2900;

/** One server on either engine, and two on one database. `tell` knows how much a busy machine may take. */
export async function measureLoad(tell = report): Promise<void> {
  await measure('SQLite', [''], most, tell);
  if (!findPostgres()) return console.log('PostgreSQL was not found.');
  const postgres = await ThrowawayPostgres.start({ isSafe: true });
  const one = await measure('PostgreSQL', [await newDatabase(postgres.address)], 2 * most, tell);
  const shared = await newDatabase(postgres.address);
  await measure('two servers', [shared, shared], one.each);
  await postgres.end();
}

if (import.meta.main) await measureLoad();
