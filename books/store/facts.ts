import { setImmediate as breathe } from 'node:timers/promises';
import { storeNames, type StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { readDeviceSettings } from '../core/settings/settings.ts';
import { orderFactOf, ordersDeliveredBy } from '../records/documents/deliveries.ts';
import { orderNames } from '../records/documents/document-kinds.ts';
import { broughtBackWith } from '../records/documents/returned-lines.ts';
import {
  bearsCopy,
  entriesOf,
  hasLocalDay,
  isPaidBy,
  movementsOf,
  spentOn,
  linkedCents,
  whenAndHow,
  worthInCents,
  worthOf,
} from '../records/facts.ts';
import { keysNamedBy, thingsNamedBy } from '../records/references.ts';
import { stockRules, type StockRules } from '../records/stock/stock.ts';
import { FactLinks } from './fact-links.ts';
import { FactSums } from './fact-sums.ts';
import { codeOf, madeAs, numberOf, tableNames, tables } from './fact-tables.ts';
import { fileStores, isDamaged, keyOf, type BooksFile, type Stored } from './file.ts';
import { endStock, hasEnds } from './stock-ends.ts';
import { addLines, closeYear, dropLines, lineTables, wrongSums } from './year-sums.ts';

/** After so many records other work may go on, a few hundredths of a second later. */
const step = 500;

/** What a record names beside what its own entries and movements say. */
function thingsBeside(store: StoreName, row: Row): Set<string> {
  const things = thingsNamedBy(store, row);
  // The entries of a voucher that others bear, too, stand with one of them.
  if (!bearsCopy(store, row)) for (const { account } of entriesOf(row)) things.delete(account);
  for (const { product } of movementsOf(store, row)) things.delete(product);
  return things;
}

/** Everything that follows from the records, in tables of its own: written with each record, and made anew on demand. */
export class Facts {
  readonly links: FactLinks;
  readonly sums: FactSums;
  private readonly file: BooksFile;
  private readonly ids = new Map<string, number>();

  constructor(file: BooksFile) {
    this.file = file;
    this.links = new FactLinks(file);
    this.sums = new FactSums(file);
  }

  /** Whether they are those of an earlier version, or of another time zone. */
  isOutdated(): boolean {
    const zone = Intl.DateTimeFormat().resolvedOptions().timeZone;
    this.file.exec('CREATE TABLE IF NOT EXISTS state (version TEXT NOT NULL, zone TEXT)');
    const [known, writtenIn] = this.file.one('SELECT version, zone FROM state') ?? [0, null];
    return known !== madeAs || (writtenIn !== null && writtenIn !== zone);
  }

  /** From the records alone. */
  makeAnew(): void {
    const steps = this.makingAnew();
    while (!steps.next().done);
  }

  /** The same step by step, each of which tells how much is done, so that other work can go on between them. */
  *makingAnew(): Generator<number> {
    const { file } = this;
    // Links come last, when there is something that they can settle.
    const stores = [...fileStores.filter((other) => other !== 'paymentLink'), 'paymentLink' as const];
    const total = stores.reduce((sum, store) => sum + (file.one(`SELECT count(*) FROM ${store}`)![0] as number), 0);
    let done = 0;
    file.begin();
    try {
      for (const name of tableNames) file.exec(`DROP TABLE IF EXISTS ${name}`);
      file.exec(`${tables}; DELETE FROM state; INSERT INTO state (version) VALUES ('${madeAs}')`);
      this.ids.clear();
      for (const store of stores) {
        const all = file.all(`SELECT _uuid FROM ${store}`).map(([uuid]) => uuid as number);
        for (let from = 0; from < all.length; from += step) {
          const uuids = all.slice(from, from + step);
          this.countAnew(store, uuids);
          yield (done += uuids.length) / total;
        }
      }
      file.commit();
    } finally {
      file.rollback();
    }
  }

  /**
   * Closes all that is over, in portions between which others save. Without it reports take longer, and nothing else: a
   * full disk or a busy file keeps nobody from the books. Where somebody waits for them, how the stock stood some months
   * ago will do.
   */
  async closeYears(isAwaited = false): Promise<void> {
    try {
      const isKnown = isAwaited && hasEnds(this.file, this.rules());
      while (this.file.isOpen && this.closeYear(!isKnown)) await breathe();
    } catch (error) {
      if (isDamaged(error)) throw error;
      console.error(error);
    }
  }

  /** Whether any year is closed: books that have just been fetched have none. */
  hasClosed = (): boolean => this.file.one('SELECT 1 FROM year LIMIT 1') !== undefined;

  /** Works out a part of what is not known yet of years and quarters that are over. Answers whether there may be more. */
  closeYear(withStock = true, portion?: number): boolean {
    const rules = this.rules();
    return (
      closeYear(this.file, rules.firstMonth, portion) ||
      (withStock && endStock(this.file, rules, (product) => this.sums.movements(product)))
    );
  }

  private rules = (): StockRules => stockRules(readDeviceSettings(this.file.rows('setting')[0]?.['deviceSettings']));

  /** What an earlier version took, and nobody can count, keeps nobody from the others. */
  private countAnew(store: StoreName, uuids: readonly number[]): void {
    const isDone = this.file.attempt(() => {
      for (const uuid of uuids) {
        const [row] = this.file.rowsBy(store, '_uuid = ?', uuid);
        if (row) this.replace(store, undefined, { uuid, row });
      }
    });
    if (isDone) return;
    this.reset();
    if (uuids.length > 1) for (const uuid of uuids) this.countAnew(store, [uuid]);
  }

  /** All of them as texts, with names in the place of numbers: two files with the same records say the same. */
  dump(): string[] {
    const named = (column: string) => `(SELECT key FROM name WHERE id = ${column})`;
    const queries = [
      'SELECT key, store, uuid, cents FROM mention',
      `SELECT ${named('thing')}, store, uuid FROM named`,
      `SELECT store, uuid, place, ${named('account')}, day, kind, side, cents, itemised FROM entry`,
      `SELECT store, uuid, place, ${named('product')}, day, sort, created, qty, rate, total, ${named('party')}, returned, worth FROM movement`,
      `SELECT key, store, ${named('party')}, cents, rest, day, side, goods, lines FROM open`,
      'SELECT key, store, day, cents, status FROM announced',
      `SELECT key, place, store, day, created, number, ${named('product')}, ${named('party')}, qty, pending FROM ordered`,
      `SELECT uuid, place, day, ${named('product')}, qty, cents, line, sold_on, sold_qty, sold_cents FROM back`,
      'SELECT uuid, cents FROM cut',
      `SELECT uuid, place, ${named('account')}, day, cents FROM spent`,
      ...wrongSums,
    ];
    return queries.flatMap((query) => this.file.all(query).map(String)).sort();
  }

  /** A record has changed, come or gone. Answers the keys of those whose open amounts may be others now. */
  replace(store: StoreName, before: Stored | undefined, after: Stored | undefined): ReadonlySet<string> {
    if (store === 'merges') this.links.forgetPairs();
    const touched = new Set<string>();
    const vouchers = new Set<string>();
    for (const stored of [before, after]) {
      if (!stored) continue;
      const voucher = stored.row['ledgerEntity']?.uniqueKeyLedger;
      if (voucher) vouchers.add(voucher);
      if (stored === before) this.forget(store, stored, touched);
      else this.note(store, stored, touched);
    }
    if (before?.isBroken) this.followNamed([...touched], vouchers);
    for (const voucher of vouchers) this.post(voucher, store, after, touched);
    this.announce(store, before?.row, after?.row);
    this.bringBack(store, (after ?? before)!);
    this.links.releaseOthers(store, before?.row, after?.row, touched);
    this.links.settle(touched);
    return touched;
  }

  /** A damaged record does not say which voucher it shared, nor what it delivered: they are among all that it named. */
  private followNamed(keys: readonly string[], vouchers: Set<string>): void {
    for (const key of keys) {
      if (this.links.around(key).some(({ row }) => row['ledgerEntity']?.uniqueKeyLedger === key)) vouchers.add(key);
      for (const store of orderNames) {
        const row = this.file.find(store, key)?.row;
        if (row) this.announce(store, row, row);
      }
    }
  }

  /** After a transaction that came to nothing. */
  reset(): void {
    this.ids.clear();
    this.links.forgetPairs();
  }

  private forget(store: StoreName, { uuid, row, isBroken }: Stored, touched: Set<string>): void {
    const code = codeOf(store);
    if (isBroken) {
      // It does not say any more what follows from it.
      const settled = this.file.all('DELETE FROM mention WHERE store = ? AND uuid = ? RETURNING key', code, uuid);
      for (const [key] of settled) touched.add(key as string);
      this.file.run('DELETE FROM named WHERE store = ? AND uuid = ?', code, uuid);
      for (const lines of lineTables) dropLines(this.file, lines, code, uuid);
    }
    for (const key of keysNamedBy(store, row)) {
      this.file.run('DELETE FROM mention WHERE key = ? AND store = ? AND uuid = ?', key, code, uuid);
      if (store === 'paymentLink') touched.add(key);
    }
    for (const key of thingsBeside(store, row)) {
      this.file.run('DELETE FROM named WHERE thing = ? AND store = ? AND uuid = ?', this.idOf(key), code, uuid);
    }
    if (row['ledgerEntity']) dropLines(this.file, 'entry', code, uuid);
    if (movementsOf(store, row).length) dropLines(this.file, 'movement', code, uuid);
    if (store === 'paymentLink') this.file.run('DELETE FROM cut WHERE uuid = ?', uuid);
    if (store === 'expense') this.file.run('DELETE FROM spent WHERE uuid = ?', uuid);
    if (isBroken || worthOf(store, row)) {
      this.file.run('DELETE FROM open WHERE key = ?', keyOf(store, row));
      touched.add(keyOf(store, row));
    }
  }

  private note(store: StoreName, { uuid, row }: Stored, touched: Set<string>): void {
    const code = codeOf(store);
    const settled = linkedCents(store, row);
    for (const key of keysNamedBy(store, row)) {
      this.file.run('INSERT INTO mention VALUES (?, ?, ?, ?)', key, code, uuid, settled);
      if (store === 'paymentLink') touched.add(key);
    }
    for (const key of thingsBeside(store, row)) {
      this.file.run('INSERT INTO named VALUES (?, ?, ?)', this.idOf(key), code, uuid);
    }
    const movements = movementsOf(store, row).map((fact, place) => [
      ...[this.idOf(fact.product), fact.day, fact.order, Math.round(fact.created), code, uuid, place, fact.record],
      ...[
        fact.qty,
        fact.rate,
        Math.round(fact.total * 100) || 0,
        this.idOf(fact.party),
        fact.returned,
        worthInCents(fact),
      ],
    ]);
    addLines(this.file, 'movement', [code, uuid], movements);
    for (const [place, { account, cents }] of spentOn(store, row).entries()) {
      const { day } = whenAndHow(store, row);
      this.file.run('INSERT INTO spent VALUES (?, ?, ?, ?, ?)', uuid, place, this.idOf(account), day, cents);
    }
    const worth = worthOf(store, row);
    if (worth) {
      const key = keyOf(store, row);
      const { day, side, goods, lines } = whenAndHow(store, row);
      const values = [key, code, this.idOf(worth.party), worth.cents, day, side, goods, lines];
      this.file.run('INSERT OR REPLACE INTO open VALUES (?1, ?2, ?3, ?4, ?4, ?5, ?6, ?7, ?8)', ...values);
      touched.add(key);
    }
    if (hasLocalDay(row)) {
      this.file.run('UPDATE state SET zone = ? WHERE zone IS NULL', Intl.DateTimeFormat().resolvedOptions().timeZone);
    }
  }

  /** A record and its payment may share one voucher: it counts once, and as long as one of them is there. */
  private post(voucher: string, store: StoreName, after: Stored | undefined, touched: Set<string>): void {
    const { file } = this;
    const bearers = file.all('SELECT store, uuid FROM mention WHERE key = ?', voucher) as [number, number][];
    const rows = bearers.map(([code, uuid]) => {
      const isAfter = after?.uuid === uuid && codeOf(store) === code;
      const bearer = storeNames[code];
      return { code, uuid, store: bearer, row: isAfter ? after.row : file.rowsBy(bearer, '_uuid = ?', uuid)[0] };
    });
    const whole = rows.filter(({ row }) => !!row);
    const counting = whole.find((bearer) => !bearsCopy(bearer.store, bearer.row)) ?? whole[0];
    for (const { code, uuid } of rows) dropLines(file, 'entry', code, uuid);
    if (!counting) return;
    const itemised = movementsOf(counting.store, counting.row).length ? 1 : 0;
    const { code, uuid } = counting;
    const entries = entriesOf(counting.row).map(({ account, day, kind, side, cents }, place) => [
      ...[code, uuid, place, this.idOf(account), day, kind, side, cents, itemised],
    ]);
    addLines(file, 'entry', [code, uuid], entries);
    const payments = whole.filter((bearer) => bearsCopy(bearer.store, bearer.row)).map(({ row }) => row);
    if (payments.length) this.value(payments, counting.row, touched);
  }

  /** Of the payments that a record has made by itself one counts, the same on every device, if the record still says so. */
  private value(payments: readonly Row[], record: Row, touched: Set<string>): void {
    const inOrder = payments.toSorted((a, b) => (a['uniqueKeyPayment'] < b['uniqueKeyPayment'] ? -1 : 1));
    const counting = inOrder.find((payment) => isPaidBy(record, payment));
    for (const payment of payments) {
      const cents = payment === counting ? worthOf('payment', payment)!.cents : 0;
      const change = 'UPDATE open SET cents = ?2 WHERE key = ?1 AND cents != ?2 RETURNING key';
      if (this.file.one(change, payment['uniqueKeyPayment'], cents)) touched.add(payment['uniqueKeyPayment']);
    }
  }

  /** An order or an estimate stands otherwise when it is changed, and when something is delivered or made of it. */
  private announce(store: StoreName, before: Row | undefined, after: Row | undefined): void {
    const rows = [before, after].filter((row) => row !== undefined);
    const own = orderNames.find((other) => other === store);
    const orders = rows.flatMap((row) => (own ? { store: own, key: keyOf(own, row) } : ordersDeliveredBy(store, row)));
    if (store === 'sale' && rows.length === 1) {
      const made = this.links.naming('estimate', keyOf(store, rows[0])).map((row) => keyOf('estimate', row));
      const estimates = new Set([...made, rows[0]['uniqueFKEstimate']].filter((key) => !!key));
      orders.push(...[...estimates].map((key) => ({ store: 'estimate' as const, key })));
    }
    for (const { store: announced, key } of orders) {
      const row = this.wholeRow(announced, key);
      this.file.run('DELETE FROM ordered WHERE key = ?', key);
      if (!row) {
        this.file.run('DELETE FROM announced WHERE key = ?', key);
        continue;
      }
      const naming = (other: StoreName) => this.links.naming(other, key);
      const { day, cents, status, lines } = orderFactOf(announced, row, naming, this.links.isThere);
      const values = [key, codeOf(announced), day, cents, status];
      this.file.run('INSERT OR REPLACE INTO announced VALUES (?, ?, ?, ?, ?)', ...values);
      for (const [place, { created, number, product, party, ordered, pending }] of lines.entries()) {
        const head = [key, place, codeOf(announced), day, Math.round(created), number];
        const line = [this.idOf(product), this.idOf(party), ordered, pending];
        this.file.run('INSERT INTO ordered VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)', ...head, ...line);
      }
    }
  }

  /** What came back stands beside what was sold: it is another when the return changes, and when the sale does. */
  private bringBack(store: StoreName, { uuid: own, row }: Stored): void {
    if (store !== 'sale' && store !== 'saleReturn') return;
    const { file } = this;
    const ofSale = 'SELECT uuid FROM mention WHERE key = ? AND store = ?';
    const returns = store === 'sale' ? file.all(ofSale, keyOf(store, row), codeOf('saleReturn')) : [[own]];
    for (const [uuid] of returns) {
      file.run('DELETE FROM back WHERE uuid = ?', uuid);
      const [record] = file.rowsBy('saleReturn', '_uuid = ?', uuid);
      if (!record) continue;
      const { day } = whenAndHow('saleReturn', record);
      const lines = broughtBackWith(record, (key) => this.wholeRow('sale', key));
      for (const [place, { line, day: soldOn, product, qty, cents, sold }] of lines.entries()) {
        const values = [uuid, place, day, this.idOf(product), qty, cents, line, soldOn];
        const whole = [sold?.qty ?? null, sold?.cents ?? null];
        file.run('INSERT INTO back VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)', ...values, ...whole);
      }
    }
  }

  /** From a damaged one nothing follows for others: only its key is known. */
  private wholeRow(store: StoreName, key: string): Row | undefined {
    const found = this.file.find(store, key);
    return found?.isBroken ? undefined : found?.row;
  }

  private idOf(key: string): number {
    let id = this.ids.get(key);
    if (id === undefined) {
      id = numberOf(this.file, key) ?? this.file.run('INSERT INTO name (key) VALUES (?)', key);
      this.ids.set(key, id);
    }
    return id;
  }
}
