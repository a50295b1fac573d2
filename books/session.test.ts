import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { replyTo } from '../protocol/line.ts';
import { paths, status } from '../protocol/wire.ts';
import { emptyDocument } from './records/documents/document-form.ts';
import { admitTo, booksServices } from './services.ts';
import { Session } from './session.ts';

const tell = vi.fn();
let folder: string;
let server: Server;
/** What the server says of the login, when it has refused it for everything else. */
let verdict: { code?: number; body: string };
let session: Session;

function open(machine = 'old laptop'): Session {
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  return new Session({ folder, server: address, geolocationUrl: '', version: '1', facts: {} as never, machine }, tell);
}

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'quirewell-session-'));
  const user = { orgId: 1, accessToken: 't' };
  const login = { access_token: 't', registered_email: 'a@b.example', isOnboardingCompleted: true, user };
  writeFileSync(
    join(folder, 'signed-in.json'),
    JSON.stringify({ uuid: 'desk', login, accounts: [{ email: 'a@b.example', orgId: 1 }] }),
  );
  verdict = { body: '<html>' };
  server = createServer((request, response) => {
    const { code = 200, body } = request.url!.includes(paths.validateToken)
      ? verdict
      : { body: JSON.stringify({ status: status.tokenInvalid }) };
    response.writeHead(code).end(body);
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  session = open();
  await session.begin();
  session.books.storeMultipleDataToDB({ productList: [{ uniqueKeyProduct: 'tea', syncFlag: 1 }] });
  tell.mockClear();
});
afterEach(async () => {
  await session.end();
  server.close();
  rmSync(folder, { recursive: true });
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

test.each([
  ['a gateway without its server', { code: 502, body: '{"status":403}' }],
  ['a gateway that refuses by itself', { code: 403, body: '' }],
  ['a server that is asked too often', { code: 429, body: '' }],
  ['the same as a reply', { body: '{"status":429}' }],
  ['somebody else’s page', { body: '{}' }],
])('%s ends no login', async (_, answer) => {
  verdict = answer;
  await vi.waitFor(async () => expect(await session.sync()).toMatchObject({ end: 'failed' }), 10_000);
  expect(await session.renew()).toBe(false);
  await session.whenReady();
  expect(session.login).not.toBeNull();
  expect(session.accounts).toHaveLength(1);
  expect(tell).not.toHaveBeenCalledWith('notice', expect.anything());
});

test('a login that the server has ended is over, and whoever still has something to send hears of it', async () => {
  verdict = { body: JSON.stringify({ status: status.tokenInvalid }) };
  await session.renew();
  await session.whenReady();
  expect(session.login).toBeNull();
  const notices = tell.mock.calls.filter(([channel]) => channel === 'notice');
  expect(notices).toEqual([['notice', { key: 'SIGN_IN_AGAIN_TO_SEND', of: { unsent: 1 }, isGrave: true }]]);
});

test('whoever signs out right after a save hears what has not been sent', async () => {
  const others = Promise.withResolvers<void>();
  const services = booksServices(session, { geolocationUrl: '', hearOthers: () => others.promise });
  const form = { ...emptyDocument('estimate'), createDate: Date.now(), typedAmount: 5 };
  const saved = services.save({ id: 'a', kind: 'estimate', form });
  const unsent = services.unsent({ orgId: 1 });
  others.resolve();
  expect([await saved, await unsent]).toMatchObject([{ status: 200 }, 2]);
  expect(await services.unsent({ orgId: 2 })).toBe(0);
});

test('an account whose books hold what the server has refused is not forgotten without a question', async () => {
  const others = await session.library.open(2);
  others.write((draft) => draft.put('unsyncRecords', { uniqueUnsyncedEntity: 'cup', rejectedFor: 6, syncFlag: 3 }));
  others.close();
  expect([await session.forget(2, false), session.library.has(2)]).toEqual([1, true]);
  expect([await session.forget(2, true), session.library.has(2)]).toEqual([1, false]);
});

test('an address that was changed on another device is the one that this device remembers', async () => {
  verdict = { body: JSON.stringify({ status: status.done, access_token: 't', email: 'new@b.example' }) };
  await session.renew();
  const accounts = [{ email: 'new@b.example', orgId: 1 }];
  await vi.waitFor(() => expect(tell).toHaveBeenCalledWith('opened', expect.objectContaining({ accounts })), 10_000);
});

test('a clock that stands a year ahead ends no login', async () => {
  verdict = { body: JSON.stringify({ status: status.tokenInvalid }) };
  const { login } = session;
  login!.checkedAt = Date.now() - 365 * 24 * 60 * 60_000;
  await session.renew();
  await session.whenReady();
  expect(session.login).toBe(login);
  expect(session.opened().news).toMatchObject({ clockInDoubt: true });
});

test('a program that is never closed shows the server its login once a day', async () => {
  await session.end();
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] });
  verdict = { body: JSON.stringify({ status: status.done, access_token: 't' }) };
  // Before the first steps are done nothing else is asked.
  const file = join(folder, 'signed-in.json');
  writeFileSync(
    file,
    readFileSync(file, 'utf8').replace('"isOnboardingCompleted":true', '"isOnboardingCompleted":false'),
  );
  session = open();
  const ask = vi.spyOn(session.client, 'direct');
  const times = () => ask.mock.calls.filter(([, address]) => address.includes(paths.validateToken)).length;
  const hours = (count: number) => vi.advanceTimersByTime(count * 60 * 60_000);
  const renewed = () => vi.waitFor(() => expect(Date.now() - session.login!.checkedAt!).toBeLessThan(60_000), 10_000);
  await session.begin();
  await renewed();
  hours(23);
  expect(times()).toBe(1);
  hours(2);
  await renewed();
  hours(23);
  expect(times()).toBe(2);
});

test('what a window saves while the books are opened anew, after a flight, waits for them', async () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const payload = { changes: { profile: { org_name: 'Shop' } } };
  const text = JSON.stringify({ id: 1, channel: 'choose', payload, orgId: 1 });
  const services = booksServices(session, { geolocationUrl: '' });
  const { library } = session;
  const openBooks = library.open.bind(library);
  let reply = '';
  const save = async () => (reply = await replyTo(text, services, undefined, admitTo(session)));
  vi.spyOn(library, 'open').mockImplementation((...asked) => {
    void save();
    return openBooks(...asked);
  });
  await session.moveTo('Pacific/Kiritimati');
  await vi.waitFor(() => expect(reply && JSON.parse(reply)).toMatchObject({ answer: { status: 200 } }), 10_000);
  expect(new Date(2027, 0, 1).getTimezoneOffset()).toBe(-14 * 60);
});

test('a merge in portions goes on when the books are opened anew meanwhile', async () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const saleList = Array.from({ length: 200 }, (_, place) => ({
    uniqueKeySales: `s${place}`,
    saleProductList: [{ uniqueKeyFKProduct: 'chai' }],
  }));
  session.books.storeMultipleDataToDB({ productList: [{ uniqueKeyProduct: 'chai' }], saleList });
  const form = { kept: { uniqueKeyProduct: 'tea', productName: 'Tea' }, duplicate: 'chai' };
  const merge = booksServices(session, { geolocationUrl: '' }).save({ id: 'm', kind: 'mergedProducts', form });
  const [saved] = await Promise.all([merge, session.moveTo('Pacific/Kiritimati')]);
  expect(saved).toMatchObject({ status: 200 });
  expect([session.books.holding('tea').length, session.books.row('product', 'chai')]).toEqual([200, undefined]);
});

test.each([
  ['another machine', 'new laptop', false],
  ['the same machine', 'old laptop', true],
  ['a machine without a mark', '', true],
])('on %s the books open without a connection, and the device is known: %3$s', async (_, machine, isKnown) => {
  await session.end();
  verdict = { code: 502, body: '' };
  session = open(machine);
  await session.begin();
  expect(session.books.rows('product')).toHaveLength(1);
  const kept = readFileSync(join(folder, 'signed-in.json'), 'utf8');
  expect([session.device.uuid === 'desk', /"t"|"desk"/.test(kept)]).toEqual([isKnown, isKnown]);
});

test.each([
  ['deleted', (file: string) => rmSync(file)],
  ['cut to nothing', (file: string) => truncateSync(file)],
])('books whose file was %s begin anew, and say what is lost', async (_, lose) => {
  await session.end();
  lose(join(folder, '1.db'));
  session = open();
  await session.begin();
  expect(session.takeNotice()).toMatchObject({ key: 'BOOKS_LOST', of: { unsent: 1 }, isGrave: true });
  expect(session.books.rows('product')).toEqual([]);
  // Told once.
  session.books.storeMultipleDataToDB({ productList: [{ uniqueKeyProduct: 'tea', syncFlag: 3 }] });
  await session.end();
  expect(readFileSync(join(folder, '1.unsent'), 'utf8')).toBe('0');
});
