import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { stampOf, today, type Day } from './core/days/days.ts';
import { usualFilter } from './core/tables/list-filter.ts';
import { everything } from './lists/prepared-list.ts';
import { Reading } from './reading.ts';
import { StoredBooks } from './store/stored-books.ts';

test('a thread that ended leaves no question without an answer, and the next one begins another', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-reading-'));
  const path = join(folder, 'books.db');
  const reading = new Reading(path, () => undefined);
  // Nothing is there to be read yet: both threads end at once.
  const ask = () => Promise.allSettled([reading.ask('recordedDays', {}), reading.ask('profit', {})]);
  for (let time = 0; time < 2; time++)
    expect((await ask()).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  const books = new StoredBooks(path, 1);
  expect((await reading.ask('recordedDays', {})).text).toContain('"first":""');
  await reading.close();
  books.close();
  rmSync(folder, { recursive: true });
});

test('a whole report tells whoever waits for it how far it is, and holds the books as they are when it begins', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-reading-'));
  const books = new StoredBooks(join(folder, 'books.db'), 1);
  const reading = new Reading(books.path, () => undefined);
  let follow = (): void => undefined;
  books.onChange((...change) => (follow = () => reading.follow(...change)));
  const wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
  const ask = async (report: string) => {
    const shares: number[] = [];
    const asked = { report, filter: usualFilter(), wording };
    const { text } = await reading.ask('report', asked, (share) => shares.push(share));
    return { shares, rows: JSON.parse(text).answer.rows };
  };
  const sell = (from: number, to: number) => {
    const [createDate, uniqueKeyAccount] = [stampOf(today()), 'goods'];
    const saleList = Array.from({ length: to - from }, (_, at) => {
      const ledgerDetailList = [{ uniqueKeyAccount, drCrType: 2, amount: 5 }];
      const ledgerEntity = { uniqueKeyLedger: `l${from + at}`, createDate, ledgerDetailList };
      return { uniqueKeySales: `s${from + at}`, amount: 5, createDate, ledgerEntity };
    });
    books.storeMultipleDataToDB({ saleList });
  };
  books.storeMultipleDataToDB({ accountList: [{ uniqueKeyOfAccount: 'goods', accountType: 1 }] });
  sell(0, 600);
  expect((await ask('trial-balance')).rows[0]).toMatchObject({ credit: 3000 });
  sell(600, 1200);
  const both = [ask('detailed-sales-report'), ask('trial-balance')];
  // The thread hears of it while it makes the first one.
  follow();
  const [sales, balance] = await Promise.all(both);
  expect(sales.rows).toHaveLength(1200);
  expect([sales.shares, balance.shares]).toEqual([[0, 500 / 1200, 1000 / 1200], []]);
  expect(balance.rows[0]).toMatchObject({ credit: 6000 });
  await reading.close();
  books.close();
  rmSync(folder, { recursive: true });
});

test('what is in stock is all there, though a month is closed while a list follows the books', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-reading-'));
  const books = new StoredBooks(join(folder, 'books.db'), 1);
  const reading = new Reading(books.path, () => undefined);
  books.onChange((...change) => reading.follow(...change));
  const begun = stampOf('2026-01-01');
  const deviceSettings = JSON.stringify({ bookKeepingStartDate: begun, fyYearFromDate: begun });
  books.write((draft) => draft.put('setting', { deviceSettings }));
  const products = Array.from({ length: 90 }, (_, place) => `p${place}`);
  books.storeMultipleDataToDB({ productList: products.map((key) => ({ uniqueKeyProduct: key })) });
  const buy = (key: string, day: Day) => {
    const purchaseProductList = products.map((product) => ({ uniqueKeyFKProduct: product, qty: 1 }));
    const purchase = { uniqueKeyPurchase: key, createDate: stampOf(day), purchaseProductList };
    books.storeMultipleDataToDB({ purchaseList: [purchase] });
  };
  const wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
  const onShelves = async () => {
    const asked = { list: 'stock', query: everything, wording, from: 0, to: products.length };
    const { rows } = JSON.parse((await reading.ask('rows', asked)).text).answer;
    return [...new Set(rows.map(({ qty }: { qty: number }) => qty))];
  };
  buy('1', '2026-05-05');
  expect(await onShelves()).toEqual([1]);
  vi.useFakeTimers({ toFake: ['Date'] });
  for (let bought = 2; bought < 40; bought++) {
    buy(String(bought), '2026-06-10');
    for (let time = 0; time < 4; time++) {
      vi.setSystemTime(stampOf(time % 2 ? '2026-05-20' : '2026-06-20'));
      while (books.facts.closeYear());
    }
    expect(await onShelves()).toEqual([bought]);
  }
  vi.useRealTimers();
  await reading.close();
  books.close();
  rmSync(folder, { recursive: true });
});
