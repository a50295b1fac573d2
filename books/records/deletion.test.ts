import { expect, test } from 'vitest';
import type { EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { deletionOf } from './deletion.ts';
import { HeldBooks } from './held-books.ts';

const payment = (
  uniqueKeyPayment: string,
  otherUniqueKeyFK: string,
  transactionType: number,
  uniqueKeyClient = '',
) => ({
  uniqueKeyPayment,
  otherUniqueKeyFK,
  transactionType,
  uniqueKeyClient,
});
const link = (uniqueKeyLink: string, uniqueKeyFKPaymentEntity: string, uniqueKeyLinkWithAccountEntity: string) => ({
  uniqueKeyLink,
  uniqueKeyFKPaymentEntity,
  uniqueKeyLinkWithAccountEntity,
});

const books: Partial<Record<EntityStore, Row[]>> = {
  capitalTransaction: [{ uniqueKeyCapitalTransaction: 'loan' }, { uniqueKeyCapitalTransaction: 'asset' }],
  payment: [
    payment('of the loan', 'loan', 17),
    payment('of the customer', 'invoice', 0, 'customer'),
    payment('for the asset', 'asset', 0, 'supplier'),
  ],
  paymentLink: [
    link('paid', 'of the customer', 'invoice'),
    link('written off', 'write-off', 'invoice'),
    link('set off', 'invoice', 'return'),
    link('loan paid out', 'of the loan', 'loan'),
    link('asset paid', 'for the asset', 'asset'),
  ],
  writeOff: [{ uniqueKeyWriteOff: 'write-off', uniqueKeyOtherFK: 'invoice' }],
  orderSaleMapping: [{ uniqueSOMappingId: 'delivered', uniqueSaleOrderId: 'order', uniqueKeySales: 'invoice' }],
  receipt: [{ uniqueKeyReceipt: 'receipt', uniqueKeyFKPayment: 'of the customer' }],
};

test.each<[string, EntityStore, string, Record<string, string[]>]>([
  [
    'an invoice gives everything back: payments, returns and orders are free again',
    'sale',
    'invoice',
    {
      saleIdList: ['invoice'],
      paymentLinkIdList: ['paid', 'written off', 'set off'],
      writeOffIdList: ['write-off'],
      orderSaleMappingIdList: ['delivered'],
    },
  ],
  [
    'a return frees the invoice',
    'saleReturn',
    'return',
    { saleReturnIdList: ['return'], paymentLinkIdList: ['set off'] },
  ],
  [
    'a payment takes its receipt',
    'payment',
    'of the customer',
    { paymentIdList: ['of the customer'], paymentLinkIdList: ['paid'], receiptIdList: ['receipt'] },
  ],
  [
    'a payment that is part of a loan takes the loan',
    'payment',
    'of the loan',
    { paymentIdList: ['of the loan'], paymentLinkIdList: ['loan paid out'], capitalTransactionIdList: ['loan'] },
  ],
  [
    "an asset leaves the supplier's payment as an advance",
    'capitalTransaction',
    'asset',
    { capitalTransactionIdList: ['asset'], paymentLinkIdList: ['asset paid'] },
  ],
])('%s', (_, store, key, expected) => {
  expect(deletionOf([[store, [key]]], new HeldBooks(1, books))).toEqual(expected);
});
