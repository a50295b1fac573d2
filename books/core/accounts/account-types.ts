/** What an account is, by the number that its record holds. */
export const sale = 1;
export const purchase = 3;
export const expense = 5;
export const otherIncome = 6;
export const bank = 7;
export const tax = 8;
export const indirectExpense = 9;
export const cash = 11;
export const customer = 12;
export const supplier = 13;
export const capital = 15;
export const fixedAsset = 16;
export const loan = 17;
export const deposit = 18;
export const currentAsset = 19;
export const investment = 20;
export const loanGiven = 21;

export const parties: readonly number[] = [customer, supplier];
/** What stands on them is owed by somebody to somebody. */
export const owedTypes: readonly number[] = [...parties, tax, loan, loanGiven, deposit];
export const moneyTypes: readonly number[] = [cash, bank];
/** What stands on them belongs to the business. */
export const ownedTypes: readonly number[] = [...moneyTypes, fixedAsset, currentAsset, investment];
/** What belongs to capital transactions: of the owner, of lenders, and of what the business keeps. */
export const capitalTypes: readonly number[] = [
  otherIncome,
  capital,
  fixedAsset,
  loan,
  deposit,
  currentAsset,
  investment,
  loanGiven,
];
export const expenseTypes: readonly number[] = [expense, indirectExpense];
