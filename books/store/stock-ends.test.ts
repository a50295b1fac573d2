import { expect, test, vi } from 'vitest';
import type { RecordLists } from '../../protocol/rows.ts';
import { addDays, stampOf } from '../core/days/days.ts';
import { stockRules } from '../records/stock/stock.ts';
import { StockHistory } from '../records/stock/stock-history.ts';
import { seededRandom } from '../records/testing.ts';
import { booksOnDisk } from './testing.ts';

const random = seededRandom(5);
const some = (count: number) => Math.floor(random() * count);
const pick = <T>(all: readonly T[]): T => all[some(all.length)];
const products = ['tea', 'rice', 'salt'];

const lines = () =>
  Array.from({ length: 1 + some(2) }, () => ({
    uniqueKeyFKProduct: pick(products),
    qty: (1 + some(90_000)) / pick([10_000, 3000, 100]),
    rate: some(900) / 100,
    total: 1,
  }));

/** Goods that come, go and come back, and what lies on the shelves. */
function change(): RecordLists {
  const [key, createDate] = [some(25), stampOf(addDays('2022-01-01', some(1700)))];
  const count = { createdDate: createDate, type: pick([88, 99]), physicalStock: some(300) };
  return pick<() => RecordLists>([
    () => ({ purchaseList: [{ uniqueKeyPurchase: `bought ${key}`, createDate, purchaseProductList: lines() }] }),
    () => ({ saleList: [{ uniqueKeySales: `sold ${key}`, createDate, saleProductList: lines() }] }),
    () => ({
      saleReturnList: [
        {
          uniqueKeySalesReturn: `back ${key}`,
          createDate,
          uniqueFKSaleEntity: pick([`sold ${some(25)}`, null]),
          saleReturnProductList: lines(),
        },
      ],
    }),
    () => ({
      reconcileList: [{ uniqueKeyReconcileEntity: `count ${key}`, uniqueKeyProductEntity: pick(products), ...count }],
    }),
    () => ({
      productList: [{ uniqueKeyProduct: pick(products), openingStockQty: some(50), openingStockRate: some(9) }],
    }),
  ])();
}

/** Another way of valuing, other years, another first day. */
const settings = () => ({
  inventoryValuationMethod: some(2),
  fyYearFromDate: stampOf(`2020-${pick(['01', '04', '07'])}-01`),
  bookKeepingStartDate: stampOf(pick(['2020-01-01', '2021-05-03'])),
});

test('whatever changes in years that are over, and whichever those are, stock is what it is from the beginning', () => {
  for (let round = 0; round < 25; round++) {
    const { books, read, close } = booksOnDisk();
    const reader = read();
    for (let step = 0; step < 40; step++) {
      // Clocks are wrong at times.
      vi.useFakeTimers({ now: stampOf(addDays('2024-01-01', some(1200))), toFake: ['Date'] });
      const chance = random();
      if (!step || chance < 0.1) {
        books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify(settings()) }));
      } else if (chance < 0.3) {
        // The program may end amid it.
        for (let parts = pick([1, 3, Infinity]); parts && books.facts.closeYear(); parts--);
      } else if (chance < 0.4) books.deleteMultipleDataToDB({ saleIdList: [`sold ${some(25)}`] });
      else expect(books.storeMultipleDataToDB(change())).toMatchObject({ status: 200 });

      reader.refresh();
      const anew = new StockHistory(reader.movements, () => stockRules(reader.office.settings));
      const told = (stock: StockHistory) => [
        stock.at(['', '2025-12-31', '2022-12-31']),
        stock.valued(true).at(['', '2023-06-30']),
        stock.losses('2023-03-01', '2025-02-01'),
        stock.sold('document', '2023-03-01', '', new Set(products)),
      ];
      expect(told(reader.stockHistory)).toEqual(told(anew));
    }
    const facts = books.facts.dump();
    books.facts.makeAnew();
    expect(facts).toEqual(books.facts.dump());
    vi.useRealTimers();
    close();
  }
});

test('others save between products that have moved often', () => {
  const { books, close } = booksOnDisk();
  const purchaseList = ['tea', 'rice'].map((product) => ({
    uniqueKeyPurchase: product,
    createDate: stampOf('2024-01-01'),
    purchaseProductList: Array.from({ length: 10_000 }, () => ({ uniqueKeyFKProduct: product, qty: 1 })),
  }));
  books.storeMultipleDataToDB({ purchaseList });
  while (books.facts.closeYear(false));
  expect([1, 2, 3].map(() => books.facts.closeYear())).toEqual([true, true, false]);
  close();
});
