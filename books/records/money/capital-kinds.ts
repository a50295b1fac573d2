import type { Series } from '../../core/numbering.ts';
import type { CapitalKind as CapitalKindName } from '../../core/transaction-kinds.ts';
import { credit, debit, type Side } from '../record-types.ts';

/**
 * How a capital transaction is posted. Where money moves, the cash or bank account stands on the
 * side of the movement and the main account opposite; an `extra` (interest, or what an asset
 * brought above its book value) moves with it on the third account. Where none moves, the whole
 * value goes from the main account to the third or back.
 */
export interface CapitalPosting {
  series: Series;
  /** Debit receives money, credit pays it. */
  money?: Side;
  /** The main account's side when no money moves. */
  main?: Side;
  extra?: 'interest' | 'revenue';
  /** Interest without principal: the record names its account as the third one. */
  interestOnly?: boolean;
}

export const capitalPostings = {
  'owner-add-money': { series: 'ownerAddMoney', money: debit },
  'owner-withdraw-money': { series: 'ownerWithdrawMoney', money: credit },
  'new-loan-liabilities': { series: 'loanLiability', money: debit },
  'payment-principal': { series: 'paymentGiven', money: credit },
  'interest-paid': { series: 'paymentGiven', money: credit, interestOnly: true },
  'paid-interest-principal': { series: 'paymentGiven', money: credit, extra: 'interest' },
  'interest-accrued': { series: 'interestOnLoan', main: credit },
  'new-loan-advance-given': { series: 'loanAdvance', money: credit },
  'principal-received': { series: 'paymentReceive', money: debit },
  'interest-received': { series: 'paymentReceive', money: debit, interestOnly: true },
  'received-interest-principal': { series: 'paymentReceive', money: debit, extra: 'interest' },
  'interest-accrued-paid': { series: 'interestOnLoan', main: debit },
  deposit: { series: 'deposit', money: credit },
  'redeem-deposit': { series: 'deposit', money: debit },
  'forfeit-deposit': { series: 'deposit', main: credit },
  'purchase-fixed-asset': { series: 'purchaseFixedAsset', money: credit },
  'purchase-current-asset': { series: 'purchaseCurrentAsset', money: credit },
  'sale-fixed-asset': { series: 'saleFixedAsset', money: debit, extra: 'revenue' },
  'sale-current-asset': { series: 'saleCurrentAsset', money: debit, extra: 'revenue' },
  depreciation: { series: 'depreciation', main: credit },
  investment: { series: 'investment', money: credit },
} as const satisfies Partial<Record<CapitalKindName, CapitalPosting>>;
export type PostedCapitalKind = keyof typeof capitalPostings;
