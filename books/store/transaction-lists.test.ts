import { afterAll, expect, test } from 'vitest';
import { newAccount } from '../core/accounts/accounts.ts';
import { stampOf } from '../core/days/days.ts';
import { getDefaultAccounts } from '../core/accounts/default-accounts.ts';
import { moneyKinds } from '../core/money/money-kinds.ts';
import { defaultDeviceSettings } from '../core/settings/settings.ts';
import { Lists, type ListName, type RowOf } from '../lists/lists.ts';
import { everything, type Query } from '../lists/prepared-list.ts';
import { Office, type Saving } from '../records/office.ts';
import { credit, debit } from '../records/record-types.ts';
import { savings } from '../records/savings.ts';
import { booksOnDisk } from './testing.ts';

const { books, read, close } = booksOnDisk();
const reader = read();
afterAll(close);

const account = (nameOfAccount: string, accountType: number) =>
  newAccount({ accountType, nameOfAccount, orgId: 1, uniqueKeyOfAccount: nameOfAccount });
const words = { MORE: 'more', LOSS: 'Loss', [moneyKinds['sale-fixed-asset'].sentenceKey]: 'A van is sold' };
const wording = { language: 'en', words, currencyFormat: 0, currencySymbol: '$', dateFormat: 0 };
const header = (key: string, day: string) => ({ key, number: null, date: stampOf(day), notes: '' });
const keep = ({ lists, remove }: Saving) =>
  expect(books.storeMultipleDataToDB(lists, remove)).toMatchObject({ status: 200 });

test('what happened to money, transfers and journals are told by their accounts', () => {
  const deviceSettings = JSON.stringify(defaultDeviceSettings(stampOf('2026-01-01')));
  books.write((draft) => draft.put('setting', { deviceSettings }));
  const accounts = [
    account('Van', 16),
    account('Till', 11),
    account('Bank', 7),
    account('Fund', 20),
    account('Paul', 13),
  ];
  books.storeMultipleDataToDB({ accountList: [...getDefaultAccounts(1), ...accounts, account('Prizes', 6)] });
  const office = () => new Office(books);
  const money = { account: 'Van', counterpart: 'Till' };
  const day = (date: number) => `2026-02-0${date}`;
  keep(savings.capital({ ...header('bought', day(1)), kind: 'purchase-fixed-asset', ...money, amount: 900 }, office()));
  keep(
    savings.capital(
      { ...header('sold', day(2)), kind: 'sale-fixed-asset', ...money, amount: 900, extra: 850 },
      office(),
    ),
  );
  keep(
    savings.capital(
      { ...header('invested', day(3)), kind: 'investment', ...money, account: 'Fund', amount: 600 },
      office(),
    ),
  );
  const redeemed = { kind: 'redeem-investment', account: 'Fund', counterpart: 'Till', amount: 500, extra: 50 } as const;
  keep(savings.capital({ ...header('redeemed', day(4)), ...redeemed }, office()));
  const income = { kind: 'other-income', account: 'Prizes', counterpart: 'Paul', amount: 7 } as const;
  keep(savings.income({ ...header('income', day(5)), ...income }, office()));
  keep(savings.transfer({ ...header('transfer', day(6)), from: 'Till', to: 'Bank', amount: 30 }, office()));
  const rows = [
    { uniqueKeyOfAccount: 'Van', amount: 10, crDrType: debit },
    { uniqueKeyOfAccount: 'Till', amount: 20, crDrType: debit },
    { uniqueKeyOfAccount: 'Fund', amount: 30, crDrType: debit },
    { uniqueKeyOfAccount: 'Bank', amount: 60, crDrType: credit },
  ];
  keep(savings.journal({ ...header('journal', day(7)), selectedAccounts: rows }, office()));

  reader.refresh(
    office()
      .rows('account')
      .map(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount),
  );
  const lists = new Lists(reader);
  const find = <Name extends ListName>(list: Name, query: Partial<Query> = {}) =>
    lists.rows({ list, query: { ...everything, ...query }, wording, from: 0, to: 99 }).rows as readonly RowOf<Name>[];
  expect(find('money').map(({ from, to, amount, isDeletable }) => [from, to, amount, isDeletable])).toEqual([
    ['Prizes', 'Paul', 7, false],
    ['Fund, Gain Loss Account', 'Till', 500, true],
    ['Till', 'Fund', 600, true],
    ['Van(900.00)', 'Till(850.00)', 850, true],
    ['Till', 'Van', 900, true],
  ]);
  const sold = find('money', { term: 'van is' });
  expect(sold.map(({ key, what }) => [key, what])).toEqual([['sold', 'A van is sold: Loss −50.00']]);
  expect(find('money', { status: moneyKinds.investment.type }).map(({ key }) => key)).toEqual(['invested']);
  expect(find('transfers')).toMatchObject([{ from: 'Till', to: 'Bank', amount: 30, number: 'TRFR-1' }]);
  expect(find('journals')).toMatchObject([
    { debited: 'Van (10.00), +2 more (50.00)', credited: 'Bank (60.00)', credits: 'Bank (60.00)' },
  ]);
});
