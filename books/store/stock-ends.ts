import type { SQLInputValue } from 'node:sqlite';
import { dayNumber, stampOf, today } from '../core/days/days.ts';
import type { MovementFact } from '../records/facts.ts';
import type { StockRules } from '../records/stock/stock.ts';
import { stockEnds, type SideName, type StockEnd, type Steps } from '../records/stock/stock-end.ts';
import type { BooksFile } from './file.ts';
import { always } from './year-sums.ts';

/** What is read together lies together: what the goods are worth in one way, in the other, and where they have gone. */
export const stockTableNames = ['stock_batches', 'stock_average', 'stock_issue'] as const;
const tableOf = (side: SideName, { byAverage }: StockRules): (typeof stockTableNames)[number] =>
  side === 'issue' ? 'stock_issue' : byAverage ? 'stock_average' : 'stock_batches';

const forget = (what: 'insert' | 'delete', line: 'new' | 'old') => `
  CREATE TRIGGER stock_end_after_${what} AFTER ${what} ON movement BEGIN
    ${stockTableNames.map((name) => `DELETE FROM ${name} WHERE product = ${line}.product AND last >= ${line}.day;`).join('')}
  END;`;

const tableFor = (name: string) => `
  CREATE TABLE ${name} (
    product INTEGER NOT NULL, rules TEXT NOT NULL, last INTEGER NOT NULL, steps BLOB NOT NULL, rest BLOB NOT NULL,
    -- The day stands in its index, too: whoever looks for it alone reads none of the steps.
    PRIMARY KEY (product, rules, last)
  ) STRICT;`;

export const stockTables = `
  -- What had moved a product until a month was over, and how it stood then, by the rules that held.
  ${stockTableNames.map(tableFor).join('')} ${forget('insert', 'new')} ${forget('delete', 'old')}`;

const bytesOf = ({ buffer }: Steps) => new Uint8Array(buffer);
const stepsOf = (bytes: unknown): Steps => new Float64Array((bytes as Uint8Array<ArrayBuffer>).buffer);

/** All products that have ever moved: sums tell it of the years that are closed. */
const moved = `SELECT product FROM movement_sum WHERE last = ${always} UNION SELECT product FROM movement
  INDEXED BY movement_of_day WHERE day > (SELECT coalesce(max(last), -1e9) FROM year)`;

/** So many products are worked out before others have their turn, and fewer where more has moved them. */
const portion = 100;
const mostMovements = 10_000;

/** Whether any product has an end, of whichever month. */
export const hasEnds = (file: BooksFile, rules: StockRules): boolean =>
  file.one('SELECT 1 FROM stock_issue WHERE rules = ? LIMIT 1', JSON.stringify(rules)) !== undefined;

/** Works out some products whose end is not known. Answers whether there were any. */
export function endStock(
  file: BooksFile,
  rules: StockRules,
  movements: (product: string) => Iterable<MovementFact>,
): boolean {
  const last = dayNumber(stampOf(`${today().slice(0, 7)}-01`)) - 1;
  // All ends of a product come and go together.
  const missing = `SELECT id, key FROM name WHERE id IN (${moved})
    AND id NOT IN (SELECT product FROM stock_issue WHERE rules = ? AND last = ?) LIMIT ${portion}`;
  const products = file.all(missing, JSON.stringify(rules), last) as [id: number, key: string][];
  if (!products.length) return false;
  const endAll = () => {
    let count = 0;
    for (const [id, key] of products) {
      const own = [...movements(key)];
      endProduct(file, id, own, rules, last);
      if ((count += own.length) >= mostMovements) break;
    }
  };
  file.transaction(endAll, { outlivesPowerCut: false });
  return true;
}

function endProduct(
  file: BooksFile,
  id: number,
  movements: readonly MovementFact[],
  rules: StockRules,
  last: number,
): void {
  for (const name of stockTableNames) file.run(`DELETE FROM ${name} WHERE product = ?`, id);
  const wanted: [by: StockRules, known: readonly SideName[]][] = [
    [rules, ['issue', 'level']],
    // Some reports value all goods in the other way.
    [{ ...rules, byAverage: !rules.byAverage }, ['level']],
  ];
  for (const [by, known] of wanted) {
    const [end] = stockEnds(movements, by, last);
    for (const side of known) {
      // Nothing of what has moved it may count.
      const { steps, rest } = end?.(side) ?? { steps: new Float64Array(), rest: new Float64Array() };
      const values = [id, JSON.stringify(by), last, bytesOf(steps), bytesOf(rest)];
      file.run(`INSERT INTO ${tableOf(side, by)} VALUES (?, ?, ?, ?, ?)`, ...values);
    }
  }
}

export function* endsIn(file: BooksFile, side: SideName, rules: StockRules, product?: number): Iterable<StockEnd> {
  const found = file.each(
    `SELECT key, last, steps, rest FROM ${tableOf(side, rules)} JOIN name ON id = product
     WHERE rules = ? ${product === undefined ? '' : 'AND product = ?'}`,
    ...[JSON.stringify(rules), ...(product === undefined ? [] : [product])],
  );
  for (const [key, last, steps, rest] of found) {
    yield { product: key as string, last: last as number, steps: stepsOf(steps), rest: stepsOf(rest) };
  }
}

/** The products that have moved since the newest end of any by the rules in ?1, or have none of that day. */
function unended(ends: string): string {
  const newest = `(SELECT max(last) FROM ${ends} WHERE rules = ?1)`;
  return `SELECT product AS id FROM (${moved}) WHERE product NOT IN (
    SELECT product FROM ${ends} WHERE rules = ?1 AND last = ${newest}
  ) UNION SELECT product FROM movement INDEXED BY movement_of_day WHERE day > coalesce(${newest}, -1e9)`;
}

/** The movements that come after the ends, and the names of their products, as a source and its values. */
export function sinceEnds(side: SideName, rules: StockRules, product?: number): [string, ...SQLInputValue[]] {
  const ends = tableOf(side, rules);
  const source = `(${product === undefined ? unended(ends) : 'SELECT ?2 AS id'}) AS moved
    LEFT JOIN ${ends} AS known ON known.product = moved.id AND rules = ?1
    CROSS JOIN name ON name.id = moved.id
    CROSS JOIN movement ON movement.product = moved.id AND day > coalesce(last, -1e9)`;
  return [source, JSON.stringify(rules), ...(product === undefined ? [] : [product])];
}
