import { expect, test, vi } from 'vitest';
import { unreadNotices } from '../reports/waiting.ts';
import { booksOnDisk } from '../store/testing.ts';
import { BackgroundSync } from './background-sync.ts';

test('stores one notice for each record and reason, which is over when the record is deleted', () => {
  const { books, read, close } = booksOnDisk();
  books.storeMultipleDataToDB({ saleList: [{ uniqueKeySales: 'a' }, { uniqueKeySales: 'b' }] });
  const sync = new BackgroundSync(vi.fn());
  Object.assign(sync, { connection: { books } });
  const [a, b] = ['a', 'b'].map((key) => ({ store: 'sale' as const, key, name: key, address: `/sales/${key}` }));
  sync.publish('met', { textKey: 'NUMBER_GIVEN_TWICE', records: [a, b] });
  sync.publish('met', { textKey: 'NUMBER_GIVEN_TWICE', records: [b, a] });
  sync.publish('editYielded', { ...a, told: 'a (1.00 → 2.00)' });

  const kinds = () =>
    unreadNotices(read())
      .map(({ textKey }) => textKey)
      .sort();
  expect(kinds()).toEqual(['EDIT_YIELDED', 'NUMBER_GIVEN_TWICE']);
  books.deleteMultipleDataToDB({ saleIdList: ['b'] });
  expect(kinds()).toEqual(['EDIT_YIELDED']);
  close();
});
