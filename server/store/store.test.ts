import { afterAll, expect, test } from 'vitest';
import { getEcomSettingData } from '../../books/core/settings/online-store.ts';
import { paths, status } from '../../protocol/wire.ts';
import { png, testServer, type Answer } from '../testing.ts';

const server = await testServer();
let desk = await server.organisation('store@shop.example');
let rival = await server.organisation('rival@shop.example');
afterAll(() => server.close());

type Device = typeof desk;
const name = 'maple-row-store';
const turn = (device: Device, storeName: string, enableDisableOnlineStoreApp: number) =>
  device.post(paths.onlineStore, { storeName, enableDisableOnlineStoreApp });
const recordOf = async (device: Device) => (await device.get(paths.pullOrganization)).record;

const product = (key: string, rate: number, more = {}) => ({
  uniqueKeyEcomProduct: key,
  productName: key,
  unit: 'pcs',
  rate,
  ecomm_enable: 1,
  enable: 0,
  imageAttachments: [{ name: 'front.png', order: 1 }],
  ...more,
});
const show = (...ecommProductList: object[]) => desk.post('add', { ecommProductList });
const settle = (siteSettings: object, more = {}) =>
  desk.post(paths.addStoreSettings, {
    siteSettings: JSON.stringify({ ...getEcomSettingData().siteSettings, ...siteSettings }),
    ...more,
  });

const open = async (url = `/store/${name}`) => (await server.inject({ url })).body;
const fieldOf = (page: string, product: string) =>
  new RegExp(`<h2>${product}</h2>.*?name="(q\\.[^"]+)"`, 's').exec(page)![1];
const visitor = { 'a.Name': 'Mira', 'a.Mobile No': '0712345678', 'a.Address': '3 Quay Street' };
const send = (form: Record<string, string>, url = `/store/${name}`) =>
  server.inject({
    method: 'POST',
    url,
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    payload: new URLSearchParams(form).toString(),
  });
const orders = async (): Promise<Answer[]> => {
  const { ecommSaleOrderIds = [] } = await desk.post('pull/changes', {});
  return (await desk.post('pull/records', { ecommSaleOrderIdList: ecommSaleOrderIds })).ecommSaleOrderList;
};

test('one store has a name, whoever asks at the same moment or sends it with a profile', async () => {
  const answers = await Promise.all([turn(desk, '  maple row  store ', 1), turn(rival, name, 1)]);
  // Of two at the same moment either may be the first.
  if (answers[0]['status'] !== status.done) [desk, rival] = [rival, desk];
  answers.sort((one, other) => one['status'] - other['status']);
  expect(answers.map((answer) => answer['status'])).toEqual([status.done, status.storeNameTaken]);
  expect(answers[0]).toMatchObject({ lockStoreName: 1, record: { storeName: name, enableDisableOnlineStoreApp: 1 } });
  expect((await turn(rival, 'Maple-Row-Store', 1))['status']).toBe(status.storeNameTaken);

  const claim = { storeName: name, enableDisableOnlineStoreApp: 1, lockStoreName: 1, org_name: 'Rival' };
  await rival.post(paths.addOrganization, { org: claim });
  const old = { storeName: '', enableDisableOnlineStoreApp: 0, lockStoreName: 0, org_name: 'Maple Row' };
  await desk.post(paths.addOrganization, { org: old });
  expect(await recordOf(rival)).toMatchObject({ storeName: '', enableDisableOnlineStoreApp: 0, org_name: 'Rival' });
  expect(await recordOf(desk)).toMatchObject({
    storeName: name,
    enableDisableOnlineStoreApp: 1,
    org_name: 'Maple Row',
  });
  expect(await open()).toContain('Maple Row');

  for (const wrong of ['short', 'my shop/../x', 'another-name']) {
    expect((await turn(desk, wrong, 1))['status'], wrong).toBe(400);
  }
});

test('strangers see what is listed, with its pictures, and nothing else', async () => {
  for (const uniqueKey of ['Oak shelf', 'Secret']) {
    await desk.picture('images/upload/ecommProduct', png, { uniqueKey }, 'front.png');
  }
  const hostile = product('<script>alert(1)</script>', 3, { description: '"><img src=x>' });
  await show(product('Oak shelf', 12.5), product('Secret', 1, { ecomm_enable: 0 }), product('Gone', 1, { enable: 1 }));
  await show(hostile);
  const page = await open();
  expect(page).toContain('$ 12.50');
  expect(page).not.toMatch(/Secret|Gone|<script|<img src=x/);
  const [, picture] = /<img src="([^"]+)" alt="Oak shelf"/.exec(page)!;
  const look = async () => (await server.inject({ url: `/store/${picture}` })).statusCode;
  expect(await look()).toBe(200);

  await show(product('Oak shelf', 12.5, { ecomm_enable: 0 }), { ...hostile, ecomm_enable: 0 });
  expect([await look(), (await open()).includes('Oak shelf')]).toEqual([404, false]);
  await show(product('Oak shelf', 12.5));
  await turn(desk, name, 0);
  expect(await look()).toBe(404);
  await turn(desk, name, 1);
  expect(await look()).toBe(200);

  await settle({ hidePrice: true });
  await desk.post(paths.addSettings, { deviceSettings: JSON.stringify({ selectedLanguageCode: 2 }) });
  expect(await open()).toMatch(/lang="es".*Enviar pedido/s);
  expect(await open()).not.toContain('12.50');
  await settle({ hidePrice: false });
});

test('an order is taken once, at the prices of the records, under a number of its own', async () => {
  const note = { type: 1, name: 'k3', label: 'Gift note', placeholder: '', required: 0 };
  await settle({ customFormFields: [note] });
  const page = await open();
  const [, once] = /name="once" value="([^"]+)"/.exec(page)!;
  const form = { ...visitor, 'a.k3': 'For Ben\r\n=1+1', [fieldOf(page, 'Oak shelf')]: '1.5', rate: '0.01', once };
  const [first, second] = await Promise.all([send(form), send(form)]);
  expect([first.statusCode, second.headers.location]).toEqual([303, first.headers.location]);
  expect(await open(`/store/${first.headers.location}`)).toContain('<strong>OSO-1</strong>');
  expect(await orders()).toMatchObject([
    {
      saleOrderNumber: 'OSO-1',
      amount: 18.75,
      orderStatus: 0,
      enable: 0,
      default_form_fields: [{ key: 'Name', value: 'Mira' }, { value: '' }, { value: '0712345678' }, {}],
      custom_form_fields: [{ key: 'Gift note', value: 'For Ben\n=1+1' }],
      orderProductList: [{ productName: 'Oak shelf', qty: 1.5, rate: 12.5, unit: 'pcs' }],
    },
  ]);

  // Somebody loads the answer anew after the product is gone.
  await show(product('Oak shelf', 12.5, { ecomm_enable: 0 }));
  expect((await send(form)).headers.location).toBe(first.headers.location);
  await show(product('Oak shelf', 12.5));

  // A device that has not heard of the order sends its settings.
  await settle({}, { transactionNumber: 1, ecomSaleOrderPrefix: 'OSO-' });
  await Promise.all(['a', 'b', 'c'].map((other) => send({ ...form, once: other })));
  expect((await orders()).map((order) => order['saleOrderNumber']).sort()).toEqual([
    'OSO-1',
    'OSO-2',
    'OSO-3',
    'OSO-4',
  ]);
});

test.each([
  ['nothing', {}, 'Escribe la cantidad'],
  ['less than nothing', { shelf: '-2' }, 'por ejemplo 2'],
  ['more than there can be', { shelf: '1e999' }, 'por ejemplo 2'],
  ['no number', { shelf: 'two' }, 'por ejemplo 2'],
  ['parts of a cent', { shelf: '0.001' }, 'por ejemplo 2'],
  ['what is not offered', { 'q.unknown': '1' }, 'ya no se ofrece'],
  ['no name', { shelf: '1', 'a.Name': ' ' }, 'Completa este campo'],
  ['a novel', { shelf: '1', 'a.Address': 'x'.repeat(2001) }, 'demasiado largo'],
])('an order of %s is not taken, and what was typed stays', async (_, { shelf = '', ...more }: Answer, reason) => {
  const before = (await orders()).length;
  const reply = await send({ ...visitor, [fieldOf(await open(), 'Oak shelf')]: shelf, ...more });
  expect(reply.body).toContain(reason);
  expect(reply.body).toContain('0712345678');
  expect(await orders()).toHaveLength(before);
});

test('whoever has seen another price is told before the order is taken', async () => {
  const form = { ...visitor, [fieldOf(await open(), 'Oak shelf')]: '1' };
  await show(product('Oak shelf', 14));
  const before = (await orders()).length;
  expect((await send(form)).body).toMatch(/ha cambiado.*14,?\.?00/s);
  expect(await orders()).toHaveLength(before);
});

test('a large store has several pages, and an order goes over all of them', async () => {
  await turn(rival, 'large-store', 1);
  const letters = [...'abcdefghij'];
  const description = 'x'.repeat(90_000);
  await rival.post('add', { ecommProductList: letters.map((letter) => product(letter, 1, { description })) });
  const url = '/store/large-store';
  const first = await open(url);
  expect([first.length < 600_000, first.includes('<h2>j</h2>')]).toEqual([true, false]);

  const chosen = { once: 'one', [fieldOf(first, 'a')]: '2' };
  const second = (await send({ ...chosen, 'a.Name': 'Mira', page: '2' }, url)).body;
  expect(second).toMatch(/<label>a <span[^]+?value="2"[^]+?value="Mira"/);
  const form = { ...chosen, ...visitor, [fieldOf(second, 'j')]: '1' };
  const reply = await send({ ...form, shown: '2' }, url);
  expect(reply.statusCode).toBe(303);
  // The first page also has a field for what was not chosen there.
  const again = await send({ [fieldOf(first, 'b')]: '', ...visitor, ...form, shown: '1' }, url);
  expect(again.headers.location).toBe(reply.headers.location);
  const { ecommSaleOrderIds } = await rival.post('pull/changes', {});
  const { ecommSaleOrderList } = await rival.post('pull/records', { ecommSaleOrderIdList: ecommSaleOrderIds });
  expect(ecommSaleOrderList[0].orderProductList).toMatchObject([
    { productName: 'a', qty: 2 },
    { productName: 'j', qty: 1 },
  ]);
});

test('one visitor cannot fill the books, and a closed store takes nothing', async () => {
  const shelf = fieldOf(await open(), 'Oak shelf');
  const order = (once: number) => send({ ...visitor, [shelf]: '1', once: String(once) });
  const replies = await Promise.all(Array.from({ length: 31 }, (_, place) => order(place)));
  expect(replies.map(({ body }) => body).join()).toContain('en 15 minutos');

  const before = (await orders()).length;
  await turn(desk, name, 0);
  expect((await order(99)).body).toContain('cerrada');
  expect(await open()).not.toContain('Oak shelf');
  expect(await orders()).toHaveLength(before);
  for (const url of ['/store/no-such-store', '/store/%2F%2Felsewhere.example']) {
    expect([(await server.inject({ url })).statusCode, (await send({}, url)).statusCode]).toEqual([404, 404]);
  }
});
