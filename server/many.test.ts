import { setTimeout } from 'node:timers/promises';
import { afterAll, expect, inject, test, vi } from 'vitest';
import { paths } from '../protocol/wire.ts';
import { Client } from 'pg';
import { newDatabase, ThrowawayPostgres } from '../scripts/throwaway-postgres.ts';
import { Attempts } from './attempts.ts';
import { openDatabase } from './database/database.ts';
import { png, testServer, type Answer } from './testing.ts';

const database = await newDatabase(inject('postgres')!);
// All at once, on a database that nobody has prepared.
const servers = await Promise.all([1, 2, 3].map(() => testServer({ database })));
const [here, there] = servers;
afterAll(() => Promise.all(servers.map((server) => server.close())));

const sale = (key: string) => ({ uniqueKeySales: key, uniqueKeyFKClient: 'client' });

test('of many who sign up with one address at the same time, one has it', async () => {
  const user = { email: 'two@shop.example', userName: 'Two', pass: 'abacus' };
  const answers = await Promise.all(
    [...servers, ...servers, ...servers].map((server) => server.call('POST', 'UserRegistration', {}, { user })),
  );
  expect(answers.map(({ status }) => status).sort()).toEqual([200, ...Array(8).fill(409)]);
});

test('no time is given twice, and whoever fetches meanwhile misses nothing', async () => {
  const desk = await here.organisation('times@shop.example');
  const devices = [desk, there.device(desk.login), servers[2].device(desk.login)];
  const times: number[] = [];
  const found = new Set<string>();
  let isOver = false;
  const fetching = (async () => {
    for (let [saleEpoch, isLast] = [0, false]; !isLast;) {
      isLast = isOver;
      const changes = await there.device(desk.login).post('pull/changes', { saleEpoch });
      for (const key of changes.saleIds ?? []) found.add(key);
      saleEpoch = changes.serverTime;
    }
  })();
  await Promise.all(
    Array.from({ length: 90 }, async (_, place) => {
      const { saleList } = await devices[place % 3].post('add', { saleList: [sale(`${place} a`), sale(`${place} b`)] });
      times.push(...saleList.map((record: Answer) => record['serverUpdatedTime']));
    }),
  );
  isOver = true;
  await fetching;
  expect(new Set(times).size).toBe(180);
  expect(found.size).toBe(180);
});

test('what one server knows, every other does: attempts, codes, pictures', async () => {
  const owner = await here.organisation('shared@shop.example');
  const enter = (server: typeof here, uniqueCode: string) =>
    server.call('POST', 'loginWithAndroidUniqueCode', {
      'User-Name': 'shared@shop.example',
      uniqueCode,
      'Device-Id': 'd',
    });
  const { uniqueCode } = await owner.get('uniqueCode');
  const entered = await Promise.all(servers.map((server) => enter(server, uniqueCode)));
  expect(entered.map(({ status }) => status).sort()).toEqual([200, 419, 419]);

  await owner.picture('images/upload/1', png);
  const { logoPath } = await there.device(owner.login).get('images/getImagePath/1');
  const shown = await there.inject({ url: logoPath.replace(there.settings.publicAddress, '') });
  expect(shown.rawPayload.equals(png)).toBe(true);

  const guesses = await Promise.all(Array.from({ length: 15 }, (_, place) => enter(servers[place % 3], 'wrong')));
  expect(guesses.filter(({ status }) => status === 429).length).toBe(7);
});

test('many who sign in at the same time do not lock each other out', async () => {
  const databases = await Promise.all(servers.map(({ settings }) => openDatabase(settings)));
  const signIn = async (place: number) => {
    const attempts = new Attempts(databases[place % 3]);
    const subjects = [`address ${place % 4}`, `account from ${place % 4}`, 'account'];
    for (let time = 0; time < 10; time++) {
      await attempts.countAll(subjects.map((subject) => [subject, 100]));
      await attempts.forgive(subjects);
    }
  };
  await Promise.all(Array.from({ length: 30 }, (_, place) => signIn(place)));
  await Promise.all(databases.map((database) => database.close()));
});

test('an organisation whose requests and visitors wait holds up nobody else', async () => {
  const [busy, other] = [await here.organisation('busy@shop.example'), await here.organisation('other@shop.example')];
  await busy.post(paths.onlineStore, { storeName: 'busy-store', enableDisableOnlineStoreApp: 1 });
  await busy.post('add', { ecommProductList: [{ uniqueKeyEcomProduct: 'a', rate: 1, ecomm_enable: 1 }] });
  const url = '/store/busy-store';
  const [, shelf] = /name="(q[^"]+)"/.exec((await here.inject({ url })).body)!;
  const visitor = { [shelf]: '1', 'a.Name': 'Mira', 'a.Mobile No': '0712345678', 'a.Address': '3 Quay Street' };
  const order = (once: number) =>
    here
      .inject({ method: 'POST', url, payload: { ...visitor, once: String(once) } })
      .then(({ statusCode }) => statusCode);

  const elsewhere = await openDatabase(there.settings);
  let waiting: Promise<unknown>[] = [];
  await elsewhere.transaction(async () => {
    const requests = Array.from({ length: 50 }, async () => (await busy.post('pull/changes', {})).status);
    waiting = [...requests, ...Array.from({ length: 25 }, (_, place) => order(place))];
    // By now they have got as far as they get.
    await setTimeout(1000);
    expect((await other.post('add', { saleList: [sale('a')] })).status).toBe(200);
  }, busy.id);
  expect(new Set(await Promise.all(waiting))).toEqual(new Set([200, 303]));
  await elsewhere.close();
});

test('while the database is away devices come again later, and nothing is half done', async () => {
  const postgres = await ThrowawayPostgres.start();
  const server = await testServer({ database: await newDatabase(postgres.address) });
  const desk = await server.organisation('away@shop.example');
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const push = (key: string) => desk.post('add', { saleList: [sale(`${key} a`), sale(`${key} b`)] });
  // Each goes on until it is refused, so some are on their way when the database goes.
  const statuses = new Map<string, number>();
  const pushing = Array.from({ length: 10 }, async (_, device) => {
    for (let time = 0, status = 200; status === 200; time++) {
      status = (await push(`${device}.${time}`)).status;
      statuses.set(`${device}.${time}`, status);
    }
  });
  await vi.waitUntil(() => statuses.size > 5, 30_000);
  await postgres.stop();
  await Promise.all(pushing);
  expect(new Set(statuses.values())).toEqual(new Set([200, 503]));
  expect((await push('later')).status).toBe(503);
  const states = async () =>
    (await Promise.all(['/health', '/ready'].map((url) => server.inject({ url })))).map(({ statusCode }) => statusCode);
  expect(await states()).toEqual([200, 503]);

  await postgres.start();
  log.mockRestore();
  const { saleIds } = await desk.post('pull/changes', {});
  for (const [key, status] of statuses) {
    const arrived = ['a', 'b'].filter((part) => saleIds.includes(`${key} ${part}`)).length;
    // An answer can be lost after all is done.
    expect(status === 200 ? [2] : [0, 2]).toContain(arrived);
  }
  expect((await push('later')).status).toBe(200);
  expect(await states()).toEqual([200, 200]);
  await server.close();
  await postgres.end();
});

test('whoever comes when the database takes no more connections waits for one', async () => {
  const address = await newDatabase(inject('postgres')!);
  const name = new URL(address).pathname.slice(1);
  const owner = new Client(address);
  await owner.connect();
  await owner.query(`CREATE ROLE clerk LOGIN CONNECTION LIMIT 2; ALTER DATABASE "${name}" OWNER TO clerk`);
  await owner.end();
  await expect(openDatabase({ database: address.replace('postgres@', 'nobody@'), dataFolder: '' })).rejects.toThrow(
    'the user or the password in QUIREWELL_DATABASE',
  );
  const server = await testServer({ database: address.replace('postgres@', 'clerk@') });
  const desks = await Promise.all(
    Array.from({ length: 12 }, (_, place) => server.organisation(`${place}@shop.example`)),
  );
  const pushes = await Promise.all(desks.map((desk) => desk.post('add', { saleList: [sale('a')] })));
  expect(new Set(pushes.map(({ status }) => status))).toEqual(new Set([200]));
  await server.close();
});

test('large books among many small ones are not read whole for each part that a device fetches', async () => {
  const address = await newDatabase(inject('postgres')!);
  const server = await testServer({ database: address });
  const large = await server.organisation('large@shop.example');
  const database = new Client(address);
  await database.connect();
  await database.query(`
    INSERT INTO organisation SELECT i, 'Shop', 0 FROM generate_series(1, 5000) i;
    INSERT INTO record SELECT i, 'sale', 'sale-' || n, n, 0, '{}', '{}'
      FROM generate_series(1, 5000) i, generate_series(1, 10) n;
    INSERT INTO record SELECT ${large.id}, 'sale', 'sale-' || n, n, 0, '{}', '{}' FROM generate_series(1, 20000) n;
    ANALYZE`);
  // A connection chooses for good how it answers a statement when it has met that a few times.
  const [times, saleIdList] = [20, Array.from({ length: 100 }, (_, place) => `sale-${place * 100 + 1}`)];
  for (let time = 0; time < times; time++) {
    expect((await large.post('pull/records', { saleIdList })).saleList).toHaveLength(saleIdList.length);
  }
  // Only the end of a connection tells for certain what it has read.
  await server.close();
  const statistics = "SELECT idx_tup_fetch AS read FROM pg_stat_user_tables WHERE relname = 'record'";
  const read = async () => Number((await database.query<{ read: string }>(statistics)).rows[0].read);
  await expect.poll(read).toBeGreaterThanOrEqual(times * saleIdList.length);
  expect(await read()).toBeLessThan(3 * times * saleIdList.length);
  await database.end();
});
