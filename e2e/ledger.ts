import { expect, type Page } from '@playwright/test';
import type { Account } from '../src/app/core/accounts.ts';
import { round2 } from '../src/app/core/rounding.ts';
import { debit, type Voucher } from '../src/app/records/record-types.ts';

/** The rows of a store, as they lie in the database. */
export const stored = <Row>(page: Page, store: string): Promise<Row[]> =>
  page.evaluate(async (name) => {
    const answer = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve) => (request.onsuccess = () => resolve(request.result)));
    const database = await answer(indexedDB.open('Quirewell'));
    const rows = await answer(database.transaction(name).objectStore(name).getAll());
    database.close();
    return rows;
  }, store);

/** What each account comes to, credit balances negative. Every voucher has to balance by itself. */
export async function balances(page: Page): Promise<Record<string, number>> {
  const accounts = await stored<Account>(page, 'account');
  const names = new Map(accounts.map((account) => [account.uniqueKeyOfAccount, account.nameOfAccount]));
  const sums: Record<string, number> = {};
  for (const { transactionNo, ledgerDetailList } of await stored<Voucher>(page, 'ledger')) {
    let balance = 0;
    for (const { uniqueKeyAccount, drCrType, amount } of ledgerDetailList) {
      const signed = drCrType === debit ? amount : -amount;
      const name = names.get(uniqueKeyAccount)!;
      sums[name] = round2((sums[name] ?? 0) + signed);
      balance += signed;
    }
    expect(round2(balance), `The two sides of ${transactionNo}`).toBe(0);
  }
  return Object.fromEntries(Object.entries(sums).filter(([, sum]) => sum));
}
