import { expect, test } from 'vitest';
import type { Row } from '../../protocol/rows.ts';
import { HeldBooks } from './held-books.ts';
import { summariesOf } from './summaries.ts';

const link = (uniqueKeyFKPaymentEntity: string, uniqueKeyLinkWithAccountEntity: string): Row => ({
  uniqueKeyLink: `${uniqueKeyFKPaymentEntity} ${uniqueKeyLinkWithAccountEntity}`,
  uniqueKeyFKPaymentEntity,
  uniqueKeyLinkWithAccountEntity,
});
const books = new HeldBooks(null, {
  sale: ['1', '2'].map((number) => ({
    uniqueKeySales: `sale ${number}`,
    salesFormatNumber: `INV-${number}`,
    amount: 100,
  })),
  saleReturn: [{ uniqueKeySalesReturn: 'return', salesReturnFormatNumber: 'RET-1', amount: 185 }],
  expense: [{ uniqueKeyExpensesEntity: 'rent', expenseFormatNo: 'EXPN-1' }],
  payment: [
    { uniqueKeyPayment: 'paid', paymentNo: 'PAY-IN:1', transactionType: 0 },
    { uniqueKeyPayment: 'of the rent', paymentNo: 'PAY-OUT:1', transactionType: 7, otherUniqueKeyFK: 'rent' },
  ],
  paymentLink: [
    ...[link('paid', 'sale 1'), link('paid', ''), link('sale 2', 'return')],
    ...[link('of the rent', 'rent'), link('', 'sale 2')],
  ],
  estimate: [{ uniqueEstimateId: 'offer', estimateNumber: 'EST-1', uniqueFKSales: 'sale 2' }],
  saleOrder: [{ uniqueSaleOrderId: 'order', saleOrderNumber: 'SALEORD-1' }],
  orderSaleMapping: ['a', 'b'].map((uniqueSOMappingId) => ({
    uniqueSOMappingId,
    uniqueSaleOrderId: 'order',
    uniqueKeySales: 'sale 2',
  })),
  receipt: [{ uniqueKeyReceipt: 'receipt', receiptNo: 'RECPT-1', uniqueKeyFKPayment: 'paid' }],
});

test('the question names what was paid for them, what becomes of it, and what was given up', () => {
  const account = ['AC_WLK_SPL', null].map((systemAccountKey, place) => ({
    uniqueKeyOfAccount: `supplier ${place}`,
    systemAccountKey,
    accountType: 13,
    clientEntity: { uniqueKeyClient: `client ${place}` },
  }));
  const payment = (number: string, owner: string, place: number): Row => ({
    uniqueKeyPayment: number,
    paymentNo: number,
    otherUniqueKeyFK: owner,
    amount: 150,
    crDrType: 2,
    uniqueKeyClient: `client ${place}`,
    ledgerEntity: { uniqueKeyLedger: number, ledgerDetailList: [{ uniqueKeyAccount: `supplier ${place}` }] },
  });
  const rows = {
    account,
    expense: [{ uniqueKeyExpensesEntity: 'rent', expenseFormatNo: 'EXPN-1', uniqueKeyClientEntity: 'client 1' }],
    purchase: ['a', 'b'].map((key) => ({ uniqueKeyPurchase: key, purchaseNo: `PRCS-${key}` })),
    payment: [payment('1', 'rent', 1), payment('2', 'rent', 1), payment('3', 'b', 0)],
    paymentLink: [link('1', 'rent'), link('2', 'rent'), link('2', 'a'), link('3', 'b')].map((row) => ({
      ...row,
      amount: 50,
    })),
    writeOff: [{ uniqueKeyWriteOff: 'lost', transactionNo: 'WRTOF-1', uniqueKeyOtherFK: 'b', amount: 7 }],
  };
  const going = summariesOf([['expense', ['rent']], ['purchase', ['b']]], new HeldBooks(null, rows)); // prettier-ignore
  expect(going.flatMap(({ paid }) => paid)).toMatchObject([
    { name: '1', amount: 150, becomes: 'gone', others: [] },
    { name: '2', amount: 150, becomes: 'stays', others: [{ name: 'PRCS-a', amount: 50 }], ahead: 100 },
    { name: '3', amount: 150, becomes: 'nobodys' },
  ]);
  expect(going.flatMap(({ givenUp }) => givenUp)).toEqual([{ name: 'WRTOF-1', amount: 7 }]);
});

test.each([
  ['a payment', [['payment', ['paid']]], ['INV-1', ''], ['RECPT-1']],
  ['a payment together with what it has paid', [['payment', ['paid']], ['sale', ['sale 1']]], [''], ['RECPT-1']], // prettier-ignore
  ['an invoice', [['sale', ['sale 2']]], ['RET-1', 'EST-1', 'SALEORD-1'], []],
  ['an order', [['saleOrder', ['order']]], [], []],
  ['a return', [['saleReturn', ['return']]], ['INV-2'], []],
  ['a payment that takes its expense along', [['payment', ['of the rent']]], [], []],
] as const)('without %s these are open again, and these receipts are gone', (_, records, opens, receipts) => {
  const going = summariesOf(records, books);
  expect(going.flatMap((row) => row.opens)).toEqual(opens);
  expect(going.flatMap((row) => row.receipts)).toEqual(receipts);
});

test('a return is taken off what goes together with it', () => {
  const going = summariesOf(
    [
      ['sale', ['sale 1', 'sale 2']],
      ['saleReturn', ['return']],
    ],
    books,
  );
  expect(going.map(({ amount }) => amount)).toEqual([100, 100, -185]);
});
