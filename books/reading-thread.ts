/** Answers questions that take their time, from the file as it is, beside whoever writes it. */
import { parentPort, workerData } from 'node:worker_threads';
import { AccountLists, type AccountsQuestion } from './lists/account-lists.ts';
import { ledgerKeys, ledgerRows, voucherAnswer, type LedgerQuestion } from './lists/ledger.ts';
import { freedByOpenings } from './lists/freed-openings.ts';
import { Lists } from './lists/lists.ts';
import { mergedStock, shelfWithout, shelves } from './lists/stock.ts';
import { productUse, stockLedger } from './lists/stock-ledger.ts';
import type { ReadingOrder, ReadingPart, ReadingReply } from './reading.ts';
import { dashboard, profitFigures, type DashboardQuestion } from './reports/dashboard.ts';
import type { ReportQuestion } from './reports/report.ts';
import { reportNamed } from './reports/reports.ts';
import { trackedProducts } from './reports/tracked-products.ts';
import { Reader } from './store/reader.ts';

const { path, isQuick } = workerData as ReadingPart;
const reader = new Reader(path);
const lists = new Lists(reader);
const accounts = new AccountLists(reader);
const tell = (reply: ReadingReply) => parentPort!.postMessage(reply);
reader.onDamage = () => tell({ isDamaged: true });

/** What takes its time is worked out before anybody asks, as soon as nobody waits for something else. */
let pause: ReturnType<typeof setTimeout>;
const quiet = 300;

function workAhead(): void {
  clearTimeout(pause);
  pause = setTimeout(() => {
    try {
      if (isQuick && lists.workAhead()) workAhead();
      if (!isQuick && reader.office.settings.inventoryEnable) reader.stockHistory.getReady();
    } catch (error) {
      console.error(error);
    }
  }, quiet);
}

const questions: Record<string, (asked: never) => unknown> = {
  rows: (asked: Parameters<Lists['rows']>[0]) => lists.rows(asked),
  keys: (asked: Parameters<Lists['keys']>[0]) => lists.keys(asked),
  getReady: (asked: Parameters<Lists['getReady']>[0]) => lists.getReady(asked),
  report: ({ report, ...question }: ReportQuestion & { report: string }) => reportNamed(report).make(reader, question),
  dashboard: (asked: DashboardQuestion) => dashboard(reader, asked),
  profit: (asked: DashboardQuestion) => profitFigures(reader, asked),
  recordedDays: () => reader.recordedDays(),
  freedByOpenings: (asked: Parameters<typeof freedByOpenings>[1]) => freedByOpenings(reader, asked),
  accounts: (asked: AccountsQuestion) => accounts.answer(asked),
  ledger: (asked: Parameters<typeof ledgerRows>[1]) => ledgerRows(reader, asked),
  ledgerKeys: (asked: LedgerQuestion) => ledgerKeys(reader, asked),
  voucher: (asked: Parameters<typeof voucherAnswer>[1]) => voucherAnswer(reader, asked),
  shelves: (asked: Parameters<typeof shelves>[1]) => shelves(reader, asked),
  shelfWithout: (asked: Parameters<typeof shelfWithout>[1]) => shelfWithout(reader, asked),
  stockLedger: (asked: Parameters<typeof stockLedger>[1]) => stockLedger(reader, asked),
  productUse: (asked: Parameters<typeof productUse>[1]) => productUse(reader, asked),
  mergedStock: (asked: Parameters<typeof mergedStock>[1]) => mergedStock(reader, asked),
  trackedProducts: () => [...trackedProducts(reader).keys()],
};

parentPort!.on('message', (order: ReadingOrder) => {
  if ('touched' in order) {
    reader.refresh(order.accounts, isQuick ? undefined : order.touched);
    accounts.forget();
    if (order.hasSettings) lists.forget();
    else lists.follow(new Set(order.touched), new Set(order.accounts));
    return;
  }
  const { id, name, asked } = order;
  try {
    tell({ id, text: JSON.stringify(questions[name](asked as never)) ?? 'null' });
  } catch (error) {
    console.error(`${name}:`, error);
    tell({ id, error: String(error) });
  }
  workAhead();
});
