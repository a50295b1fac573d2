import { describe, expect, test } from 'vitest';
import { newAccount, newOpeningBalance } from '../../core/accounts/accounts.ts';
import { getDefaultAccounts } from '../../core/accounts/default-accounts.ts';
import type { Row } from '../../../protocol/rows.ts';
import { lineAmounts, type Line, type Tax } from './amounts.ts';
import { emptyDocument, openDocument, type DocumentForm } from './document-form.ts';
import type { HeldRows } from '../held-books.ts';
import { invoiceRecords } from './invoice-records.ts';
import { keepLinks } from '../money/settlement.ts';
import { debit, type PaymentLink, type Voucher } from '../record-types.ts';
import { listsOf, officeWith } from '../testing.ts';

const builtIn = (wanted: number | string) =>
  getDefaultAccounts(1).find((row) => row.systemAccountKey === wanted || row.accountType === wanted)!
    .uniqueKeyOfAccount;
const [purchases, cash] = [builtIn(3), builtIn(11)];
const names = { [purchases]: 'Purchases', [builtIn('AC_DISC')]: 'Discount', [builtIn('AC_RNF')]: 'Round-off' };

const supplier = (name: string) => ({
  ...newAccount({ accountType: 13, nameOfAccount: name, orgId: 1, uniqueKeyOfAccount: name }),
  uniqueKeyFKOtherTable: `client ${name}`,
  clientEntity: { uniqueKeyClient: `client ${name}` },
  accountOpeningBalance: newOpeningBalance({
    uniqueKeyAccountEntity: name,
    openingBalance: 100,
    crDrType: debit,
    createDate: 0,
  }),
});
const account = [supplier('Timber'), supplier('Brass')] as unknown as Row[];
const officeAt = (books: HeldRows = {}) => officeWith({ account, ...books });

const texts = { productName: 'Oak', productCode: '', description: '', unit: '', listItemCustomField: '' };
const purchase = (more: Partial<DocumentForm>, ...lines: Line[]): DocumentForm => ({
  ...emptyDocument('purchase'),
  key: 'bill',
  party: 'Timber',
  goodsAccount: purchases,
  lines: lines.map((line, place) => ({
    ...texts,
    key: `line ${place}`,
    product: 'oak',
    discount: line.discount ?? null,
    ...lineAmounts(line, officeAt().settings),
  })),
  ...more,
});
const save = (form: DocumentForm, books?: HeldRows) => listsOf(invoiceRecords('purchase', form, officeAt(books)));

test('a bill with taxes of both kinds, discount, charge and round-off is booked to the cent', () => {
  const tax = (name: string, rate: number, inclusive: boolean): Tax => ({ account: name, rate, inclusive });
  const form = purchase(
    {
      discount: { flat: false, value: 10 },
      taxes: [tax('On the bill', 5, false)],
      charges: [{ account: 'Freight', name: 'Freight', amount: 12.5 }],
      roundOff: 0.49,
    },
    { qty: 3, rate: 33.33, taxes: [tax('Added', 18, false)] },
    { qty: 2, rate: 59, taxes: [tax('Inside', 18, true)] },
  );
  const [record] = save(form).purchaseList;
  expect(record).toMatchObject({
    amount: 236,
    productAmount: 217.99,
    roundOffEntity: { amount: 0.49, crDrType: debit },
  });
  expect(record.purchaseProductList.map((line: Row) => line.baseRate)).toEqual([33.33, 50]);
  const posted = (record.ledgerEntity as Voucher).ledgerDetailList.map(({ uniqueKeyAccount, drCrType, amount }) => [
    names[uniqueKeyAccount] ?? uniqueKeyAccount,
    drCrType === debit ? amount : -amount,
  ]);
  expect(Object.fromEntries(posted)).toEqual({
    Timber: -236,
    Discount: -23.6,
    Purchases: 199.99,
    Added: 18,
    Inside: 18,
    'On the bill': 10.62,
    Freight: 12.5,
    'Round-off': 0.49,
  });
  expect(openDocument('purchase', record, officeAt()).roundOff, 'Written again, it is rounded the same way').toBe(0.49);
});

test('what the supplier was paid ahead settles a bill first, the oldest before the others', () => {
  const paid = (key: string, amount: number, deviceCreateDate: number) => ({
    uniqueKeyPayment: key,
    uniqueKeyClient: 'client Timber',
    crDrType: 2,
    amount,
    deviceCreateDate,
  });
  const books: HeldRows = {
    payment: [paid('newer', 150, 2), paid('older', 50, 1)],
    paymentLink: [
      {
        uniqueKeyLink: 'elsewhere',
        uniqueKeyFKPaymentEntity: 'newer',
        uniqueKeyLinkWithAccountEntity: 'x',
        amount: 20,
      },
    ],
  };
  const now = (amount: number) => ({ account: cash, amount, date: 0, note: '' });
  const form = purchase({ useAdvances: true, paidNow: [now(150), now(100)] }, { qty: 1, rate: 500 });
  const { purchaseList, paymentLinkList } = save(form, books);
  expect(purchaseList[0].balance).toBe(0);
  const links = paymentLinkList.map((link) => [link.uniqueKeyFKPaymentEntity, link.linkType, link.amount]);
  expect(links.slice(2)).toEqual([
    ['', 2, 100],
    ['older', 0, 50],
    ['newer', 0, 130],
  ]);
  expect(
    links.slice(0, 2).map(([, , amount]) => amount),
    'The rest stays with the supplier',
  ).toEqual([150, 70]);
  const kept = keepLinks(paymentLinkList as unknown as PaymentLink[], 170).kept.map(({ amount }) => amount);
  expect(kept, 'What was used first stays first when the bill is lowered').toEqual([100, 50, 20]);
});

test('a bill for what was ordered tells the order how much has come', () => {
  const tax = (inclusive: boolean): Tax => ({ account: 'VAT', rate: 5, inclusive });
  const ordered = (inclusive: boolean) => {
    const line = { qty: 3, rate: 10, discount: { flat: false, value: 10 }, taxes: [tax(inclusive)] };
    const form = purchase({ order: 'order', discountOnFlag: 1 }, line);
    return save({ ...form, lines: form.lines.map((row) => ({ ...row, orderLine: 'ordered' })) });
  };
  expect([ordered(true), ordered(false)].map(({ purchaseList }) => purchaseList[0].amount)).toEqual([27, 28.35]);
  expect(ordered(true).orderPurchaseMappingList).toMatchObject([
    {
      uniquePurchaseOrderId: 'order',
      uniqueOrderLineItemId: 'ordered',
      uniqueKeyPurchase: 'bill',
      purchaseQuantity: 3,
    },
  ]);
});

describe('a bill of which two pieces were sent back', () => {
  const stored = save(purchase({}, { qty: 5, rate: 100 })).purchaseList[0];
  const sentBack = (line: string, qty: number): Row => ({
    uniqueKeyPurchaseReturn: `return ${line}`,
    uniqueFKPurchaseEntity: 'bill',
    purchaseReturnProductList: [{ uniqueKeyPurchaseReturnProduct: line, qty, rate: 100 }],
    purchaseReturnMappingList: [
      { uniqueKeyPurchase: 'bill', uniquePurchaseLineItemId: 'line 0', uniquePurchaseReturnLineItemId: line },
    ],
  });
  const books = { purchase: [stored], purchaseReturn: [sentBack('one', 1), sentBack('another', 1)] };
  const change =
    (more: Partial<DocumentForm>, ...lines: Line[]) =>
    () =>
      save(purchase(more, ...lines), books);

  test.each<[string, () => unknown]>([
    ['holds fewer than that', change({}, { qty: 1, rate: 100 })],
    ['costs less than was given back', change({}, { qty: 2, rate: 99 })],
    ['loses its line', change({ lines: [] })],
    ['becomes a mere amount', change({ typedAmount: 500 })],
    ["is another supplier's", change({ party: 'Brass' }, { qty: 5, rate: 100 })],
  ])('is refused when it %s', (_, saving) => {
    expect(saving).toThrow('SHOW_ERROR_TXT_ONE');
  });

  test('can come down to what was sent back', () => {
    expect(change({}, { qty: 2, rate: 100 })()).toMatchObject({ purchaseList: [{ amount: 200 }] });
  });
});
