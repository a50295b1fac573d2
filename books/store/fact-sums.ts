import type { SQLInputValue } from 'node:sqlite';
import { storeNames, type StoreName } from '../../protocol/entities.ts';
import { movementOrder, type MovementFact, type MovementOrder } from '../records/facts.ts';
import {
  nothingMoved,
  type Apart,
  type Dealing,
  type DocumentFact,
  type LedgerPart,
  type Ordered,
  type Posted,
  type Posting,
  type PostedLine,
  type RecordPlace,
  type Returned,
  type Spent,
  type Sums,
  type Traded,
  type Turnover,
} from '../records/source.ts';
import { quantity } from '../records/stock/stock.ts';
import type { StockEnds } from '../records/stock/stock-end.ts';
import { codeOf, numberOf } from './fact-tables.ts';
import type { BooksFile } from './file.ts';
import { endsIn, sinceEnds } from './stock-ends.ts';
import { sumsIn } from './year-sums.ts';

/** On one day goods come before the money for them: purchases, sales, expenses, payments, and then all others. */
const placeInDay = 'CASE kind WHEN 2 THEN 0 WHEN 1 THEN 1 WHEN 3 THEN 2 WHEN 5 THEN 3 WHEN 6 THEN 4 ELSE 5 END';

/** Beyond so many names it is faster to read them all. */
const mostSingle = 1000;

/** The numbers of some records, whose keys are given as JSON. */
const these = 'SELECT id FROM name WHERE key IN (SELECT value FROM json_each(?))';

/** What lists and reports ask of the facts: sums over vouchers, movements and documents. */
export class FactSums implements StockEnds {
  private readonly file: BooksFile;

  constructor(file: BooksFile) {
    this.file = file;
  }

  /** What all vouchers of a period move on every account. */
  all(from = -Infinity, to = Infinity): Map<string, Sums> {
    const [query, ...values] = sumsIn(this.file, 'entry', [from, to]);
    const found = this.file.all(
      `SELECT name.key, debit, credit FROM name JOIN (
         SELECT account, sum(debit) AS debit, sum(credit) AS credit FROM (${query}) GROUP BY account
       ) ON account = name.id`,
      ...values,
    );
    return new Map(
      found.map(([key, debit, credit]) => [key as string, { debit: debit as number, credit: credit as number }]),
    );
  }

  /** What was spent in a period, expense by expense. */
  spent(from: number, to: number): Spent[] {
    const found = this.file.all(
      `SELECT uuid, place, day, key, cents FROM spent JOIN name ON id = account WHERE day BETWEEN ? AND ?
       ORDER BY uuid, place`,
      ...[Math.max(from, -1e9), Math.min(to, 1e9)],
    );
    return found.map(([number, place, day, account, cents]) => ({ number, place, day, account, cents })) as Spent[];
  }

  /** The vouchers of a period, in its order. */
  posting(from: number, to: number): Posting[] {
    const found = this.file.all(
      `SELECT day, ${placeInDay}, store, uuid, kind, count(*), sum(iif(side = 1, cents, 0)), sum(iif(side = 2, cents, 0))
       FROM entry WHERE day BETWEEN ? AND ? GROUP BY 1, 2, 3, 4`,
      ...[Math.max(from, -1e9), Math.min(to, 1e9)],
    ) as number[][];
    return found.map(([day, , code, number, kind, lines, debit, credit]) => ({
      store: storeNames[code],
      number,
      day,
      kind,
      lines,
      debit,
      credit,
    }));
  }

  /** The same for some accounts, in the parts that reports tell apart; `daily` keeps the days apart as well. */
  posted(accounts: readonly string[], from: number, to: number, daily: boolean): Posted[] {
    const ids = accounts.map((key) => numberOf(this.file, key)).filter((id) => id !== undefined);
    if (!ids.length) return [];
    const [query, ...values] = sumsIn(this.file, 'entry', [from, to], {
      where: 'account IN (SELECT value FROM json_each(?1))',
      given: [JSON.stringify(ids)],
      index: 'entry_of_account',
      daily,
    });
    const found = this.file.all(
      `SELECT name.key, kind, itemised, day, debit, credit FROM name JOIN (
         SELECT account, kind, itemised, ${daily ? 'day' : '0'} AS day, sum(debit) AS debit, sum(credit) AS credit
         FROM (${query}) GROUP BY account${daily ? ', day' : ''}, kind, itemised
       ) ON account = name.id`,
      ...values,
    );
    return found.map(([account, kind, itemised, day, debit, credit]) => ({
      account,
      kind,
      day,
      debit,
      credit,
      isItemised: itemised === 1,
    })) as Posted[];
  }

  /** What a period has moved of each product, by what has moved it. */
  traded(from: number, to: number, { days, things }: Apart, orders: readonly MovementOrder[]): Traded[] {
    // What it is grouped by stands first in the index, so that days need no sorting.
    const parts = [days && 'day', 'sort', things && 'product'].filter(Boolean).join();
    const wanted = [orders.length && `sort IN (${orders.join()})`, from > 0 && `sort != ${movementOrder.opening}`];
    const [query, ...values] = sumsIn(this.file, 'movement', [from, to], {
      where: wanted.filter(Boolean).join(' AND ') || 'true',
      daily: days,
    });
    const found = this.file.all(
      `SELECT ${things ? 'key' : "''"}, sort, day, qty, worth, total FROM (
         SELECT product, sort, ${days ? 'day' : '0'} AS day,
           sum(units) / 10000.0 AS qty, sum(worth) AS worth, sum(total) AS total FROM (${query}) GROUP BY ${parts}
       ) ${things ? 'JOIN name ON name.id = product' : ''}`,
      ...values,
    );
    return found.map(([product, order, day, qty, cents, total]) => ({
      product,
      order,
      day,
      qty,
      cents,
      total,
    })) as Traded[];
  }

  /** What documents, and payments with people, of some kinds come to. */
  dealt(
    stores: readonly StoreName[],
    from: number,
    to: number,
    apart: Apart,
    unpaidBy: readonly string[] = [],
  ): Dealing[] {
    const nameOf = this.names();
    const [day, party] = [apart.days ? 'day' : '0', apart.things ? 'party' : '0'];
    const found = this.file.all(
      `SELECT store, side, ${day}, ${party}, sum(cents), sum(goods), sum(rest) FROM open INDEXED BY open_of_day
       WHERE store IN (${stores.map(codeOf).join()}) AND day BETWEEN ? AND ?
         AND (store != ${codeOf('payment')} OR party NOT IN (${these}))
       GROUP BY store, side${apart.days ? ', day' : ''}${apart.things ? ', party' : ''}`,
      ...[Math.max(from, -1e9), Math.min(to, 1e9), JSON.stringify(['', ...unpaidBy])],
    ) as number[][];
    return found.map(([code, side, day, party, cents, goods, rest]) => ({
      store: storeNames[code],
      side,
      day,
      party: party ? nameOf(party) : '',
      cents,
      goods,
      rest,
    }));
  }

  /** The newest first; of one day those that were written last, which their keys tell. */
  documents(stores: readonly StoreName[], from: number, to: number, parties?: readonly string[]): DocumentFact[] {
    const nameOf = this.names();
    const found = this.file.all(
      `SELECT store, key, day, party, lines FROM open INDEXED BY open_of_day
       WHERE store IN (${stores.map(codeOf).join()}) AND day BETWEEN ? AND ?
         ${parties ? `AND party IN (${these})` : ''} ORDER BY day DESC, key DESC`,
      ...[Math.max(from, -1e9), Math.min(to, 1e9), ...(parties ? [JSON.stringify(parties)] : [])],
    ) as [number, string, number, number, number][];
    return found.map(([code, key, day, party, lines]) => ({
      store: storeNames[code],
      key,
      day,
      party: nameOf(party),
      lines,
    }));
  }

  /** With all others of the day on which the last of them was written. */
  newest(stores: readonly StoreName[], from: number, to: number, count: number): RecordPlace[] {
    const bounds = [Math.max(from, -1e9), Math.min(to, 1e9)];
    const sides = stores.flatMap((store) => [0, 1, 2].map((side) => `store = ${codeOf(store)} AND side = ${side}`));
    const days = sides.flatMap((side) =>
      this.file.all(
        `SELECT day FROM open INDEXED BY open_of_day WHERE ${side} AND day BETWEEN ? AND ? ORDER BY day DESC LIMIT ?`,
        ...[...bounds, count],
      ),
    );
    const [first] = days
      .sort(([a], [b]) => Number(b) - Number(a))
      .slice(0, count)
      .at(-1) ?? [0];
    return sides.flatMap((side) =>
      this.file
        .all(
          `SELECT store, key FROM open INDEXED BY open_of_day WHERE ${side} AND day BETWEEN ? AND ?`,
          first,
          bounds[1],
        )
        .map(([store, key]) => [storeNames[store as number], key as string] as const),
    );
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

  /** The lines of all orders of a period. */
  ordered(store: StoreName, from: number, to: number): Ordered[] {
    const found = this.file.all(
      `SELECT day, created, number, thing.key, person.key, qty, pending FROM ordered
       CROSS JOIN name AS thing ON thing.id = product CROSS JOIN name AS person ON person.id = party
       WHERE store = ? AND day BETWEEN ? AND ?`,
      ...[codeOf(store), Math.max(from, -1e9), Math.min(to, 1e9)],
    );
    return found.map(([day, created, number, product, party, ordered, pending]) => ({
      day,
      created,
      number,
      product,
      party,
      ordered,
      pending,
    })) as Ordered[];
  }

  /** What was brought back, since a day, of the sales of a period. Of a line that came back whole nothing is left. */
  broughtBack(since: number, from: number, to: number): Returned[] {
    const found = this.file.all(
      `SELECT key, sum(qty), sum(cents), sold_qty, sold_cents FROM back CROSS JOIN name ON id = product
       WHERE day >= ? AND sold_on BETWEEN ? AND ? GROUP BY line, product`,
      ...[since, Math.max(from, -1e9), Math.min(to, 1e9)],
    ) as [string, ...number[]][];
    return found.map(([product, qty, cents, soldQty, soldCents]) =>
      soldQty !== null && quantity(soldQty - qty) <= 0
        ? { product, qty: soldQty, cents: soldCents }
        : { product, qty, cents },
    );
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

  /** What all vouchers of a period have moved on one account. */
  sumsOf(account: string, from = -Infinity, to = Infinity): Sums {
    const [query, ...values] = sumsIn(this.file, 'entry', [from, to], {
      where: 'account = ?1',
      given: [numberOf(this.file, account) ?? 0],
      index: 'entry_of_account',
    });
    const [debit, credit] = this.file.one(`SELECT sum(debit), sum(credit) FROM (${query})`, ...values)! as number[];
    return debit === null ? nothingMoved : { debit, credit };
  }

  /** What is on the shelf of one product: what was counted last, and what has moved since, from the first day on. */
  stockOf(product: string, firstDay: number): number {
    const id = numberOf(this.file, product);
    if (id === undefined) return 0;
    const [day, counted] = this.lastCount(id, firstDay) ?? [-1e9, 0];
    const [moved] = this.file.one(
      `SELECT total(qty) FROM movement
       WHERE product = ? AND day > ? AND (day >= ? OR sort = ${movementOrder.opening}) AND sort < ${movementOrder.count}`,
      ...[id, day, firstDay],
    )!;
    return quantity(counted + (moved as number));
  }

  /** The day of the last count: what is dated before it changes nothing of what is there. */
  countedOn(product: string, firstDay: number): number | undefined {
    return this.lastCount(numberOf(this.file, product) ?? 0, firstDay)?.[0];
  }

  private lastCount(product: number, firstDay: number): [day: number, counted: number] | undefined {
    return this.file.one(
      `SELECT day, qty FROM movement WHERE product = ? AND sort = ${movementOrder.count} AND day >= ?
       ORDER BY day DESC, created DESC, record DESC`,
      ...[product, firstDay],
    ) as [number, number] | undefined;
  }

  /** What documents of a day have moved of a product that were made between two moments. */
  movedOn(product: string, day: number, from: number, to: number): number {
    const { purchase, purchaseReturn, sale, saleReturn } = movementOrder;
    const [moved] = this.file.one(
      `SELECT total(qty) FROM movement WHERE product = ? AND day = ?
       AND sort IN (${[purchase, purchaseReturn, sale, saleReturn].join()}) AND created > ? AND created < ?`,
      ...[numberOf(this.file, product) ?? 0, day, from, to],
    )!;
    return moved as number;
  }

  /** The counts of a product on one day: devices may have counted it at once. */
  countsOf(product: string, day: number): string[] {
    const sql = `SELECT record FROM movement
      WHERE product = (SELECT id FROM name WHERE key = ?) AND day = ? AND sort = ${movementOrder.count}`;
    return this.file.all(sql, product, day).map(([key]) => key as string);
  }

  /** The first count of a product on a day or after it; of that day the last, which holds. */
  countSince(product: string, day: number): string | undefined {
    const sql = `SELECT record FROM movement WHERE product = ? AND sort = ${movementOrder.count} AND day >= ?
      ORDER BY day, created DESC, record DESC LIMIT 1`;
    return this.file.one(sql, numberOf(this.file, product) ?? 0, day)?.[0] as string | undefined;
  }

  /** Everything that has moved a product, or all of them one after the other, each in order. */
  *movements(product?: string, nameOf = this.names()): Iterable<MovementFact> {
    const id = product === undefined ? undefined : numberOf(this.file, product);
    // It may be the key of anything that has changed.
    if (product !== undefined && id === undefined) return;
    yield* this.movementsFrom(
      `movement ${id === undefined ? '' : 'WHERE product = ?'}
       ORDER BY product, day, sort, created, store, uuid, place`,
      id === undefined ? [] : [id],
      nameOf,
    );
  }

  /** Without `nameOf` the source names the products itself, thousands of them, and nobody asks for the people. */
  private *movementsFrom(
    source: string,
    values: readonly SQLInputValue[],
    nameOf?: (named: number) => string,
  ): Iterable<MovementFact> {
    const columns = 'record, day, sort, created, qty, rate, total, party, returned, uuid';
    const sql = `SELECT ${nameOf ? 'movement.product' : 'name.key'}, ${columns} FROM ${source}`;
    for (const row of this.file.each(sql, ...values)) {
      const [thing, record, day, order, created, qty, rate, total, party, returned, uuid] = row;
      const fact = { record, day, order, created, qty, rate, returned } as MovementFact;
      fact.total = (total as number) / 100;
      fact.product = nameOf ? nameOf(thing as number) : (thing as string);
      fact.party = nameOf ? nameOf(party as number) : '';
      fact.numbers = [uuid as number, party as number];
      yield fact;
    }
  }

  ends: StockEnds['ends'] = (side, rules, product) =>
    endsIn(this.file, side, rules, product ? this.idOf(product) : undefined);

  /** Product by product, each in order. */
  movementsSince: StockEnds['movementsSince'] = (side, rules, product) => {
    const [source, ...values] = sinceEnds(side, rules, product ? this.idOf(product) : undefined);
    return this.movementsFrom(source, values);
  };

  productsAmong: StockEnds['productsAmong'] = (keys) =>
    this.file
      .all(`${these} AND EXISTS (SELECT 1 FROM movement WHERE product = id)`, JSON.stringify([...keys]))
      .map(([id]) => this.nameOf(id as number));

  private idOf = (key: string): number => numberOf(this.file, key) ?? 0;

  /** Looks up what a number stands for, each of them once; where many are wanted, all of them. */
  names(): (named: number) => string {
    const names = new Map<number, string>();
    return (named) => {
      let name = names.get(named);
      if (name !== undefined) return name;
      if (names.size < mostSingle) names.set(named, (name = this.nameOf(named)));
      else {
        for (const [id, key] of this.file.all('SELECT id, key FROM name')) names.set(id as number, key as string);
        name = names.get(named)!;
      }
      return name;
    };
  }

  /** Everything dated up to a day: what bears a voucher, offers and orders, and what was counted or lost. */
  recordedUntil(day: number): RecordPlace[] {
    const posted = this.file.all('SELECT DISTINCT store, uuid FROM entry INDEXED BY entry_of_day WHERE day <= ?', day);
    const announced = this.file.all('SELECT store, key FROM announced WHERE day <= ?', day);
    const atTheShelves = `SELECT record FROM movement WHERE day <= ? AND sort >= ${movementOrder.loss}`;
    return [
      ...(posted as number[][]).map(([code, uuid]): RecordPlace => [
        storeNames[code],
        this.keyAt(storeNames[code], uuid),
      ]),
      ...announced.map(([code, key]): RecordPlace => [storeNames[code as number], key as string]),
      ...this.file.all(atTheShelves, day).map(([key]): RecordPlace => ['reconcile', key as string]),
    ];
  }

  keyAt = (store: StoreName, uuid: number): string =>
    this.file.one(`SELECT key FROM ${store} WHERE _uuid = ?`, uuid)![0] as string;

  private nameOf = (named: number): string => this.file.one('SELECT key FROM name WHERE id = ?', named)![0] as string;

  /** How many lines of a period were posted on an account. */
  countPosted(account: string, from: number, to: number): number {
    const sql = 'SELECT count(*) FROM entry WHERE account = ? AND day BETWEEN ? AND ?';
    return this.file.one(sql, numberOf(this.file, account) ?? 0, Math.max(from, -1e9), Math.min(to, 1e9))![0] as number;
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
      ...[numberOf(this.file, account) ?? 0, Math.max(from, -1e9), Math.min(to, 1e9), count, skip],
    ) as number[][];
    return lines.map(([code, uuid, day, kind, side, cents, moved]) => {
      return {
        store: storeNames[code],
        record: this.keyAt(storeNames[code], uuid),
        account,
        day,
        kind,
        side,
        cents,
        moved,
      };
    });
  }
}
