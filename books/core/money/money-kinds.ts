import * as accountTypes from '../accounts/account-types.ts';
import type { Series } from '../settings/numbering.ts';
import { credit, debit, type Side } from './sides.ts';

/**
 * What happens to money beside buying and selling. Where money moves, the cash or bank account stands on the side of
 * the movement and the main account opposite; interest and gains stand on an account of the system's own. Where none
 * moves, the whole value goes from the main account to that one or back.
 */
export interface MoneyKind {
  /** The number that its records hold, and the one that their vouchers hold. */
  type: number;
  ledgerType: number;
  title: string;
  textKey: string;
  /** What happens, as people say it. */
  sentenceKey: string;
  series: Series;
  /** Where the taxes belong that are part of what is paid. */
  taxKey?: string;
  /** What its main account is. Interest alone is posted on an account of the system's own. */
  account?: number;
  /** It mostly begins with one that is new: none of those there are is proposed. */
  isOfNew?: true;
  /** Debit receives money, credit pays it. */
  money?: Side;
  /** The main account's side when no money moves; for less than nothing it is the other one. */
  withoutMoney?: Side;
  /** The code of the system's own account that takes part. */
  system?: string;
  /**
   * A second amount. Interest comes on top of the first one. An asset's price is what it was sold for, whatever its
   * book value. A gain is a part of what an investment brought.
   */
  extra?: 'interest' | 'price' | 'gain';
  /** A customer or supplier may settle it later, like an invoice. */
  onCredit?: true;
  /** It takes off its main account no more than that is worth, and this text says so. */
  limitKey?: string;
}

/** By the step in the address of their form, in the order in which lists offer them. */
export const moneyKinds = {
  'owner-add-money': {
    type: 12,
    ledgerType: 15,
    title: 'Owner adds money',
    textKey: 'OWNER_ADDS_MONEY',
    sentenceKey: 'OWNER_PUTS_MONEY_IN',
    series: 'ownerAddMoney',
    account: accountTypes.capital,
    money: debit,
  },
  'owner-withdraw-money': {
    type: 13,
    ledgerType: 16,
    title: 'Owner withdraw money',
    textKey: 'OWNER_WITHDRAW_MONEY',
    sentenceKey: 'OWNER_TAKES_MONEY_OUT',
    series: 'ownerWithdrawMoney',
    account: accountTypes.capital,
    money: credit,
  },
  'purchase-fixed-asset': {
    type: 14,
    ledgerType: 7,
    title: 'Purchase of Fixed Asset',
    textKey: 'PURCHASE_OF_FIXED_ASSET',
    sentenceKey: 'ASSET_IS_BOUGHT',
    series: 'purchaseFixedAsset',
    account: accountTypes.fixedAsset,
    isOfNew: true,
    money: credit,
    onCredit: true,
    taxKey: 'TAX_OF_ASSET',
  },
  depreciation: {
    type: 16,
    ledgerType: 9,
    title: 'Depreciation',
    textKey: 'DEPRECIATION',
    sentenceKey: 'ASSET_LOSES_WORTH',
    series: 'depreciation',
    account: accountTypes.fixedAsset,
    withoutMoney: credit,
    system: 'AC_DEP',
    limitKey: 'DEPRECIATION_AMOUNT_MUST_BE_LESS',
  },
  'sale-fixed-asset': {
    type: 15,
    ledgerType: 8,
    title: 'Sale of Fixed Asset',
    textKey: 'SALES_OF_FIXED_ASSET',
    sentenceKey: 'ASSET_IS_SOLD',
    series: 'saleFixedAsset',
    account: accountTypes.fixedAsset,
    money: debit,
    extra: 'price',
    onCredit: true,
    system: 'AC_RFA',
  },
  'new-loan-liabilities': {
    type: 17,
    ledgerType: 17,
    title: 'New Loan/ Liabilities',
    textKey: 'NEW_LOAN_LIABLITIES',
    sentenceKey: 'LOAN_IS_TAKEN',
    series: 'loanLiability',
    account: accountTypes.loan,
    isOfNew: true,
    money: debit,
  },
  'interest-paid': {
    type: 19,
    ledgerType: 19,
    title: 'Interest Paid',
    textKey: 'INTEREST_PAID',
    sentenceKey: 'INTEREST_IS_PAID',
    series: 'paymentGiven',
    money: credit,
    system: 'AC_INT_P',
  },
  'payment-principal': {
    type: 21,
    ledgerType: 20,
    title: 'Payment of principal',
    textKey: 'PAYMENT_OF_PRINCIPAL',
    sentenceKey: 'LOAN_IS_PAID_BACK',
    series: 'paymentGiven',
    account: accountTypes.loan,
    money: credit,
  },
  'paid-interest-principal': {
    type: 18,
    ledgerType: 18,
    title: 'Paid Interest + Principal',
    textKey: 'PIAD_INTEREST_PRINCIPAL',
    sentenceKey: 'LOAN_IS_PAID_BACK_WITH_INTEREST',
    series: 'paymentGiven',
    account: accountTypes.loan,
    money: credit,
    extra: 'interest',
    system: 'AC_INT_P',
  },
  'interest-accrued': {
    type: 20,
    ledgerType: 21,
    title: 'Interest Accrued',
    textKey: 'INTEREST_ACCRUED',
    sentenceKey: 'INTEREST_FALLS_DUE',
    series: 'interestOnLoan',
    account: accountTypes.loan,
    withoutMoney: credit,
    system: 'AC_INT_P',
  },
  'other-income': {
    type: 22,
    ledgerType: 22,
    title: 'Other Income',
    textKey: 'OTHER_INCOME',
    sentenceKey: 'MONEY_COMES_IN_BESIDE_SALES',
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
    sentenceKey: 'DEPOSIT_IS_PAID',
    series: 'deposit',
    account: accountTypes.deposit,
    isOfNew: true,
    money: credit,
  },
  'redeem-deposit': {
    type: 24,
    ledgerType: 24,
    title: 'Redeem Deposit',
    textKey: 'REDEEM_DEPOSIT',
    sentenceKey: 'DEPOSIT_COMES_BACK',
    series: 'deposit',
    account: accountTypes.deposit,
    money: debit,
    limitKey: 'LESS_THAN_REMAINING_BALANCE_OF_DEPOSIT',
  },
  'forfeit-deposit': {
    type: 25,
    ledgerType: 25,
    title: 'Forfeit/Write Off Deposit',
    textKey: 'FORFEIT_WRITE_OFF_DEPOSIT',
    sentenceKey: 'DEPOSIT_IS_LOST',
    series: 'deposit',
    account: accountTypes.deposit,
    withoutMoney: credit,
    system: 'AC_WROF',
    limitKey: 'LESS_THAN_REMAINING_BALANCE_OF_DEPOSIT',
  },
  'purchase-current-asset': {
    type: 27,
    ledgerType: 29,
    title: 'Purchase of Current Asset',
    textKey: 'PURCHASE_OF_CURRENT_ASSET',
    sentenceKey: 'SUPPLIES_ARE_BOUGHT',
    series: 'purchaseCurrentAsset',
    account: accountTypes.currentAsset,
    isOfNew: true,
    money: credit,
    onCredit: true,
  },
  'sale-current-asset': {
    type: 28,
    ledgerType: 30,
    title: 'Sale of Current Asset',
    textKey: 'SALE_OF_CURRENT_ASSET',
    sentenceKey: 'SUPPLIES_ARE_SOLD',
    series: 'saleCurrentAsset',
    account: accountTypes.currentAsset,
    money: debit,
    extra: 'price',
    onCredit: true,
    system: 'AC_RFA',
  },
  'new-loan-advance-given': {
    type: 32,
    ledgerType: 34,
    title: 'New Loan/Advance Given',
    textKey: 'NEW_LOAN_ADVANCE_GIVEN',
    sentenceKey: 'MONEY_IS_LENT',
    series: 'loanAdvance',
    account: accountTypes.loanGiven,
    isOfNew: true,
    money: credit,
  },
  'received-interest-principal': {
    type: 33,
    ledgerType: 37,
    title: 'Principal + Interest Received',
    textKey: 'PRINCIPAL_INTEREST_RECEIVED',
    sentenceKey: 'LENT_MONEY_COMES_BACK_WITH_INTEREST',
    series: 'paymentReceive',
    account: accountTypes.loanGiven,
    money: debit,
    extra: 'interest',
    system: 'AC_INT_RECVD',
  },
  'interest-received': {
    type: 34,
    ledgerType: 35,
    title: 'Interest Received',
    textKey: 'INTEREST_RECEIVED',
    sentenceKey: 'INTEREST_IS_RECEIVED',
    series: 'paymentReceive',
    money: debit,
    system: 'AC_INT_RECVD',
  },
  'principal-received': {
    type: 36,
    ledgerType: 36,
    title: 'Principal Received',
    textKey: 'PRINCIPAL_RECEIVED',
    sentenceKey: 'LENT_MONEY_COMES_BACK',
    series: 'paymentReceive',
    account: accountTypes.loanGiven,
    money: debit,
  },
  'interest-accrued-paid': {
    type: 35,
    ledgerType: 38,
    title: 'Interest Accured',
    textKey: 'INTEREST_ACCURED',
    sentenceKey: 'INTEREST_IS_OWED_TO_US',
    series: 'interestOnLoan',
    account: accountTypes.loanGiven,
    withoutMoney: debit,
    system: 'AC_INT_RECVD',
  },
  investment: {
    type: 29,
    ledgerType: 31,
    title: 'Investment',
    textKey: 'INVESTMENT',
    sentenceKey: 'MONEY_IS_INVESTED',
    series: 'investment',
    account: accountTypes.investment,
    isOfNew: true,
    money: credit,
  },
  'gain-loss-investment': {
    type: 30,
    ledgerType: 32,
    title: 'Gain and Loss Investment',
    textKey: 'GAIN_AND_LOSS_INVESTMENT',
    sentenceKey: 'INVESTMENT_CHANGES_WORTH',
    series: 'investment',
    account: accountTypes.investment,
    withoutMoney: debit,
    system: 'AC_OTHER_INC',
    limitKey: 'LESS_THAN_REMAINING_BALANCE_OF_INVESTMENT',
  },
  'redeem-investment': {
    type: 31,
    ledgerType: 33,
    title: 'Redeem Investment',
    textKey: 'REDEEM_INVESTMENT',
    sentenceKey: 'INVESTMENT_IS_CASHED_IN',
    series: 'investment',
    account: accountTypes.investment,
    money: debit,
    extra: 'gain',
    system: 'AC_OTHER_INC',
    limitKey: 'LESS_THAN_REMAINING_BALANCE_OF_INVESTMENT',
  },
} as const satisfies Record<string, MoneyKind>;

export type MoneyKindName = keyof typeof moneyKinds;

const byType = new Map(Object.entries(moneyKinds).map(([name, kind]) => [kind.type as number, name as MoneyKindName]));

/** What accounts of these types stand for begins with an entry of its own: a van is bought, a loan is taken. */
const begunTypes = new Set(
  Object.values<MoneyKind>(moneyKinds).flatMap(({ account, isOfNew }) => (isOfNew ? account! : [])),
);

/** Whether it happens to something that must have begun before: a van loses worth, a loan is paid back. */
export const isOfOld = ({ account, isOfNew }: MoneyKind): boolean => !isOfNew && begunTypes.has(account!);

/** The kind that a record's number stands for. */
export const moneyKindOf = (type: number): MoneyKindName | undefined => byType.get(type);
