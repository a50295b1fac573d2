import { describe, expect, test } from 'vitest';
import { newAccount, type Account } from '../../core/accounts/accounts.ts';
import { stampOf } from '../../core/days/days.ts';
import { isOfOld, moneyKinds, type MoneyKind, type MoneyKindName } from '../../core/money/money-kinds.ts';
import { round2 } from '../../core/money/rounding.ts';
import type { HeldRows } from '../held-books.ts';
import { debit, type Voucher } from '../record-types.ts';
import { listsOf, officeWith } from '../testing.ts';
import { capitalFormOf, incomeFormOf, moneyEntries, moneyProblem, type MoneyForm } from './money-form.ts';
import { moneyRecords } from './money-records.ts';

const account = (uniqueKeyOfAccount: string, accountType: number, more: Partial<Account> = {}) =>
  newAccount({ uniqueKeyOfAccount, accountType, nameOfAccount: uniqueKeyOfAccount, orgId: 1, ...more });
const client = { clientEntity: { uniqueKeyClient: 'client' } as Account['clientEntity'] };
const accounts = [account('main', 16), account('bank', 7), account('party', 12, client)];
const inMarch = (day: number) => stampOf(`2026-03-${String(day).padStart(2, '0')}`);

const form = (kind: MoneyKindName, more: Partial<MoneyForm> = {}): MoneyForm => ({
  key: 'record',
  number: null,
  date: inMarch(10),
  notes: '',
  kind,
  account: 'main',
  counterpart: 'bank',
  amount: 100,
  extra: null,
  ...more,
});
/** Accounts by their keys; those of the system by their codes. */
const nameOf = (key: string) => /AC_[A-Z]+(_[A-Z]+)*/.exec(key)?.[0] ?? key;
const posted = ({ ledgerDetailList }: Voucher) =>
  ledgerDetailList
    .map((line) => `${nameOf(line.uniqueKeyAccount)} ${line.drCrType === debit ? 'Dr' : 'Cr'} ${line.amount}`)
    .join(', ');

const save = (entered: MoneyForm, books: HeldRows = { account: accounts }, settings = {}) => {
  const saving = moneyRecords(entered, officeWith(books, settings));
  const lists = listsOf(saving);
  const [record] = [...(lists['capitalTransactionList'] ?? []), ...(lists['otherIncomeList'] ?? [])];
  return { record, payments: lists['paymentList'], links: lists['paymentLinkList'], remove: saving.remove };
};
/** Its main account was worth so much on the 1st. */
const worth = (amount: number) => {
  const { record } = save(form('purchase-fixed-asset', { key: 'bought', date: inMarch(1), amount }));
  return { account: accounts, capitalTransaction: [record] };
};

/** What is posted, the payment that moves with it, and how many links that has. */
test.each<[MoneyKindName, Partial<MoneyForm>, ledgerType: number, lines: string, paid: number, number: string]>([
  ['owner-add-money', {}, 15, 'main Cr 100, bank Dr 100', 100, 'OWNADD-1'],
  ['owner-withdraw-money', {}, 16, 'main Dr 100, bank Cr 100', -100, 'OWNWDR-1'],
  ['purchase-fixed-asset', {}, 7, 'main Dr 100, bank Cr 100', -100, 'PURFA-1'],
  ['sale-fixed-asset', { extra: 120 }, 8, 'main Cr 100, bank Dr 120, AC_RFA Cr 20', 120, 'SALEFA-1'],
  ['sale-fixed-asset', { extra: 85 }, 8, 'main Cr 100, bank Dr 85, AC_RFA Dr 15', 85, 'SALEFA-1'],
  ['sale-fixed-asset', { amount: 0, extra: 50 }, 8, 'main Cr 0, bank Dr 50, AC_RFA Cr 50', 50, 'SALEFA-1'],
  ['sale-current-asset', { extra: 100 }, 30, 'main Cr 100, bank Dr 100, AC_RFA Cr 0', 100, 'SALECA-1'],
  ['purchase-current-asset', {}, 29, 'main Dr 100, bank Cr 100', -100, 'PURCA-1'],
  ['depreciation', { counterpart: null }, 9, 'main Cr 100, AC_DEP Dr 100', 0, 'DEP-1'],
  ['new-loan-liabilities', {}, 17, 'main Cr 100, bank Dr 100', 100, 'LOAN-1'],
  ['payment-principal', {}, 20, 'main Dr 100, bank Cr 100', -100, 'PAY-OUT:1'],
  ['paid-interest-principal', { extra: 7 }, 18, 'main Dr 100, bank Cr 107, AC_INT_P Dr 7', -107, 'PAY-OUT:1'],
  ['interest-paid', { account: null }, 19, 'AC_INT_P Dr 100, bank Cr 100', -100, 'PAY-OUT:1'],
  ['interest-accrued', { counterpart: null }, 21, 'main Cr 100, AC_INT_P Dr 100', 0, 'LOANINT-1'],
  ['new-loan-advance-given', {}, 34, 'main Dr 100, bank Cr 100', -100, 'LOANGVN-1'],
  ['principal-received', {}, 36, 'main Cr 100, bank Dr 100', 100, 'PAY-IN:1'],
  ['received-interest-principal', { extra: 7 }, 37, 'main Cr 100, bank Dr 107, AC_INT_RECVD Cr 7', 107, 'PAY-IN:1'],
  ['interest-received', { account: null }, 35, 'AC_INT_RECVD Cr 100, bank Dr 100', 100, 'PAY-IN:1'],
  ['interest-accrued-paid', { counterpart: null }, 38, 'main Dr 100, AC_INT_RECVD Cr 100', 0, 'LOANINT-1'],
  ['deposit', {}, 23, 'main Dr 100, bank Cr 100', -100, 'DPST-1'],
  ['redeem-deposit', {}, 24, 'main Cr 100, bank Dr 100', 100, 'DPST-1'],
  ['forfeit-deposit', { counterpart: null }, 25, 'main Cr 100, AC_WROF Dr 100', 0, 'DPST-1'],
  ['other-income', { amount: 12.125 }, 22, 'bank Dr 12.12, main Cr 12.12', 12.12, 'OTHINC-1'],
  ['investment', {}, 31, 'main Dr 100, bank Cr 100', -100, 'INVST-1'],
  ['gain-loss-investment', { counterpart: null }, 32, 'main Dr 100, AC_OTHER_INC Cr 100', 0, 'INVST-1'],
  ['gain-loss-investment', { counterpart: null, amount: -40 }, 32, 'AC_OTHER_INC Dr 40, main Cr 40', 0, 'INVST-1'],
  ['redeem-investment', {}, 33, 'main Cr 100, bank Dr 100', 100, 'INVST-1'],
  [
    'redeem-investment',
    { amount: 500, extra: 50 },
    33,
    'main Dr -450, bank Dr 500, AC_OTHER_INC Cr 50',
    500,
    'INVST-1',
  ],
  [
    'redeem-investment',
    { amount: 500, extra: -50 },
    33,
    'main Cr 550, bank Dr 500, AC_OTHER_INC Dr 50',
    500,
    'INVST-1',
  ],
  [
    'redeem-investment',
    { amount: 100.01, extra: 0.125 },
    ...([33, 'main Dr -99.89, bank Dr 100.01, AC_OTHER_INC Cr 0.12', 100.01, 'INVST-1'] as const),
  ],
])('%s %o', (kind, more, ledgerType, lines, paid, number) => {
  const entered = form(kind, more);
  const { record, payments, links } = save(entered, worth(1000));
  expect([record['ledgerEntity'].ledgerType, posted(record['ledgerEntity']), record['formatNo']]).toEqual([
    ledgerType,
    lines,
    number,
  ]);
  expect(payments.map(({ amount, crDrType }) => (crDrType === 1 ? amount : -amount))).toEqual(paid ? [paid] : []);
  expect(links).toHaveLength(payments.length);
  // It is opened again as it was entered.
  const opened = kind === 'other-income' ? incomeFormOf(record as never) : capitalFormOf(record as never);
  const { key, date, notes, account: main, counterpart, extra } = entered;
  const amount = round2(entered.amount!);
  expect(opened).toMatchObject({ key, date, notes, kind, account: main, counterpart, amount });
  expect(opened.extra).toBe(extra && round2(extra));
});

test.each<[string, MoneyForm, string]>([
  ['interest below 0', form('paid-interest-principal', { extra: -50 }), 'PLEASE_ADD_INTEREST_AMOUNT'],
  ['no interest received', form('received-interest-principal', { extra: 0 }), 'PLEASE_ADD_INTEREST_AMOUNT'],
  ['nothing', form('deposit', { amount: 0.004 }), 'PLEASE_ADD_AMOUNT'],
  ['no account', form('deposit', { account: null }), 'ADD_A_CAPITAL_ACCOUNT'],
  ['no money', form('deposit', { counterpart: null }), 'PLEASE_ADD_CASH_BANK_ACCOUNT'],
  ['an asset for nothing', form('sale-fixed-asset', { extra: null }), 'PLEASE_ADD_SELLING_PRICE'],
  ['a deposit on credit', form('deposit', { counterpart: 'party' }), 'INVALID_LEDGER'],
])('%s is refused', (_, entered, refusal) => {
  expect(() => save(entered)).toThrow(refusal);
});

const kinds = Object.entries<MoneyKind>(moneyKinds) as [MoneyKindName, MoneyKind][];

test('no other account stands in for one that is still to be made', () => {
  const office = officeWith({ account: accounts });
  const isStoodInFor = ([kind, { account }]: (typeof kinds)[number]) =>
    account && moneyEntries(form(kind, { account: null, extra: 20 }), office).every((entry) => entry.account);
  expect(kinds.filter(isStoodInFor)).toEqual([]);
});

test('nothing happens to a thing before it is bought, to a loan before it is taken', () => {
  const withoutBefore = kinds.filter(([, kind]) => !isOfOld(kind)).map(([name]) => name);
  expect(withoutBefore).toEqual([
    ...['owner-add-money', 'owner-withdraw-money', 'purchase-fixed-asset', 'new-loan-liabilities', 'interest-paid'],
    ...['other-income', 'deposit', 'purchase-current-asset', 'new-loan-advance-given', 'interest-received'],
    'investment',
  ]);
});

describe('nothing is taken off an account that it is not worth, on that day or later', () => {
  const redeemed = (key: string, amount: number, day: number, books: ReturnType<typeof worth>) => {
    const { record } = save(form('redeem-deposit', { key, amount, date: inMarch(day) }), books);
    return { ...books, capitalTransaction: [...books.capitalTransaction, record] };
  };
  const twice = redeemed('second', 300, 20, redeemed('first', 600, 10, worth(1000)));

  test.each<[string, Partial<MoneyForm>, boolean]>([
    ['all that is left', { amount: 100 }, true],
    ['a cent more', { amount: 100.01 }, false],
    ['what is only there until later', { amount: 400, date: inMarch(15) }, false],
    ['before it was paid', { amount: 1, date: inMarch(1) - 86_400_000 }, false],
    ['the first again, as it was', { key: 'first', amount: 600, notes: 'In cash' }, true],
    ['the first a day later', { key: 'first', amount: 600, date: inMarch(11) }, true],
    ['the first with all that is left', { key: 'first', amount: 700 }, true],
    ['the first with what the second took', { key: 'first', amount: 1000 }, false],
  ])('%s', (_, more, isStored) => {
    const saving = () => save(form('redeem-deposit', more), twice);
    if (isStored) expect(saving().record['transactionAmount']).toBe(more.amount);
    else expect(saving).toThrow('LESS_THAN_REMAINING_BALANCE_OF_DEPOSIT');
  });

  test('that is said before the account is made that the money goes to', () => {
    const problem = moneyProblem(form('redeem-deposit', { counterpart: null }), officeWith(twice), ['counterpart']);
    expect(problem).toBeNull();
    const more = form('redeem-deposit', { counterpart: null, amount: 100.01 });
    expect(moneyProblem(more, officeWith(twice), ['counterpart'])?.place).toBe('amount');
  });

  test.each<[MoneyKindName, Partial<MoneyForm>, boolean]>([
    ['depreciation', { counterpart: null, amount: 1234.46 }, false],
    ['depreciation', { counterpart: null, amount: 1234.45 }, true],
    ['redeem-investment', { amount: 1434.45, extra: 200 }, true],
    ['redeem-investment', { amount: 1034.46, extra: -200 }, false],
    ['gain-loss-investment', { counterpart: null, amount: -1234.46 }, false],
    ['gain-loss-investment', { counterpart: null, amount: 5000 }, true],
  ])('%s %o', (kind, more, isStored) => {
    const saving = expect(() => save(form(kind, more), worth(1234.45)));
    if (isStored) saving.not.toThrow();
    else saving.toThrow(/LESS/);
  });
});

describe('on credit', () => {
  const paidNow = [600, 700].map((amount) => ({ account: 'bank', amount, date: 0, note: '' }));
  const sold = form('sale-fixed-asset', { counterpart: 'party', amount: 1000, extra: 1000 });

  test('what is paid too much is carried forward', () => {
    const { payments, links } = save({ ...sold, paidNow });
    expect(payments.map(({ paymentNo, amount, uniqueKeyClient }) => [paymentNo, amount, uniqueKeyClient])).toEqual([
      ['PAY-IN:1', 600, 'client'],
      ['PAY-IN:2', 700, 'client'],
    ]);
    expect(links.map((link) => [link['amount'], link['transactionLinkType']])).toEqual([
      [600, 15],
      [400, 15],
    ]);
  });

  test('a lower price leaves the older links whole, and frees the rest', () => {
    const { record, payments, links } = save({
      ...sold,
      paidNow: paidNow.map((paid, place) => ({ ...paid, amount: [400, 500][place] })),
    });
    const paymentLink = links.map((link, deviceCreateDate) => ({ ...link, deviceCreateDate }));
    const books = { account: accounts, capitalTransaction: [record], payment: payments, paymentLink };
    const lowered = save({ ...sold, extra: 700 }, books);
    expect(lowered.links).toMatchObject([{ uniqueKeyLink: links[1]['uniqueKeyLink'], amount: 300 }]);
    expect(lowered.remove).toEqual({ paymentIdList: [], paymentLinkIdList: [], writeOffIdList: [] });
    // In cash after all, both payments are advances of the customer.
    const inCash = save({ ...sold, counterpart: 'bank' }, books);
    expect(inCash.remove.paymentLinkIdList).toEqual(links.map((link) => link['uniqueKeyLink']));
    expect(inCash.remove.paymentIdList).toEqual([]);
    // Or they are the same money, but for what pays something else by now.
    const withdrawn = payments.map((payment) => payment['uniqueKeyPayment']);
    const other = { ...links[1], uniqueKeyLink: 'other', uniqueKeyLinkWithAccountEntity: 'invoice' };
    const used = { ...books, paymentLink: [...paymentLink, other] };
    const same = save({ ...sold, counterpart: 'bank', withdrawn }, used);
    expect(same.remove.paymentIdList).toEqual([withdrawn[0]]);
  });

  test('what was given up of it goes when somebody else owes it, or it is paid after all', () => {
    const { record } = save(sold);
    const writeOff = [{ uniqueKeyWriteOff: 'lost', uniqueKeyOtherFK: 'record', uniqueKeyClientAccountEntity: 'party' }];
    const books = { account: [...accounts, account('other', 12, client)], capitalTransaction: [record], writeOff };
    const gone = ['party', 'other', 'bank'].map((counterpart) => save({ ...sold, counterpart }, books).remove);
    expect(gone.map(({ writeOffIdList }) => writeOffIdList)).toEqual([[], ['lost'], ['lost']]);
  });

  test('a price below what was written off is refused', () => {
    const { record } = save(sold);
    const writeOff = { uniqueKeyLink: 'off', uniqueKeyLinkWithAccountEntity: 'record', transactionLinkType: 26 };
    const link = { ...writeOff, uniqueKeyClientAccountEntity: 'party', amount: 300 };
    const books = { account: accounts, capitalTransaction: [record], paymentLink: [link] };
    expect(() => save({ ...sold, extra: 299 }, books)).toThrow('WRITTEN_OFF_MORE');
    expect(() => save({ ...sold, extra: 300 }, books)).not.toThrow();
  });

  test('income that was received in cash and is owed after all takes its payment back', () => {
    const { record, payments, links } = save(form('other-income', { amount: 90 }));
    const books = { account: accounts, otherIncome: [record], payment: payments, paymentLink: links };
    const owed = save(form('other-income', { counterpart: 'party', amount: 90 }), books);
    expect(owed.remove).toEqual({
      paymentIdList: [payments[0]['uniqueKeyPayment']],
      paymentLinkIdList: [links[0]['uniqueKeyLink']],
      writeOffIdList: [],
    });
    expect(posted(owed.record['ledgerEntity'])).toBe('party Dr 90, main Cr 90');
    expect(owed.record['ledgerEntity'].uniqueKeyLedger).toBe(record['ledgerEntity'].uniqueKeyLedger);
  });
});
