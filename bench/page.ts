import { generateUUID } from '../books/core/keys.ts';
import type { Row } from '../protocol/rows.ts';
import { openDatabase } from '../books/store/database.ts';
import { LocalBooks } from '../books/store/local-books.ts';
import { storeNames, type StoreName } from '../protocol/entities.ts';
import { ledgerTotals } from '../books/records/balances.ts';
import type { RecordOf, Voucher } from '../books/records/record-types.ts';
import { stockOfAll, stockStores, type StockRows } from '../books/records/stock.ts';
import { exchange } from './exchange.ts';
import { fill } from './fill.ts';
import { longestSilence, median, ms, timed, type Measure } from './timing.ts';

const orgId = 1;

/** An invoice of two lines as it is saved day by day, taken from the business's last one. */
function invoice(books: LocalBooks): { sale: Row; payment: Row; link: Row } {
  const again = (row: Row, ...keys: string[]): Row => {
    const { _uuid, ...copy } = structuredClone(row);
    void _uuid;
    for (const key of keys) copy[key] = generateUUID('Bench');
    if (copy['ledgerEntity']) copy['ledgerEntity'].uniqueKeyLedger = generateUUID('Bench');
    return copy;
  };
  return {
    sale: again(books.rows('sale').at(-1)!, 'uniqueKeySales'),
    payment: again(books.rows('payment').at(-1)!, 'uniqueKeyPayment'),
    link: again(books.rows('paymentLink').at(-1)!, 'uniqueKeyLink'),
  };
}

/** The middle of several runs, each way in turn, once both are warm. */
function compare(work: () => unknown, plain: () => unknown): { ratio: number; detail: string } {
  const once = (call: () => unknown) => {
    const start = performance.now();
    call();
    return performance.now() - start;
  };
  const times: [number, number][] = Array.from({ length: 15 }, () => [once(work), once(plain)]);
  const warm = times.slice(4);
  const [mine, bare] = [median(warm.map(([time]) => time)), median(warm.map(([, time]) => time))];
  return { ratio: mine / bare, detail: `${ms(mine)} / ${ms(bare)}` };
}

/** Reads every line of the given rows, and does nothing with them. */
function pass(rows: readonly object[], linesOf: string, amount: string): number {
  let sum = 0;
  for (const row of rows) {
    for (const line of (row as Record<string, Record<string, number>[]>)[linesOf]) sum += line[amount];
  }
  return sum;
}

function figures(books: LocalBooks): Measure[] {
  const vouchers = books.rows('ledger') as readonly unknown[] as readonly Voucher[];
  const stock = Object.fromEntries(
    stockStores.map((store) => [store, books.rows(store) as readonly unknown[] as readonly RecordOf<typeof store>[]]),
  ) as unknown as StockRows;
  const plainStock = () =>
    pass(stock.sale, 'saleProductList', 'qty') + pass(stock.purchase, 'purchaseProductList', 'qty');
  return [
    {
      name: 'all balances / a plain pass over the vouchers',
      bound: 5,
      ...compare(
        () => ledgerTotals(vouchers),
        () => pass(vouchers, 'ledgerDetailList', 'amount'),
      ),
    },
    { name: 'stock of all products / a plain pass', bound: 5, ...compare(() => stockOfAll(stock), plainStock) },
  ];
}

const name = 'bench';

async function fillBench(): Promise<void> {
  const db = await openDatabase(name);
  await fill(db);
  db.close();
}

async function run(serverAddress: string): Promise<Measure[]> {
  const db = await openDatabase(name);
  const stores = storeNames.filter((store) => store !== 'user' && store !== 'userAccounts');
  const bareRead = async () => {
    for (const store of stores) await db.getAll(store);
  };
  const books = await LocalBooks.open(name);
  const loads: number[] = [];
  const bare: number[] = [];
  const load = async () => loads.push(await timed(() => books.load(orgId)));
  const readBarely = async () => bare.push(await timed(bareRead));

  // The first time is what people wait through; the better of several runs tells the two ways apart.
  const silence = await longestSilence(load);
  const bareSilence = await longestSilence(readBarely);
  for (let round = 0; round < 2; round++) {
    await readBarely();
    await load();
  }
  const [bareTime, loadTime] = [Math.min(...bare), Math.min(...loads)];

  const bareSales = await timed(() => db.getAll('sale'));
  const rounds = 1000;
  const reading =
    (await timed(() => {
      for (let round = 0; round < rounds; round++) books.rows('sale');
    })) / rounds;

  // The business has given this many numbers.
  const formatNameSettings = JSON.stringify({ saleFormatNo: 60_000, paymentReceiveFormatNo: 60_000 });
  const touched: StoreName[] = ['sale', 'payment', 'paymentLink', 'ledger', 'transactionNo'];
  const bareSaves: number[] = [];
  const saves: number[] = [];
  for (let round = 0; round < 60; round++) {
    const one = invoice(books);
    bareSaves.push(
      await timed(async () => {
        const transaction = db.transaction(touched, 'readwrite', { durability: 'strict' });
        void transaction.objectStore('sale').add(one.sale);
        void transaction.objectStore('payment').add(one.payment);
        void transaction.objectStore('paymentLink').add(one.link);
        void transaction.objectStore('ledger').add(one.sale['ledgerEntity']);
        void transaction.objectStore('ledger').add(one.payment['ledgerEntity']);
        void transaction.objectStore('transactionNo').put({ _uuid: 1, orgId: '1', formatNameSettings });
        await transaction.done;
      }),
    );
    const other = invoice(books);
    saves.push(
      await timed(() =>
        books.storeMultipleDataToDB((numbers) => ({
          saleList: [{ ...other.sale, salesFormatNumber: numbers.take('sale') }],
          paymentList: [{ ...other.payment, paymentNo: numbers.take('paymentReceive') }],
          paymentLinkList: [other.link],
        })),
      ),
    );
  }

  return [
    {
      name: 'loading the books / getAll',
      ratio: loadTime / bareTime,
      bound: 1.5,
      detail: `${ms(loadTime)} / ${ms(bareTime)}`,
    },
    {
      name: 'longest silence while loading / with getAll',
      ratio: silence / bareSilence,
      bound: 0.15,
      detail: `${ms(silence)} / ${ms(bareSilence)}`,
    },
    {
      name: 'reading a loaded store / getAll',
      ratio: reading / bareSales,
      bound: 0.01,
      detail: `${ms(reading)} / ${ms(bareSales)}`,
    },
    {
      name: 'saving an invoice / bare transaction',
      ratio: median(saves) / median(bareSaves),
      bound: 3,
      detail: `${ms(median(saves))} / ${ms(median(bareSaves))}`,
    },
    ...figures(books),
    ...(await exchange(books.rows('sale').slice(0, 10_000), serverAddress)),
  ];
}

Object.assign(globalThis, { fillBench, run });
