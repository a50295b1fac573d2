import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { customer, purchase, sale } from '../books/core/accounts/account-types.ts';
import { addDays, stampOf, type Day } from '../books/core/days/days.ts';
import { emptyDocument } from '../books/records/documents/document-form.ts';
import { withoutNotes } from '../protocol/rows.ts';
import { paths } from '../protocol/wire.ts';
import { TestServer } from './test-server.ts';
import { Till } from './till.ts';
import type { World } from './world.ts';

const day: Day = '2026-05-01';
const at = (time: string, days = 0) => vi.setSystemTime(new Date(`${addDays(day, days)}T${time}:00`));
let folder: string;
let server: TestServer;
let desk: Till;
let shop: Till;
let lamp: string;

function move(till: Till, kind: 'sale' | 'purchase', name: string, qty: number, date = day): void {
  const ofType = (type: number) =>
    till.office.rows('account').find(({ accountType }) => accountType === type)!.uniqueKeyOfAccount;
  const figures = { qty, rate: 10, gross: qty * 10, discount: null, discountAmount: 0, total: qty * 10 };
  const texts = { productName: lamp, productCode: '', description: '', unit: '', listItemCustomField: '' };
  till.save(kind, {
    ...emptyDocument(kind),
    key: `${lamp} ${name}`,
    createDate: stampOf(date),
    party: ofType(customer),
    goodsAccount: ofType(kind === 'sale' ? sale : purchase),
    lines: [{ key: `line ${lamp} ${name}`, product: lamp, taxes: [], ...texts, ...figures }],
  });
}
const countOn = ({ office }: Till) => office.rows('reconcile').find((row) => row.uniqueKeyProductEntity === lamp);
const count = (qty: number, date = day) =>
  desk.save('counts', [{ product: lamp, qty, comment: '', date: stampOf(date) }]);
const dateAnew = (date: Day) => {
  const key = countOn(desk)!.uniqueKeyReconcileEntity;
  desk.save('counts', [{ key, product: lamp, qty: null, comment: '', date: stampOf(date) }]);
};

/** What each has saved goes first, so that nobody has heard of the others. */
async function level(): Promise<void> {
  for (const till of [desk, shop, desk, shop]) await till.sync();
}

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  at('07:00');
  folder = await mkdtemp(join(tmpdir(), 'counts-'));
  server = new TestServer(folder, Math.random);
  await server.start();
  await server.signUp();
  const history: string[] = [];
  const world = { history, note: (what: string) => history.push(what), way: () => fetch, forget: () => undefined };
  [desk, shop] = ['desk', 'shop'].map((name) => new Till(name, world as unknown as World, folder, server, 0));
  for (const till of [desk, shop]) await till.open();
  await desk.sync();
  desk.save('account', {
    accountName: 'Asha',
    accountType: customer,
    narration: '',
    openingBalance: null,
    balanceType: 1,
  });
  await level();
});
afterAll(async () => {
  for (const till of [desk, shop]) till.close();
  await server.stop();
  await rm(folder, { recursive: true });
  vi.useRealTimers();
});

const sell = (qty: number, key = 'late') => move(shop, 'sale', key, qty);
const deleteCount = () => desk.delete('reconcile', countOn(desk)!.uniqueKeyReconcileEntity);
const deleteUnheard = async () => {
  deleteCount();
  await desk.sync();
  sell(1);
};
const deleteUnaware = async () => {
  sell(1);
  await shop.sync();
  deleteCount();
};
/** Phones know neither when a count was made nor what was found. */
const countOnPhone = async (physicalStock: number) => {
  const { access_token: accessToken } = await server.signIn('phone');
  const { counted, countedAt, ...count } = withoutNotes(countOn(desk)!);
  const body = { reconcileList: [{ ...count, physicalStock, device_modified_on: Date.now() }] };
  expect(await server.client().request('POST', paths.add, { headers: { accessToken }, body })).toMatchObject({
    status: 200,
  });
};

/** What happens after 14 were counted at noon, and how many lamps there are then. */
type Life = [lamps: number, time: string, happens: () => unknown, daysLater?: number][];

test.each<[string, Life]>([
  [
    'sold afterwards, put right, and taken back',
    [
      [13, '15:00', () => sell(1)],
      [11, '16:00', () => sell(3)],
      [14, '17:00', () => shop.delete('sale', `${lamp} late`)],
    ],
  ],
  ['sold in the morning, and put right', [[14, '15:00', () => sell(7, 'morning')]]],
  [
    'counted again on a phone',
    [
      [13, '15:00', () => sell(1)],
      [20, '16:00', () => countOnPhone(20)],
      [15, '17:00', () => move(desk, 'sale', 'later', 5)],
    ],
  ],
  ['delivered afterwards', [[19, '15:00', () => move(shop, 'purchase', 'late', 5)]]],
  ['sold that day, and written down on the next', [[14, '09:00', () => sell(1), 1]]],
  ['sold in two places, unheard by each other', [[12, '15:00', () => (sell(1), move(desk, 'sale', 'too', 1))]]],
  ['sold where nobody has heard yet that the count is deleted', [[21, '15:00', deleteUnheard]]],
  ['sold before the count is deleted where nobody has heard of it', [[21, '15:00', deleteUnaware]]],
  [
    'counted on the third for the first',
    [
      [22, '13:00', deleteCount],
      [19, '09:00', () => move(shop, 'sale', 'next', 3, addDays(day, 1)), 1],
      [7, '09:00', () => count(10), 2],
    ],
  ],
  [
    'counted on a day that is put right',
    [
      [13, '15:00', () => sell(1)],
      [5, '16:00', () => dateAnew(addDays(day, -1))],
      [13, '17:00', () => dateAnew(day)],
    ],
  ],
])('of goods %s there are as many on every device', async (name, life) => {
  lamp = name;
  at('08:00');
  desk.save('product', { uniqueKeyProduct: lamp, productName: lamp, openingStockQty: 30, inventoryEnable: true });
  sell(8, 'morning');
  at('12:00');
  count(14);
  await level();
  for (const [lamps, time, happens, daysLater] of life) {
    at(time, daysLater);
    await happens();
    await level();
    expect([desk, shop].map(({ books }) => books.facts.sums.stockOf(lamp, 0))).toEqual([lamps, lamps]);
  }
  const sent = countOn(desk)?.serverUpdatedTime;
  await level();
  expect(countOn(shop)?.serverUpdatedTime, 'nothing goes to and fro').toBe(sent);
});
