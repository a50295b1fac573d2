import { expect, test } from 'vitest';
import { bank, cash } from '../../../../books/core/accounts/account-types.ts';
import { usualMoney } from '../../../../books/core/accounts/default-accounts.ts';
import { firstAccounts } from './first-accounts.ts';

const own = (accountType: number, name: string) => ({ key: name, accountType, name, openingBalance: 100 });
const moneyIn = (accounts: ReturnType<typeof firstAccounts>) =>
  accounts
    .filter(({ accountType }) => accountType === bank || accountType === cash)
    .map(({ nameOfAccount, isDefault }) => `${nameOfAccount}${isDefault ? ' first' : ''}`)
    .sort();

test.each([
  [[], ['Bank Account first', 'Cash Account first'], 'Cash Account'],
  [[own(cash, 'Till')], ['Bank Account first', 'Till first'], 'Till'],
  [[own(bank, 'City Bank'), own(bank, 'Savings')], ['Cash Account first', 'City Bank first', 'Savings'], 'City Bank'],
  [[own(bank, 'City Bank'), own(cash, 'Till')], ['City Bank first', 'Till first'], 'Till'],
])('%j gives way to nothing but its own kind, and is what money goes through', (named, expected, usual) => {
  const accounts = firstAccounts(7, 0, named, []);
  expect(moneyIn(accounts)).toEqual(expected);
  expect(accounts.find((row) => row.uniqueKeyOfAccount === usualMoney(accounts))?.nameOfAccount).toBe(usual);
});

test('an overdrawn bank account opens on the other side, to the cent', () => {
  const overdrawn = { ...own(bank, 'City Bank'), openingBalance: -250.126 };
  const account = firstAccounts(7, 0, [overdrawn], []).find(({ nameOfAccount }) => nameOfAccount === 'City Bank')!;
  expect(account.accountOpeningBalance).toMatchObject({ openingBalance: 250.13, crDrType: 2 });
});
