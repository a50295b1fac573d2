import { describe, expect, test } from 'vitest';
import type { Row } from '../../../protocol/rows.ts';
import { newAccount, newOpeningBalance, type Account } from '../../core/accounts/accounts.ts';
import { stampOf } from '../../core/days/days.ts';
import {
  clientPaymentRecords,
  documentPaymentRecords,
  mappingRecords,
  type ClientPaymentForm,
} from './client-payments.ts';
import { NumberTaker } from '../../core/settings/numbering.ts';
import { advancesOf } from '../documents/document-payments.ts';
import type { HeldRows } from '../held-books.ts';
import { openItems, takenBy, takenWithMore } from './open-items.ts';
import { writeOffRecords } from './payment-records.ts';
import { credit, debit, type Side } from '../record-types.ts';
import { allSetOffRecords, setOffRecords, setOffsOf } from './set-offs.ts';
import { listsOf, officeWith } from '../testing.ts';

const party = (uniqueKeyOfAccount: string, accountType: number, side: Side, openingBalance: number): Account =>
  newAccount({
    uniqueKeyOfAccount,
    accountType,
    nameOfAccount: uniqueKeyOfAccount,
    orgId: 1,
    uniqueKeyFKOtherTable: `client ${uniqueKeyOfAccount}`,
    clientEntity: { uniqueKeyClient: `client ${uniqueKeyOfAccount}` } as Account['clientEntity'],
    accountOpeningBalance: newOpeningBalance({
      openingBalance,
      crDrType: side,
      createDate: 0,
      uniqueKeyAccountEntity: uniqueKeyOfAccount,
    }),
  });
const anna = party('anna', 12, debit, 20);
const ben = party('ben', 12, credit, 30);
const mill = party('mill', 13, debit, 0);
const till = newAccount({ uniqueKeyOfAccount: 'till', accountType: 11, nameOfAccount: 'Till', orgId: 1 });

const document = (key: string, place: number, account: Account, amount: number, more: Row): Row => ({
  uniqueKeyFKClient: account.clientEntity!.uniqueKeyClient,
  uniqueKeyFKAccount: account.uniqueKeyOfAccount,
  amount,
  createDate: stampOf(`2026-03-0${place}`),
  ledgerEntity: { uniqueKeyLedger: `voucher ${key}` },
  ...more,
});
const sale = (key: string, place: number, account: Account, amount: number) =>
  document(key, place, account, amount, { uniqueKeySales: key });

const advance = (key: string, account: Account, side: Side, amount: number): Row => ({
  uniqueKeyPayment: key,
  uniqueKeyClient: account.clientEntity!.uniqueKeyClient,
  uniqueKeyFKLedger: '',
  amount,
  crDrType: side,
  deviceCreateDate: 0,
});

const account = [anna, ben, mill, till] as unknown as Row[];
const books = (rows: HeldRows = {}) => officeWith({ account, ...rows });
const money = { account: 'till', date: 0, note: '' };
const linked = (rows: readonly Row[]) =>
  rows.map((link) => `${link['uniqueKeyLinkWithAccountEntity'] || 'opening balance'} ${link['amount']}`).join(', ');

describe('a payment', () => {
  const sales = [sale('b', 2, anna, 60), sale('a', 1, anna, 40), sale('c', 3, anna, 95)];
  const form: ClientPaymentForm = { ...money, key: 'payment', side: debit, party: 'anna', amount: 100, settles: [] };

  test('pays the oldest first, and what was wished when somebody has said so', () => {
    const items = openItems(anna, debit, books({ sale: sales }));
    const taken = (...args: [number, [string, number][] | null, string?]) =>
      [...takenBy(items, args[0], args[1] && new Map(args[1]), args[2])].map((part) => part.join(' ')).join(', ');
    expect(taken(100, null)).toBe(' 20, a 40, b 40');
    expect(taken(100, [['b', 60], ['c', 95]])).toBe('b 60, c 40'); // prettier-ignore
    expect(taken(100, [['b', 60], ['c', 95]], 'b')).toBe('c 95, b 5'); // prettier-ignore
    const more = [...takenWithMore(items, new Map([['b', 30]]), 45)].map((part) => part.join(' ')).join(', ');
    expect(more).toBe('b 60,  15');
  });

  test('that is changed keeps its links to what it still pays', () => {
    const added = listsOf(clientPaymentRecords({ ...form, settles: null }, books({ sale: sales })));
    expect(linked(added.paymentLinkList)).toBe('opening balance 20, a 40, b 40');
    expect(added.paymentLinkList[0]).toMatchObject({ linkType: 2, transactionLinkType: 0 });

    const receipt = [{ uniqueKeyReceipt: 'receipt', uniqueKeyFKPayment: 'payment', total: 100 }];
    const paymentLink = added.paymentLinkList.map((link, deviceCreateDate) => ({ ...link, deviceCreateDate }));
    const rows = { account, sale: sales, payment: added.paymentList, paymentLink, receipt };
    const office = books(rows);
    const changed = { ...form, amount: 85, settles: [{ record: 'b', amount: 60 }, { record: 'c', amount: 25 }] }; // prettier-ignore
    const saving = clientPaymentRecords(changed, office);
    const { paymentLinkList, paymentList, receiptList } = listsOf(saving);
    expect(linked(paymentLinkList)).toBe('b 60, c 25');
    expect(receiptList).toMatchObject([{ uniqueKeyReceipt: 'receipt', total: 85 }]);
    expect(paymentList[0].ledgerEntity.ledgerDetailList.map((line: Row) => line['amount'])).toEqual([85, 85]);
    const [opening, a, b] = added.paymentLinkList.map((link) => link['uniqueKeyLink']);
    expect(paymentLinkList[0]['uniqueKeyLink']).toBe(b);
    expect(saving.remove.paymentLinkIdList).toEqual([opening, a]);
    // Whoever links no payments to documents for a while finds all as it was, as far as the money reaches.
    const unlinked = clientPaymentRecords(changed, officeWith(rows, { invoicePaymentTracking: 0 }));
    expect([linked(listsOf(unlinked).paymentLinkList), unlinked.remove.paymentLinkIdList]).toEqual(['b 25', []]);
  });

  test('of which something went back pays with all of it once it was somebody else who had paid', () => {
    const payment = [advance('payment', ben, debit, 100), advance('given back', ben, credit, 50)];
    const office = books({ sale: [...sales, sale('of ben', 1, ben, 100)], payment });
    const pays = (party: string) => linked(listsOf(clientPaymentRecords({ ...form, party, settles: null }, office)).paymentLinkList); // prettier-ignore
    expect(['ben', 'anna'].map(pays)).toEqual(['of ben 80', 'opening balance 20, a 40, b 40']);
  });

  test.each<[string, Partial<ClientPaymentForm>]>([
    ['SETTLED_MEANWHILE', { settles: [{ record: 'a', amount: 40.01 }] }],
    ['SETTLED_MEANWHILE', { settles: [{ record: 'of somebody else', amount: 1 }] }],
    ['MORE_THAN_PAID', { amount: 50, settles: [{ record: 'b', amount: 50.01 }] }],
    ['PLEASE_ADD_AMOUNT', { amount: 0 }],
    ['PLEASE_ADD_CASH_BANK_ACCOUNT', { account: '' }],
  ])('is refused: %s', (reason, change) => {
    const office = books({ sale: [...sales, sale('of somebody else', 1, ben, 10)] });
    expect(() => clientPaymentRecords({ ...form, ...change }, office)).toThrow(reason);
  });
});

test('a document is paid by what was paid ahead, by new money, and the rest is given up', () => {
  const office = books({
    sale: [sale('a', 1, ben, 100)],
    payment: [advance('first', ben, debit, 50), advance('given back', ben, credit, 20)],
  });
  const advances = [
    { record: '', amount: 10 },
    { record: 'first', amount: 50 },
  ];
  const form = { party: 'ben', side: debit, record: 'a', advances, writeOff: { date: 0 } };
  const made = listsOf(documentPaymentRecords({ ...form, paid: { ...money, amount: 15 } }, office));
  expect(made.paymentLinkList.map((link) => [link['amount'], link['linkType'], link['transactionLinkType']])).toEqual([
    [10, 1, 1],
    [50, 0, 1],
    [15, 0, 1],
    [25, 0, 26],
  ]);
  expect(made.paymentList).toMatchObject([{ accountType: 1, otherUniqueKeyFK: 'a', amount: 15 }]);
  expect(made.writeOffList[0].ledgerEntity.ledgerDetailList).toMatchObject([{ amount: 25 }, { amount: 25 }]);
  const tooMuch = { ...form, paid: { ...money, amount: 40.01 } };
  expect(() => documentPaymentRecords(tooMuch, office)).toThrow('ENTER_AMOUNT_IS_GREATER_THAN_BALANCE');
});

test('with a payment is given up what it leaves of a document, and never more', () => {
  const office = books({ sale: [sale('a', 1, ben, 411.44)] });
  const form = { ...money, key: 'payment', side: debit, party: 'ben', amount: 411.4, settles: null };
  const givingUp = (amount: number) => clientPaymentRecords({ ...form, givesUp: { record: 'a', amount } }, office);
  const { paymentLinkList, writeOffList } = listsOf(givingUp(0.04));
  expect(linked(paymentLinkList)).toBe('a 411.4, a 0.04');
  expect(writeOffList).toMatchObject([{ amount: 0.04, uniqueKeyOtherFK: 'a' }]);
  expect(() => givingUp(411.44)).toThrow('SETTLED_MEANWHILE');
});

test('what an advance has paid of a document grows, and an opening balance has paid on its own day', () => {
  const rows = { sale: [sale('a', 1, ben, 100)], payment: [advance('first', ben, debit, 50)] };
  const form = { party: 'ben', side: debit, record: 'a', paid: null, writeOff: null };
  const using = (amount: number) => ({ ...form, advances: ['', 'first'].map((record) => ({ record, amount })) });
  const { paymentLinkList: made } = listsOf(documentPaymentRecords(using(20), books(rows)));
  expect(made).toMatchObject([{ amount: 20, deviceCreateDate: 0 }, { amount: 20 }]);

  const office = books({ ...rows, paymentLink: made });
  const { paymentLinkList: grown } = listsOf(documentPaymentRecords(using(10), office));
  expect(grown).toMatchObject(made.map(({ uniqueKeyLink }) => ({ uniqueKeyLink, amount: 30 })));
  expect(() => documentPaymentRecords(using(10.01), office)).toThrow('SETTLED_MEANWHILE');
});

test('nothing finds its documents any more once payments are not linked to them', () => {
  const rows = { account, sale: [sale('a', 1, anna, 60)], payment: [advance('ahead', anna, debit, 50)] };
  const office = officeWith(rows, { invoicePaymentTracking: 0 });
  const form = {
    party: 'anna',
    side: debit,
    record: 'a',
    advances: [],
    paid: { ...money, amount: 10 },
    writeOff: null,
  };
  for (const make of [
    () => mappingRecords({ side: debit, parties: ['anna'] }, office),
    () => documentPaymentRecords(form, office),
  ]) {
    expect(make).toThrow('PAYMENT_TRACKING_IS_DISABLED');
  }
});

test('an advance finds bills and expenses, the oldest first, and is used once', () => {
  const expense = { uniqueKeyExpensesEntity: 'rent', uniqueKeyClientEntity: mill.clientEntity!.uniqueKeyClient };
  const office = books({
    purchase: [document('wood', 1, mill, 60, { uniqueKeyPurchase: 'wood' })],
    expense: [document('rent', 2, mill, 80, expense)],
    payment: [advance('ahead', mill, credit, 70), advance('more', mill, credit, 30)],
  });
  const { paymentLinkList } = listsOf(mappingRecords({ side: credit, parties: ['mill'] }, office));
  expect(linked(paymentLinkList)).toBe('wood 60, rent 10, rent 30');
  expect(paymentLinkList.map((link) => link['transactionLinkType'])).toEqual([3, 7, 7]);
});

test('what was given up of nothing in particular settles documents later, and is not lost again', () => {
  const { writeOffList } = writeOffRecords({ party: 'anna', amount: 70, date: 0 }, books(), new NumberTaker({}));
  const office = books({ sale: [sale('a', 1, anna, 40), sale('b', 2, anna, 90)], writeOff: writeOffList as never });
  const { paymentLinkList } = listsOf(mappingRecords({ side: debit, parties: ['anna'] }, office));
  expect(linked(paymentLinkList)).toBe('opening balance 20, a 40, b 10');
  expect(paymentLinkList.map((link) => link['transactionLinkType'])).toEqual([26, 26, 26]);

  const form = { party: 'anna', side: debit, advances: [], paid: null, writeOff: { date: 0 } };
  const lost = ['a', 'b'].map((record) => listsOf(documentPaymentRecords({ ...form, record }, office)));
  expect(lost.map((made) => linked(made['paymentLinkList']))).toEqual(['a 40', 'b 70, b 20']);
  expect(lost.map((made) => made['writeOffList'].map(({ amount }) => amount))).toEqual([[], [20]]);
});

test('what is older than the books neither pays nor is paid: the opening balances say it', () => {
  const ahead = { ...advance('ahead', anna, debit, 50), dateOfPayment: stampOf('2026-03-01') };
  const rows = { account, sale: [sale('a', 1, anna, 60), sale('b', 2, anna, 60)], payment: [ahead] };
  const office = officeWith(rows, { bookKeepingStartDate: stampOf('2026-03-02') });
  expect(openItems(anna, debit, office).map(({ record }) => record)).toEqual(['', 'b']);
  expect(advancesOf(anna, debit, office)).toEqual([]);
});

test('a return is set against other documents than before, and never against more than it is worth', () => {
  const sales = [sale('a', 1, anna, 60), sale('b', 2, anna, 80)];
  const saleReturn = [document('r', 3, anna, 100, { uniqueKeySalesReturn: 'r' })];
  const against = (record: string, amount: number) => ({ record, amount });
  const first = listsOf(
    setOffRecords({ record: 'r', against: [against('a', 30)] }, books({ sale: sales, saleReturn })),
  );
  const office = books({ sale: sales, saleReturn, paymentLink: first.paymentLinkList });
  expect(openItems(anna, debit, office).map(({ record, open }) => [record, open])).toEqual([['', 20], ['a', 30], ['b', 80]]); // prettier-ignore

  const both = setOffRecords({ record: 'r', against: [against('a', 30), against('b', 70)] }, office);
  expect(listsOf(both).paymentLinkList).toMatchObject([
    { uniqueKeyLink: first.paymentLinkList[0].uniqueKeyLink, amount: 30 },
    { uniqueKeyFKPaymentEntity: 'b', uniqueKeyLinkWithAccountEntity: 'r', amount: 70, linkType: 5 },
  ]);
  expect(setOffRecords({ record: 'r', against: [] }, office).remove.paymentLinkIdList).toHaveLength(1);
  const whole = listsOf(
    setOffRecords({ record: 'r', against: [against('a', 60)] }, books({ sale: sales, saleReturn })),
  );
  const paidUp = books({ sale: sales, saleReturn, paymentLink: whole.paymentLinkList });
  expect(setOffsOf('r', paidUp).items.map(({ record, open }) => [record, open])).toEqual([['a', 60], ['b', 80]]); // prettier-ignore
  const tooMuch = { record: 'r', against: [against('a', 60), against('b', 40.01)] };
  expect(() => setOffRecords(tooMuch, office)).toThrow('MORE_THAN_RETURNED');
});

test('all that came back pays for what is open, the oldest for the oldest, on top of what it has paid before', () => {
  const sales = [sale('a', 1, anna, 60), sale('b', 2, anna, 80)];
  const back = (key: string, day: number, amount: number) =>
    document(key, day, anna, amount, { uniqueKeySalesReturn: key });
  const saleReturn = [back('new', 4, 50), back('old', 3, 70)];
  const before = listsOf(
    setOffRecords({ record: 'old', against: [{ record: 'a', amount: 10 }] }, books({ sale: sales, saleReturn })),
  );
  const office = books({ sale: sales, saleReturn, paymentLink: before.paymentLinkList });
  const { paymentLinkList } = listsOf(allSetOffRecords({ party: 'anna', name: 'saleReturn' }, office));
  const ends = ({ uniqueKeyLinkWithAccountEntity: from, uniqueKeyFKPaymentEntity: to, amount }: Row) =>
    `${from} ${to} ${amount}`;
  expect(paymentLinkList.map(ends)).toEqual(['old a 60', 'old b 10', 'new b 50']);
  const onlyFor = { party: 'anna', name: 'saleReturn', record: 'b' } as const;
  const latest = listsOf(allSetOffRecords(onlyFor, office)).paymentLinkList;
  expect(latest.map(ends), 'a chosen document leaves the others, and what they were paid').toEqual([
    'old b 60',
    'new b 20',
  ]);
  const paid = books({ sale: sales, saleReturn, paymentLink: paymentLinkList });
  expect(() => allSetOffRecords({ party: 'anna', name: 'saleReturn' }, paid)).toThrow('NOTHING_IS_OPEN');
});
