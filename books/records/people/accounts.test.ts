/*
 * Checks how accounts are saved, edited and merged, against offices made up of a few rows. One
 * customer with an opening balance of 100 on the credit side is built once and shared by the first
 * tests; the last one builds its own two accounts and feeds each step's lists into the office of
 * the next.
 */
import { describe, expect, test } from 'vitest';
import { accountTypeList } from '../../core/accounts/account-kinds.ts';
import { purchaseTax } from '../../core/accounts/tax-accounts.ts';
import { accountRecords, getBalanceType, type AccountForm } from './accounts.ts';
import { NumberTaker } from '../../core/settings/numbering.ts';
import { advancesOf } from '../documents/document-payments.ts';
import { openItems } from '../money/open-items.ts';
import { writeOffRecords } from '../money/payment-records.ts';
import { accountFormOf } from '../opened-forms.ts';
import { credit, debit, type Side } from '../record-types.ts';
import { mergeRecords } from './merging.ts';
import { sameName } from './names.ts';
import { listsOf, officeWith } from '../testing.ts';

const form: AccountForm = {
  accountName: ' Anna ',
  accountType: 12,
  narration: '',
  openingBalance: 100,
  balanceType: credit,
  contact: { email: 'anna@example.org' },
};
/**
 * Saved through an empty office, so it gets new keys, which the links and edits below refer to.
 */
const [anna] = listsOf(accountRecords(form, officeWith())).accountList;

test('a customer is an account with a client part', () => {
  expect(anna).toMatchObject({
    nameOfAccount: 'Anna',
    clientEntity: { orgName: 'Anna', clientType: 1, email: 'anna@example.org', openingBalanceAmount: 100 },
    accountOpeningBalance: { openingBalance: 100, crDrType: credit, uniqueKeyAccountEntity: anna.uniqueKeyOfAccount },
  });
  // Account and client part must name the same client key.
  expect(anna.uniqueKeyFKOtherTable).toBe(anna.clientEntity.uniqueKeyClient);
});

describe('an opening balance that paid for invoices', () => {
  const link = (uniqueKeyLink: string, amount: number, deviceCreateDate: number) => ({
    uniqueKeyLink,
    amount,
    deviceCreateDate,
    linkType: 1,
    uniqueKeyClientAccountEntity: anna.uniqueKeyOfAccount,
  });
  // The newer link stands first on purpose: the older one has to be served first by its date, not
  // by its place in the list. Together they use 80 of the 100.
  const office = officeWith({ account: [anna], paymentLink: [link('newer', 30, 2), link('older', 50, 1)] });

  // With 60 left, the older link keeps its 50 and the newer is cut from 30 to 10. Removing the
  // balance or changing its side leaves nothing to pay with, so both links go.
  test.each<[string, Partial<AccountForm>, number[], string[]]>([
    ['may grow', { openingBalance: 200 }, [], []],
    ['pays less when it shrinks', { openingBalance: 60 }, [10], []],
    ['pays nothing when it is removed', { openingBalance: null }, [], ['newer', 'older']],
    ['or turned into a debt', { balanceType: debit }, [], ['newer', 'older']],
  ])('%s', (_, change, cut, gone) => {
    const saving = accountRecords({ ...form, key: anna.uniqueKeyOfAccount, ...change }, office);
    // Only links whose amount changed are listed; those that stay whole don't appear.
    expect(listsOf(saving).paymentLinkList.map((row) => row.amount)).toEqual(cut);
    expect(saving.remove.paymentLinkIdList).toEqual(gone);
    // Documents name the customer by this key, so an edit must not replace it.
    expect(listsOf(saving).accountList[0].clientEntity.uniqueKeyClient).toBe(anna.clientEntity.uniqueKeyClient);
  });
});

test('new accounts are proposed to begin on the side on which their kind stands', () => {
  const onCredit = accountTypeList().filter(({ id }) => getBalanceType(id) === credit);
  expect(onCredit.map(({ title }) => title)).toEqual([
    'Sale',
    'Other Income',
    'Tax',
    'Supplier',
    'Capital Accounts',
    'Loan And Liabilities',
  ]);
  // A tax account follows the type of its tax, and the kind may also come as text.
  expect([getBalanceType(8, purchaseTax), getBalanceType('13')]).toEqual([debit, credit]);
});

test('names are the same whatever their case and spaces', () => {
  // Plain spaces are ignored, but a tab still makes a different name.
  expect([sameName('Tea House', 'teahouse'), sameName('Tea\tHouse', 'teahouse')]).toEqual([true, false]);
});

test('what one had paid ahead can still be used after the other, whose old debt was given up, takes him in', () => {
  const named = (accountName: string, balanceType: Side, openingBalance: number) =>
    listsOf(accountRecords({ ...form, accountName, balanceType, openingBalance }, officeWith())).accountList[0];
  // Anna owes 100 and Ben has paid 60 ahead.
  const account = [named('Anna', debit, 100), named('Ben', credit, 60)];
  const [kept, duplicate] = account.map((row) => row.uniqueKeyOfAccount);
  // Gives up all of Anna's 100, which links a write-off to her opening balance.
  const given = { party: kept, amount: 100, date: 0, document: '' };
  const { writeOffList: writeOff, paymentLinkList } = writeOffRecords(
    given,
    officeWith({ account } as never),
    new NumberTaker({}),
  );
  const office = officeWith({ account, writeOff, paymentLink: paymentLinkList } as never);
  // Both balances join to 100 - 60 = 40 on the debit side, too little for the 100 that was
  // settled.
  const together = accountFormOf(office.account(kept)!, office.account(duplicate));
  const { accountList, paymentLinkList: paymentLink } = listsOf(mergeRecords({ kept: together, duplicate }, office));
  const merged = officeWith({ account: accountList, writeOff, paymentLink } as never);
  expect(openItems(merged.account(kept)!, debit, merged)).toEqual([]);
  // The link is cut to 40 while the write-off stays at 100, so the 60 between them is free to
  // settle something else.
  expect(advancesOf(merged.account(kept)!, debit, merged).map(({ amount }) => amount)).toEqual([60]);
});
