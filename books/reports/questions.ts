/*
 * Holds one table from the name of a question to the function that answers it. Each function gets
 * the sources first and the question second, picks the source it needs and hands the question on.
 * The types at the end are taken from the table, so a new entry brings its name, its question and
 * its answer with it. Whoever keeps answers can learn through `read` what they were made of, which
 * works only if the sources handed in report to that same `read`.
 */
import type { AccountLists, AccountsQuestion } from '../lists/account-lists.ts';
import { freedByOpenings } from '../lists/freed-openings.ts';
import { ledgerKeys, ledgerRows, voucherAnswer, type LedgerQuestion } from '../lists/ledger.ts';
import type { Lists } from '../lists/lists.ts';
import { mergedStock, shelfWithout, shelves } from '../lists/stock.ts';
import { productUse, stockLedger } from '../lists/stock-ledger.ts';
import { refusedRecords } from '../records/refused-records.ts';
import type { Source } from '../records/source.ts';
import { anything } from '../records/touched.ts';
import { dashboard, profitFigures, type DashboardQuestion } from './dashboard.ts';
import { earlyRecords } from './early-records.ts';
import type { PreparedReport, ReportPartQuestion } from './prepared-report.ts';
import { trackedProducts } from './tracked-products.ts';
import { duplicates, pendingStoreOrders, unreadNotices } from './waiting.ts';

/** Where answers are found. */
export interface Sources {
  books: Source;
  lists: Lists;
  accounts: AccountLists;
  report: PreparedReport;
  /** Hears of what else an answer is made. */
  read(what: string): void;
}

/**
 * Place 1 fits functions that take the books first and the question second. The methods of `Lists`
 * take the question alone and therefore need place 0.
 */
type AskedOf<Answer extends (...asked: never[]) => unknown, Place extends 0 | 1 = 1> = Parameters<Answer>[Place];

/** Whatever takes its time, by name: each a function from what is asked to what is answered. */
export const questions = {
  rows: ({ lists }: Sources, asked: AskedOf<Lists['rows'], 0>) => lists.rows(asked),
  newestRows: ({ lists }: Sources, asked: AskedOf<Lists['newestRows'], 0>) => lists.newestRows(asked),
  keys: ({ lists }: Sources, asked: AskedOf<Lists['keys'], 0>) => lists.keys(asked),
  getReady: ({ lists }: Sources, asked: AskedOf<Lists['getReady'], 0>) => lists.getReady(asked),
  accounts: ({ accounts, read }: Sources, asked: AccountsQuestion) => {
    // The account lists are asked without telling what they look at, so the answer is put down as
    // made of anything. Without this line it would seem to depend on nothing and could be kept
    // after a change.
    read(anything);
    return accounts.answer(asked);
  },
  report: ({ report }: Sources, asked: ReportPartQuestion) => report.part(asked),
  dashboard: ({ books }: Sources, asked: DashboardQuestion) => dashboard(books, asked),
  profit: ({ books }: Sources, asked: DashboardQuestion) => profitFigures(books, asked),
  // The question is not used, but the parameter has to be there: `AskedFor` takes the second
  // parameter of every entry, and callers pass one whatever the name.
  duplicates: ({ books }: Sources, _asked: object) => duplicates(books),
  earlyRecords: ({ books }: Sources, _asked: object) => earlyRecords(books),
  pendingStoreOrders: ({ books }: Sources, _asked: object) => pendingStoreOrders(books),
  refusedRecords: ({ books }: Sources, _asked: object) => refusedRecords(books),
  notices: ({ books }: Sources, _asked: object) => unreadNotices(books),
  recordedDays: ({ books }: Sources, _asked: object) => books.recordedDays(),
  freedByOpenings: ({ books }: Sources, asked: AskedOf<typeof freedByOpenings>) => freedByOpenings(books, asked),
  /** What vouchers have moved on each of some accounts since the books began. */
  moved: ({ books }: Sources, { accounts }: { accounts: readonly string[] }) => accounts.map((key) => books.moved(key)),
  ledger: ({ books }: Sources, asked: AskedOf<typeof ledgerRows>) => ledgerRows(books, asked),
  ledgerKeys: ({ books }: Sources, asked: LedgerQuestion) => ledgerKeys(books, asked),
  voucher: ({ books }: Sources, asked: AskedOf<typeof voucherAnswer>) => voucherAnswer(books, asked),
  shelves: ({ books }: Sources, asked: AskedOf<typeof shelves>) => shelves(books, asked),
  shelfWithout: ({ books }: Sources, asked: AskedOf<typeof shelfWithout>) => shelfWithout(books, asked),
  stockLedger: ({ books }: Sources, asked: AskedOf<typeof stockLedger>) => stockLedger(books, asked),
  productUse: ({ books }: Sources, asked: AskedOf<typeof productUse>) => productUse(books, asked),
  mergedStock: ({ books }: Sources, asked: AskedOf<typeof mergedStock>) => mergedStock(books, asked),
  // Spread into a list because an iterator can be gone through only once and turns into {} as
  // JSON.
  trackedProducts: ({ books }: Sources, _asked: object) => [...trackedProducts(books).keys()],
};

export type QuestionName = keyof typeof questions;
/**
 * Place 1 again, this time of the entries themselves. For `rows`, whose method has its question at
 * place 0, it still gives the right type, since the entry moves it to second place.
 */
export type AskedFor<Name extends QuestionName> = AskedOf<(typeof questions)[Name]>;
export type AnswerTo<Name extends QuestionName> = ReturnType<(typeof questions)[Name]>;
