/*
 * Drives the routes for records, settings and marks as devices would, mostly with two that belong
 * to one organisation: what one sends, the other reads. Server and database last for the whole
 * run, so the tests use keys of their own, and those that compare whole lists or marks open an
 * organisation of their own. Many cases replay what happens on a poor connection: answers that are
 * lost, requests that arrive twice or late, and devices that still hold an older state.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { entities } from '../protocol/entities.ts';
import { setBack } from '../books/core/settings/numbering.ts';
import { refusal, status } from '../protocol/wire.ts';
import { openDatabase } from './database/database.ts';
import { png, testServer, type Answer } from './testing.ts';

const server = await testServer();
/**
 * Both sign in with the same address, so they are two devices of one organisation and see the same
 * books.
 */
const desk = await server.organisation('desk@shop.example');
const laptop = await server.signIn('desk@shop.example');
afterAll(() => server.close());

/**
 * The least that is accepted: a sale without a key or without a client is rejected, as a test
 * below shows.
 */
const sale = (key: string, amount: number, more = {}) => ({
  uniqueKeySales: key,
  uniqueKeyFKClient: 'client',
  amount,
  ...more,
});
/**
 * Reads through the laptop, so that what the desk has sent is seen from another device. Keys that
 * are deleted or unknown add nothing, so an empty list means that no such sale stands.
 */
const amountsOf = async (...keys: string[]) => {
  const { saleList } = await laptop.post('pull/records', { saleIdList: keys });
  return saleList.map((record: { amount: number }) => record.amount);
};

test('changes in one and the same millisecond are all found after the time of the last pull', async () => {
  // The clock stands still from here on, so the server cannot tell pushes and pulls apart by the
  // time of day.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  const found: string[] = [];
  let saleEpoch = (await laptop.post('pull/changes', {})).serverTime;
  for (const keys of [['a1', 'a2'], ['a3'], ['a4', 'a5']]) {
    await desk.post('add', { saleList: keys.map((key) => sale(key, 1)) });
    const changes = await laptop.post('pull/changes', { saleEpoch });
    found.push(...changes.saleIds);
    // The answered time becomes the next watermark. Were it not later than what has been found,
    // sales would come twice; were it too late, the next ones would be lost. The expected list
    // shows each key exactly once.
    saleEpoch = changes.serverTime;
  }
  clock.mockRestore();
  expect(found).toEqual(['a1', 'a2', 'a3', 'a4', 'a5']);
});

test('page by page comes the same as at once', async () => {
  const shop = await server.organisation('pages@shop.example');
  for (const keys of ['abc', 'de', 'fgh']) {
    await shop.post('add', { saleList: [...keys].map((key) => sale(key, 1)), productList: [{ productName: keys }] });
    // Deletes the first sale of each round and a payment that never existed. Five sales remain,
    // and six deletions of two kinds have to be spread over the pages.
    await shop.post('delete', { saleIdList: [keys[0]], paymentIdList: [keys] });
  }
  const found: Record<string, string[]> = {};
  const note = (lists: object) => {
    // Takes only properties whose names end like lists of keys, such as `saleIds` or `saleIdList`,
    // and passes over the time, the mark and `hasMore`.
    for (const [name, keys] of Object.entries(lists)) if (/Ids?(List)?$/.test(name)) (found[name] ??= []).push(...keys);
  };
  // Starts at 0 and goes on from the time that each page answers, until a page says that there is
  // no more.
  for (let [level, hasMore] = [0, true]; hasMore;) {
    // One level serves for all kinds and, below, for the deletions: a page that moved on too far
    // for one of them would lose its keys.
    const epochs = Object.fromEntries(entities.map(({ watermark }) => [watermark, level]));
    const page = await shop.post('pull/changes', { ...epochs, deleteEpoch: level, most: 2 });
    const { deletedIds, ...changed } = page;
    note(deletedIds);
    note(changed);
    [level, hasMore] = [page['serverTime'], page['hasMore']];
  }
  const { deletedIds, saleIds } = await shop.post('pull/changes', {});
  // The order counts too: pages put together must list the keys just as the single answer does.
  expect(found).toEqual({ ...deletedIds, saleIds });
});

test('a deletion reaches the other devices, and a later push brings the record back', async () => {
  await desk.post('add', { saleList: [sale('b', 1)] });
  const { serverTime } = await laptop.post('pull/changes', {});
  // Taken before the deletion and used for both pulls, so that the second shows how the answer to
  // the same question has changed.
  const watermarks = { saleEpoch: serverTime, deleteEpoch: serverTime };

  expect(await desk.post('delete', { saleIdList: ['b', 'never seen'] })).toMatchObject({
    saleIdList: ['b', 'never seen'],
  });
  // Something that names the other one may be here.
  expect((await laptop.post('pull/changes', watermarks)).deletedIds).toEqual({ saleIdList: ['b', 'never seen'] });
  expect(await amountsOf('b')).toEqual([]);

  await desk.post('add', { saleList: [sale('b', 1)] });
  // The sale that came back is no longer listed as deleted, while the key that was never seen
  // still is.
  expect(await laptop.post('pull/changes', watermarks)).toMatchObject({
    saleIds: ['b'],
    deletedIds: { saleIdList: ['never seen'] },
  });
});

test('what is sent once more, because its answer was lost, undoes nothing that came in between', async () => {
  const first = { saleList: [sale('c', 1), sale('d', 1)] };
  const [c] = (await desk.post('add', first)).saleList;
  await laptop.post('add', { saleList: [{ ...c, amount: 2 }] });
  await laptop.post('delete', { saleIdList: ['d'] });
  const repeated = await desk.post('add', first);
  // Both are accepted, so that the desk stops sending them, but the sale comes back with the
  // laptop's amount of 2 instead of its own 1.
  expect(repeated.saleList).toMatchObject([{ amount: 2, rejectedFor: 0 }, { rejectedFor: 0 }]);
  expect(await amountsOf('c', 'd')).toEqual([2]);

  // The time says when the deletion was made, and by it a repeated deletion is told from a new
  // one.
  const deletion = { saleIdList: ['c'], times: { saleIdList: [1000] } };
  await laptop.post('delete', { saleIdList: ['c'], times: { saleIdList: [999] } });
  await desk.post('delete', deletion);
  // The sale is still gone, so the repetition is confirmed although it changes nothing.
  expect(await desk.post('delete', deletion)).toMatchObject({ saleIdList: ['c'] });
  await laptop.post('add', { saleList: [{ ...c, amount: 3 }] });
  // Now the sale stands again. The deletion of time 1000 has had its effect already, so it is not
  // carried out again and the answer leaves the key out.
  expect(await desk.post('delete', deletion), 'it has come back').toMatchObject({ saleIdList: [] });
  expect(await amountsOf('c')).toEqual([3]);
  // A later time makes it a new deletion, and this one takes the sale away.
  await desk.post('delete', { ...deletion, times: { saleIdList: [2000] } });
  expect(await amountsOf('c')).toEqual([]);
});

test.each([
  ['an invoice that its device has deleted since', [{ amount: 500 }, 'deleted'], []],
  ["a phone's first text, which it has corrected since", [{ amount: 100 }, { amount: 250 }], [250]],
])('what arrives once more, and late, undoes nothing: %s', async (_, messages, standing) => {
  // Contains the expected result, so that each case has a sale of its own.
  const key = `late ${standing}`;
  const bring = async (message: object | string, savedAt: number) =>
    typeof message === 'string'
      ? await desk.post('delete', { saleIdList: [key], times: { saleIdList: [savedAt] } })
      : await desk.post('add', { saleList: [sale(key, 0, { ...message, device_modified_on: savedAt })] });
  // The messages are saved at times 1 and 2. The first then arrives again, still with time 1, and
  // must lose against what was saved at 2.
  for (const [place, message] of messages.entries()) await bring(message, place + 1);
  await bring(messages[0], 1);
  expect(await amountsOf(key)).toEqual(standing);
});

test('a deletion that says from which version it was made leaves what another device has changed since', async () => {
  const { saleList } = await desk.post('add', { saleList: [sale('v', 100), sale('w', 100)] });
  // The versions that the desk knows, in the order of the keys. Both sales change after this, so
  // neither number is current when the deletion arrives.
  const versions = { saleIdList: saleList.map((record: Answer) => record['serverUpdatedTime']) };
  await laptop.post('add', { saleList: [sale('v', 900)] });
  // Whose answer was lost.
  await desk.post('add', { saleList: [sale('w', 200)] });
  const saleIdList = ['v', 'w'];
  // Sale v was changed by the laptop, which the desk has not seen, so it stays at 900. Sale w was
  // changed by the desk itself, so its deletion goes through.
  expect(await desk.post('delete', { saleIdList, versions })).toMatchObject({ saleIdList: ['w'] });
  expect(await amountsOf(...saleIdList)).toEqual([900]);
  // Without versions nothing is held back, and both go.
  expect(await desk.post('delete', { saleIdList })).toMatchObject({ saleIdList });
  expect(await amountsOf(...saleIdList)).toEqual([]);
});

test('keeps a newer version among thousands of deleted records, and deletes a key that is listed twice', async () => {
  const { saleList } = await desk.post('add', { saleList: [sale('newer', 1)] });
  await laptop.post('add', { saleList: [sale('newer', 2)] });
  const unknown = Array.from({ length: 2500 }, (_, place) => `unknown ${place}`);
  // 2502 keys, more than fit into one portion. The doubled key and the one to be kept both fall
  // into the last.
  const saleIdList = [...unknown, 'unknown 2499', 'newer'];
  // Only the last number is a real version, and an outdated one. If the numbers were not cut at
  // the same place as the keys, the last key would be judged by 1e15, and its newer version would
  // not be protected.
  const versions = { saleIdList: [...saleIdList.slice(1).map(() => 1e15), saleList[0].serverUpdatedTime] };
  const answer = await desk.post('delete', { saleIdList, versions });
  // Everything but the last key is confirmed, the doubled one twice, and in the order in which it
  // was sent.
  expect(answer).toMatchObject({ status: 200, saleIdList: saleIdList.slice(0, -1) });
  expect(await amountsOf('newer')).toEqual([2]);
});

test('of a kind that only newer devices know the rest is taken along, and nothing answered', async () => {
  // No entity has a list of this name. The request succeeds all the same, and its absence from the
  // answer tells the device that these records were not taken.
  const answer = await desk.post('add', { saleList: [sale('known', 1)], parcelList: [{ uniqueKeyParcel: 'p' }] });
  expect([answer.status, answer['parcelList'], await amountsOf('known')]).toEqual([200, undefined, [1]]);
  expect(await desk.post('delete', { saleIdList: ['known'], parcelIdList: ['p'] })).not.toHaveProperty('parcelIdList');
  expect(await amountsOf('known')).toEqual([]);
});

test('a phone reports all that it has deleted at once, and what it could not send', async () => {
  const saleIdList = Array.from({ length: 5000 }, (_, place) => `gone ${place}`);
  // The keys go through five portions, and the answer must come back as one list in the original
  // order.
  expect(await desk.post('delete', { saleIdList })).toMatchObject({ status: 200, saleIdList });
  const report = { comment: 'Corrupted Records', deviceVersion: '1', email: '', organizationId: '', data: '{}' };
  const send = async () => (await server.call('POST', 'sendUnsyncRecords', {}, report)).status;
  // Ten such reports are taken, and the eleventh is turned away with 429.
  for (let time = 0; time < 10; time++) expect(await send()).toBe(200);
  expect(await send()).toBe(429);
});

test('the server is told whether the till is on, and the rest of the organisation stays', async () => {
  await desk.post('addOrganization', { org: { id: desk.id, org_name: 'Corner' } });
  // The devices take turns, so each change is made by another one than the last. Only the status
  // is sent, so the name can still be there only if the server merges it into what it has.
  for (const [device, posStatus] of [
    [desk, 1],
    [laptop, 0],
    [desk, 1],
  ] as const) {
    expect((await device.post('savePosStatus', { posStatus })).status).toBe(200);
    const { record } = await laptop.get('pull/organization', { lastEpoch: '0' });
    expect(record).toMatchObject({ org_name: 'Corner', posStatus });
  }
});

test('nothing is stored for a device that has heard of changes which this server does not know', async () => {
  const push = async (amount: number, mark: string) =>
    (await laptop.post('add', { saleList: [sale('m', amount)] }, { mark })).status;
  const { mark } = await desk.post('add', { saleList: [sale('m', 1)] });
  // Another organisation's mark stands for one that is well formed but that these books have never
  // given out.
  const other = await (await server.organisation('other@shop.example')).post('add', { saleList: [sale('m', 1)] });
  // The first push shows a known mark and is stored. The second is put back, so the amount stays
  // at 2 and does not become 3.
  expect([await push(2, mark), await push(3, other['mark'])]).toEqual([status.done, status.putBack]);
  expect(await amountsOf('m')).toEqual([2]);
});

test('each record gets its own verdict, and only accepted ones are stored', async () => {
  const answer = await desk.post('add', {
    saleList: [
      sale('e', 1),
      sale('f', 1, { orgId: desk.id + 1 }),
      sale('', 1),
      sale('g', 1, { uniqueKeyFKClient: '' }),
    ],
    accountList: [{ uniqueKeyOfAccount: 'h', accountType: 12, nameOfAccount: '' }],
    productList: [{ uniqueKeyProduct: 'i', productName: null }],
  });
  const verdicts = [answer.saleList, answer.accountList, answer.productList].flat().map((record) => record.rejectedFor);
  // The order is that of the lists above: four sales, then the account, then the product. One
  // rejected record does not hold up its neighbours.
  expect(verdicts).toEqual([
    refusal.accepted,
    refusal.otherOrganisation,
    refusal.noKey,
    refusal.noClient,
    refusal.noClientName,
    refusal.noProductName,
  ]);
  expect(await amountsOf('e', 'f', '', 'g')).toEqual([1]);
});

// Several cases put a proper sale beside the part that is wrong: it must not be stored either, as
// the request is refused as a whole. `Array(999).fill(1).entries()` makes an object with the
// fields 0 to 998.
test.each([
  ['a list that is none', 'add', { saleList: [sale('x', 1)], purchaseList: 'all' }],
  ['a record that is none', 'add', { saleList: [sale('x', 1), 7] }],
  ['more at once than any device asks for', 'pull/records', { saleIdList: Array(1001).fill('a1') }],
  [
    'brackets within brackets',
    'add',
    { saleList: [sale('x', 1, { notes: JSON.parse('['.repeat(99) + ']'.repeat(99)) })] },
  ],
  ['a record of countless parts', 'add', { saleList: [sale('x', 1, { lines: Array(300_000).fill([]) })] }],
  [
    'a record of countless fields',
    'add',
    { saleList: [sale('x', 1, Object.fromEntries(Array(999).fill(1).entries()))] },
  ],
  ['keys that are none', 'delete', { saleIdList: [{ key: 'a1' }] }],
  ['a watermark that is none', 'pull/changes', { saleEpoch: 'yesterday' }],
  [
    'numbering that would take long to read',
    'settings/add/transactionNoSetting',
    { formatNameSettings: `{"a":${'['.repeat(99)}${']'.repeat(99)}}` },
  ],
  [
    'numbering of countless series',
    'settings/add/transactionNoSetting',
    { formatNameSettings: JSON.stringify(Object.fromEntries(Array(999).fill(1).entries())) },
  ],
  ['settings of countless fields', 'settings/add', Object.fromEntries(Array(999).fill(1).entries())],
  ['numbering that cannot be read', 'settings/add/transactionNoSetting', { formatNameSettings: '{' }],
  ['a picture that is none', 'images/upload/1', { file: 'logo.png' }],
  ["another organisation's settings", 'settings/add', { orgId: 1, deviceSettings: '{}' }],
])('%s is refused and changes nothing', async (_, path, body) => {
  // Holds the last change of each collection, so the comparison below would show a write of any of
  // these kinds.
  const before = await desk.get('pull/epochs');
  expect((await desk.post(path, body)).status).toBe(400);
  expect(await desk.get('pull/epochs')).toEqual(before);
});

test('a form is read only as long as the pages of this server send one', async () => {
  const headers = { accessToken: desk.login['access_token'], 'content-type': 'application/x-www-form-urlencoded' };
  // 120,000 bytes of form fields, with a valid token, so that the size is what it is refused for.
  const reply = await server.inject({ method: 'POST', url: '/add', headers, payload: 'a&'.repeat(60_000) });
  expect(reply.json()).toMatchObject({ status: 400, message: 'This is too much at once.' });
});

test('the longest of invoices is taken, whatever its texts hold', async () => {
  // The texts are full of quotes, backslashes and brackets. Whoever measures depth or parts in the
  // raw text must not take them for structure, or this invoice would be refused like the nested
  // ones above.
  const line = Object.fromEntries(Array.from({ length: 40 }, (_, place) => [`field${place}`, '\\"[{,']));
  const reply = await desk.post('add', { saleList: [sale('long', 5000, { lines: Array(5000).fill(line) })] });
  expect(reply.saleList).toMatchObject([{ rejectedFor: 0 }]);
});

test('what is too large is told so, and no key counts twice', async () => {
  const product = (uniqueKeyProduct: string, length: number) => ({
    uniqueKeyProduct,
    productName: 'Tea',
    note: 'x'.repeat(length),
  });
  const push = async (...productList: object[]) =>
    (await desk.post('add', { productList })).productList.map((record: Answer) => record['rejectedFor']);
  // The record that is too large is rejected alone, and the small one in the same request is
  // stored.
  expect(await push(product('huge', 10_000_001), product('small', 1))).toEqual([refusal.tooLarge, refusal.accepted]);
  for (const key of ['one', 'two', 'three']) expect(await push(product(key, 9_000_000))).toEqual([refusal.accepted]);

  const ask = async (...productIdList: string[]) => {
    const { status, productList = [] } = await laptop.post('pull/records', { productIdList });
    return [status, productList.length];
  };
  // Each product was accepted by itself, but three times 9,000,000 characters are too much for one
  // answer, so none is sent.
  expect(await ask('one', 'two', 'three')).toEqual([status.tooLarge, 0]);
  // The same key a thousand times gives one record and counts once.
  expect(await ask(...Array(1000).fill('one'))).toEqual([200, 1]);
  // Each would be answered with what stands there.
  const outdated = Array(5).fill(product('one', 1));
  // The request is small, but its answer would hold the stored 9,000,000 characters five times.
  // Unlike the keys of a pull, those of a push are not reduced to one each, since each record gets
  // an answer.
  expect((await desk.post('add', { productList: outdated }, { edits: 'joined' })).status).toBe(status.tooLarge);

  const grow = (part: number) =>
    desk.post('addOrganization', { org: { id: desk.id, [`field ${part}`]: 'x'.repeat(600_000) } });
  // Each request is small enough by itself. The second is refused because the fields are merged,
  // and the organisation would then hold 1,200,000 characters.
  expect([(await grow(1)).status, (await grow(2)).status]).toEqual([200, status.tooLarge]);
});

test('a record names the device that changed it as the list of devices does, and only to itself by its own name', async () => {
  const [own, other] = [desk.login['uuid'], laptop.login['uuid']];
  // The name under which other devices see the desk, which differs from the one it got when it
  // signed in.
  const shown = (await desk.get('devices'))['currentUuid'];
  const namesIn = ({ saleList }: Answer) => [saleList[0].editedOn, saleList[0].overruled];
  const pull = async (device: typeof desk) => namesIn(await device.post('pull/records', { saleIdList: ['named'] }));
  expect(namesIn(await desk.post('add', { saleList: [sale('named', 1, { editedOn: own })] }))[0]).toBe(own);
  expect((await pull(laptop))[0]).toBe(shown);

  // An earlier version was told the name itself.
  for (const overruled of [shown, own]) {
    await laptop.post('add', { saleList: [sale('named', 2, { editedOn: other, overruled })] });
    expect([(await pull(desk))[1], (await pull(laptop))[1]]).toEqual([own, shown]);
  }
  // Here the names are keys of objects, one under each form. Both mean the desk, so each device
  // must see them alike.
  const edit = { edits: { [own]: 5 }, yieldedOn: { [shown]: 5 }, serverUpdatedTime: Number.MAX_SAFE_INTEGER };
  await laptop.post('add', { saleList: [sale('named', 3, edit)] }, { edits: 'joined' });
  const [atDesk, atLaptop] = await Promise.all(
    [desk, laptop].map(async (device) => (await device.post('pull/records', { saleIdList: ['named'] })).saleList[0]),
  );
  expect([atDesk.edits, atDesk.yieldedOn]).toEqual([{ [own]: 5 }, { [own]: 5 }]);
  expect([atLaptop.edits, atLaptop.yieldedOn]).toEqual([{ [shown]: 5 }, { [shown]: 5 }]);
});

test('a phone hands on what devices have noted of each other, and whoever it has not heard of has given way', async () => {
  const phone = await server.signIn('desk@shop.example');
  const [own, other] = [desk.login['uuid'], (await laptop.get('devices'))['currentUuid']];
  const joined = { edits: 'joined' };
  const notes = { made: { by: 'desk' }, takenOff: [{ by: 'desk', amount: 9 }] };
  const send = async (device: typeof desk, more: object, headers = {}) =>
    (await device.post('add', { saleList: [sale('handed on', 1, more)] }, headers)).saleList[0];
  const { serverUpdatedTime: first } = await send(desk, notes, joined);
  // The laptop sends back the version it is taken to have read, with the desk's edit noted in it,
  // so its own edit is added to that one.
  const edit = { ...notes, edits: { [own]: first }, yieldedOn: { [own]: first }, serverUpdatedTime: first };
  const { serverUpdatedTime: at } = await send(laptop, edit, joined);
  // The phone does not join edits, still holds the first version and sends notes that are of no
  // use. What the other two have noted must outlast this.
  await send(phone, { takenOff: 'nothing', made: null, serverUpdatedTime: first });
  const [atDesk] = (await desk.post('pull/records', { saleIdList: ['handed on'] })).saleList;
  expect(atDesk).toMatchObject({
    made: { at, by: 'desk' },
    takenOff: [{ at, by: 'desk', amount: 9 }],
    edits: { [own]: first, [other]: at },
    yieldedOn: { [own]: first, [other]: at },
  });
});

test('no device makes a counter fall, whatever prefix it still knows', async () => {
  // Answers with the numbering that the server holds afterwards, which may differ from what was
  // sent.
  const push = async (device: typeof desk, saleFormatName: string, saleFormatNo: number, reached?: object) => {
    const formatNameSettings = JSON.stringify({ saleFormatName, saleFormatNo });
    const { settings } = await device.post('settings/add/transactionNoSetting', { formatNameSettings, reached });
    return JSON.parse(settings.formatNameSettings);
  };
  await push(desk, 'INV-', 9);
  expect(await push(laptop, 'INV-', 4)).toEqual({ saleFormatName: 'INV-', saleFormatNo: 9 });
  // A new prefix begins a count of its own, so 1 is not a step back from 9.
  expect(await push(desk, '2027-', 1)).toEqual({ saleFormatName: '2027-', saleFormatNo: 1 });
  // The laptop returns to the former prefix with 5 and gets 9, so the server remembers how far
  // each prefix had come.
  expect(await push(laptop, 'INV-', 5)).toEqual({ saleFormatName: 'INV-', saleFormatNo: 9 });
  const [before, chosen] = [9, 3].map((saleFormatNo) => ({ saleFormatName: 'INV-', saleFormatNo }));
  // Lowering the counter takes more than a smaller number: the push also says which count was
  // reached when somebody chose the new one.
  expect(await push(desk, 'INV-', 3, setBack(chosen, before, { 'saleFormatNo INV-': 9 }))).toEqual(chosen);
  // Although 10 is higher, it comes from a device that still counts from before the step back, so
  // the chosen 3 stands.
  expect(await push(laptop, 'INV-', 10), 'it has not heard that somebody has set it back').toEqual(chosen);
});

test('settings that a device leaves out stay, and none are overwritten unseen', async () => {
  await desk.post('settings/add', { orgId: desk.id, deviceSettings: '{"a":1}', webSettings: '{"b":1}' });
  const { settings } = await laptop.post('settings/add', { orgId: desk.id, deviceSettings: '{"a":2}' });
  expect(settings).toMatchObject({ deviceSettings: '{"a":2}', webSettings: '{"b":1}' });
  expect(await desk.get('settings/pull/settings', { lastEpoch: '0' })).toMatchObject({ settings });
  const lastEpoch = String(settings.serverUpdatedTime);
  // With the time of the settings themselves as the last one known, there is nothing newer to
  // answer.
  expect(await desk.get('settings/pull/settings', { lastEpoch })).toMatchObject({ settings: null });

  const push = (from: number) => desk.post('settings/add', { deviceSettings: '{"a":3}' }, { lastEpoch: String(from) });
  // A push that was made from an older version is not stored. It gets the standing settings
  // instead, and the same push succeeds once it names the current version.
  expect(await push(settings.serverUpdatedTime - 1)).toMatchObject({ outdated: true, settings });
  expect((await push(settings.serverUpdatedTime)).settings.deviceSettings).toBe('{"a":3}');
});

test('a restart keeps everything', async () => {
  await desk.post('add', { saleList: [sale('z', 26)] });
  const before = await desk.post('pull/changes', {});
  await server.restart();
  const after = await desk.post('pull/changes', {});
  // The time is left out of the comparison because it differs from pull to pull. It must still
  // have grown, or a watermark from before the restart would lie ahead of the server.
  expect({ ...after, serverTime: 0 }).toEqual({ ...before, serverTime: 0 });
  expect(after.serverTime).toBeGreaterThan(before.serverTime);
  expect(await amountsOf('z')).toEqual([26]);
});

test('whether there is anything new is told without a write, and only of what the device cannot know', async () => {
  const shop = await server.organisation('news@shop.example');
  const other = await server.signIn('news@shop.example');
  const { mark: since } = await shop.get('settings/pull/settings');
  let shown = since;
  const hasNews = async () => (await shop.get('pull/news', { since, mark: shown })).hasNews;
  expect(await hasNews()).toBe(false);
  // The answer to its own push carries the new mark, so the device is level again without a pull.
  shown = (await shop.post('add', { saleList: [sale('own', 1)] })).mark;
  expect(await hasNews()).toBe(false);
  expect((await shop.get('pull/news', { since, mark: since })).hasNews, 'an older copy of its books').toBe(true);
  expect((await shop.get('pull/news', { since, mark: 'lost' })).hasNews, 'an older copy of the server').toBe(true);

  // News must come from each kind of change, also from settings and pictures, which are not pushed
  // as records.
  for (const change of [
    () => other.post('add', { saleList: [sale('theirs', 1)] }),
    () => other.post('delete', { saleIdList: ['theirs'] }),
    () => other.post('settings/add', { deviceSettings: '{}' }),
    () => other.picture('images/upload/1', png),
    () => other.get('images/delete/1'),
  ]) {
    const { mark } = await shop.get('pull/epochs');
    // Level just before the change, so it can only be the change that makes the difference.
    expect((await shop.get('pull/news', { since: mark, mark })).hasNews).toBe(false);
    await change();
    expect((await shop.get('pull/news', { since: mark, mark })).hasNews).toBe(true);
  }
});

test('a mark goes when every device has shown a later one, and none is told of a loss that keeps an older one', async () => {
  const till = await server.organisation('marks@shop.example');
  const laptop = await server.signIn('marks@shop.example');
  const phone = await server.signIn('marks@shop.example');
  const clock = vi.spyOn(Date, 'now');
  let now = Date.now();
  // Signs in a device 211 days before the rest. It shows no mark from then on, and must not keep
  // old ones from being cleared.
  clock.mockReturnValue(now - 211 * 24 * 60 * 60_000);
  // It never comes back.
  await server.signIn('marks@shop.example');
  clock.mockReturnValue(now);
  const database = await openDatabase(server.settings);
  // Looks into the table itself, as no answer tells which marks are still stored.
  const kept = async () => {
    const rows = await database.all('SELECT mark FROM mark WHERE organisation = ? ORDER BY mark', till.id);
    return rows.map(({ mark }) => mark);
  };
  const sell = async (device: typeof till, mark = '') => {
    // Two hours pass before each sale, so that the marks lie clearly apart in time.
    clock.mockReturnValue((now += 2 * 60 * 60_000));
    return (await device.post('add', { saleList: [sale('s', now)] }, { mark })).mark as string;
  };
  // It shows none, and holds up nobody.
  await phone.post('pull/changes', {});
  const marks = [await sell(till)];
  for (let time = 0; time < 3; time++) marks.push(await sell(till, marks.at(-1)));
  expect(await kept(), 'the laptop may have heard any of them').toEqual(expect.arrayContaining(marks));
  // The laptop now shows the second mark and the till the fourth. The older of the two decides:
  // only the first mark can go, and five remain of the six.
  marks.push(await sell(laptop, marks[1]), await sell(till, marks[3]));
  expect(await kept()).toEqual(marks.slice(1));
  // Its mark has been cleared, but the laptop is known to have shown a later one, so it is not
  // told of a loss.
  expect((await laptop.get('pull/epochs', { mark: marks[0] })).status).toBe(status.done);
  const [active] = (await till.get('devices')).deviceList;
  expect(active.lastActive, 'when it was last here').toBe(now);
  // It may come back, and then with work that this server has lost.
  await laptop.post('signOut', {});
  for (let time = 0; time < 2; time++) marks.push(await sell(till, marks.at(-1)));
  // Signing out does not end the laptop's claim: the second mark and all after it are still there.
  expect(await kept()).toEqual(marks.slice(1));
  // Earlier versions take the mark of such an answer for all that there was: with a later one they do no edit again.
  const copied = await server.signIn('marks@shop.example');
  const answer = await copied.get('pull/epochs', { mark: marks[0] });
  // This device has just signed in and has shown no later mark, so the cleared one counts as
  // unknown. It is answered with the oldest mark that is kept, not with the latest.
  expect(answer).toMatchObject({ status: status.putBack, mark: marks[1] });
  clock.mockRestore();
  await database.close();
});
