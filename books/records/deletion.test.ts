/*
 * Follows deletions through one small set of books and compares the whole answer, so a record that
 * goes too many fails a case just as one that is left behind. The books are only read, which lets
 * the cases share them. The last test goes the other way: it starts from records that were made by
 * mistake and removes those that nothing needs.
 */
import { expect, test } from 'vitest';
import type { EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { deletionOf, strayDeletion } from './deletion.ts';
import { HeldBooks } from './held-books.ts';
import { officeWith } from './testing.ts';

/**
 * A payment of type 0 belongs to a party and stands by itself; any other type makes it a part of
 * the record that it names.
 */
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
/**
 * The second key is what pays, which may also be a write-off or an invoice; the third is what it
 * is set against.
 */
const link = (uniqueKeyLink: string, uniqueKeyFKPaymentEntity: string, uniqueKeyLinkWithAccountEntity: string) => ({
  uniqueKeyLink,
  uniqueKeyFKPaymentEntity,
  uniqueKeyLinkWithAccountEntity,
});

/**
 * The rent shows both reasons for a payment to stay: one also pays a bill, the other has no link
 * to the rent any more. The fuel is named by a second payment that has another party.
 */
const books: Partial<Record<EntityStore, Row[]>> = {
  expense: ['fuel', 'rent'].map((key) => ({ uniqueKeyExpensesEntity: key, uniqueKeyClientEntity: 'supplier' })),
  capitalTransaction: [{ uniqueKeyCapitalTransaction: 'loan' }, { uniqueKeyCapitalTransaction: 'asset' }],
  payment: [
    payment('of the loan', 'loan', 17),
    payment('of the customer', 'invoice', 0, 'customer'),
    payment('for the asset', 'asset', 0, 'supplier'),
    payment('for fuel', 'fuel', 0, 'supplier'),
    payment("another supplier's now", 'fuel', 0, 'other'),
    payment('for rent and a bill', 'rent', 0, 'supplier'),
    payment('taken off the rent', 'rent', 0, 'supplier'),
  ],
  paymentLink: [
    link('paid', 'of the customer', 'invoice'),
    link('written off', 'write-off', 'invoice'),
    link('set off', 'invoice', 'return'),
    link('loan paid out', 'of the loan', 'loan'),
    link('asset paid', 'for the asset', 'asset'),
    link('fuel paid', 'for fuel', 'fuel'),
    link('rent paid', 'for rent and a bill', 'rent'),
    link('bill paid', 'for rent and a bill', 'bill'),
  ],
  writeOff: [{ uniqueKeyWriteOff: 'write-off', uniqueKeyOtherFK: 'invoice' }],
  orderSaleMapping: [{ uniqueSOMappingId: 'delivered', uniqueSaleOrderId: 'order', uniqueKeySales: 'invoice' }],
  receipt: [{ uniqueKeyReceipt: 'receipt', uniqueKeyFKPayment: 'of the customer' }],
};

// Expected are the keys by list, in the order in which they are found. The invoice takes its
// write-off along, but the customer's payment, the return and the order stay and lose only what
// ties them to it. Deleting the fuel takes the payment of its own supplier and leaves the one
// whose party is other. The last column marks an expense that is deleted alone, for which its
// payments are not looked up at all.
test.each<[string, EntityStore, string, Record<string, string[]>, boolean?]>([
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
  [
    'an expense takes what its supplier was paid for it',
    'expense',
    'fuel',
    { expenseIdList: ['fuel'], paymentIdList: ['for fuel'], paymentLinkIdList: ['fuel paid'] },
  ],
  [
    'an expense leaves what pays something else, or nothing, by now',
    'expense',
    'rent',
    { expenseIdList: ['rent'], paymentLinkIdList: ['rent paid'] },
  ],
  [
    'one that is ticked in a ledger leaves that as an advance',
    'expense',
    'fuel',
    { expenseIdList: ['fuel'], paymentLinkIdList: ['fuel paid'] },
    true,
  ],
])('%s', (_, store, key, expected, isAlone) => {
  // Owners that are looked up and not found must leave no empty lists behind, since the comparison
  // is exact.
  expect(deletionOf([[store, [key], isAlone]], new HeldBooks(1, books))).toEqual(expected);
});

test('what was only made by a slip of the pen goes; what was changed or is named stays', () => {
  const made = { device_modified_on: 1 };
  const office = officeWith({
    product: ['stray', 'renamed', 'sold'].map((uniqueKeyProduct) => ({
      uniqueKeyProduct,
      device_modified_on: uniqueKeyProduct === 'renamed' ? 2 : 1,
    })),
    account: ['Fule', 'Fuel'].map((uniqueKeyOfAccount) => ({ uniqueKeyOfAccount, ...made })),
    sale: [{ uniqueKeySales: 'INV-1', saleProductList: [{ uniqueKeyFKProduct: 'sold' }] }],
    expense: [{ uniqueKeyExpensesEntity: 'EXPN-1', expenseChildList: [{ uniqueKeyExpensesAccountEntity: 'Fuel' }] }],
  });
  // All six claim to be unchanged since stamp 1. The renamed product now has stamp 2, the sold one
  // is named by a sale and Fuel by an expense, and the last has no row whose stamp could match.
  // That leaves one product and one account to remove.
  const strays = ['stray', 'renamed', 'sold', 'Fule', 'Fuel', 'gone'].map((key) => ({ key, ...made }));
  expect(strayDeletion(strays, office).remove).toEqual({ productIdList: ['stray'], accountIdList: ['Fule'] });
});
