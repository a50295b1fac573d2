/*
 * Holds the SQL schema for everything that is worked out from the records, together with the stamp
 * that tells whether a file's derived tables still fit the code. Facts compares that stamp,
 * madeAs, with the one in the state table; a rebuild drops all that tableNames lists, runs the
 * tables script, stores the new stamp and refills the rows from the records. Rows refer to kinds
 * of records by codeOf and to accounts, products and parties by their id in name. Looking up such
 * an id here only reads: an unknown key gives undefined, and Facts.idOf then inserts it.
 */
import { storeNames, type StoreName } from '../../protocol/entities.ts';
import { movementOrder } from '../records/facts.ts';
import type { BooksFile } from './file.ts';
import { stockTableNames, stockTables } from './stock-ends.ts';
import { sumTableNames, sumTables } from './year-sums.ts';

/** To be raised whenever facts are worked out otherwise: each file then makes its own anew. */
const version = 21;

/**
 * The position counts from zero, so the third name gives 2, and Facts.post turns a stored number
 * back with storeNames[code]. Both directions therefore need the same list in the same order. A
 * name outside the list would give -1.
 */
export const codeOf = (store: StoreName): number => storeNames.indexOf(store);

/** Facts name a kind of record by its place among all: when that list changes, they are others, too. */
export const madeAs = [version, ...storeNames].join(' ');

/**
 * Several inserts in Facts give values by position without naming columns, so the order of columns
 * here must match them. STRICT refuses a fraction in an INTEGER column, which is why amounts are
 * rounded to cents first: a movement's total of 12.34 is stored as 1234. In open, a new row gets
 * the same figure as cents and rest, say 10000 and 10000, before links are settled against it.
 * This text is not part of madeAs, so a changed column or index reaches existing files only when
 * version is raised too.
 */
export const tables = `
  -- Accounts, products, customers and suppliers are named by a number where there are many rows.
  CREATE TABLE name (id INTEGER PRIMARY KEY, key TEXT NOT NULL UNIQUE) STRICT;
  -- Which record names which other one; of a link, also how much of that it settles.
  CREATE TABLE mention (
    key TEXT NOT NULL, store INTEGER NOT NULL, uuid INTEGER NOT NULL, cents INTEGER NOT NULL,
    PRIMARY KEY (key, store, uuid)
  ) STRICT, WITHOUT ROWID;
  -- Which record names which account, product, customer or supplier, where neither entries nor movements say so.
  CREATE TABLE named (
    thing INTEGER NOT NULL, store INTEGER NOT NULL, uuid INTEGER NOT NULL, PRIMARY KEY (thing, store, uuid)
  ) STRICT, WITHOUT ROWID;
  -- A row for each line of a voucher.
  CREATE TABLE entry (
    store INTEGER NOT NULL, uuid INTEGER NOT NULL, place INTEGER NOT NULL,
    account INTEGER NOT NULL, day INTEGER NOT NULL, kind INTEGER NOT NULL, side INTEGER NOT NULL, cents INTEGER NOT NULL,
    itemised INTEGER NOT NULL,
    PRIMARY KEY (store, uuid, place)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX entry_of_account ON entry (account, day, kind, itemised, side, cents);
  CREATE INDEX entry_of_day ON entry (day, account, side, cents);
  -- A row for each thing that changes stock or is sold, as stock is worked out: product by product, in order.
  CREATE TABLE movement (
    product INTEGER NOT NULL, day INTEGER NOT NULL, sort INTEGER NOT NULL, created INTEGER NOT NULL,
    store INTEGER NOT NULL, uuid INTEGER NOT NULL, place INTEGER NOT NULL, record TEXT NOT NULL,
    qty REAL NOT NULL, rate REAL NOT NULL, total INTEGER NOT NULL, party INTEGER NOT NULL, returned TEXT,
    worth INTEGER NOT NULL,
    PRIMARY KEY (product, day, sort, created, store, uuid, place)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX movement_of_record ON movement (store, uuid);
  CREATE INDEX movement_of_day ON movement (day, sort, product, qty, worth, total);
  CREATE INDEX movement_count ON movement (product, day, created) WHERE sort = ${movementOrder.count};
  -- What links can settle: how much it is worth, and how much of that is left; of documents also their goods alone.
  CREATE TABLE open (
    key TEXT PRIMARY KEY, store INTEGER NOT NULL, party INTEGER NOT NULL, cents INTEGER NOT NULL, rest INTEGER NOT NULL,
    day INTEGER NOT NULL, side INTEGER NOT NULL, goods INTEGER NOT NULL, lines INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX open_of_party ON open (party, store) WHERE rest > 0;
  CREATE INDEX open_for_nothing ON open (store) WHERE cents = 0;
  CREATE INDEX open_of_day ON open (store, side, day, party, cents, goods, rest, lines);
  -- What was offered or ordered, and how that stands.
  CREATE TABLE announced (
    key TEXT PRIMARY KEY, store INTEGER NOT NULL, day INTEGER NOT NULL, cents INTEGER NOT NULL, status INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  -- A row for each line of an order: what of it is still to come.
  CREATE TABLE ordered (
    key TEXT NOT NULL, place INTEGER NOT NULL, store INTEGER NOT NULL, day INTEGER NOT NULL, created INTEGER NOT NULL,
    number TEXT NOT NULL, product INTEGER NOT NULL, party INTEGER NOT NULL, qty REAL NOT NULL, pending REAL NOT NULL,
    PRIMARY KEY (key, place)
  ) STRICT, WITHOUT ROWID;
  -- A row for each line that customers brought back, with the line of the sale that it comes from, and what that was.
  CREATE TABLE back (
    uuid INTEGER NOT NULL, place INTEGER NOT NULL, day INTEGER NOT NULL,
    product INTEGER NOT NULL, qty REAL NOT NULL, cents INTEGER NOT NULL,
    line TEXT NOT NULL, sold_on INTEGER NOT NULL, sold_qty REAL, sold_cents INTEGER,
    PRIMARY KEY (uuid, place)
  ) STRICT, WITHOUT ROWID;
  -- A row for each line of an expense.
  CREATE TABLE spent (
    uuid INTEGER NOT NULL, place INTEGER NOT NULL, account INTEGER NOT NULL, day INTEGER NOT NULL, cents INTEGER NOT NULL,
    PRIMARY KEY (uuid, place)
  ) STRICT, WITHOUT ROWID;
  -- What links claim beyond what there is for them: two devices have used the same money, or changed whose it is.
  CREATE TABLE cut (uuid INTEGER PRIMARY KEY, cents INTEGER NOT NULL) STRICT;
  ${sumTables} ${stockTables}`;

/**
 * Facts.makingAnew drops these before it runs the script above, whose CREATE TABLE statements have
 * no IF NOT EXISTS. A table created there but left out here would still exist at the next rebuild
 * and make it fail. Indexes need no entry, since SQLite drops them with their table. As name goes
 * too, ids are given out afresh, and Facts clears its cached ones in the same step.
 */
export const tableNames = [
  'name',
  'mention',
  'named',
  'entry',
  'movement',
  'open',
  'announced',
  'ordered',
  'back',
  'spent',
  'cut',
  ...sumTableNames,
  ...stockTableNames,
];

/** The number under which facts know an account, a product, a customer or a supplier. */
export const numberOf = (file: BooksFile, key: string): number | undefined =>
  file.one('SELECT id FROM name WHERE key = ?', key)?.[0] as number | undefined;
