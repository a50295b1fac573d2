import { afterEach, expect, test, vi } from 'vitest';
import { dayNumber, dayNumbered, stampOf, today, type Day } from '../../core/days/days.ts';
import { round2 } from '../../core/money/rounding.ts';
import type { Row } from '../../../protocol/rows.ts';
import type { StoreName } from '../../../protocol/entities.ts';
import { movementOrder, movementsOf, type MovementFact } from '../facts.ts';
import { stockSteps, type StockRules } from './stock.ts';
import { stockEnds, type StockEnds } from './stock-end.ts';
import { StockHistory } from './stock-history.ts';
import { listsOf, officeWith, seededRandom } from '../testing.ts';
import { productDeletion } from './product-records.ts';

// No test runs into the next day.
vi.setSystemTime(new Date(2026, 3, 18, 12));

type Rows = Partial<Record<StoreName, Row[]>>;
const january: StockRules = { byAverage: false, firstDay: dayNumber(stampOf('2024-01-01')), firstMonth: 0 };
const average = { ...january, byAverage: true };

const line = (qty: number, baseRate = 0) => ({ uniqueKeyFKProduct: 'tea', qty, baseRate });
const opening = (openingStockQty: number, openingStockRate: number): Row[] => [
  { uniqueKeyProduct: 'tea', openingStockQty, openingStockRate, createdDate: stampOf('2024-01-01') },
];
const purchase = (day: string, qty: number, rate: number, deviceCreateDate = 1): Row => ({
  createDate: stampOf(day),
  deviceCreateDate,
  purchaseProductList: [line(qty, rate)],
});
const sale = (day: string, ...quantities: number[]): Row => ({
  uniqueKeySales: `sale of ${day}`,
  createDate: stampOf(day),
  saleProductList: quantities.map((qty) => line(qty)),
});
const sentBack = (day: string, qty: number, rate: number): Row => ({
  createDate: stampOf(day),
  purchaseReturnProductList: [line(qty, rate)],
});
const broughtBack = (day: string, qty: number, sold: string): Row => ({
  createDate: stampOf(day),
  saleReturnProductList: [{ ...line(qty), uniqueKeySaleReturnProduct: 'line' }],
  saleReturnMappingList: [{ uniqueSalesReturnLineItemId: 'line', uniqueKeySales: sold && `sale of ${sold}` }],
});
const counted = (createdDate: number, physicalStock: number, type?: number): Row => ({
  uniqueKeyProductEntity: 'tea',
  createdDate,
  physicalStock,
  type,
});

const inOrder = (a: MovementFact, b: MovementFact) => a.day - b.day || a.order - b.order || a.created - b.created;
const movementsIn = (rows: Rows) =>
  Object.entries(rows)
    .flatMap(([store, list]) => list.flatMap((row) => movementsOf(store as StoreName, row)))
    .sort(inOrder);
const stocksAt = (movements: readonly MovementFact[], rules: StockRules, days: readonly (Day | '')[]) =>
  new StockHistory(
    () => movements,
    () => rules,
  ).at(days);
function stockOf(rows: Rows, rules = january, until = '') {
  const { qty, value } = stocksAt(movementsIn(rows), rules, [until])[0].get('tea')!;
  return [qty, value];
}

afterEach(() => vi.unstubAllEnvs());

test.each(['America/Los_Angeles', 'UTC', 'Asia/Kolkata', 'Pacific/Auckland'])('a year of tea in %s', (zone) => {
  vi.stubEnv('TZ', zone);
  const rows = {
    product: opening(5, 4),
    purchase: [purchase('2024-03-02', 10, 8), purchase('2024-03-01', 10, 5)],
    sale: [sale('2024-03-08', 12), sale('2024-03-09', 3)],
    reconcile: [counted(stampOf('2024-03-05'), 1, 88), counted(new Date(2024, 2, 8, 15).getTime(), 14)],
  };
  expect(stockOf(rows, january, '2024-03-07')).toEqual([24, 146]);
  expect(stockOf(rows, january, '2024-03-08')).toEqual([14, 90]);
  expect(stockOf(rows)).toEqual([11, 72]);
  const [stock] = stocksAt(movementsIn(rows), january, ['']).map((stocks) => stocks.get('tea'));
  expect(stock).toMatchObject({ received: 22, issued: 16, wasShort: false });

  const elsewhere = { ...purchase('2024-03-10', 1, 7, 2), createDate: new Date(2024, 2, 10).getTime() };
  const sameDay = [purchase('2024-03-10', 1, 9), elsewhere];
  expect(stockOf({ purchase: sameDay, sale: [sale('2024-03-10', 1)] })).toEqual([1, 7]);
});

test.each<[string, Rows, [number, number], [number, number]]>([
  [
    'the oldest goods leave first, or all at their average',
    { purchase: [purchase('2024-02-01', 10, 5), purchase('2024-02-02', 10, 6)], sale: [sale('2024-02-03', 15)] },
    [5, 30],
    [5, 27.5],
  ],
  [
    'small quantities count',
    { product: opening(10, 100), sale: [sale('2024-02-03', 2.504)] },
    [7.496, 749.6],
    [7.496, 749.6],
  ],
  [
    'suppliers get back what they delivered',
    {
      product: opening(5, 4),
      purchase: [purchase('2024-02-01', 5, 6)],
      purchaseReturn: [sentBack('2024-02-02', 3, 6)],
      sale: [sale('2024-02-03', 4)],
    },
    [3, 16],
    [3, 13.71],
  ],
  [
    'what was sold too early comes off the next delivery',
    { purchase: [purchase('2024-02-01', 10, 5), purchase('2024-02-03', 5, 6)], sale: [sale('2024-02-02', 12)] },
    [3, 18],
    [3, 16],
  ],
  [
    'goods come back at the price at which they left, from whatever line',
    {
      purchase: [purchase('2024-02-01', 2, 5), purchase('2024-02-02', 6, 6)],
      sale: [sale('2024-02-03', 3, 4)],
      saleReturn: [broughtBack('2024-02-04', 4, '2024-02-03')],
    },
    [5, 30],
    [5, 28.75],
  ],
  [
    'what never left does not come back',
    {
      product: opening(3, 5),
      sale: [sale('2024-02-03', 6)],
      saleReturn: [broughtBack('2024-02-04', 2, '2024-02-03')],
    },
    [-1, 0],
    [-1, 0],
  ],
  [
    'what is found has cost nothing',
    {
      product: opening(10, 5),
      sale: [sale('2024-02-03', 3)],
      reconcile: [counted(stampOf('2024-02-03'), 5), counted(stampOf('2024-02-04'), 8)],
    },
    [8, 25],
    [8, 30.77],
  ],
  [
    'what was sold in one year and bought in the next is gone',
    { sale: [sale('2024-12-30', 5)], purchase: [purchase('2025-01-02', 10, 10)] },
    [5, 50],
    [5, 50],
  ],
  [
    'what is older than the books does not count',
    { purchase: [purchase('2023-12-31', 9, 9), purchase('2024-01-01', 1, 2)] },
    [1, 2],
    [1, 2],
  ],
])('%s', (_, rows, byBatches, byAverage) => {
  expect(stockOf(rows)).toEqual(byBatches);
  expect(stockOf(rows, average)).toEqual(byAverage);
});

test('stock with which a product began was there before all else, whenever it was written down', () => {
  const later = { ...opening(5, 4)[0], createdDate: stampOf('2024-03-10') };
  const rows = { product: [later], purchase: [purchase('2024-02-01', 2, 3)], sale: [sale('2024-03-12', 1)] };
  expect(stockOf(rows, january, '2024-01-31')).toEqual([5, 20]);
  expect(stockOf(rows, january, '2024-02-29')).toEqual([7, 26]);
  expect(stockOf({ ...rows, reconcile: [counted(stampOf('2024-02-02'), 7)] })).toEqual([6, 22]);
});

test('of two counts on one day the later one stands, whichever a device has heard of first', () => {
  const counts = [9, 7].map((found, place) => ({
    ...counted(stampOf('2024-02-02'), found),
    uniqueKeyReconcileEntity: `count ${place}`,
  }));
  for (const reconcile of [counts, counts.toReversed()]) expect(stockOf({ reconcile })).toEqual([7, 0]);
});

test('a product that goes with its stock is worth in past years what it was', () => {
  const found = { ...counted(stampOf(today()), 5), uniqueKeyReconcileEntity: 'found today' };
  const product = { uniqueKeyProduct: 'tea', productName: 'Tea', enableInvoice: true };
  const office = officeWith({ product: [product], reconcile: [found] });
  const lists = listsOf(productDeletion([{ product: 'tea', endsStock: true }], office));
  expect(lists['productList']).toMatchObject([{ enable: 1, enableInvoice: true }]);
  const reconcile = [...lists['reconcileList']];
  expect(reconcile).toMatchObject([{ uniqueKeyReconcileEntity: 'found today' }]);
  const rows = { purchase: [purchase('2024-02-01', 10, 2)], sale: [sale('2024-03-01', 4)], reconcile };
  expect(stockOf(rows, january, '2024-12-31')).toEqual([6, 12]);
  expect(stockOf(rows)).toEqual([0, 0]);
});

test('a change of a thousand customers leaves the stock as it was worked out', () => {
  const asked = vi.fn((_product?: string) => movementsIn({ product: opening(5, 4) }));
  const history = new StockHistory(asked, () => january);
  history.getReady();
  history.forget(['tea', ...Array.from({ length: 1000 }, (_, place) => `customer ${place}`)]);
  history.getReady();
  expect(asked.mock.calls.filter(([product]) => !product)).toHaveLength(1);
});

/** A life of one product in whole units, all of it within three years. */
function randomHistory(random: () => number): MovementFact[] {
  const some = (most: number) => 1 + Math.floor(random() * most);
  const kinds = ['purchase', 'purchase', 'sale', 'sale', 'purchaseReturn', 'saleReturn', 'loss', 'count'] as const;
  const facts: MovementFact[] = [];
  for (let place = 0; place < 4 + some(25); place++) {
    const kind = place === 0 ? 'opening' : kinds[some(kinds.length) - 1];
    const way = kind === 'sale' || kind === 'purchaseReturn' || kind === 'loss' ? -1 : 1;
    facts.push({
      product: 'tea',
      // Two lines of a product may stand on one document.
      record: kind === 'sale' ? `sale ${some(6)}` : `${kind} ${place}`,
      day: january.firstDay + (kind === 'opening' ? 0 : some(1000)),
      order: movementOrder[kind],
      created: place,
      qty: way * some(kind === 'count' ? 12 : 8),
      rate: some(2000) / 100,
      total: 0,
      party: '',
      returned: kind === 'saleReturn' && random() < 0.9 ? `sale ${some(6)}` : null,
    });
  }
  return facts.sort(inOrder);
}

/** Every single unit lies on the shelf with its price, in the order in which it came. */
function unitByUnit(history: readonly MovementFact[]): [number, number][] {
  interface Unit {
    came: number;
    rate: number;
    isOpening: boolean;
  }
  const shelf: Unit[] = [];
  const taken: { by: string; unit: Unit }[] = [];
  const waiting: string[] = [];
  let came = 0;
  const lay = (unit: Unit) => {
    shelf.push(unit);
    shelf.sort((a, b) => a.came - b.came);
  };
  const take = (by: string, suits: (unit: Unit) => boolean = () => true) => {
    const place = shelf.findIndex(suits);
    if (place < 0) return false;
    taken.push({ by, unit: shelf.splice(place, 1)[0] });
    return true;
  };
  const remove = (by: string) => {
    if (!take(by)) waiting.push(by);
  };
  const serve = () => {
    while (shelf.length && waiting.length) take(waiting.shift()!);
  };
  return history.map(({ order, qty, rate, record, returned }) => {
    const stock = shelf.length - waiting.length;
    const change = order === movementOrder.count ? qty - stock : qty;
    for (let unit = 0; unit < -change; unit++) {
      if (order !== movementOrder.purchaseReturn || !take(record, ({ isOpening }) => !isOpening)) remove(record);
    }
    came++;
    for (let unit = 0; unit < change; unit++) {
      const neverLeft = waiting.indexOf(returned ?? 'nobody');
      const latest = taken.findLastIndex(({ by }) => by === returned);
      if (neverLeft >= 0) waiting.splice(neverLeft, 1);
      else if (latest >= 0) lay(taken.splice(latest, 1)[0].unit);
      else {
        const isFree = order === movementOrder.count || order === movementOrder.saleReturn;
        lay({ came, rate: isFree ? 0 : rate, isOpening: order === movementOrder.opening });
      }
    }
    serve();
    return [shelf.length - waiting.length, round2(shelf.reduce((sum, unit) => sum + unit.rate, 0))];
  });
}

/** The average of each year from sums over all that happened in it, year by year. */
function yearByYear(history: readonly MovementFact[]): [number, number][] {
  const { opening: begun, purchase: bought, purchaseReturn: returned, count } = movementOrder;
  let stock = 0;
  const changes = history.map((fact) => {
    const change = fact.order === count ? fact.qty - stock : fact.qty;
    stock += change;
    const isBought = fact.order === begun || fact.order === bought || fact.order === returned;
    const year = new Date(fact.day * 86_400_000).getUTCFullYear();
    return { year, change, stock, isBought, isFound: fact.order === count && change > 0, cost: change * fact.rate };
  });
  const sum = (rows: typeof changes, of: (row: (typeof changes)[number]) => number) =>
    rows.reduce((total, row) => total + of(row), 0);
  const valueAfter = (place: number): number => {
    const row = changes[place];
    if (!row || row.stock <= 0) return 0;
    const before = changes.findLastIndex(({ year }) => year < row.year);
    const year = changes.filter((other) => other.year === row.year);
    const brought = { qty: changes[before]?.stock ?? 0, value: valueAfter(before) };
    const came =
      Math.max(0, brought.qty) + sum(year, ({ isBought, isFound, change }) => (isBought || isFound ? change : 0));
    const cost = brought.value + sum(year, ({ isBought, cost }) => (isBought ? cost : 0));
    const soFar = changes.slice(before + 1, place + 1);
    const used =
      Math.max(0, -brought.qty) - sum(soFar, ({ isBought, isFound, change }) => (isBought || isFound ? 0 : change));
    const paid = brought.value + sum(soFar, ({ isBought, cost }) => (isBought ? cost : 0));
    return Math.max(0, round2(round2(paid) - round2(came ? (used * round2(cost)) / came : 0)));
  };
  return changes.map((row, place) => [row.stock, valueAfter(place)]);
}

test.each([
  ['by batches', january, unitByUnit],
  ['at the average', average, yearByYear],
] as const)('thousands of histories are valued %s as a plain calculation does it', (_, rules, plain) => {
  const random = seededRandom(5);
  for (let round = 0; round < 5000; round++) {
    const history = randomHistory(random);
    const steps = [...stockSteps(history, rules)];
    const found = steps.map(({ qty, value }) => [qty, value]);
    expect(found, JSON.stringify(history)).toEqual(plain(history));
  }
});

test.each([january, average])(
  'what follows the end of a month is valued as if all were worked out anew: %j',
  (rules) => {
    const random = seededRandom(11);
    // All lines of a document are of one day.
    const dayOf = ({ order, record, day }: MovementFact) =>
      order === movementOrder.sale ? january.firstDay + 160 * Number(record.slice('sale '.length)) : day;
    for (let round = 0; round < 3000; round++) {
      const history = randomHistory(random)
        .map((fact) => ({ ...fact, day: dayOf(fact) }))
        .sort(inOrder);
      // At the end of a year, or amid it.
      const last = dayNumber(stampOf(`${2024 + Math.floor(random() * 3)}-${random() < 0.4 ? '12-31' : '08-31'}`));
      const known: StockEnds = {
        ends: (side) => Array.from(stockEnds(history, rules, last), (of) => of(side)),
        movementsSince: () => history.filter(({ day }) => day > last),
        productsAmong: (keys) => keys,
      };
      const [continued, anew] = [known, undefined].map((ends) => {
        const stock = new StockHistory(
          () => history,
          () => rules,
          ends,
        );
        const days = history.map(({ day }) => dayNumbered(day));
        const [wanted, from] = [new Set(['tea']), days[Math.floor(days.length / 3)]];
        return [
          stock.at(days),
          stock.losses(from, ''),
          stock.changes(from, '', wanted),
          stock.short(from, wanted),
          stock.sold('document', from, '', wanted),
        ];
      });
      expect(continued, JSON.stringify(history)).toEqual(anew);
    }
  },
);

test('what was paid is either still there or has gone with a document', () => {
  const random = seededRandom(9);
  for (let round = 0; round < 2000; round++) {
    const history = randomHistory(random);
    const steps = [...stockSteps(history, january)];
    const paid = history.reduce(
      (sum, { order, qty, rate }) =>
        sum + (order === movementOrder.opening || order === movementOrder.purchase ? qty * rate : 0),
      0,
    );
    const gone = steps.reduce((sum, { cost }) => sum + cost, 0);
    expect(round2(gone + steps.at(-1)!.value)).toBe(round2(paid));
  }
});

test('goods of which more is sold than bought, and some comes back, take about as long as others', () => {
  /** Of its own: what other programs take meanwhile does not count. */
  const timeFor = (bought: number, comesBack = false): number => {
    const history = Array.from({ length: 80_000 }, (_, day): MovementFact => {
      const returned = comesBack && day % 10 === 5 ? `${day - 1}` : null;
      const moved = { product: 'tea', record: `${day}`, day: january.firstDay + day, created: 0, returned };
      const [order, qty] = day % 10 ? [movementOrder.sale, -1] : [movementOrder.purchase, bought];
      const back = returned && { order: movementOrder.saleReturn, qty: 1 };
      return { ...moved, order, qty, rate: 2, total: 0, party: '', ...back };
    });
    const start = process.threadCpuUsage();
    expect([...stockSteps(history, january)]).toHaveLength(80_000);
    const { user, system } = process.threadCpuUsage(start);
    return user + system;
  };
  timeFor(10);
  expect(timeFor(5, true)).toBeLessThan(10 * timeFor(10));
});
