/*
 * Writes a small set of books that begin on 2026-04-01 into a temporary folder and reads them back
 * through a Reader on the same file. Records on both sides of that day show which ones
 * earlyRecords lists, under which heading and with what amount and address. The same books then
 * serve to check the sums that remain, the duplicate names and the waiting shop orders.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { stampOf } from '../core/days/days.ts';
import { defaultDeviceSettings } from '../core/settings/settings.ts';
import { StoredBooks } from '../store/stored-books.ts';
import { Reader } from '../store/reader.ts';
import { earlyRecords } from './early-records.ts';
import { duplicates, pendingStoreOrders } from './waiting.ts';

test('what is dated before the books begin, and what else waits for somebody', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-early-'));
  const books = new StoredBooks(join(folder, 'books.db'), 1);
  const voucher = (key: string, day: string, amount: number) => ({
    createDate: stampOf(day),
    amount,
    ledgerEntity: {
      uniqueKeyLedger: `l${key}`,
      createDate: stampOf(day),
      transactionNo: key,
      ledgerDetailList: [{ uniqueKeyAccount: 'cash', drCrType: 1, amount }],
    },
  });
  // Has no amount of its own, so the amount must come from elsewhere: from the debit lines, or
  // from a transactionAmount set beside it.
  const posted = (key: string, ...lines: [account: string, side: number, amount: number][]) => ({
    ledgerEntity: {
      uniqueKeyLedger: `l${key}`,
      createDate: stampOf('2026-02-01'),
      transactionNo: key,
      ledgerDetailList: lines.map(([uniqueKeyAccount, drCrType, amount]) => ({ uniqueKeyAccount, drCrType, amount })),
    },
  });
  // The key orphan points to a product that is not stored, to show what becomes of a count without
  // one.
  const count = (key: string, day: string, type: number) => ({
    uniqueKeyReconcileEntity: key,
    uniqueKeyProductEntity: key === 'orphan' ? 'gone' : 'tea',
    createdDate: stampOf(day),
    physicalStock: 1,
    type,
  });
  // The day on which the books begin; records dated on it are no longer early, as sale c and the
  // count on-the-day show.
  const deviceSettings = { ...defaultDeviceSettings(0), bookKeepingStartDate: stampOf('2026-04-01') };
  books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify(deviceSettings) }));
  // Sale b is stored before a to show that rows are sorted by day. The debit lines of shares add
  // up to 200, so the expected 1000 can come only from its transactionAmount.
  books.storeMultipleDataToDB({
    accountList: [
      ...['Cash', 'cash', 'CASH', 'Cafe', 'Café'].map((name) => ({ uniqueKeyOfAccount: name, nameOfAccount: name })),
      { uniqueKeyOfAccount: 'old', nameOfAccount: 'cafe', enable: 1 },
    ],
    productList: [{ uniqueKeyProduct: 'tea', productName: 'Tea', enableInvoice: true }],
    saleList: [
      { uniqueKeySales: 'b', salesFormatNumber: 'INV-2', ...voucher('b', '2026-03-31', 0.125) },
      { uniqueKeySales: 'a', salesFormatNumber: 'INV-1', ...voucher('a', '2026-01-31', 10) },
      { uniqueKeySales: 'c', salesFormatNumber: 'INV-3', ...voucher('c', '2026-04-01', 99) },
    ],
    journalList: [{ uniqueKeyJournal: 'j', ...posted('j', ['van', 1, 2], ['loan', 1, 3], ['cash', 2, 5]) }],
    capitalTransactionList: [
      {
        uniqueKeyCapitalTransaction: 'shares',
        capitalTransactionType: 31,
        transactionAmount: 1000,
        ...posted('shares', ['fund', 1, -800], ['cash', 1, 1000], ['gain', 2, 200]),
      },
    ],
    estimateList: [{ uniqueEstimateId: 'e', estimateNumber: 'EST-1', createDate: stampOf('2025-12-31'), amount: 7 }],
    reconcileList: [
      count('take', '2026-03-31', 0),
      count('on-the-day', '2026-04-01', 0),
      count('orphan', '2026-03-01', 88),
    ],
    ecommSaleOrderList: [
      { uniqueKeyEcomSaleOrder: 'new', orderStatus: 0, enable: 0 },
      { uniqueKeyEcomSaleOrder: 'deleted', orderStatus: 0, enable: 1 },
      { uniqueKeyEcomSaleOrder: 'answered', orderStatus: 1, enable: 0 },
    ],
  });
  const reader = new Reader(books.path);
  const groups = earlyRecords(reader).map(({ titleKey, total, rows }) => [
    titleKey,
    total,
    ...rows.map(({ name, editor }) => `${name} ${editor}`),
  ]);
  // The sale total is 10 + 0.12, so 0.125 is rounded down to the even cent. The journal gives 2 +
  // 3 = 5 from its debit lines. The orphan has neither name nor address, which leaves just the
  // space between them.
  expect(groups).toEqual([
    ['SALE', 10.12, 'INV-1 /sales/a/editInvoice', 'INV-2 /sales/b/editInvoice'],
    ['RECONCILE', 0, 'Tea /inventory/inventory-status?product=tea&record=take'],
    ['CAPITAL_TRANSACTION', 1000, 'shares /capital-transaction/edit-transaction/redeem-investment/shares'],
    ['JOURNAL', 5, 'j /journal-entries/j/editAccountLedger'],
    ['ESTIMATE', 7, 'EST-1 /estimates/e/editInvoice'],
    ['STOCK_LOSS', 0, ' '],
  ]);
  // Only sale c counts, 99 in hundredths; the early entries on the same account are left out.
  expect(reader.moved('cash'), 'since the books began').toEqual({ debit: 9900, credit: 0 });
  // The three spellings of cash make one duplicate. The accent keeps Café apart from Cafe, and the
  // account with enable 1 does not count.
  expect(duplicates(reader)).toEqual({ accounts: 1, products: 0, categories: 0 });
  // Just the order new has both orderStatus 0 and enable 0.
  expect(pendingStoreOrders(reader)).toBe(1);
  // Both must let go of the file before the folder is removed, since some systems refuse to delete
  // an open file.
  reader.close();
  books.close();
  rmSync(folder, { recursive: true });
});
