/*
 * Turns typed forms into the rows that would be saved and the keys of those that would be removed,
 * and compares both with what is expected. Anna is made once in empty books; later tests hand her
 * to an office as a stored row and rely on the keys she got then. The payment that is edited is
 * likewise the answer of an earlier saving, put into a new office by hand. Proposed sides and the
 * comparison of names need no books.
 */
import { describe, expect, test } from 'vitest';
import { accountTypeList } from '../core/account-kinds.ts';
import { purchaseTax } from '../core/tax-accounts.ts';
import { accountRecords, getBalanceType, type AccountForm } from './accounts.ts';
import { clientPaymentRecords, mapAdvances, type UnusedAdvances } from './client-payments.ts';
import { credit, debit, type Payment } from './record-types.ts';
import { sameName } from './names.ts';
import { listsOf, officeWith } from './testing.ts';

const form: AccountForm = {
  accountName: ' Anna ',
  accountType: 12,
  narration: '',
  openingBalance: 100,
  balanceType: credit,
  contact: { email: 'anna@example.org' },
};
const [anna] = listsOf(accountRecords(form, officeWith())).accountList;

test('a customer is an account with a client part', () => {
  expect(anna).toMatchObject({
    nameOfAccount: 'Anna',
    clientEntity: { orgName: 'Anna', clientType: 1, email: 'anna@example.org', openingBalanceAmount: 100 },
    accountOpeningBalance: { openingBalance: 100, crDrType: credit, uniqueKeyAccountEntity: anna.uniqueKeyOfAccount },
  });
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
  // 80 of the 100 are used up. The newer link stands first, so a cut that followed the order of
  // the rows would give other amounts than one that goes by date.
  const office = officeWith({ account: [anna], paymentLink: [link('newer', 30, 2), link('older', 50, 1)] });

  // The last two columns are the amounts of links that are saved again and the keys of links that
  // go. With 60 left the older link keeps its 50 and the newer one gets 10 instead of 30. Links
  // that keep their amount are not saved again, hence the empty list when the balance grows.
  test.each<[string, Partial<AccountForm>, number[], string[]]>([
    ['may grow', { openingBalance: 200 }, [], []],
    ['pays less when it shrinks', { openingBalance: 60 }, [10], []],
    ['pays nothing when it is removed', { openingBalance: null }, [], ['newer', 'older']],
    ['or turned into a debt', { balanceType: debit }, [], ['newer', 'older']],
  ])('%s', (_, change, cut, gone) => {
    const saving = accountRecords({ ...form, key: anna.uniqueKeyOfAccount, ...change }, office);
    expect(listsOf(saving).paymentLinkList.map((row) => row.amount)).toEqual(cut);
    expect(saving.remove.paymentLinkIdList).toEqual(gone);
    // The key of the client part has to survive every edit.
    expect(listsOf(saving).accountList[0].clientEntity.uniqueKeyClient).toBe(anna.clientEntity.uniqueKeyClient);
  });
});

test('an edited payment settles what it is told to, and no more than it holds', () => {
  // Each record asks for 60, so two of them ask for more than either payment holds.
  const settles = (...records: string[]) => records.map((record) => ({ record, transactionLinkType: 1, amount: 60 }));
  const paid = { side: debit, party: anna.uniqueKeyOfAccount, account: 'cash', date: 0, note: '' };
  const added = listsOf(
    clientPaymentRecords({ ...paid, amount: 100.005, settles: settles('a', 'b') }, officeWith({ account: [anna] })),
  );
  const [payment] = added.paymentList;
  // 100.005 is rounded before it reaches the ledger, and both of its lines carry the same 100.
  expect(payment.ledgerEntity.ledgerDetailList.map((line: { amount: number }) => line.amount)).toEqual([100, 100]);
  expect(added.paymentLinkList.map((link) => link.amount)).toEqual([60, 40]);

  const office = officeWith({ account: [anna], payment: [payment], paymentLink: added.paymentLinkList });
  // Of 70, b takes 60 and c the remaining 10. The link to b is found by its record and keeps its
  // key while it grows from 40 to 60; a is no longer named, so its link is removed.
  const edited = clientPaymentRecords(
    { ...paid, key: payment.uniqueKeyPayment, amount: 70, settles: settles('b', 'c') },
    office,
  );
  expect(listsOf(edited).paymentLinkList).toMatchObject([
    { uniqueKeyLink: added.paymentLinkList[1].uniqueKeyLink, amount: 60 },
    { uniqueKeyLinkWithAccountEntity: 'c', amount: 10 },
  ]);
  expect(edited.remove).toEqual({ paymentLinkIdList: [added.paymentLinkList[0].uniqueKeyLink] });
});

test('an advance that could pay for purchases and for expenses is used once', () => {
  const advance = { payment: { uniqueKeyPayment: 'advance', uniqueKeyFKLedger: '' } as Payment, advanceAmount: 100 };
  const group = (paymentLinkType: UnusedAdvances['paymentLinkType'], key: string) => ({
    paymentLinkType,
    clientUniqueKeyAccount: 'supplier',
    documents: [{ key, balance: 80, createDate: 0, created: 0 }],
    payments: [advance],
  });
  const groups = [group('PURCHASE-PAYMENT-LINK', 'purchase'), group('EXPENSE-PAYMENT-LINK', 'expense')];
  // What a payment has paid is remembered by its key across the groups: the purchase takes 80 of
  // the 100, which leaves 20 for the expense, of which 60 stay unpaid.
  const { links, left } = mapAdvances(groups, officeWith());
  expect(links.map((link) => [link.uniqueKeyLinkWithAccountEntity, link.transactionLinkType, link.amount])).toEqual([
    ['purchase', 3, 80],
    ['expense', 7, 20],
  ]);
  expect(left).toMatchObject([{ totalInvBalAmt: 0 }, { totalInvBalAmt: 60, totalAdvPaymentAmt: 0 }]);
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
  expect([getBalanceType(8, purchaseTax), getBalanceType('13')]).toEqual([debit, credit]);
});

test('names are the same whatever their case and spaces', () => {
  // Spaces are ignored, but a tab is not.
  expect([sameName('Tea House', 'teahouse'), sameName('Tea\tHouse', 'teahouse')]).toEqual([true, false]);
});
