import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setImmediate as breathe } from 'node:timers/promises';
import type { Account } from '../books/core/accounts/accounts.ts';
import { dayNumber, stampOf, today } from '../books/core/days/days.ts';
import { usualFilter } from '../books/core/tables/list-filter.ts';
import { Lists } from '../books/lists/lists.ts';
import { everything } from '../books/lists/prepared-list.ts';
import { accountFormOf } from '../books/records/opened-forms.ts';
import { PreparedReport } from '../books/reports/prepared-report.ts';
import { reportNamed, reports } from '../books/reports/reports.ts';
import { booksServices } from '../books/services.ts';
import type { Session } from '../books/session.ts';
import { StoredBooks } from '../books/store/stored-books.ts';
import { Reader } from '../books/store/reader.ts';
import type { Device } from './device.ts';
import { regular } from './business.ts';
import { median, ms, percentile, report, timed } from './timing.ts';

export async function measureBooks(device: Device): Promise<void> {
  const { facts } = new Reader(device.path);
  const [from, to] = ['2019-04-01', '2020-03-31'].map((day) => dayNumber(stampOf(day)));
  const middleOf = async (work: () => unknown) => {
    const times: number[] = [];
    for (let round = 0; round < 5; round++) times.push(await timed(work));
    return median(times);
  };
  const most = 0.003 * device.invoices;
  await device.report('all balances', await middleOf(() => facts.sums.all()), most);
  await device.report('the sums of a year', await middleOf(() => facts.sums.all(from, to)), most);
  await measureLists(device);
  await measureReports(device);
  await measureSaves(device);
  await measureAccounts(device);
}

const wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };

/** The longest list, when it has to be made anew and when most of it stays. */
async function measureLists(device: Device): Promise<void> {
  const reader = new Reader(device.path);
  const lists = new Lists(reader);
  const asked = { list: 'sales', query: everything, wording, from: 0, to: 40 } as const;
  await device.report('the first rows of the longest list', await timed(() => lists.newestRows(asked)), 60);
  lists.rows(asked);
  const customer = new Set([`party-${regular}`]);
  const again = async (change: () => void) => {
    lists.rows(asked);
    change();
    reader.refresh();
    return timed(() => lists.rows(asked));
  };
  const most = device.invoices / 100;
  await device.report(
    '... after its busiest customer was renamed',
    await timed(() => lists.follow(customer, customer)),
    most,
  );
  await device.report('... after a change of settings', await again(() => lists.followSettings()), 10);
  const whole = { report: 'detailed-sales-report', filter: usualFilter(), wording };
  const prepared = new PreparedReport(reader, () => undefined, reportNamed);
  await device.report('a workbook of every line sold', await timed(() => prepared.part(whole)), device.invoices / 10);
  reader.close();
}

/** How long a save waits while an account goes, and while a customer with thousands of records becomes another one. */
async function measureAccounts(device: Device): Promise<void> {
  // What has become one would be sent to the server while the screens are measured.
  const copy = join(device.program.folder, 'merged.db');
  copyFileSync(device.path, copy);
  const books = new StoredBooks(copy, device.orgId);
  const session = { books, tell: () => undefined, device: { uuid: '' }, explain: String } as unknown as Session;
  const { save } = booksServices(session, { geolocationUrl: '' });
  const row = (key: string) => books.row('account', key) as unknown as Account;
  const unused = { ...row('party-0'), uniqueKeyOfAccount: 'unused', accountType: 5, clientEntity: null };
  books.storeMultipleDataToDB({ accountList: [{ ...unused, uniqueKeyFKOtherTable: '' }] as never });
  const deleted = await timed(() => save({ id: 'delete', kind: 'noAccount', form: { key: 'unused' } }));
  await device.report('deleting an account', deleted, 30);
  const duplicate = `party-${regular}`;
  const kept = accountFormOf(row('party-2'), row(duplicate));
  const merged = save({ id: 'merge', kind: 'mergedAccounts', form: { kept, duplicate } });
  const waits: number[] = [];
  let isDone = false;
  void Promise.resolve(merged).then(() => (isDone = true));
  while (!isDone) waits.push(await timed(() => breathe()));
  await device.report('a save while two customers become one', percentile(99, waits), 100);
  books.close();
}

/** The first opening of each report, with everything in it closed; of all time, or of the month that a day book shows. */
async function measureReports(device: Device): Promise<void> {
  const month = { from: '2020-03-01', to: '2020-03-31', stepDuration: 5 };
  for (const name of Object.keys(reports)) {
    const { titleKey, filters } = reportNamed(name);
    const filter = { ...usualFilter(), moneyAccounts: ['account-bank'], ...(filters.groupDurationOptions && month) };
    const times: number[] = [];
    for (let round = 0; round < 5; round++) {
      const reader = new Reader(device.path);
      const prepared = new PreparedReport(reader, () => undefined, reportNamed);
      times.push(await timed(() => prepared.part({ report: name, filter, wording, view: { from: 0, to: 40 } })));
      reader.close();
    }
    const most = Math.max(150, 0.0025 * device.invoices);
    await device.report(`the report ${titleKey.toLowerCase().replaceAll('_', ' ')}`, median(times), most);
  }
}

/** An invoice with its payment, beside a bare transaction that writes the same three records. */
async function measureSaves({ path, orgId, program }: Device): Promise<void> {
  const books = new StoredBooks(path, orgId);
  const bare = new DatabaseSync(join(program.folder, 'bare.db'));
  bare.exec('PRAGMA page_size = 8192; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL');
  bare.exec('CREATE TABLE record (text TEXT)');
  const insert = bare.prepare('INSERT INTO record VALUES (?)');
  const first = [books.row('sale', 'Sale-2'), books.row('payment', 'Payment-2'), books.row('paymentLink', 'Link-2')];
  // Written today, as nearly all are.
  const known = JSON.stringify(first).replaceAll(String(first[0]!['createDate']), String(stampOf(today())));
  const [bareTimes, times]: number[][] = [[], []];
  for (let round = 0; round < 400; round++) {
    const [sale, payment, link] = JSON.parse(known.replaceAll(/(Sale|Payment|Link)-2\b/g, `$1-again-${round}`));
    const saving = await timed(() => {
      bare.exec('BEGIN IMMEDIATE');
      for (const row of [sale, payment, link]) insert.run(JSON.stringify(row));
      bare.exec('COMMIT');
    });
    bareTimes.push(saving);
    times.push(
      await timed(() =>
        books.storeMultipleDataToDB((numbers) => ({
          saleList: [{ ...sale, salesFormatNumber: numbers.take('sale') }],
          paymentList: [{ ...payment, paymentNo: numbers.take('paymentReceive') }],
          paymentLinkList: [link],
        })),
      ),
    );
  }
  bare.close();
  books.close();
  const usual = median(bareTimes);
  report('saving an invoice', median(times), 5 * usual, { note: `a bare transaction takes ${ms(usual)}` });
}
