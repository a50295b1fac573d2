import { expect, test } from 'vitest';
import { bank, customer, expense, supplier, tax } from '../../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { defaultDeviceSettings } from '../../../../books/core/settings/settings.ts';
import { accountRecords } from '../../../../books/records/people/accounts.ts';
import { accountFormOf } from '../../../../books/records/opened-forms.ts';
import { credit, debit } from '../../../../books/records/record-types.ts';
import { listsOf, officeWith } from '../../../../books/records/testing.ts';
import { broughtBack, emptyAccountForm, nameProblem, offeredTypes, ofKind } from './account-form.ts';

const stored = (accountType: number, nameOfAccount: string, enable = 0) =>
  ({ uniqueKeyOfAccount: nameOfAccount, accountType, nameOfAccount, enable }) as Account;

const accounts = [
  stored(expense, 'Office Rent'),
  stored(customer, 'Acme'),
  stored(customer, 'Gone Ltd', 1),
  stored(supplier, 'Mill'),
  stored(customer, 'Mill ', 1),
  stored(bank, 'Old Bank', 1),
];

test.each([
  ['nobody has the name', customer, 'New', undefined, null],
  ['no name', supplier, ' ', undefined, { textKey: 'SUPPLIER_NAME_REQ' }],
  ['spaces and case do not count', expense, 'officerent', undefined, { bearer: accounts[0] }],
  ['a customer may be called like an expense', customer, 'Office Rent', undefined, null],
  ['but not like another customer', customer, ' ACME', undefined, { textKey: 'NAME_BELONGS_TO', bearer: accounts[1] }],
  ['nor like a customer', supplier, 'acme', undefined, { textKey: 'NAME_BELONGS_TO', bearer: accounts[1] }],
  ['a deleted one can come back', customer, 'gone ltd', undefined, { deleted: accounts[2] }],
  ['as what it was', supplier, 'gone ltd', undefined, { deleted: accounts[2] }],
  ['also beside a supplier of its name', customer, 'Mill', undefined, { deleted: accounts[4] }],
  ['accounts come back, too', bank, 'Old Bank', undefined, { deleted: accounts[5] }],
  ['an edited one keeps its name', customer, 'ACME', 'Acme', null],
  ['also beside another one of that name', customer, 'MILL', 'Mill ', null],
  ['two customers may be one', customer, 'Acme', 'Gone Ltd', { bearer: accounts[1], canJoin: true }],
  ['a new one is made one with nobody', customer, 'Acme', undefined, { bearer: accounts[1], canJoin: false }],
  ['and does not become a deleted one', customer, 'Gone Ltd', 'Acme', { textKey: 'NAME_BELONGS_TO_DELETED' }],
])('%s', (_, type, name, key, problem) => {
  const found = nameProblem({ ...emptyAccountForm(type, name), key }, accounts);
  if (problem) expect(found).toMatchObject(problem);
  else expect(found).toBeNull();
});

test('who comes back keeps the old details, takes the new ones, and has an opening balance to match', () => {
  const old = { ...emptyAccountForm(customer, 'Acme'), contact: { email: 'old@acme.example', number: '1' } };
  const [account] = listsOf(accountRecords({ ...old, switchedOff: true }, officeWith())).accountList as never as [
    Account,
  ];
  const entered = {
    ...emptyAccountForm(customer, 'ACME'),
    contact: { email: '', number: '2' },
    openingBalance: 50,
    balanceType: credit,
  };
  const [back] = listsOf(
    accountRecords(broughtBack(account, entered), officeWith({ account: [account as never] })),
  ).accountList;
  expect(back).toMatchObject({
    uniqueKeyOfAccount: account.uniqueKeyOfAccount,
    nameOfAccount: 'Acme',
    enable: 0,
    clientEntity: { email: 'old@acme.example', number: '2', enable: 0 },
    accountOpeningBalance: { openingBalance: 50, crDrType: credit },
  });
  expect(accountFormOf(back as never)).toMatchObject({ openingBalance: 50, balanceType: credit, switchedOff: false });
});

test('features that are switched off take their accounts along', () => {
  const { featureSetting } = defaultDeviceSettings(0);
  const without = (feature: number) =>
    featureSetting.map((row) => (row.widgetUniqueKey === feature ? { ...row, isShow: false } : row));
  expect(offeredTypes({ featureSetting })).toHaveLength(17);
  expect(offeredTypes({ featureSetting: without(109) })).toEqual([1, 3, 5, 7, 8, 9, 11, 12, 13]);
});

test('the side follows the kind until an amount stands on it', () => {
  const form = emptyAccountForm(customer);
  expect(form.balanceType).toBe(debit);
  expect(ofKind(form, { accountType: supplier }).balanceType).toBe(credit);
  expect(ofKind({ ...form, openingBalance: 5 }, { accountType: supplier }).balanceType).toBe(debit);
  const onSales = emptyAccountForm(tax);
  expect(onSales.balanceType).toBe(credit);
  expect(ofKind(onSales, { tax: { ...onSales.tax!, taxType: 2 } }).balanceType).toBe(debit);
});
