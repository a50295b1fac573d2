import { Readable } from 'node:stream';
import { afterAll, expect, test } from 'vitest';
import { entities, keyColumn } from '../protocol/entities.ts';
import { paths } from '../protocol/wire.ts';
import { png, testServer, type Answer } from './testing.ts';

const server = await testServer({ allowedOrigins: ['https://orders.example'] });
afterAll(() => server.close());
const victim = await server.organisation('victim@shop.example', 'abacus', 'Secret victim');
const thief = await server.organisation('thief@shop.example', 'burglar', 'Thief');

const key = 'the victim has this key';
const pictureUploads = [
  'images/upload/1',
  'images/upload/2',
  'images/upload/ecommereceLogo',
  'images/AddProductImage',
  'images/upload/ecommProduct',
];

/** One record of every kind, all with the victim's key. */
const records = (owner: number, text: string) =>
  Object.fromEntries(
    entities.map((entity) => [
      entity.entityName,
      [
        {
          [keyColumn(entity.store)!]: key,
          orgId: owner,
          text,
          uniqueKeyFKClient: 'c',
          productName: 'p',
          uniqueKeyProductEntity: 'p',
        },
      ],
    ]),
  );
const keys = Object.fromEntries(entities.map((entity) => [entity.entityId, [key]]));
const singletons = (owner: number, text: string): [string, object][] => [
  [paths.addSettings, { orgId: owner, deviceSettings: JSON.stringify({ text }) }],
  [
    paths.addNumbering,
    { orgId: String(owner), formatNameSettings: JSON.stringify({ saleFormatName: text, saleFormatNo: 7 }) },
  ],
  [paths.addOrganization, { org: { id: owner, org_name: text } }],
  [paths.addStoreSettings, { orgId: owner, siteSettings: JSON.stringify({ text }) }],
];

await victim.post(paths.add, records(victim.id, 'Secret'));
for (const [path, body] of singletons(victim.id, 'Secret')) await victim.post(path, body);
await victim.post(paths.onlineStore, { storeName: 'victims-store', enableDisableOnlineStoreApp: 1 });
for (const path of pictureUploads) await victim.picture(path, png, { uniqueKey: key });

const victimDevice = { uuid: (await victim.get(paths.devices))['currentUuid'] };

/** Everything the victim has, as the victim sees it. */
async function possessions() {
  const { serverTime, ...changes } = await victim.post(paths.changes, {});
  const { access_token, user, ...login } = (await victim.get(paths.loginResponse)).login_info;
  return [
    changes,
    login,
    await victim.post(paths.records, keys),
    ...(await Promise.all(
      [
        paths.pullSettings,
        paths.pullNumbering,
        paths.pullOrganization,
        paths.pullStoreSettings,
        paths.devices,
        'images/getImagePath/3',
        'images/getEcommLogo',
        'images/web/getProductImage',
        'images/store/getProductImages',
      ].map((path) => victim.get(path, { orgId: String(victim.id), uniqueKey: key })),
    )),
  ];
}

/** The thief names the victim wherever a request has room for it. */
const claims: Record<string, string> = {
  id: String(victim.login['user'].userId),
  email: 'victim@shop.example',
  'User-Name': 'victim@shop.example',
  uniqueKey: key,
  imageName: 'picture_thumb.png',
  lastEpoch: '0',
};
type Theft = () => Promise<Answer | Answer[]>;
const get = (path: string, headers = {}): [string, Theft] => [path, () => thief.get(path, { ...claims, ...headers })];
const post = (path: string, ...bodies: object[]): [string, Theft] => [
  path,
  () => Promise.all(bodies.map((body) => thief.post(path, body, claims))),
];
const remove = (path: string): [string, Theft] => [path, () => thief.delete(path, claims)];

const thefts: [string, Theft][] = [
  post(paths.add, records(victim.id, 'stolen'), records(0, 'stolen')),
  post(paths.records, keys),
  post(paths.changes, {}),
  post(paths.remove, keys),
  post(paths.reportRefused, records(victim.id, 'stolen')),
  get(paths.epochs),
  get(paths.news),
  get(paths.devices),
  get(paths.onlineStore),
  post(paths.tillMode, { posStatus: 1 }),
  post(paths.onlineStore, { storeName: 'victims-store', enableDisableOnlineStoreApp: 0 }),
  post(paths.nameDevice, { ...victimDevice, name: 'stolen' }),
  post(paths.disownDevice, { ...victimDevice, reason: 'stolen' }),
  ...singletons(victim.id, 'stolen').map(([path, body], index) => post(path, body, singletons(0, 'stolen')[index][1])),
  get(paths.pullSettings),
  get(paths.pullNumbering),
  get(paths.pullOrganization),
  get(paths.pullStoreSettings),
  get(paths.loginResponse),
  get(paths.newCode),
  get(paths.resendVerification),
  get(paths.changePassword, { currentPass: 'burglar', newPass: 'stolen' }),
  post(paths.changeEmail, {}),
  [paths.validateToken, () => thief.post(`${paths.validateToken}?id=${victim.id}`, {}, claims)],
  ...pictureUploads.map((path): [string, Theft] => [path, () => thief.picture(path, png, claims)]),
  get('images/getImagePath/:which'),
  get('images/web/getProductImage'),
  get('images/store/getProductImages'),
  get('images/delete/1'),
  get('images/delete/2'),
  remove('images/delete/ecommLogo'),
  remove('images/delete/ProductImage'),
  remove('images/delete/ecommProductImage'),
];
/** What anybody may call: it asks for a password, a mailed secret or nothing at all. */
const open = ['health', 'ready', 'verify-email', 'reset-password', 'images/getEcommLogo', 'images/file/:id/:name']
  .concat('store/:storeName', 'store/:storeName/:picture')
  .concat(paths.login, paths.loginWithCode, paths.socialLogin, paths.socialRegister, paths.register)
  .concat(paths.forgotPassword, paths.verifyEmail, paths.feedback, paths.reportUnsent, paths.signOut);

test('every address is either open to all or tried here', () => {
  const known = [...open, ...thefts.map(([path]) => path)];
  expect(server.routes().filter((path) => path && !known.includes(path))).toEqual([]);
});

test('what a stranger sends is refused before it has arrived', async () => {
  const answers = server.routes().map((path) => {
    const headers = { 'content-type': 'application/json', 'content-length': '1000000' };
    const payload = new Readable({ read: () => undefined });
    return server.inject({ method: 'POST', url: `/${path}`, headers, payload });
  });
  const statuses = (await Promise.all(answers)).map((answer) => answer.json().status);
  expect(new Set(statuses)).toEqual(new Set([403, 413]));
});

const before = await possessions();
test.each(thefts)('%s neither shows nor changes what another organisation has', async (_, steal) => {
  expect(JSON.stringify(await steal())).not.toContain('Secret');
  expect(await possessions()).toEqual(before);
});

test('a request for another organisation than that of its sign-in is refused', async () => {
  claims['orgId'] = String(victim.id);
  const answers = await Promise.all(thefts.map(([, ask]) => ask()));
  expect(answers.flat().filter((answer) => answer['status'] === 200)).toEqual([]);
  expect(await possessions()).toEqual(before);
});

test('no cache on the way keeps what is meant for one caller', async () => {
  const { login } = await server.organisation('cached@shop.example');
  const headers = { accessToken: login['access_token'] };
  const answers = await Promise.all(server.routes().map((path) => server.inject({ url: `/${path}`, headers })));
  expect(new Set(answers.map((answer) => answer.headers['cache-control']))).toEqual(new Set(['no-store']));
});

test('the first organisation of another server has another number, or devices would mix up their books', async () => {
  const elsewhere = await testServer();
  expect((await elsewhere.organisation('first@shop.example')).id).not.toBe(victim.id);
  await elsewhere.close();
});

test('only pages of the allowed origins may call, with whatever headers they send', async () => {
  const preflight = async (origin: string) => {
    const asked = 'accesstoken,device-id,access-control-allow-origin';
    const headers = { origin, 'access-control-request-method': 'POST', 'access-control-request-headers': asked };
    const answer = (await server.inject({ method: 'OPTIONS', url: '/add', headers })).headers;
    return answer['access-control-allow-origin'] === origin && answer['access-control-allow-headers'] === asked;
  };
  expect(await preflight(server.settings.allowedOrigins[0])).toBe(true);
  expect(await preflight('http://127.0.0.1:4399')).toBe(false);

  // Without such headers a browser does not ask first.
  const url = `/${paths.login}`;
  const call = async (origin: string) =>
    (await server.inject({ method: 'POST', url, headers: { origin }, payload: '{}' })).statusCode;
  expect(await call('http://127.0.0.1:4399')).toBe(403);
  expect(await call('null')).toBe(403);
  expect(await call(server.settings.publicAddress)).toBe(200);

  // Somebody who has opened a store under another name of the server is led to its own.
  const headers = { origin: 'http://localhost:4399', accept: 'text/html', 'accept-language': 'es' };
  const { statusCode, body } = await server.inject({ method: 'POST', url: '/store/maple', headers });
  expect([statusCode, body]).toEqual([
    403,
    expect.stringMatching(`Ábrela aquí.*<a href="${server.settings.publicAddress}/store/maple">`),
  ]);
});
