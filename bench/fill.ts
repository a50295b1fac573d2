import { stampOf } from '../books/core/days.ts';
import type { Row } from '../protocol/rows.ts';
import { openDatabase, type Database } from '../books/store/database.ts';
import { business, firstDay } from './business.ts';

/** Writes ten years of business into a local database, as if it had come from the server. */
export async function fill(db: Database, orgId?: number): Promise<void> {
  for (const { store, rows } of business(orgId)) {
    const transaction = db.transaction(store, 'readwrite');
    for (const row of rows) void transaction.store.add(row);
    await transaction.done;
  }
}

/** Fills the application's own database in its window. */
export async function fillWindow(orgId: number): Promise<void> {
  const db = await openDatabase();
  await fill(db, orgId);
  // What lies before the books begin is not shown.
  const [row]: Row[] = await db.getAll('setting');
  const settings = { ...JSON.parse(row['deviceSettings']), bookKeepingStartDate: stampOf(firstDay) };
  await db.put('setting', { ...row, deviceSettings: JSON.stringify(settings) });
  db.close();
}

/** One bare read of all invoices, which every screen is held against. */
export async function timeOfGetAll(): Promise<number> {
  const db = await openDatabase();
  const times: number[] = [];
  for (let round = 0; round < 3; round++) {
    const start = performance.now();
    await db.getAll('sale');
    times.push(performance.now() - start);
  }
  db.close();
  return Math.min(...times);
}

Object.assign(globalThis, { fillWindow, timeOfGetAll });
