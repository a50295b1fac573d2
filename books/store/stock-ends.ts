import { dayNumbered } from '../core/days/days.ts';
import { financialYear } from '../core/days/years.ts';
import type { MovementFact } from '../records/facts.ts';
import type { StockRules } from '../records/stock/stock.ts';
import { stockEnds, type StockEnd, type Steps } from '../records/stock/stock-end.ts';
import type { BooksFile } from './file.ts';
import { always } from './year-sums.ts';

const forget = (what: 'insert' | 'delete', line: 'new' | 'old') => `
  CREATE TRIGGER stock_end_after_${what} AFTER ${what} ON movement BEGIN
    DELETE FROM stock_end WHERE product = ${line}.product AND last >= ${line}.day;
  END;`;

export const stockTables = `
  -- What had moved a product until the last closed year was over, and how it stood then, by the rules that held.
  CREATE TABLE stock_end (
    product INTEGER NOT NULL, rules TEXT NOT NULL, last INTEGER NOT NULL, steps BLOB NOT NULL, rest BLOB NOT NULL,
    -- The day stands in its index, too: whoever looks for it alone reads none of the steps.
    PRIMARY KEY (product, rules, last)
  ) STRICT;
  ${forget('insert', 'new')} ${forget('delete', 'old')}`;

const bytesOf = ({ buffer }: Steps) => new Uint8Array(buffer);
const stepsOf = (bytes: unknown): Steps => new Float64Array((bytes as Uint8Array<ArrayBuffer>).buffer);

/** So many products are worked out before others have their turn. */
const portion = 100;

const endsYear = (day: number, firstMonth: number): boolean =>
  financialYear(firstMonth, dayNumbered(day)).endDate === dayNumbered(day);

/** Works out some products whose last year is not known. Answers whether there were any. */
export function endStock(
  file: BooksFile,
  all: readonly StockRules[],
  movements: (product: string) => Iterable<MovementFact>,
): boolean {
  const names = all.map((rules) => JSON.stringify(rules));
  const missing = `SELECT id, key FROM name WHERE id IN (SELECT product FROM movement_sum WHERE last = ${always})
    AND id NOT IN (SELECT product FROM stock_end WHERE rules = ? AND last = ?) LIMIT ${portion}`;
  const closed = file.all('SELECT last FROM year ORDER BY last DESC').map(([last]) => last as number);
  for (const [place, rules] of all.entries()) {
    // An average is that of a whole year; others may have been closed before the business had these.
    const last = closed.find((day) => !rules.byAverage || endsYear(day, rules.firstMonth));
    if (last === undefined) continue;
    const products = file.all(missing, names[place], last);
    if (!products.length) continue;
    file.transaction(() => {
      file.run('DELETE FROM stock_end WHERE rules NOT IN (SELECT value FROM json_each(?))', JSON.stringify(names));
      for (const [id, key] of products) {
        const [end] = stockEnds([...movements(key as string)], rules, last);
        const [steps, rest] = [end?.steps ?? new Float64Array(), end?.rest ?? new Float64Array()].map(bytesOf);
        file.run('DELETE FROM stock_end WHERE product = ? AND rules = ?', id, names[place]);
        file.run('INSERT INTO stock_end VALUES (?, ?, ?, ?, ?)', id, names[place], last, steps, rest);
      }
    });
    return true;
  }
  return false;
}

export function* endsIn(file: BooksFile, rules: string, product?: number): Iterable<StockEnd> {
  const found = file.each(
    `SELECT key, last, steps, rest FROM stock_end JOIN name ON id = product
     WHERE rules = ? ${product === undefined ? '' : 'AND product = ?'}`,
    ...[rules, ...(product === undefined ? [] : [product])],
  );
  for (const [key, last, steps, rest] of found) {
    yield { product: key as string, last: last as number, steps: stepsOf(steps), rest: stepsOf(rest) };
  }
}
