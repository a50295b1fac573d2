import { expect, test } from 'vitest';
import { newAccount, type Account } from '../core/accounts/accounts.ts';
import { counterKey, NumberTaker, transactionNoFormObj, type Series } from '../core/settings/numbering.ts';
import { lineAmounts } from './documents/amounts.ts';
import { emptyDocument } from './documents/document-form.ts';
import { documentNames } from './documents/document-kinds.ts';
import type { Saving } from './office.ts';
import { credit, debit } from './record-types.ts';
import { savings } from './savings.ts';
import { officeWith } from './testing.ts';

const account = (key: string, accountType: number) =>
  newAccount({
    accountType,
    nameOfAccount: key,
    orgId: 1,
    uniqueKeyOfAccount: key,
    clientEntity: { uniqueKeyClient: `client ${key}` } as Account['clientEntity'],
  });
const office = officeWith({
  account: [account('customer', 12), account('supplier', 13), account('till', 11), account('bank', 7)] as never,
  payment: [{ uniqueKeyPayment: 'paid', amount: 5 }],
});

const text = { key: 'line', productName: '', productCode: '', description: '', unit: '', listItemCustomField: '' };
const line = { ...text, product: 'till', discount: null, ...lineAmounts({ qty: 1, rate: 5 }, office.settings) };
const document = (name: (typeof documentNames)[number], party: string) =>
  savings[name]({ ...emptyDocument(name), party, goodsAccount: 'till', lines: [line] }, office);
const header = { key: 'record', number: null, date: 0, notes: '' };
const payment = { key: 'payment', account: 'till', amount: 5, date: 0, note: '', settles: [] };
const rows = [debit, credit].map((crDrType) => ({ crDrType, amount: 5, uniqueKeyOfAccount: 'till' }));
const taxes = [{ account: 'till', amount: 5 }];

/** Returns, and whatever else happens to money, are numbered where they are tested themselves. */
test.each<[Series, () => Saving]>([
  ['sale', () => document('sale', 'customer')],
  ['estimate', () => document('estimate', 'customer')],
  ['saleOrder', () => document('saleOrder', 'customer')],
  ['purchase', () => document('purchase', 'supplier')],
  ['purchaseOrder', () => document('purchaseOrder', 'supplier')],
  ['expense', () => document('expense', 'supplier')],
  ['paymentReceive', () => savings.payment({ ...payment, side: debit, party: 'customer' }, office)],
  ['paymentGiven', () => savings.payment({ ...payment, side: credit, party: 'supplier' }, office)],
  [
    'receipt',
    () => savings.receipt({ ...header, payment: 'paid', clientName: '', description: '', proposal: '' }, office),
  ],
  ['writeOff', () => savings.writeOff({ party: 'customer', amount: 5, date: 0 }, office)],
  ['transfer', () => savings.transfer({ ...header, from: 'till', to: 'bank', amount: 5 }, office)],
  ['journal', () => savings.journal({ ...header, selectedAccounts: rows }, office)],
  [
    'inputCreditPurchase',
    () => savings.inputCredit({ ...header, payableAccountList: taxes, receiveAccountList: taxes }, office),
  ],
])('%s gives its numbers to its own kind', (series, save) => {
  const numbers = new NumberTaker({});
  save().lists(numbers);
  const advanced = transactionNoFormObj().filter((row) => numbers.formatNameSettings[counterKey(row.series)] === 2);
  expect(advanced.map((row) => row.series)).toEqual([series]);
});
