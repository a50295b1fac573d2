import { storeNames, type StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import {
  bearsCopy,
  entriesOf,
  hasLocalDay,
  movementOrder,
  movementsOf,
  settledBy,
  worthOf,
  type MovementFact,
} from '../records/facts.ts';
import { keysNamedBy } from '../records/references.ts';
import { nothingMoved, type PostedLine, type Sums } from '../records/source.ts';
import { quantity } from '../records/stock.ts';
import { fileStores, keyOf, type BooksFile, type Stored } from './file.ts';

/** To be raised whenever facts are worked out otherwise: each file then makes its own anew. */
const version = 1;

/** After so many records other work may go on, a few hundredths of a second later. */
const step = 500;

const codeOf = (store: StoreName): number => storeNames.indexOf(store);
const linkCode = codeOf('paymentLink');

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
    PRIMARY KEY (store, uuid, place)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX entry_of_account ON entry (account, day, side, cents);
  CREATE INDEX entry_of_day ON entry (day, account, side, cents);
  -- A row for each thing that changes stock or is sold.
  CREATE TABLE movement (
    store INTEGER NOT NULL, uuid INTEGER NOT NULL, place INTEGER NOT NULL,
    product INTEGER NOT NULL, day INTEGER NOT NULL, sort INTEGER NOT NULL, created INTEGER NOT NULL,
    qty REAL NOT NULL, rate REAL NOT NULL, total REAL NOT NULL, party INTEGER NOT NULL, line TEXT,
    PRIMARY KEY (store, uuid, place)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX movement_of_product ON movement (product, day, sort, qty);
  CREATE INDEX movement_count ON movement (product, day, created) WHERE sort = ${movementOrder.count};
  -- What links can settle: how much it is worth, and how much of that is left.
  CREATE TABLE open (
    key TEXT PRIMARY KEY, store INTEGER NOT NULL, party INTEGER NOT NULL, cents INTEGER NOT NULL, rest INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX open_of_party ON open (party, store) WHERE rest > 0;`;

const names = ['name', 'mention', 'entry', 'movement', 'open'];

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
    this.file.exec('CREATE TABLE IF NOT EXISTS state (version INTEGER NOT NULL, zone TEXT)');
    const [known, writtenIn] = this.file.one('SELECT version, zone FROM state') ?? [0, null];
    return known !== version || (writtenIn !== null && writtenIn !== zone);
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
      file.exec(`${tables}; DELETE FROM state; INSERT INTO state (version) VALUES (${version})`);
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
      `SELECT store, uuid, place, ${named('account')}, day, kind, side, cents FROM entry`,
      `SELECT store, uuid, place, ${named('product')}, day, sort, created, qty, rate, ${named('party')}, line FROM movement`,
      `SELECT key, store, ${named('party')}, cents, rest FROM open`,
    ];
    return queries.flatMap((query) => this.file.all(query).map(String)).sort();
  }

  /** A record has changed, come or gone. */
  replace(store: StoreName, before: Stored | undefined, after: Stored | undefined): void {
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
    for (const key of touched) this.settle(key);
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
    if (worthOf(store, row)) this.file.run('DELETE FROM open WHERE key = ?', keyOf(store, row));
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
        'INSERT INTO movement VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)',
        ...[code, uuid, place, this.idOf(fact.product), fact.day, fact.order, Math.round(fact.created)],
        ...[fact.qty, fact.rate, fact.total, this.idOf(fact.party), fact.line],
      );
    }
    const worth = worthOf(store, row);
    if (worth) {
      const key = keyOf(store, row);
      this.file.run(
        'INSERT OR REPLACE INTO open VALUES (?, ?, ?, ?, 0)',
        key,
        code,
        this.idOf(worth.party),
        worth.cents,
      );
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
    for (const [place, { account, day, kind, side, cents }] of entriesOf(counting.row).entries()) {
      const values = [counting.code, counting.uuid, place, this.idOf(account), day, kind, side, cents];
      file.run('INSERT INTO entry VALUES (?, ?, ?, ?, ?, ?, ?, ?)', ...values);
    }
  }

  private settle(key: string): void {
    this.file.run(
      `UPDATE open SET rest = max(0, cents - (SELECT coalesce(sum(cents), 0) FROM mention WHERE key = ?1 AND store = ${linkCode}))
       WHERE key = ?1`,
      key,
    );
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
  naming(store: StoreName, key: string): Row[] {
    return this.file.rowsBy(
      store,
      '_uuid IN (SELECT uuid FROM mention WHERE key = ? AND store = ?)',
      key,
      codeOf(store),
    );
  }

  /** All rows that name a record, whatever they are. */
  around(key: string): { store: StoreName; row: Row }[] {
    const found = this.file.all('SELECT store, uuid FROM mention WHERE key = ?', key) as [number, number][];
    return found.flatMap(([code, uuid]) =>
      this.file.rowsBy(storeNames[code], '_uuid = ?', uuid).map((row) => ({ store: storeNames[code], row })),
    );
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
    const isBounded = from > -Infinity || to < Infinity;
    const period = isBounded ? 'INDEXED BY entry_of_day WHERE day BETWEEN ? AND ?' : 'INDEXED BY entry_of_account';
    const bounds = isBounded ? [Math.max(from, -1e9), Math.min(to, 1e9)] : [];
    const found = this.file.all(
      `SELECT name.key, debit, credit FROM name JOIN (
         SELECT account, sum(iif(side = 1, cents, 0)) AS debit, sum(iif(side = 2, cents, 0)) AS credit
         FROM entry ${period} GROUP BY account
       ) ON account = name.id`,
      ...bounds,
    );
    return new Map(
      found.map(([key, debit, credit]) => [key as string, { debit: debit as number, credit: credit as number }]),
    );
  }

  /** The first and the last day on which something was posted. */
  postedDays(): [number, number] | null {
    const [first, last] = this.file.one('SELECT (SELECT min(day) FROM entry), (SELECT max(day) FROM entry)')!;
    return first === null ? null : [first as number, last as number];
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

  /** What is on the shelf of one product: what was counted last, and what has moved since. */
  stockOf(product: string): number {
    const id = this.known(product);
    if (id === undefined) return 0;
    const [day, counted] = (this.file.one(
      `SELECT day, qty FROM movement WHERE product = ? AND sort = ${movementOrder.count} ORDER BY day DESC, created DESC`,
      id,
    ) ?? [-1e9, 0]) as [number, number];
    const [moved] = this.file.one('SELECT total(qty) FROM movement WHERE product = ? AND day > ?', id, day)!;
    return quantity(counted + (moved as number));
  }

  /** Everything that has moved a product, or any of them, in order. */
  *movements(product?: string): Iterable<MovementFact> {
    const id = product === undefined ? undefined : (this.known(product) ?? 0);
    const sorted = this.file.each(
      `SELECT thing.key, day, sort, created, qty, rate, total, owner.key, line
       FROM movement JOIN name AS thing ON thing.id = product JOIN name AS owner ON owner.id = party
       ${id === undefined ? '' : 'WHERE product = ?'} ORDER BY day, sort, created`,
      ...(id === undefined ? [] : [id]),
    );
    for (const [key, day, order, created, qty, rate, total, party, line] of sorted) {
      yield { product: key, day, order, created, qty, rate, total, party, line } as MovementFact;
    }
  }

  /** Every line that was posted on an account, in the order of its days. */
  postedOn(account: string): PostedLine[] {
    const lines = this.file.all(
      'SELECT store, uuid, day, kind, side, cents FROM entry WHERE account = ? ORDER BY day, store, uuid, place',
      this.known(account) ?? 0,
    ) as number[][];
    return lines.map(([code, uuid, day, kind, side, cents]) => {
      const store = storeNames[code];
      const [key] = this.file.one(`SELECT key FROM ${store} WHERE _uuid = ?`, uuid)!;
      return { store, record: key as string, account, day, kind, side, cents };
    });
  }
}
