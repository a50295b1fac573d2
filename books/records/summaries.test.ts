import { expect, test } from 'vitest';
import type { Row } from '../../protocol/rows.ts';
import { HeldBooks } from './held-books.ts';
import { summariesOf } from './summaries.ts';

const link = (uniqueKeyFKPaymentEntity: string, uniqueKeyLinkWithAccountEntity: string): Row => ({
  uniqueKeyLink: `${uniqueKeyFKPaymentEntity} ${uniqueKeyLinkWithAccountEntity}`,
  ...{ uniqueKeyFKPaymentEntity, uniqueKeyLinkWithAccountEntity },
});
const books = new HeldBooks(null, {
  sale: ['1', '2'].map((number) => ({ uniqueKeySales: `sale ${number}`, salesFormatNumber: `INV-${number}` })),
  saleReturn: [{ uniqueKeySalesReturn: 'return', salesReturnFormatNumber: 'RET-1' }],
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
    ...{ uniqueSaleOrderId: 'order', uniqueKeySales: 'sale 2' },
  })),
  receipt: [{ uniqueKeyReceipt: 'receipt', receiptNo: 'RECPT-1', uniqueKeyFKPayment: 'paid' }],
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
