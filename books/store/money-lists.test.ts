import { afterAll, expect, test } from 'vitest';
import { capital } from '../core/accounts/account-types.ts';
import { newAccount, newOpeningBalance, type Account } from '../core/accounts/accounts.ts';
import { stampOf } from '../core/days/days.ts';
import { getDefaultAccounts } from '../core/accounts/default-accounts.ts';
import { defaultDeviceSettings } from '../core/settings/settings.ts';
import { freedByOpenings } from '../lists/freed-openings.ts';
import { Lists, type ListName } from '../lists/lists.ts';
import type { PaymentRow } from '../lists/payments.ts';
import { everything } from '../lists/prepared-list.ts';
import { deletionOf } from '../records/deletion.ts';
import { emptyDocument, openDocument } from '../records/documents/document-form.ts';
import { Office, type Saving } from '../records/office.ts';
import { credit, debit, opposite, type Side } from '../records/record-types.ts';
import { savings } from '../records/savings.ts';
import { booksOnDisk } from './testing.ts';

const { books, read, close } = booksOnDisk();
const reader = read();
afterAll(close);

/** Whoever has no name is of another kind of client. */
const customer = (name: string, clientType = 1) =>
  newAccount({
    accountType: 12,
    nameOfAccount: name,
    orgId: 1,
    uniqueKeyOfAccount: name,
    uniqueKeyFKOtherTable: `client ${name}`,
    clientEntity: {
      uniqueKeyClient: `client ${name}`,
      orgName: name,
      clientType,
      email: `hello@${name}.example`,
    } as Account['clientEntity'],
  });
const accounts = getDefaultAccounts(1);
const [goodsAccount, , till] = accounts.map((row) => row.uniqueKeyOfAccount);
const wording = { language: 'en', words: {}, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
const names: ListName[] = ['payments', 'receipts', 'advances', 'sales'];
const parts: Partial<Record<ListName, string>> = { payments: '1', advances: '1' };
const sliceOf = (lists: Lists, list: ListName) =>
  lists.rows({ list, query: { ...everything, part: parts[list] ?? '' }, wording, from: 0, to: 99 });
const rowsOf = (lists: Lists) => names.map((list) => sliceOf(lists, list).rows);

const keep = ({ lists, remove }: Saving) => {
  const saved = books.storeMultipleDataToDB(lists, remove);
  if (saved.status !== 200) throw saved.error;
};
const date = stampOf('2026-03-01');
const paid = (key: string, party: string, amount: number, ...settles: [string, number][]) => ({
  key,
  party,
  amount,
  date,
  side: debit,
  account: till,
  note: '',
  settles: settles.map(([record, part]) => ({ record, amount: part })),
});

test('every list of money follows what is paid, matched, given up, written and deleted', () => {
  const deviceSettings = JSON.stringify(defaultDeviceSettings(stampOf('2026-03-01')));
  books.write((draft) => draft.put('setting', { deviceSettings }));
  books.storeMultipleDataToDB({ accountList: [...accounts, customer('Asha'), customer('Ben', 11)] });
  reader.refresh(['Asha', 'Ben', till]);
  const office = () => new Office(books);
  for (const [place, party] of ['Asha', 'Asha', 'Ben'].entries()) {
    const form = {
      ...emptyDocument('sale', '2026-02-01'),
      key: `sale ${place}`,
      party,
      goodsAccount,
      typedAmount: 100,
    };
    keep(savings.sale(form, office()));
  }
  const lists = new Lists(reader);
  rowsOf(lists);
  books.onChange((changes, touched) => {
    const changed = new Set(changes.get('account')?.put.map((row) => row['uniqueKeyOfAccount'] as string));
    reader.refresh(changed);
    lists.follow(touched, changed);
  });

  const letter = { key: 'r', number: null, clientName: '', description: '', proposal: '' };
  const roads: [string, () => void, object][] = [
    ['money paid ahead', () => keep(savings.payment(paid('a', 'Asha', 130), office())), { advances: 1, payments: 1 }],
    ['another one', () => keep(savings.payment(paid('b', 'Ben', 60, ['sale 2', 50]), office())), { advances: 2 }],
    ['is matched', () => keep(savings.mapping({ side: debit, parties: ['Asha', 'Ben'] }, office())), { advances: 0 }],
    ['a receipt', () => keep(savings.receipt({ ...letter, payment: 'a' }, office())), { receipts: 1 }],
    [
      'what nobody expects',
      () => {
        // Of the whole balance first, and then of which invoice it was.
        keep(savings.writeOff({ party: 'Ben', amount: 40, date }, office()));
        const form = { party: 'Ben', side: debit, record: 'sale 2', advances: [], paid: null };
        keep(savings.documentPayment({ ...form, writeOff: { date } }, office()));
      },
      {},
    ],
    ['less was paid', () => keep(savings.payment(paid('a', 'Asha', 90, ['sale 0', 80]), office())), { advances: 1 }],
    [
      'under another number',
      () => keep(savings.payment({ ...paid('a', 'Asha', 90, ['sale 0', 80]), number: 'PAY-7' }, office())),
      {},
    ],
    [
      'a payment goes with its receipt',
      () => books.deleteMultipleDataToDB(deletionOf([['payment', ['a']]], books)),
      { payments: 1, receipts: 0, advances: 0 },
    ],
  ];
  for (const [name, go, counts] of roads) {
    const before = JSON.stringify(rowsOf(lists));
    go();
    const rows = rowsOf(lists);
    expect(rows, name).toEqual(rowsOf(new Lists(reader)));
    expect(JSON.stringify(rows), name).not.toBe(before);
    expect(Object.fromEntries(names.map((list, place) => [list, rows[place].length])), name).toMatchObject(counts);
  }

  const invoiceNow = (wanted: string) => rowsOf(lists)[3].find(({ key }) => key === wanted);
  expect(invoiceNow('sale 2'), 'The most of it was paid').toMatchObject({ status: 2, tag: 'PAID' });

  // Somebody pays it after all: whether it was given up as an invoice or of the whole balance, nothing stays lost.
  const invoice = openDocument('sale', books.row('sale', 'sale 2') as never, office());
  keep(savings.sale({ ...invoice, withoutWriteOffs: true }, office()));
  expect([books.facts.links.restOf('sale 2'), books.rows('writeOff')]).toEqual([40, []]);

  const loss = { party: 'Asha', side: debit, record: 'sale 1', advances: [], paid: null, writeOff: { date } };
  keep(savings.documentPayment(loss, office()));
  expect(invoiceNow('sale 1'), 'No money has come').toMatchObject({ status: 2, tag: 'GIVEN_UP' });

  // Somebody remembers no number, but who wrote.
  const query = { ...everything, term: 'hello@ben' };
  expect(lists.rows({ list: 'payments', query, wording, from: 0, to: 99 }).rows).toMatchObject([{ key: 'b' }]);

  // A payment from before the books is no part of them; whoever looks for its receipt still finds that.
  const { total } = sliceOf(lists, 'payments');
  keep(savings.payment({ ...paid('old', 'Asha', 10), date: stampOf('2025-12-30') }, office()));
  keep(savings.receipt({ ...letter, payment: 'old', clientName: 'Mrs Rao', payer: 'Asha' }, office()));
  expect(sliceOf(lists, 'payments')).toMatchObject({ total, found: total });
  expect(sliceOf(lists, 'receipts')).toMatchObject({ total: 1, found: 1, rows: [{ partyName: 'Mrs Rao' }] });
});

test.each([
  ['Cleo', debit],
  ['Mill', credit],
] as const)(
  'what %s was paid ahead and given back is no advance, on either side, until the money is back',
  (party, side) => {
    const isCustomer = side === debit;
    books.storeMultipleDataToDB({ accountList: [{ ...customer(party), accountType: isCustomer ? 12 : 13 }] });
    reader.refresh([party]);
    const office = () => new Office(books);
    const lists = new Lists(reader);
    const advances = () => {
      const query = { ...everything, party };
      const { rows } = lists.rows({ list: 'payments', query, wording, from: 0, to: 9 });
      return Object.fromEntries((rows as unknown as PaymentRow[]).map(({ key, advance }) => [key, advance]));
    };
    const stop = books.onChange((_, touched) => {
      reader.refresh();
      lists.follow(touched, new Set());
    });
    const [ahead, back] = [`${party} ahead`, `${party} back`];
    keep(savings.payment({ ...paid(ahead, party, 30), side }, office()));
    expect(advances()).toEqual({ [ahead]: 30 });
    keep(savings.payment({ ...paid(back, party, 20), side: opposite(side) }, office()));
    expect(advances()).toEqual({ [ahead]: 10, [back]: 0 });

    const kind = isCustomer ? 'sale' : 'purchase';
    const bill = { ...emptyDocument(kind, '2026-03-01'), key: `${party} bill`, party, goodsAccount, typedAmount: 108 };
    keep(savings[kind](bill, office()));
    const using = (amount: number) => ({ ...paid(ahead, party, 30, [bill.key, amount]), side });
    expect(() => savings.payment(using(10.01), office())).toThrow('MORE_THAN_PAID');
    keep(savings.payment(using(10), office()));
    expect([books.facts.links.restOf(bill.key), advances()]).toEqual([98, { [ahead]: 0, [back]: 0 }]);

    books.deleteMultipleDataToDB(deletionOf([['payment', [back]]], books));
    expect(advances()).toEqual({ [ahead]: 20 });
    stop();
  },
);

test('an opening balance is only told to have settled too much where money has settled it', () => {
  const began = (account: Account, amount: number, side: Side): Account => ({
    ...account,
    accountOpeningBalance: newOpeningBalance({
      uniqueKeyAccountEntity: account.uniqueKeyOfAccount,
      createDate: date,
      openingBalance: amount,
      crDrType: side,
    }),
  });
  const owner = accounts.find(({ accountType }) => accountType === capital)!;
  const purse = accounts.find(({ uniqueKeyOfAccount: key }) => key === till)!;
  const accountList = [began(customer('Dora'), 500, debit), began(purse, 300, debit), began(owner, 6465, credit)];
  books.storeMultipleDataToDB({ accountList });
  reader.refresh(accountList.map((account) => account.uniqueKeyOfAccount));
  keep(savings.payment(paid('old debt', 'Dora', 300, ['', 300]), new Office(books)));
  const freed = (...[key, amount, side]: [string, number, Side]) =>
    freedByOpenings(reader, { accounts: [{ key, amount, side }] });
  expect(freed(till, 250, debit)).toEqual([]);
  expect(freed(owner.uniqueKeyOfAccount, 6265, credit)).toEqual([]);
  expect(freed('Dora', 300, debit)).toEqual([]);
  expect(freed('Dora', 299, debit)).toEqual(['Dora']);
  expect(freed('Dora', 500, credit)).toEqual(['Dora']);
});
