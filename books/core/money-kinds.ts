import * as accountTypes from './account-types.ts';
import type { Series } from './numbering.ts';
import { credit, debit, type Side } from './sides.ts';

/**
 * What happens to money beside buying and selling. Where money moves, the cash or bank account stands on the side of
 * the movement and the main account opposite; an `extra` (interest, or what an asset brought above its book value)
 * moves with it on the third account. Where none moves, the whole value goes from the main account to the third or back.
 */
export interface MoneyKind {
  /** The number that its records hold, and the one that their vouchers hold. */
  type: number;
  ledgerType: number;
  title: string;
  textKey: string;
  series: Series;
  /** What its main account is. Interest alone is posted on an account of the system's own. */
  account?: number;
  /** Debit receives money, credit pays it. */
  money?: Side;
  /** The main account's side when no money moves. */
  withoutMoney?: Side;
  extra?: 'interest' | 'revenue';
  /** A customer or supplier may settle it later, like an invoice. */
  onCredit?: true;
}

/** By the step in the address of their form, in the order in which lists offer them. */
export const moneyKinds = {
  'owner-add-money': {
    type: 12,
    ledgerType: 15,
    title: 'Owner adds money',
    textKey: 'OWNER_ADDS_MONEY',
    series: 'ownerAddMoney',
    account: accountTypes.capital,
    money: debit,
  },
  'owner-withdraw-money': {
    type: 13,
    ledgerType: 16,
    title: 'Owner withdraw money',
    textKey: 'OWNER_WITHDRAW_MONEY',
    series: 'ownerWithdrawMoney',
    account: accountTypes.capital,
    money: credit,
  },
  'purchase-fixed-asset': {
    type: 14,
    ledgerType: 7,
    title: 'Purchase of Fixed Asset',
    textKey: 'PURCHASE_OF_FIXED_ASSET',
    series: 'purchaseFixedAsset',
    account: accountTypes.fixedAsset,
    money: credit,
    onCredit: true,
  },
  depreciation: {
    type: 16,
    ledgerType: 9,
    title: 'Depreciation',
    textKey: 'DEPRECIATION',
    series: 'depreciation',
    account: accountTypes.fixedAsset,
    withoutMoney: credit,
  },
  'sale-fixed-asset': {
    type: 15,
    ledgerType: 8,
    title: 'Sale of Fixed Asset',
    textKey: 'SALES_OF_FIXED_ASSET',
    series: 'saleFixedAsset',
    account: accountTypes.fixedAsset,
    money: debit,
    extra: 'revenue',
    onCredit: true,
  },
  'new-loan-liabilities': {
    type: 17,
    ledgerType: 17,
    title: 'New Loan/ Liabilities',
    textKey: 'NEW_LOAN_LIABLITIES',
    series: 'loanLiability',
    account: accountTypes.loan,
    money: debit,
  },
  'interest-paid': {
    type: 19,
    ledgerType: 19,
    title: 'Interest Paid',
    textKey: 'INTEREST_PAID',
    series: 'paymentGiven',
    money: credit,
  },
  'payment-principal': {
    type: 21,
    ledgerType: 20,
    title: 'Payment of principal',
    textKey: 'PAYMENT_OF_PRINCIPAL',
    series: 'paymentGiven',
    account: accountTypes.loan,
    money: credit,
  },
  'paid-interest-principal': {
    type: 18,
    ledgerType: 18,
    title: 'Paid Interest + Principal',
    textKey: 'PIAD_INTEREST_PRINCIPAL',
    series: 'paymentGiven',
    account: accountTypes.loan,
    money: credit,
    extra: 'interest',
  },
  'interest-accrued': {
    type: 20,
    ledgerType: 21,
    title: 'Interest Accrued',
    textKey: 'INTEREST_ACCRUED',
    series: 'interestOnLoan',
    account: accountTypes.loan,
    withoutMoney: credit,
  },
  'other-income': {
    type: 22,
    ledgerType: 22,
    title: 'Other Income',
    textKey: 'OTHER_INCOME',
    series: 'otherIncome',
    account: accountTypes.otherIncome,
    money: debit,
    onCredit: true,
  },
  deposit: {
    type: 23,
    ledgerType: 23,
    title: 'Deposit',
    textKey: 'DEPOSIT',
    series: 'deposit',
    account: accountTypes.deposit,
    money: credit,
  },
  'redeem-deposit': {
    type: 24,
    ledgerType: 24,
    title: 'Redeem Deposit',
    textKey: 'REDEEM_DEPOSIT',
    series: 'deposit',
    account: accountTypes.deposit,
    money: debit,
  },
  'forfeit-deposit': {
    type: 25,
    ledgerType: 25,
    title: 'Forfeit/Write Off Deposit',
    textKey: 'FORFEIT_WRITE_OFF_DEPOSIT',
    series: 'deposit',
    account: accountTypes.deposit,
    withoutMoney: credit,
  },
  'purchase-current-asset': {
    type: 27,
    ledgerType: 29,
    title: 'Purchase of Current Asset',
    textKey: 'PURCHASE_OF_CURRENT_ASSET',
    series: 'purchaseCurrentAsset',
    account: accountTypes.currentAsset,
    money: credit,
    onCredit: true,
  },
  'sale-current-asset': {
    type: 28,
    ledgerType: 30,
    title: 'Sale of Current Asset',
    textKey: 'SALE_OF_CURRENT_ASSET',
    series: 'saleCurrentAsset',
    account: accountTypes.currentAsset,
    money: debit,
    extra: 'revenue',
    onCredit: true,
  },
  'new-loan-advance-given': {
    type: 32,
    ledgerType: 34,
    title: 'New Loan/Advance Given',
    textKey: 'NEW_LOAN_ADVANCE_GIVEN',
    series: 'loanAdvance',
    account: accountTypes.loanGiven,
    money: credit,
  },
  'received-interest-principal': {
    type: 33,
    ledgerType: 37,
    title: 'Principal + Interest Received',
    textKey: 'PRINCIPAL_INTEREST_RECEIVED',
    series: 'paymentReceive',
    account: accountTypes.loanGiven,
    money: debit,
    extra: 'interest',
  },
  'interest-received': {
    type: 34,
    ledgerType: 35,
    title: 'Interest Received',
    textKey: 'INTEREST_RECEIVED',
    series: 'paymentReceive',
    money: debit,
  },
  'principal-received': {
    type: 36,
    ledgerType: 36,
    title: 'Principal Received',
    textKey: 'PRINCIPAL_RECEIVED',
    series: 'paymentReceive',
    account: accountTypes.loanGiven,
    money: debit,
  },
  'interest-accrued-paid': {
    type: 35,
    ledgerType: 38,
    title: 'Interest Accured',
    textKey: 'INTEREST_ACCURED',
    series: 'interestOnLoan',
    account: accountTypes.loanGiven,
    withoutMoney: debit,
  },
  investment: {
    type: 29,
    ledgerType: 31,
    title: 'Investment',
    textKey: 'INVESTMENT',
    series: 'investment',
    account: accountTypes.investment,
    money: credit,
  },
  'gain-loss-investment': {
    type: 30,
    ledgerType: 32,
    title: 'Gain and Loss Investment',
    textKey: 'GAIN_AND_LOSS_INVESTMENT',
    series: 'investment',
    account: accountTypes.investment,
  },
  'redeem-investment': {
    type: 31,
    ledgerType: 33,
    title: 'Redeem Investment',
    textKey: 'REDEEM_INVESTMENT',
    series: 'investment',
    account: accountTypes.investment,
  },
} as const satisfies Record<string, MoneyKind>;

export type MoneyKindName = keyof typeof moneyKinds;

const byType = new Map(Object.entries(moneyKinds).map(([name, kind]) => [kind.type as number, name as MoneyKindName]));

/** The kind that a record's number stands for. */
export const moneyKindOf = (type: number): MoneyKindName | undefined => byType.get(type);
