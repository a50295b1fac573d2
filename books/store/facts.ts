import { entities, entityOfStore, storeNames, type StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { announcedStores, announcementOf, ordersDeliveredBy } from '../records/documents/deliveries.ts';
import {
  bearsCopy,
  entriesOf,
  hasLocalDay,
  movementOrder,
  movementsOf,
  settledBy,
  whenAndHow,
  worthInCents,
  worthOf,
  type MovementFact,
} from '../records/facts.ts';
import { keysNamedBy } from '../records/references.ts';
import {
  nothingMoved,
  type LedgerPart,
  type Posted,
  type PostedLine,
  type Sums,
  type Traded,
  type Turnover,
} from '../records/source.ts';
import { openingSideOf } from '../records/money/settlement.ts';
import { quantity } from '../records/stock/stock.ts';
import { fileStores, keyOf, type BooksFile, type Stored } from './file.ts';

/** To be raised whenever facts are worked out otherwise: each file then makes its own anew. */
const version = 8;

/** After so many records other work may go on, a few hundredths of a second later. */
const step = 500;

/** Most that is looked for can be settled. */
const anyRecord = `SELECT 1 FROM open WHERE key = ?1 UNION ALL
  ${entities.map(({ store }) => `SELECT 1 FROM ${store} WHERE key = ?1`).join(' UNION ALL ')} LIMIT 1`;

const codeOf = (store: StoreName): number => storeNames.indexOf(store);
const linkCode = codeOf('paymentLink');

/** Facts name a kind of record by its place among all: when that list changes, they are others, too. */
const madeAs = [version, ...storeNames].join(' ');

const tables = `
  -- Accounts, products, customers and suppliers are named by a number where there are many rows.
  CREATE TABLE name (id INTEGER PRIMARY KEY, key TEXT NOT NULL UNIQUE) STRICT;
  -- Which record names which other one; of a link, also how much of that it settles.
  CREATE TABLE mention (
    key TEXT NOT NULL, store INTEGER NOT NULL, uuid INTEGER NOT NULL, cents INTEGER NOT NULL,
    PRIMARY KEY (key, store, uuid)
  ) STRICT, WITHOUT ROWID;
  -- A row for each line of a voucher.
  CREATE TABLE entry (
    store INTEGER NOT NULL, uuid INTEGER NOT NULL, place INTEGER NOT NULL,
    account INTEGER NOT NULL, day INTEGER NOT NULL, kind INTEGER NOT NULL, side INTEGER NOT NULL, cents INTEGER NOT NULL,
    itemised INTEGER NOT NULL,
    PRIMARY KEY (store, uuid, place)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX entry_of_account ON entry (account, day, side, cents, kind, itemised);
  CREATE INDEX entry_of_day ON entry (day, account, side, cents);
  -- A row for each thing that changes stock or is sold, as stock is worked out: product by product, in order.
  CREATE TABLE movement (
    product INTEGER NOT NULL, day INTEGER NOT NULL, sort INTEGER NOT NULL, created INTEGER NOT NULL,
    store INTEGER NOT NULL, uuid INTEGER NOT NULL, place INTEGER NOT NULL, record TEXT NOT NULL,
    qty REAL NOT NULL, rate REAL NOT NULL, total REAL NOT NULL, party INTEGER NOT NULL, returned TEXT,
    worth INTEGER NOT NULL,
    PRIMARY KEY (product, day, sort, created, store, uuid, place)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX movement_of_record ON movement (store, uuid);
  CREATE INDEX movement_of_day ON movement (day, sort, product, qty, worth);
  CREATE INDEX movement_count ON movement (product, day, created) WHERE sort = ${movementOrder.count};
  -- What links can settle: how much it is worth, and how much of that is left.
  CREATE TABLE open (
    key TEXT PRIMARY KEY, store INTEGER NOT NULL, party INTEGER NOT NULL, cents INTEGER NOT NULL, rest INTEGER NOT NULL,
    day INTEGER NOT NULL, side INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX open_of_party ON open (party, store) WHERE rest > 0;
  CREATE INDEX open_of_day ON open (store, side, day, cents, rest);
  -- What was offered or ordered, and how that stands.
  CREATE TABLE announced (
    key TEXT PRIMARY KEY, store INTEGER NOT NULL, day INTEGER NOT NULL, cents INTEGER NOT NULL, status INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  -- What links claim beyond what there is for them: two devices have used the same money, or changed whose it is.
  CREATE TABLE cut (uuid INTEGER PRIMARY KEY, cents INTEGER NOT NULL) STRICT;`;

/** On one day goods come before the money for them: purchases, sales, expenses, payments, and then all others. */
const placeInDay = 'CASE kind WHEN 2 THEN 0 WHEN 1 THEN 1 WHEN 3 THEN 2 WHEN 5 THEN 3 WHEN 6 THEN 4 ELSE 5 END';

const names = ['name', 'mention', 'entry', 'movement', 'open', 'announced', 'cut'];

/** Everything that follows from the records, in tables of its own: written with each record, and made anew on demand. */
export class Facts {
  private readonly file: BooksFile;
  private readonly ids = new Map<string, number>();

  constructor(file: BooksFile) {
    this.file = file;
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
      for (const name of names) file.exec(`DROP TABLE IF EXISTS ${name}`);
      file.exec(`${tables}; DELETE FROM state; INSERT INTO state (version) VALUES ('${madeAs}')`);
      this.ids.clear();
      for (const store of stores) {
        for (const [uuid] of file.all(`SELECT _uuid FROM ${store}`)) {
          const [row] = file.rowsBy(store, '_uuid = ?', uuid);
          if (row) this.replace(store, undefined, { uuid: uuid as number, row });
          if (++done % step === 0) yield done / total;
        }
      }
      file.commit();
    } finally {
      file.rollback();
    }
  }

  /** All of them as texts, with names in the place of numbers: two files with the same records say the same. */
  dump(): string[] {
    const named = (column: string) => `(SELECT key FROM name WHERE id = ${column})`;
    const queries = [
      'SELECT key, store, uuid, cents FROM mention',
      `SELECT store, uuid, place, ${named('account')}, day, kind, side, cents, itemised FROM entry`,
      `SELECT store, uuid, place, ${named('product')}, day, sort, created, qty, rate, ${named('party')}, returned, worth FROM movement`,
      `SELECT key, store, ${named('party')}, cents, rest, day, side FROM open`,
      'SELECT key, store, day, cents, status FROM announced',
      'SELECT uuid, cents FROM cut',
    ];
    return queries.flatMap((query) => this.file.all(query).map(String)).sort();
  }

  /** A record has changed, come or gone. Answers the keys of those whose open amounts may be others now. */
  replace(store: StoreName, before: Stored | undefined, after: Stored | undefined): ReadonlySet<string> {
    const touched = new Set<string>();
    const vouchers = new Set<string>();
    for (const stored of [before, after]) {
      if (!stored) continue;
      const voucher = stored.row['ledgerEntity']?.uniqueKeyLedger;
      if (voucher) vouchers.add(voucher);
      if (stored === before) this.forget(store, stored, touched);
      else this.note(store, stored, touched);
    }
    for (const voucher of vouchers) this.post(voucher, store, after);
    this.announce(store, before?.row, after?.row);
    this.releaseOthers(store, before?.row, after?.row, touched);
    this.settle(touched);
    return touched;
  }

  /** After a transaction that came to nothing. */
  reset(): void {
    this.ids.clear();
  }

  private forget(store: StoreName, { uuid, row }: Stored, touched: Set<string>): void {
    const code = codeOf(store);
    for (const key of keysNamedBy(store, row)) {
      this.file.run('DELETE FROM mention WHERE key = ? AND store = ? AND uuid = ?', key, code, uuid);
      if (store === 'paymentLink') touched.add(key);
    }
    if (row['ledgerEntity']) this.file.run('DELETE FROM entry WHERE store = ? AND uuid = ?', code, uuid);
    if (movementsOf(store, row).length) this.file.run('DELETE FROM movement WHERE store = ? AND uuid = ?', code, uuid);
    if (store === 'paymentLink') this.file.run('DELETE FROM cut WHERE uuid = ?', uuid);
    if (worthOf(store, row)) {
      this.file.run('DELETE FROM open WHERE key = ?', keyOf(store, row));
      touched.add(keyOf(store, row));
    }
  }

  private note(store: StoreName, { uuid, row }: Stored, touched: Set<string>): void {
    const code = codeOf(store);
    const settled = settledBy(store, row);
    for (const key of keysNamedBy(store, row)) {
      this.file.run('INSERT INTO mention VALUES (?, ?, ?, ?)', key, code, uuid, settled);
      if (store === 'paymentLink') touched.add(key);
    }
    for (const [place, fact] of movementsOf(store, row).entries()) {
      this.file.run(
        'INSERT INTO movement VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)',
        ...[this.idOf(fact.product), fact.day, fact.order, Math.round(fact.created), code, uuid, place, fact.record],
        ...[fact.qty, fact.rate, fact.total, this.idOf(fact.party), fact.returned, worthInCents(fact)],
      );
    }
    const worth = worthOf(store, row);
    if (worth) {
      const key = keyOf(store, row);
      const { day, side } = whenAndHow(row);
      const values = [key, code, this.idOf(worth.party), worth.cents, day, side];
      this.file.run('INSERT OR REPLACE INTO open VALUES (?1, ?2, ?3, ?4, ?4, ?5, ?6)', ...values);
      touched.add(key);
    }
    if (hasLocalDay(row)) {
      this.file.run('UPDATE state SET zone = ? WHERE zone IS NULL', Intl.DateTimeFormat().resolvedOptions().timeZone);
    }
  }

  /** A record and its payment may share one voucher: it counts once, and as long as one of them is there. */
  private post(voucher: string, store: StoreName, after: Stored | undefined): void {
    const { file } = this;
    const bearers = file.all('SELECT store, uuid FROM mention WHERE key = ?', voucher) as [number, number][];
    const rows = bearers.map(([code, uuid]) => {
      const isAfter = after?.uuid === uuid && codeOf(store) === code;
      const bearer = storeNames[code];
      return { code, uuid, store: bearer, row: isAfter ? after.row : file.rowsBy(bearer, '_uuid = ?', uuid)[0] };
    });
    const counting = rows.find((bearer) => !bearsCopy(bearer.store, bearer.row)) ?? rows[0];
    for (const { code, uuid } of rows) file.run('DELETE FROM entry WHERE store = ? AND uuid = ?', code, uuid);
    if (!counting) return;
    const itemised = movementsOf(counting.store, counting.row).length ? 1 : 0;
    for (const [place, { account, day, kind, side, cents }] of entriesOf(counting.row).entries()) {
      const values = [counting.code, counting.uuid, place, this.idOf(account), day, kind, side, cents, itemised];
      file.run('INSERT INTO entry VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)', ...values);
    }
  }

  /** An order stands otherwise when it is changed, and when something is delivered of it. */
  private announce(store: StoreName, before: Row | undefined, after: Row | undefined): void {
    const rows = [before, after].filter((row) => row !== undefined);
    const own = announcedStores.find((other) => other === store);
    const orders = rows.flatMap((row) => (own ? { store: own, key: keyOf(own, row) } : ordersDeliveredBy(store, row)));
    for (const { store: announced, key } of orders) {
      const row = this.file.find(announced, key)?.row;
      if (!row) {
        this.file.run('DELETE FROM announced WHERE key = ?', key);
        continue;
      }
      const { day, cents, status } = announcementOf(announced, row, (other) => this.naming(other, key));
      const values = [key, codeOf(announced), day, cents, status];
      this.file.run('INSERT OR REPLACE INTO announced VALUES (?, ?, ?, ?, ?)', ...values);
    }
  }

  /**
   * Links count nothing while their document or payment is missing or somebody else's, or the opening balance that they
   * settle is gone or stands on the other side.
   */
  private releaseOthers(store: StoreName, before: Row | undefined, after: Row | undefined, touched: Set<string>): void {
    const whose = (row: Row | undefined) =>
      row && String([row['accountOpeningBalance']?.crDrType, ...entriesOf(row).map(({ account }) => account)]);
    const isEnd = store !== 'paymentLink' && entityOfStore(store) && whose(before) !== whose(after);
    const links = isEnd ? this.rowsNaming('paymentLink', keyOf(store, (after ?? before)!)) : [];
    for (const link of store === 'paymentLink' && after ? [after] : links) {
      const isCounted = !this.isMissing(link) && !this.isOfOthers(link);
      // One whose ends are all there at last counts again.
      if (isCounted && (before || store === 'paymentLink')) continue;
      const cut = 'INSERT OR REPLACE INTO cut SELECT _uuid, ? FROM paymentLink WHERE key = ?';
      if (!isCounted) this.file.run(cut, settledBy('paymentLink', link), link['uniqueKeyLink']);
      for (const key of keysNamedBy('paymentLink', link)) touched.add(key);
    }
  }

  /** Whether anything that a link names is not there: deleted elsewhere, or yet to come. */
  private isMissing = (link: Row): boolean => keysNamedBy('paymentLink', link).some((key) => !this.isThere(key));

  /** Whether there is any record with this key. */
  isThere = (key: string): boolean => this.file.one(anyRecord, key) !== undefined;

  /** Whether it joins what was posted on others, or an opening balance that does not stand on its side any more. */
  private isOfOthers(link: Row): boolean {
    const party = link['uniqueKeyClientAccountEntity'];
    // What a record paid by itself belongs to nobody.
    if (!party) return false;
    const side = openingSideOf(link['linkType']);
    const account = side && this.file.find('account', party)?.row;
    if (account && account['accountOpeningBalance']?.crDrType !== side) return true;
    return keysNamedBy('paymentLink', link).some((key) => {
      const code = this.file.one('SELECT store FROM open WHERE key = ?', key)?.[0] as number | undefined;
      // What was paid at once, as somebody has changed it elsewhere, is nobody's to pay. A write-off is open to nobody.
      if (code === undefined) return !this.file.find('writeOff', key);
      const entries = entriesOf(this.file.find(storeNames[code], key)!.row);
      return entries.length > 0 && entries.every(({ account }) => account !== party);
    });
  }

  private settle(touched: Set<string>): void {
    const hasCuts = this.hasCuts();
    const isUneven = [...touched].map((key) => this.reckon(key, hasCuts)).some((rest) => rest < 0);
    if (!isUneven && !hasCuts) return;
    this.cutLinks(touched);
    for (const key of touched) this.reckon(key, true);
  }

  private hasCuts = (): boolean => this.file.one('SELECT 1 FROM cut LIMIT 1') !== undefined;

  /** Notes what is left of a record. Answers less than nothing when links claim more than there is. */
  private reckon(key: string, hasCuts: boolean): number {
    const ofKey = `FROM mention WHERE key = ? AND store = ${linkCode}`;
    const [claimed] = this.file.one(`SELECT coalesce(sum(cents), 0) ${ofKey}`, key) as number[];
    const cut = `SELECT coalesce(sum(cents), 0) FROM cut WHERE uuid IN (SELECT uuid ${ofKey})`;
    const settled = claimed - (hasCuts ? (this.file.one(cut, key)![0] as number) : 0);
    const change = 'UPDATE open SET rest = cents - ?2 WHERE key = ?1 AND rest != cents - ?2 RETURNING rest';
    return (this.file.one(change, key, settled)?.[0] as number | undefined) ?? 0;
  }

  /**
   * Of links that claim more than there is those count that were made first, and of the next one what is left at both
   * its ends: every device comes to the same, whatever it heard of first. Adds the records that this concerns.
   */
  private cutLinks(touched: Set<string>): void {
    const { file } = this;
    const links = new Map<number, Row>();
    const left = new Map<string, number>();
    // The other ends are looked at, too: what a link loses here is free there again.
    for (const key of touched) {
      const worth = file.one('SELECT cents FROM open WHERE key = ?', key)?.[0] as number | undefined;
      if (worth !== undefined) left.set(key, worth);
      const named = file.all(
        `SELECT mention.uuid, mention.cents, cut.cents FROM mention LEFT JOIN cut ON cut.uuid = mention.uuid
         WHERE key = ? AND store = ${linkCode}`,
        key,
      ) as [number, number, number | null][];
      const isUneven = named.some(([, , cut]) => cut) || sumOf(named, ([, claimed]) => claimed) > (worth ?? Infinity);
      for (const [uuid] of isUneven ? named : []) {
        if (links.has(uuid)) continue;
        const [row] = file.rowsBy('paymentLink', '_uuid = ?', uuid);
        links.set(uuid, row);
        for (const end of keysNamedBy('paymentLink', row)) touched.add(end);
      }
    }
    const madeFirst = ([, a]: [number, Row], [, b]: [number, Row]) =>
      (a['deviceCreateDate'] ?? 0) - (b['deviceCreateDate'] ?? 0) || (a['uniqueKeyLink'] < b['uniqueKeyLink'] ? -1 : 1);
    for (const [uuid, row] of [...links].sort(madeFirst)) {
      const ends = keysNamedBy('paymentLink', row).filter((key) => left.has(key));
      const claimed = settledBy('paymentLink', row);
      const most = this.isMissing(row) || this.isOfOthers(row) ? 0 : claimed;
      const counts = Math.max(0, Math.min(most, ...ends.map((key) => left.get(key)!)));
      for (const key of ends) left.set(key, left.get(key)! - counts);
      file.run('DELETE FROM cut WHERE uuid = ?', uuid);
      if (counts < claimed) file.run('INSERT INTO cut VALUES (?, ?)', uuid, claimed - counts);
    }
  }

  /** Links as they count, which may be less than was written down. */
  private counting(store: StoreName, rows: Row[]): Row[] {
    if (store !== 'paymentLink' || !this.hasCuts()) return rows;
    const cut = 'SELECT cents FROM cut WHERE uuid = (SELECT _uuid FROM paymentLink WHERE key = ?)';
    return rows.map((row) => {
      const cents = this.file.one(cut, row['uniqueKeyLink'])?.[0] as number | undefined;
      return cents ? { ...row, amount: (settledBy(store, row) - cents) / 100 } : row;
    });
  }

  /** The links that count for less than was written down, as they count. */
  cutShort(): Row[] {
    return this.counting('paymentLink', this.file.rowsBy('paymentLink', '_uuid IN (SELECT uuid FROM cut)'));
  }

  private idOf(key: string): number {
    let id = this.ids.get(key);
    if (id === undefined) {
      id = this.known(key) ?? this.file.run('INSERT INTO name (key) VALUES (?)', key);
      this.ids.set(key, id);
    }
    return id;
  }

  private known(key: string): number | undefined {
    return this.file.one('SELECT id FROM name WHERE key = ?', key)?.[0] as number | undefined;
  }

  /** The rows of a store that name a record. */
  naming = (store: StoreName, key: string): Row[] => this.counting(store, this.rowsNaming(store, key));

  private rowsNaming(store: StoreName, key: string): Row[] {
    const condition = '_uuid IN (SELECT uuid FROM mention WHERE key = ? AND store = ?)';
    return this.file.rowsBy(store, condition, key, codeOf(store));
  }

  /** All rows that name a record, whatever they are. */
  around(key: string): { store: StoreName; row: Row }[] {
    const found = this.file.all('SELECT store, uuid FROM mention WHERE key = ?', key) as [number, number][];
    return found.flatMap(([code, uuid]) => {
      const store = storeNames[code];
      return this.counting(store, this.file.rowsBy(store, '_uuid = ?', uuid)).map((row) => ({ store, row }));
    });
  }

  isNamed(key: string, store: StoreName): boolean {
    return this.file.one('SELECT 1 FROM mention WHERE key = ? AND store = ?', key, codeOf(store)) !== undefined;
  }

  /** What no link has settled of a record. */
  restOf(key: string): number {
    return ((this.file.one('SELECT rest FROM open WHERE key = ?', key)?.[0] as number | undefined) ?? 0) / 100;
  }

  unsettled(store: StoreName, party: string): Row[] {
    const id = this.known(party);
    if (id === undefined) return [];
    const open = 'SELECT key FROM open WHERE party = ? AND store = ? AND rest > 0';
    return this.file.rowsBy(store, `key IN (${open})`, id, codeOf(store));
  }

  /** What all vouchers of a period move on every account. */
  sums(from = -Infinity, to = Infinity): Map<string, Sums> {
    // Of many days all lines are gone through, and account by account that takes a third of the time.
    const index = to - from > 366 ? 'entry_of_account' : 'entry_of_day';
    const found = this.file.all(
      `SELECT name.key, debit, credit FROM name JOIN (
         SELECT account, sum(iif(side = 1, cents, 0)) AS debit, sum(iif(side = 2, cents, 0)) AS credit
         FROM entry INDEXED BY ${index} WHERE day BETWEEN ? AND ? GROUP BY account
       ) ON account = name.id`,
      ...[Math.max(from, -1e9), Math.min(to, 1e9)],
    );
    return new Map(
      found.map(([key, debit, credit]) => [key as string, { debit: debit as number, credit: credit as number }]),
    );
  }

  /** The same for some accounts, in the parts that reports tell apart; `daily` keeps the days apart as well. */
  posted(accounts: readonly string[], from: number, to: number, daily: boolean): Posted[] {
    const ids = accounts.map((key) => this.known(key)).filter((id) => id !== undefined);
    const found = this.file.all(
      `SELECT name.key, kind, itemised, day, debit, credit FROM name JOIN (
         SELECT account, kind, itemised, ${daily ? 'day' : '0 AS day'},
           sum(iif(side = 1, cents, 0)) AS debit, sum(iif(side = 2, cents, 0)) AS credit
         FROM entry INDEXED BY entry_of_account
         WHERE account IN (SELECT value FROM json_each(?)) AND day BETWEEN ? AND ?
         GROUP BY account, kind, itemised${daily ? ', day' : ''}
       ) ON account = name.id`,
      ...[JSON.stringify(ids), Math.max(from, -1e9), Math.min(to, 1e9)],
    );
    return found.map(([account, kind, itemised, day, debit, credit]) => ({
      ...{ account, kind, day, debit, credit, isItemised: itemised === 1 },
    })) as Posted[];
  }

  /** What a period has moved of each product, by what has moved it. */
  traded(from: number, to: number, daily: boolean): Traded[] {
    const found = this.file.all(
      `SELECT name.key, sort, day, qty, worth FROM name JOIN (
         SELECT product, sort, ${daily ? 'day' : '0 AS day'}, sum(qty) AS qty, sum(worth) AS worth
         FROM movement INDEXED BY movement_of_day WHERE day BETWEEN ? AND ?
         GROUP BY product, sort${daily ? ', day' : ''}
       ) ON product = name.id`,
      ...[Math.max(from, -1e9), Math.min(to, 1e9)],
    );
    return found.map(([product, order, day, qty, cents]) => ({ product, order, day, qty, cents })) as Traded[];
  }

  /** What documents and payments of a period come to, by their stores and how they stand. */
  turnover(from: number, to: number): Turnover[] {
    const bounds = [Math.max(from, -1e9), Math.min(to, 1e9)];
    const found = this.file.all(
      `SELECT store, side, count(*), sum(cents), sum(rest) FROM open INDEXED BY open_of_day
       WHERE day BETWEEN ?1 AND ?2 GROUP BY store, side
       UNION ALL
       SELECT store, status, count(*), sum(cents), 0 FROM announced WHERE day BETWEEN ?1 AND ?2 GROUP BY store, status`,
      ...bounds,
    ) as number[][];
    return found.map(([code, status, count, cents, rest]) => ({ store: storeNames[code], status, count, cents, rest }));
  }

  /** The first and the last day on which something was posted. */
  postedDays(): [number, number] | null {
    const [first, last] = this.file.one('SELECT (SELECT min(day) FROM entry), (SELECT max(day) FROM entry)')!;
    return first === null ? null : [first as number, last as number];
  }

  /** The last day on which anything was posted, counted or lost; 0 for none. */
  lastDay(): number {
    const [posted, moved] = this.file.one('SELECT (SELECT max(day) FROM entry), (SELECT max(day) FROM movement)')!;
    return Math.max(Number(posted), Number(moved));
  }

  /** What all vouchers have moved on one account. */
  sumsOf(account: string): Sums {
    const sums = this.file.all(
      'SELECT side, sum(cents) FROM entry WHERE account = ? GROUP BY side',
      this.known(account) ?? 0,
    );
    if (!sums.length) return nothingMoved;
    const of = (side: number) => (sums.find(([other]) => other === side)?.[1] ?? 0) as number;
    return { debit: of(1), credit: of(2) };
  }

  /** What is on the shelf of one product: what was counted last, and what has moved since, from the first day on. */
  stockOf(product: string, firstDay: number): number {
    const id = this.known(product);
    if (id === undefined) return 0;
    const [day, counted] = (this.file.one(
      `SELECT day, qty FROM movement WHERE product = ? AND sort = ${movementOrder.count} AND day >= ?
       ORDER BY day DESC, created DESC, record DESC`,
      ...[id, firstDay],
    ) ?? [-1e9, 0]) as [number, number];
    const [moved] = this.file.one(
      `SELECT total(qty) FROM movement
       WHERE product = ? AND day > ? AND (day >= ? OR sort = ${movementOrder.opening}) AND sort < ${movementOrder.count}`,
      ...[id, day, firstDay],
    )!;
    return quantity(counted + (moved as number));
  }

  /** Whether a product was counted on a day or after it. */
  isCountedSince(product: string, day: number): boolean {
    const sql = `SELECT 1 FROM movement WHERE product = ? AND sort = ${movementOrder.count} AND day >= ? LIMIT 1`;
    return this.file.one(sql, this.known(product) ?? 0, day) !== undefined;
  }

  /** Everything that has moved a product, or all of them one after the other, each in order. */
  *movements(product?: string): Iterable<MovementFact> {
    const id = product === undefined ? undefined : (this.known(product) ?? 0);
    const rows = this.file.each(
      `SELECT product, record, day, sort, created, qty, rate, total, party, returned FROM movement
       ${id === undefined ? '' : 'WHERE product = ?'} ORDER BY product, day, sort, created, store, uuid, place`,
      ...(id === undefined ? [] : [id]),
    );
    const names = new Map<number, string>();
    const nameOf = (named: number) => {
      let name = names.get(named);
      if (name === undefined) {
        name = this.file.one('SELECT key FROM name WHERE id = ?', named)![0] as string;
        names.set(named, name);
      }
      return name;
    };
    for (const [thing, record, day, order, created, qty, rate, total, party, returned] of rows) {
      const fact = { record, day, order, created, qty, rate, total, returned } as MovementFact;
      fact.product = nameOf(thing as number);
      fact.party = nameOf(party as number);
      yield fact;
    }
  }

  /** How many lines of a period were posted on an account. */
  countPosted(account: string, from: number, to: number): number {
    const sql = 'SELECT count(*) FROM entry WHERE account = ? AND day BETWEEN ? AND ?';
    return this.file.one(sql, this.known(account) ?? 0, Math.max(from, -1e9), Math.min(to, 1e9))![0] as number;
  }

  /** What was posted on an account, line by line; of many lines only those are gone through that come first. */
  postedOn(
    account: string,
    from = -Infinity,
    to = Infinity,
    { newestFirst = false, skip = 0, count = -1 }: LedgerPart = {},
  ): PostedLine[] {
    const order = ['day', placeInDay, 'store', 'uuid', 'place'].map((by) => (newestFirst ? `${by} DESC` : by)).join();
    const lines = this.file.all(
      `SELECT store, uuid, day, kind, side, cents, sum(iif(side = 1, cents, -cents)) OVER (ORDER BY ${order})
       FROM entry WHERE account = ? AND day BETWEEN ? AND ? ORDER BY ${order} LIMIT ? OFFSET ?`,
      ...[this.known(account) ?? 0, Math.max(from, -1e9), Math.min(to, 1e9), count, skip],
    ) as number[][];
    return lines.map(([code, uuid, day, kind, side, cents, moved]) => {
      const store = storeNames[code];
      const [record] = this.file.one(`SELECT key FROM ${store} WHERE _uuid = ?`, uuid) as [string];
      return { store, record, account, day, kind, side, cents, moved };
    });
  }
}
