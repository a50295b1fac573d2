import { afterEach, expect, test, vi } from 'vitest';
import type { Row } from '../../protocol/rows.ts';
import { addDays, dayNumber, stampOf, today } from '../core/days/days.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { seededRandom } from '../records/testing.ts';
import { booksOnDisk } from './testing.ts';

const disk = booksOnDisk();
afterEach(disk.close);

const random = seededRandom(3);
const some = (count: number) => Math.floor(random() * count);
const accounts = ['till', 'sales', 'Anna', 'Bert'];

function sale(key: string): Row {
  const createDate = stampOf(addDays(today(), 100 - some(2000)));
  const amount = some(1000) / 100;
  return {
    uniqueKeySales: key,
    salesFormatNumber: key,
    createDate,
    amount,
    saleProductList: Array.from({ length: some(3) }, () => ({
      uniqueKeyFKProduct: ['tea', 'rice'][some(2)],
      qty: some(50) / 10,
      rate: some(9),
      total: amount,
    })),
    ledgerEntity: {
      uniqueKeyLedger: `voucher of ${key}`,
      ledgerType: 1 + some(2),
      createDate,
      ledgerDetailList: [1, 2].map((drCrType) => ({ uniqueKeyAccount: accounts[some(4)], drCrType, amount })),
    },
  };
}

test('whatever is changed in years that are over, their sums are those of their lines', () => {
  const { books } = disk;
  const { sums } = books.facts;
  for (let round = 0; round < 300; round++) {
    const keys = Array.from({ length: 1 + some(4) }, () => `sale ${some(60)}`);
    const isGone = random() < 0.3;
    const saved = isGone
      ? books.deleteMultipleDataToDB({ saleIdList: keys })
      : books.storeMultipleDataToDB({ saleList: keys.map(sale) });
    expect(saved.status).toBe(200);
    if (random() < 0.1) {
      vi.useFakeTimers({ now: stampOf(addDays(today(), -some(500))), toFake: ['Date'] });
      if (random() < 0.5) books.facts.makeAnew();
      // Others save and ask amid a year.
      for (let parts = some(20); parts && books.facts.closeYear(true, some(9)); parts--);
      vi.useRealTimers();
    }

    const ends = [some(2100), some(2100)].map((days) => dayNumber(stampOf(addDays(today(), 150 - days))));
    const [from, to] = [Math.min(...ends), random() < 0.2 ? Infinity : Math.max(...ends)];
    const posted = sums.posted(accounts, from, to, true);
    const all = sums.all(from, to);
    expect([...all.keys()].sort()).toEqual([...new Set(posted.map(({ account }) => account))].sort());
    for (const [account, { debit, credit }] of all) {
      const own = posted.filter((line) => line.account === account);
      expect([debit, credit]).toEqual([sumOf(own, (line) => line.debit), sumOf(own, (line) => line.credit)]);
      expect(sums.posted([account], from, to, false)).toHaveLength(
        new Set(own.map(({ kind, isItemised }) => `${kind} ${isItemised}`)).size,
      );
    }
    const traded = sums.traded(from, to, { days: true, things: true }, []);
    const together = sums.traded(from, to, { days: false, things: true }, []);
    expect(together).toHaveLength(new Set(traded.map(({ product }) => product)).size);
    for (const { product, qty, cents, total } of together) {
      const own = traded.filter((line) => line.product === product);
      expect([qty, cents, total]).toEqual([
        Math.round(sumOf(own, (line) => line.qty) * 10) / 10,
        sumOf(own, (line) => line.cents),
        sumOf(own, (line) => line.total),
      ]);
    }
  }
  const facts = books.facts.dump();
  books.facts.makeAnew();
  expect(books.facts.dump()).toEqual(facts);
});
