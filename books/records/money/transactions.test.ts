import { describe, expect, test } from 'vitest';
import { newAccount, type Account } from '../../core/accounts.ts';
import { debit, type Voucher } from '../record-types.ts';
import { listsOf, officeWith } from '../testing.ts';
import {
  capitalRecords,
  incomeRecords,
  journalRecords,
  taxPaymentRecords,
  type CapitalForm,
  type PostedCapitalKind,
} from './transactions.ts';

const account = (uniqueKeyOfAccount: string, accountType: number, more: Partial<Account> = {}) =>
  newAccount({ uniqueKeyOfAccount, accountType, nameOfAccount: uniqueKeyOfAccount, orgId: 1, ...more });
const client = { clientEntity: { uniqueKeyClient: 'client' } as Account['clientEntity'] };
const books = { account: [account('main', 16), account('cash', 11), account('party', 12, client)] };

const header = { key: 'transaction', number: null, date: 0, notes: '' };
const capital = (kind: PostedCapitalKind, more: Partial<CapitalForm> = {}): CapitalForm => ({
  ...header,
  kind,
  account: 'main',
  counterpart: 'cash',
  otherAccount: 'other',
  amount: 100,
  extra: 7,
  ...more,
});
const posted = ({ ledgerDetailList }: Voucher) =>
  ledgerDetailList
    .map((line) => `${line.uniqueKeyAccount} ${line.drCrType === debit ? 'Dr' : 'Cr'} ${line.amount}`)
    .join(', ');

test.each<[PostedCapitalKind, number, string]>([
  ['owner-add-money', 15, 'main Cr 100, cash Dr 100'],
  ['owner-withdraw-money', 16, 'main Dr 100, cash Cr 100'],
  ['new-loan-liabilities', 17, 'main Cr 100, cash Dr 100'],
  ['payment-principal', 20, 'main Dr 100, cash Cr 100'],
  ['interest-paid', 19, 'main Dr 100, cash Cr 100'],
  ['paid-interest-principal', 18, 'main Dr 100, cash Cr 107, other Dr 7'],
  ['interest-accrued', 21, 'main Cr 100, other Dr 100'],
  ['new-loan-advance-given', 34, 'main Dr 100, cash Cr 100'],
  ['principal-received', 36, 'main Cr 100, cash Dr 100'],
  ['interest-received', 35, 'main Cr 100, cash Dr 100'],
  ['received-interest-principal', 37, 'main Cr 100, cash Dr 107, other Cr 7'],
  ['interest-accrued-paid', 38, 'main Dr 100, other Cr 100'],
  ['deposit', 23, 'main Dr 100, cash Cr 100'],
  ['redeem-deposit', 24, 'main Cr 100, cash Dr 100'],
  ['forfeit-deposit', 25, 'main Cr 100, other Dr 100'],
  ['purchase-fixed-asset', 7, 'main Dr 100, cash Cr 100'],
  ['sale-current-asset', 30, 'main Cr 100, cash Dr 107, other Cr 7'],
  ['depreciation', 9, 'main Cr 100, other Dr 100'],
  ['investment', 31, 'main Dr 100, cash Cr 100'],
])('%s', (kind, ledgerType, lines) => {
  const { capitalTransactionList, paymentList } = listsOf(capitalRecords(capital(kind), officeWith(books)));
  const { ledgerEntity } = capitalTransactionList[0];
  expect(ledgerEntity.ledgerType).toBe(ledgerType);
  expect(posted(ledgerEntity)).toBe(lines);
  expect(paymentList.map((payment) => payment.ledgerEntity)).toEqual(lines.includes('cash') ? [ledgerEntity] : []);
});

describe('an asset that is sold', () => {
  const sold = (extra: number, more: Partial<CapitalForm> = {}) =>
    listsOf(capitalRecords(capital('sale-fixed-asset', { amount: 5000, extra, ...more }), officeWith(books)));

  test.each([
    ['above its book value', 1200, 6200, 'main Cr 5000, cash Dr 6200, other Cr 1200'],
    ['below it', -800, 4200, 'main Cr 5000, cash Dr 4200, other Dr 800'],
  ])('%s', (_, extra, price, lines) => {
    const { capitalTransactionList, paymentList } = sold(extra);
    expect(capitalTransactionList[0]).toMatchObject({ transactionAmount: price, otherAmount: 5000 });
    expect(posted(capitalTransactionList[0].ledgerEntity)).toBe(lines);
    expect(paymentList[0].amount).toBe(price);
  });

  test('is refused without an account for the difference', () => {
    expect(() => sold(1200, { otherAccount: null })).toThrow('INVALID_LEDGER');
  });

  test('to a customer is settled like an invoice', () => {
    const paying = { paidNow: [], useAdvances: false, unlinked: [], withoutWriteOffs: false };
    const paidNow = [200, 150].map((amount) => ({ account: 'cash', amount, date: 0, note: '' }));
    const form = { counterpart: 'party', amount: 300, paying: { ...paying, paidNow } };
    const { paymentList, paymentLinkList } = sold(0, form);
    expect(paymentList).toMatchObject([{ amount: 200, uniqueKeyClient: 'client' }, { amount: 150 }]);
    expect(paymentLinkList.map((link) => [link.amount, link.transactionLinkType])).toEqual([
      [200, 15],
      [100, 15],
    ]);
  });
});

test('amounts are posted half to even', () => {
  const rows = [
    { crDrType: 1, amount: 2.675 },
    { crDrType: 1, amount: 0.125 },
    { crDrType: 2, amount: 2.8 },
  ] as const;
  const selectedAccounts = rows.map((row) => ({ ...row, uniqueKeyOfAccount: 'main' }));
  const { journalList } = listsOf(journalRecords({ ...header, selectedAccounts }, officeWith(books)));
  expect(posted(journalList[0].ledgerEntity)).toBe('main Dr 2.68, main Dr 0.12, main Cr 2.8');
});

test('a journal without rows is refused', () => {
  expect(() => listsOf(journalRecords({ ...header, selectedAccounts: [] }, officeWith(books)))).toThrow(
    'INVALID_LEDGER',
  );
});

test('a tax payment made before payments were tracked gets its link when it is edited', () => {
  const form = { ...header, formType: 'payment-sale-tax', taxAccount: 'main', account: 'cash', amount: 18 } as const;
  const untracked = listsOf(taxPaymentRecords(form, officeWith(books, { invoicePaymentTracking: 0 })));
  expect(untracked.paymentLinkList).toEqual([]);
  const [payment] = untracked.paymentList;
  const stored = officeWith({ ...books, taxTransaction: untracked.taxTransactionList, payment: [payment] });
  const edited = listsOf(taxPaymentRecords({ ...form, amount: 20 }, stored));
  expect(edited.paymentList).toMatchObject([{ uniqueKeyPayment: payment.uniqueKeyPayment, amount: 20 }]);
  expect(edited.paymentLinkList).toMatchObject([{ uniqueKeyFKPaymentEntity: payment.uniqueKeyPayment, amount: 20 }]);
});

test('income that was received in cash and is owed after all takes its payment back', () => {
  const form = { ...header, account: 'main', counterpart: 'cash', amount: 90 };
  const received = listsOf(incomeRecords(form, officeWith(books)));
  const office = officeWith({
    ...books,
    otherIncome: received.otherIncomeList,
    payment: received.paymentList,
    paymentLink: received.paymentLinkList,
  });
  const saving = incomeRecords({ ...form, counterpart: 'party' }, office);
  expect(saving.remove).toEqual({
    paymentIdList: [received.paymentList[0].uniqueKeyPayment],
    paymentLinkIdList: [received.paymentLinkList[0].uniqueKeyLink],
  });
  expect(posted(listsOf(saving).otherIncomeList[0].ledgerEntity)).toBe('party Dr 90, main Cr 90');
});
