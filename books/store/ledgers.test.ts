import { beforeEach, expect, test, vi } from 'vitest';
import type { Row } from '../../protocol/rows.ts';
import { newAccount, newOpeningBalance, type Account } from '../core/accounts/accounts.ts';
import { addDays, stampOf, today, type Day } from '../core/days/days.ts';
import { defaultDeviceSettings } from '../core/settings/settings.ts';
import { cellText, type Wording } from '../core/tables/table.ts';
import { AccountLists, type AccountsQuestion } from '../lists/account-lists.ts';
import { accountPart, accountRows, printed, type AccountPart } from '../lists/accounts.ts';
import { ledgerKeys, ledgerRows, onPaper, voucherAnswer } from '../lists/ledger.ts';
import { joinedOpening } from '../records/people/merging.ts';
import { Office } from '../records/office.ts';
import { credit, debit, type Side } from '../records/record-types.ts';
import { savings, type FormOf, type Savings } from '../records/savings.ts';
import { seededRandom } from '../records/testing.ts';
import { Refused } from '../records/money/voucher.ts';
import type { StoredBooks } from './stored-books.ts';
import type { Reader } from './reader.ts';
import { booksOnDisk } from './testing.ts';

// No test runs into the next day.
vi.setSystemTime(new Date(2026, 3, 18, 12));

const wording: Wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
const start = '2026-04-01';
const everything = { from: 0, to: 9999 };

const account = (key: string, accountType: number, opening = 0, more: Partial<Account> = {}): Account =>
  newAccount({
    accountType,
    nameOfAccount: key,
    orgId: 1,
    uniqueKeyOfAccount: key,
    accountOpeningBalance: opening
      ? newOpeningBalance({
          uniqueKeyAccountEntity: key,
          createDate: stampOf(start),
          openingBalance: Math.abs(opening),
          crDrType: opening > 0 ? debit : credit,
        })
      : null,
    ...more,
  });

const party = (key: string, type: 12 | 13, opening = 0) => {
  const clientEntity = { uniqueKeyClient: `client of ${key}`, clientType: type - 11, orgName: key, enable: 0 };
  return account(key, type, opening, {
    uniqueKeyFKOtherTable: clientEntity.uniqueKeyClient,
    clientEntity: clientEntity as Account['clientEntity'],
  });
};

let books: StoredBooks;
let reader: Reader;
beforeEach(() => {
  const disk = booksOnDisk();
  ({ books } = disk);
  const settings = { ...defaultDeviceSettings(0), bookKeepingStartDate: stampOf(start) };
  books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify(settings) }));
  reader = disk.read();
  books.onChange((_, touched) => reader.refresh(touched));
  return disk.close;
});

function save<Kind extends keyof Savings>(kind: Kind, form: FormOf<Kind>): void {
  const { lists, remove } = (savings[kind] as (form: FormOf<Kind>, office: Office) => ReturnType<Savings[Kind]>)(
    form,
    new Office(books),
  );
  expect(books.storeMultipleDataToDB(lists, remove)).toMatchObject({ status: 200 });
}
const store = (...accounts: Account[]) => books.storeMultipleDataToDB({ accountList: accounts as unknown as Row[] });

const pay = (side: Side, amount: number, day: Day, from = 'cafe', key?: string) =>
  save('payment', {
    key,
    side,
    party: from,
    account: 'till',
    amount,
    date: stampOf(day),
    note: '',
    settles: [],
  } as never);
const journal = (key: string, day: Day, lines: [string, Side, number][]) =>
  save('journal', {
    key,
    number: null,
    date: stampOf(day),
    notes: '',
    selectedAccounts: lines.map(([uniqueKeyOfAccount, crDrType, amount]) => ({ uniqueKeyOfAccount, crDrType, amount })),
  });

const ledgerOf = (account: string, from: Day | '' = '', to: Day | '' = '', newestFirst = false, view = everything) =>
  ledgerRows(reader, { account, from, to, newestFirst, wording, view })!;
const shown = (...asked: Parameters<typeof ledgerOf>) =>
  ledgerOf(...asked).rows.map(({ what, debit, credit, balance }) =>
    [typeof what === 'string' ? what : what.say, debit, credit, balance].join(' '),
  );

test('whoever has put away capital accounts only looks at their ledgers', () => {
  store(account('till', 11), account('what the owner put in', 6));
  const settings = new Office(books).settings;
  const lockedWith = (isShow: number) => {
    const deviceSettings = JSON.stringify({ ...settings, featureSetting: [{ widgetUniqueKey: 109, isShow }] });
    books.write((draft) => draft.put('setting', { deviceSettings }));
    return ['till', 'what the owner put in'].filter((key) => ledgerOf(key).isLocked);
  };
  expect([lockedWith(0), lockedWith(1)]).toEqual([['what the owner put in'], []]);
});

test("a customer's ledger goes out without notes, and in nobody's words", () => {
  store(account('till', 11), party('cafe', 12));
  const titles = (key: string) => onPaper(ledgerOf(key).columns).map(({ titleKey }) => titleKey);
  expect(titles('cafe').slice(-4)).toEqual(['TRANSACTION_NO', 'DEBIT', 'CREDIT', 'BALANCE']);
  expect(titles('till').at(-1)).toBe('NOTE');
});

test('a ledger brings its balance along and carries it on, whatever is shown of it', () => {
  store(account('till', 11, 1000), party('cafe', 12), party('mill', 13));
  pay(credit, 40, '2026-04-05', 'mill');
  pay(debit, 15, '2026-04-05');
  // From before the books began.
  pay(debit, 99, '2026-03-31');

  const lines = ['cafe 15  1015', 'mill  40 975'];
  expect(shown('till')).toEqual(['BROUGHT_FORWARD 1000  1000', ...lines, 'CARRIED_FORWARD 1015 40 975']);
  expect(shown('till', '', '', true)).toEqual([
    'CARRIED_FORWARD 1015 40 975',
    ...lines.toReversed(),
    'BROUGHT_FORWARD 1000  1000',
  ]);
  expect(shown('till', '2026-04-06', '2026-04-30')).toEqual(['BROUGHT_FORWARD 975  975', 'CARRIED_FORWARD 975 0 975']);
  expect(shown('till', '', '', false, { from: 2, to: 3 })).toEqual(['mill  40 975']);

  const tomorrow = addDays(today(), 1);
  expect(ledgerOf('till').closedOn).toBe(today());
  expect(ledgerOf('till', '2026-04-01', '2026-04-30').closedOn, 'The month is not over yet').toBe(today());
  expect(ledgerOf('till', '2026-04-01', '2026-04-10').closedOn).toBe('2026-04-10');
  pay(debit, 1, tomorrow);
  expect(ledgerOf('till').closedOn).toBe(tomorrow);
});

test('who owes whom: an amount says so, and without one what somebody is', () => {
  store(
    party('A', 12, 250),
    party('B', 12),
    party('C', 12, -40),
    party('D', 13),
    party('E', 13, -500),
    party('F', 13, 20),
    { ...party('G, deleted', 12, 30), enable: 1 },
    { ...party('H, deleted', 12), enable: 1 },
  );
  const owed = (part: AccountPart) => accountRows(reader, { part, to: '', wording });
  expect(owed('receivable').map(({ key }) => key)).toEqual(['A', 'B', 'F', 'G, deleted']);
  expect(owed('payable').map(({ key }) => key)).toEqual(['C', 'D', 'E']);
  const taken = printed(owed('payable')[2], new Office(books).account('E'), accountPart('payable'));
  expect(taken.opening, 'What is owed to them is plain in their list').toBe(500);
});

test('a list of accounts tells a balance in the words of the ledger beside it', () => {
  const vat = { taxType: 2, taxCredit: false } as unknown as Account['taxDetailEntity'];
  store(
    party('cafe', 12, 31.5),
    party('mill', 13, -72),
    account('till', 11, -72),
    account('loan', 17, -500),
    account('lent', 21, 40),
    account('VAT', 8, -18),
    account('VAT we bear', 8, 18, { taxDetailEntity: vat }),
    account('owner', 15, -900),
  );
  const words = { CR: 'Cr', OWES_US: 'owes us #', WE_OWE: 'we owe #', WE_GET_BACK: 'we get back #' };
  const inWords = { ...wording, words };
  const column = { field: 'balance', titleKey: '', kind: 'told' } as const;
  const listed = accountRows(reader, { part: 'all', to: '', wording }).map((row) => [
    row.key,
    cellText(row, column, inWords),
  ]);
  expect(Object.fromEntries(listed)).toEqual({
    cafe: 'owes us 31.50',
    mill: 'we owe 72.00',
    till: '−72.00',
    loan: 'we owe 500.00',
    lent: 'we get back 40.00',
    VAT: 'we owe 18.00',
    'VAT we bear': '18.00',
    owner: '900.00 Cr',
  });
  for (const [key, text] of listed) {
    const { columns, rows } = ledgerOf(key);
    expect(
      cellText(
        rows.at(-1)!,
        columns.find(({ field }) => field === 'balance')!,
        inWords,
      ),
      key,
    ).toBe(text);
  }
});

test('a list of accounts names its groups, keeps the account that is open, and finds others', () => {
  store(account('till', 11, 5), account('bank', 7, -1200), account('savings', 7, 300));
  const lists = new AccountLists(reader);
  const ask = (more: Partial<AccountsQuestion> = {}) => {
    const sort = { field: 'name', ascending: true };
    const view = { from: 0, to: 99 };
    const question: AccountsQuestion = {
      part: 'money',
      to: '',
      term: '',
      chosen: 'savings',
      sort,
      view,
      wording,
      ...more,
    };
    const { rows, ...answer } = lists.answer(question);
    return { ...answer, rows: rows.map(({ key, name }) => key || (name as { say: string }).say) };
  };
  const all = { found: 5, count: 3, sum: -895, wanted: 'savings' };
  expect(ask()).toEqual({
    ...all,
    from: 0,
    chosen: 'savings',
    place: 4,
    rows: ['CASH', 'till', 'BANK', 'bank', 'savings'],
  });
  expect(ask({ view: { from: 2, to: 4 } })).toMatchObject({ ...all, from: 2, rows: ['BANK', 'bank'] });
  expect(ask({ term: '1,200' })).toMatchObject({ count: 3, chosen: 'bank', place: 1, rows: ['BANK', 'bank'] });
  expect(ask({ term: 'nobody' })).toMatchObject({ found: 0, chosen: '', rows: [] });
  expect(ask({ part: 'receivable', chosen: 'till' })).toMatchObject({ chosen: '', rows: [] });
});

test('any part of any ledger agrees with the sums of all accounts, which come to nothing', () => {
  const random = seededRandom(7);
  const pick = (count: number) => Math.floor(random() * count);
  const keys = ['till', 'bank', 'rent', 'cafe', 'mill'];
  store(
    account('till', 11, 120.5),
    account('bank', 7),
    account('rent', 9),
    party('cafe', 12),
    party('mill', 13, -120.5),
  );
  for (let place = 0; place < 150; place++) {
    const cents = (1 + pick(9999)) / 100;
    const [one, other, third] = [pick(5), pick(5), pick(5)].map((at) => keys[at]);
    // Some name an account twice, and some the same one on both sides.
    journal(`j${place}`, addDays(start, pick(40)), [
      [one, debit, cents + 1],
      [other, credit, cents],
      [third, credit, 1],
    ]);
  }
  const balances = accountRows(reader, { part: 'all', to: '', wording });
  expect(balances.reduce((sum, { balance }) => sum + Math.round(balance * 100), 0)).toBe(0);
  for (const { key, balance } of balances) {
    const whole = ledgerOf(key);
    expect(whole.closing).toBe(balance);
    expect(whole.rows.at(-2)!.balance).toBe(balance);
    const from = addDays(start, 1 + pick(20));
    const to = addDays(from, pick(20));
    const part = ledgerOf(key, from, to);
    const lines = whole.rows.filter(({ look, day }) => !look && day >= from && day <= to);
    expect(part.rows.slice(1, -1)).toEqual(lines);
    const place = pick(part.found);
    const back = ledgerOf(key, from, to, true, { from: place, to: place + 3 });
    expect(back.rows).toEqual(part.rows.toReversed().slice(place, place + 3));
  }
});

test('a voucher says where it is changed, and what keeps it', () => {
  store(account('till', 11), party('cafe', 12), account('sales', 1));
  const sale = (key: string, more: Row = {}): Row => ({
    uniqueKeySales: key,
    amount: 10,
    createDate: stampOf(start),
    ledgerEntity: {
      uniqueKeyLedger: `voucher of ${key}`,
      ledgerType: 1,
      transactionNo: key,
      createDate: stampOf(start),
      ledgerDetailList: [
        { uniqueKeyAccount: 'cafe', drCrType: 1, amount: 10 },
        { uniqueKeyAccount: 'sales', drCrType: 2, amount: 10 },
      ],
    },
    ...more,
  });
  books.storeMultipleDataToDB({
    saleList: [sale('s1'), sale('s2', { isFromPOSMode: true })],
    saleReturnList: [{ uniqueKeySalesReturn: 'r', uniqueFKSaleEntity: 's1', amount: 1, createDate: stampOf(start) }],
  });
  const question = { account: 'cafe', from: '', to: '', newestFirst: false, wording } as const;
  expect(ledgerKeys(reader, question)).toEqual(['sale s2']);
  expect(voucherAnswer(reader, { key: 'sale s1', wording })).toMatchObject({
    editor: '/sales/s1/editAccountLedger',
    refusalKey: 'NOTIFICATION_TXT_ONE',
    rows: [
      { account: 'cafe', debit: 10 },
      { account: 'sales', credit: 10 },
    ],
  });
  expect(voucherAnswer(reader, { key: 'sale s2', wording })).toMatchObject({
    editor: '/sales/pos-sale/s2/edit',
    refusalKey: null,
  });
});

test('two customers become one: nothing names the other any more, and nothing is lost', () => {
  store(account('till', 11, -70), party('cafe', 12, 100), party('cafe 2', 12, -30), account('tax', 8));
  store(account('loss', 9, 0, { systemAccountKey: 'AC_WROF' }));
  save('writeOff', { party: 'cafe', amount: 90, date: stampOf('2026-04-01'), document: '' });
  pay(debit, 25, '2026-04-02', 'cafe 2', 'payment');
  journal('both', '2026-04-03', [
    ['cafe', debit, 5],
    ['cafe 2', credit, 5],
  ]);
  const order = {
    uniqueEstimateId: 'estimate',
    uniqueFKClient: 'client of cafe 2',
    productList: [{ appliedTax: JSON.stringify([{ uniqueKeyTaxAccountEntry: 'cafe 2' }]) }],
    notes: 'For cafe 2, please',
  };
  const note = { uniqueEstimateId: 'note', notes: 'cafe 2 is a text here' };
  books.storeMultipleDataToDB({ estimateList: [order, note] });
  const sum = () =>
    (['receivable', 'payable'] as const)
      .flatMap((part) => accountRows(reader, { part, to: '', wording }))
      .reduce((all, row) => all + row.balance, 0);
  const owed = sum();

  const [kept, duplicate] = ['cafe', 'cafe 2'].map((key) => books.row('account', key) as unknown as Account);
  const form = { key: 'cafe', accountName: 'cafe', accountType: 12, narration: '', ...joinedOpening(kept, duplicate) };
  expect(form).toMatchObject({ openingBalance: 70, balanceType: debit });
  const merge = (other: string) => () => savings.mergedAccounts({ kept: form, duplicate: other }, new Office(books));
  for (const wrong of ['cafe', 'till', 'nobody']) expect(merge(wrong), wrong).toThrow(Refused);

  save('mergedAccounts', { kept: form, duplicate: 'cafe 2' });
  expect(books.row('account', 'cafe 2')).toBeUndefined();
  expect(books.holding('"cafe 2"').concat(books.holding('client of cafe 2'))).toEqual([]);
  expect(books.row('estimate', 'note')?.['syncFlag']).toBeUndefined();
  expect(books.row('estimate', 'estimate')).toMatchObject({
    notes: 'For cafe 2, please',
    productList: [{ appliedTax: '[{"uniqueKeyTaxAccountEntry":"cafe"}]' }],
    syncFlag: 2,
  });
  expect(sum()).toBe(owed);
  expect(shown('cafe')).toEqual([
    'BROUGHT_FORWARD 70  70',
    'WRITE_OFF  90 -20',
    'PAYMENT_RECEIVE  25 -45',
    'JOURNAL 5  -40',
    'JOURNAL  5 -45',
    'CARRIED_FORWARD 75 120 -45',
  ]);
});

test('an account goes only when nothing names it', () => {
  store(account('till', 11), party('cafe', 12), party('mill', 13), account('rent', 9), account('tax', 8));
  store(party('school', 12), party('club', 12, 500));
  pay(debit, 25, '2026-04-02');
  books.storeMultipleDataToDB({
    estimateList: [
      { uniqueEstimateId: 'e', uniqueFKClient: 'client of school', taxList: [{ uniqueFKTaxAccountEntry: 'tax' }] },
    ],
  });
  const deleting = (key: string) => () => savings.noAccount({ key }, new Office(books));
  for (const key of ['till', 'cafe', 'tax', 'school']) {
    expect(deleting(key), key).toThrow('ACCOUNT_HAVE_TRANSACTION_CANT_BE_DELETED');
  }
  expect(deleting('club')).toThrow('OPENING_BALANCE_KEEPS_ACCOUNT');
  save('noAccount', { key: 'rent' });
  expect(books.row('account', 'rent')).toBeUndefined();
  save('noAccount', { key: 'mill' });
  expect(books.row('account', 'mill')).toMatchObject({ enable: 1, clientEntity: { enable: 1 } });
});
