import { moneyTypes } from '../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../books/core/accounts/accounts.ts';
import type { Series } from '../../../books/core/settings/numbering.ts';
import type { FormOf } from '../../../books/records/savings.ts';
import { enteredOn } from '../../../books/records/money/transactions.ts';
import { credit, debit, type Side, type Voucher } from '../../../books/records/record-types.ts';

/** A tax or an account, and how much goes there or comes from there. */
export interface TaxRow {
  account: string;
  amount: number | null;
  /** The amount came with the tax: nobody has typed it. */
  isOffered?: boolean;
}

/** One side of the voucher. */
export interface TaxSide {
  titleKey: string;
  side: Side;
  offers: (account: Account) => boolean;
  /** More of them can be entered. */
  isOpen?: true;
  /** It comes to what the other side does. */
  follows?: true;
}

interface TaxKind {
  titleKey: string;
  /** Where its number comes from. */
  series: Series;
  sides: readonly [TaxSide, TaxSide];
  formType?: FormOf<'taxPayment'>['formType'];
}

/** What was gathered of a tax is settled, also when nobody charges it any more. */
const isOnSales = ({ taxDetailEntity }: Account): boolean => taxDetailEntity?.['taxType'] === 1;
const isClaimed = ({ taxDetailEntity }: Account): boolean =>
  taxDetailEntity?.['taxType'] === 2 && !!taxDetailEntity['taxCredit'];
const isMoney = ({ accountType, enable }: Account): boolean => moneyTypes.includes(accountType) && !enable;

/** What becomes of the taxes that documents have gathered. */
export const taxKinds = {
  inputCredit: {
    titleKey: 'INPUT_CREDIT_TAX_ON_PURCHASE',
    series: 'inputCreditPurchase',
    sides: [
      { titleKey: 'INPUT_CREDIT_FROM', side: credit, offers: isClaimed, isOpen: true },
      { titleKey: 'INPUT_CREDIT_TO', side: debit, offers: isOnSales, isOpen: true },
    ],
  },
  payment: {
    titleKey: 'PAYMENT_OF_SALES_TAX',
    series: 'paymentGiven',
    formType: 'payment-sale-tax',
    sides: [
      { titleKey: 'TAX', side: debit, offers: isOnSales },
      { titleKey: 'CASH_BANK', side: credit, offers: isMoney, follows: true },
    ],
  },
  refund: {
    titleKey: 'REFUND_INPUT_CREDITS_AGAINST_TAX_ON_PUR',
    series: 'paymentReceive',
    formType: 'refund-credit-tax-on-purchase',
    sides: [
      { titleKey: 'TAX', side: credit, offers: isClaimed },
      { titleKey: 'CASH_BANK', side: debit, offers: isMoney, follows: true },
    ],
  },
} as const satisfies Record<string, TaxKind>;
export type TaxKindName = keyof typeof taxKinds;
export const taxKind = (name: TaxKindName): TaxKind => taxKinds[name];

export const emptyRow: TaxRow = { account: '', amount: null };

/** The rows of a stored voucher, side by side. */
export const rowsOf = ({ sides }: TaxKind, voucher: Voucher): TaxRow[][] =>
  sides.map(({ side }) => enteredOn(side, voucher));
