/** Stock counts that are corrected on the same day, and what is bought and sold afterwards. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { stampOf, today } from './core/days/days.ts';
import { booksServices } from './services.ts';
import type { Session } from './session.ts';
import { StoredBooks } from './store/stored-books.ts';

const day = stampOf(today());
const at = (hour: number) => vi.setSystemTime(day + new Date().getTimezoneOffset() * 60_000 + hour * 3_600_000);
let books: StoredBooks;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  at(10);
  books = new StoredBooks(':memory:', 1);
  books.storeMultipleDataToDB({ productList: [{ uniqueKeyProduct: 'tea', productName: 'Tea', enableInvoice: true }] });
});
afterEach(() => {
  vi.useRealTimers();
  books.close();
});

function count(qty: number, key?: string): void {
  const session = { books, tell: () => undefined, device: { uuid: 'desk' }, explain: String };
  const services = booksServices(session as unknown as Session, { geolocationUrl: '' });
  const form = [{ key, product: 'tea', qty, comment: '', date: day }];
  expect(services.save({ id: `${qty}`, kind: 'counts', form })).toMatchObject({ status: 200 });
}
function buy(qty: number): void {
  const purchaseProductList = [{ uniqueKeyFKProduct: 'tea', qty, rate: 1, total: qty }];
  const purchase = { uniqueKeyPurchase: 'p', createDate: day, deviceCreateDate: Date.now(), purchaseProductList };
  expect(books.storeMultipleDataToDB({ purchaseList: [purchase] })).toMatchObject({ status: 200 });
}
const stock = () => books.facts.sums.stockOf('tea', 0);

test.each([
  ['a phone', 1],
  ['a phone', 0],
  ['this version', 0],
])('adds purchases to a count by %s that was corrected to %d', (by, found) => {
  if (by === 'a phone') {
    const stored = { uniqueKeyReconcileEntity: 'r', uniqueKeyProductEntity: 'tea', createdDate: day, comment: '' };
    books.storeMultipleDataToDB({ reconcileList: [{ ...stored, physicalStock: 12, syncFlag: 3 }] });
  } else count(12);
  at(12);
  count(found, books.rows('reconcile')[0]['uniqueKeyReconcileEntity']);
  expect(stock()).toBe(found);
  at(13);
  buy(5);
  expect(stock()).toBe(found + 5);
});

test('keeps the quantity that an earlier version has entered, and sends when it was counted', () => {
  count(12);
  at(11);
  // An earlier version hands on the fields that it doesn't know.
  const corrected = { ...books.rows('reconcile')[0], physicalStock: 20, syncFlag: 3, device_modified_on: Date.now() };
  books.write((draft) => draft.upsert([['reconcile', [corrected]]]));
  expect(books.unsent('reconcile')).toHaveLength(1);
  at(12);
  buy(5);
  expect(stock()).toBe(25);
});
