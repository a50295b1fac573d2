/*
 * Takes one set of books through four changes and checks which of five answers outlive each of
 * them. Every answer is kept as text together with the names of what was read for it. The listener
 * on the books turns a write into the names that it touched, and `isAffected` holds the two
 * against each other. Answers that come out as unaffected have to be the ones listed for that
 * change, and asking again has to give the same text. The changes build on each other, so their
 * order counts.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { getDefaultAccounts } from '../core/accounts/default-accounts.ts';
import { stampOf } from '../core/days/days.ts';
import { defaultDeviceSettings } from '../core/settings/settings.ts';
import type { Wording } from '../core/tables/table.ts';
import { AccountLists } from '../lists/account-lists.ts';
import { Lists } from '../lists/lists.ts';
import { everything } from '../lists/prepared-list.ts';
import { emptyDocument } from '../records/documents/document-form.ts';
import { Office } from '../records/office.ts';
import { savings, type FormOf, type Savings } from '../records/savings.ts';
import { isAffected, touchedBy } from '../records/touched.ts';
import { watched } from '../records/watched-source.ts';
import { StoredBooks } from '../store/stored-books.ts';
import { Reader } from '../store/reader.ts';
import { PreparedReport } from './prepared-report.ts';
import { questions, type AskedFor, type QuestionName } from './questions.ts';
import { reportNamed } from './reports.ts';

const wording: Wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
const view = { from: 0, to: 99 };
const list = (name: 'expenses' | 'payments' | 'saleOrders') => ({ list: name, query: everything, wording, ...view });

test('an answer stays as it is when nothing has changed of which it was made', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-questions-'));
  const books = new StoredBooks(join(folder, 'books.db'), 1);
  const deviceSettings = JSON.stringify({ ...defaultDeviceSettings(0), bookKeepingStartDate: stampOf('2026-01-01') });
  books.write((draft) => {
    draft.put('setting', { deviceSettings });
    for (const row of getDefaultAccounts(1)) draft.put('account', row);
  });
  // Looked up in a list made anew, so this needs `getDefaultAccounts` to give an account the same
  // key on every call; otherwise the ledgers below would ask for accounts that the books do not
  // have.
  const account = (name: string) => getDefaultAccounts(1).find((row) => row.nameOfAccount === name)!.uniqueKeyOfAccount;
  const [cash, bank, capital, sales, customer] = [
    ...['Cash Account', 'Bank Account', 'Owner Contribution'],
    ...['Sale Account', 'Walk-In-Customer'],
  ].map(account);

  const reader = new Reader(books.path);
  // Replaced for each question and never emptied, since every answer holds on to the set it was
  // made with.
  let reads = new Set<string>();
  const read = (what: string) => void reads.add(what);
  const lists = new Lists(reader, read);
  const report = new PreparedReport(reader, read, reportNamed);
  // The books, the lists and the report share one `read`, so whatever a question looks at lands in
  // the same set. `AccountLists` is not given it.
  const shelves = { books: watched(reader, read), lists, accounts: new AccountLists(reader), report, read };
  const period = { from: '', to: '', newestFirst: false, view, wording } as const;
  // The names double as what is expected: `stays` has to list them in the order in which they
  // stand here, because the comparison goes by place.
  const asked: { [Name: string]: [QuestionName, object] } = {
    'the list of expenses': ['rows', list('expenses')],
    'the list of payments': ['rows', list('payments')],
    'the ledger of cash': ['ledger', { ...period, account: cash }],
    'the ledger of the bank': ['ledger', { ...period, account: bank }],
    'the last day': ['recordedDays', {}],
  };
  function answer([name, question]: [QuestionName, object]) {
    reads = new Set();
    return { text: JSON.stringify(questions[name](shelves, question as AskedFor<never>)), reads };
  }

  let touched: string[] = [];
  // `touched` is looked at right after a change, so this has to have run by the time the write
  // returns. A change without accounts hands on an empty list.
  books.onChange((changes, keys) => {
    touched = touchedBy(changes.keys(), keys);
    const accounts = changes.get('account')?.put.map((row) => row['uniqueKeyOfAccount'] as string) ?? [];
    reader.refresh(accounts, keys);
    lists.follow(keys, new Set(accounts));
    shelves.accounts.forget();
  });
  const save = <Kind extends keyof Savings>(kind: Kind, form: FormOf<Kind>) => {
    const { lists: make, remove } = (savings[kind] as (form: unknown, office: Office) => ReturnType<Savings[Kind]>)(
      form,
      new Office(books),
    );
    // A refused save fails here, and not later as a puzzling list of answers that stayed.
    expect(books.storeMultipleDataToDB(make, remove).status).toBe(200);
  };
  const header = { number: null, date: stampOf('2026-04-10'), notes: '' };
  const invoice = {
    ...emptyDocument('sale'),
    ...{ key: 'invoice', createDate: header.date, party: customer, goodsAccount: sales, typedAmount: 60 },
  };
  const owner = { kind: 'owner-add-money', account: capital, counterpart: cash } as const;
  // The till goes from 0 to 500, then to 300, and to 360 with the paid invoice. Deleting the
  // invoice leaves that ledger alone, as the payment itself remains. The last day is in none of
  // the four lists.
  const changes: Record<string, [() => void, stays: string[]]> = {
    'the owner puts money into the till': [
      () => save('capital', { ...header, key: 'money', ...owner, amount: 500 }),
      ['the list of expenses', 'the ledger of the bank'],
    ],
    'some of it goes to the bank': [
      () => save('transfer', { ...header, key: 'moved', from: cash, to: bank, amount: 200 }),
      ['the list of expenses', 'the list of payments'],
    ],
    'an invoice is paid at once': [
      () => save('sale', { ...invoice, paidNow: [{ account: cash, amount: 60, date: header.date, note: '' }] }),
      ['the list of expenses', 'the ledger of the bank'],
    ],
    'another device has deleted that invoice, and the money is free again': [
      () => books.write((draft) => void draft.drop('sale', 'invoice')),
      ['the list of expenses', 'the ledger of cash', 'the ledger of the bank'],
    ],
  };

  for (const [name, [change, stays]] of Object.entries(changes)) {
    const before = Object.entries(asked).map(([what, question]) => ({ what, ...answer(question) }));
    change();
    // Judged by what was read before the change. Nothing is asked of the affected answers, whose
    // text may differ or not.
    const same = before.filter((known) => !isAffected(known.reads, touched));
    expect(
      same.map(({ what }) => what),
      name,
    ).toEqual(stays);
    for (const { what, text } of same) expect(answer(asked[what]).text, `${name}: ${what}`).toBe(text);
  }
  // Both connections are closed before the folder goes, as some systems refuse to delete a file
  // that is still open.
  reader.close();
  books.close();
  rmSync(folder, { recursive: true });
});
