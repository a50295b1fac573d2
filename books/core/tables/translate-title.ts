import { accountTypeList } from '../accounts/account-kinds.ts';
import { getDefaultAccounts } from '../accounts/default-accounts.ts';
import { transactionNoFormObj } from '../settings/numbering.ts';
import { moneyKinds } from '../money/money-kinds.ts';

/** Accounts that documents offer for what is charged beside the goods. */
const charges: Record<string, string> = {
  'Shipping Charges': 'SHIPPING',
  Delivery: 'DELIVERY',
  Packing: 'PACKING',
  Installation: 'INSTALLATION',
  Insurance: 'INSURANCE',
  Handling: 'HANDLING',
  Freight: 'FREIGHT',
  'Customs duty': 'CUSTOMS_DUTY',
};

/** Names of accounts that the system brings along. */
export const ownNames: ReadonlySet<string> = new Set([
  ...getDefaultAccounts(0).map(({ nameOfAccount }) => nameOfAccount),
  ...Object.keys(charges),
]);

/** Titles of the system's own that no other table gives a translation key. */
const otherTitles: Record<string, string> = {
  'Sale Account': 'SALE_ACCOUNT',
  'Purchase Account': 'PURCHASE_ACCOUNT',
  'Cash Account': 'CASH_ACCOUNT',
  'Bank Account': 'BANK_ACCOUNT',
  'Walk-In-Customer': 'WALK_IN_CUSTOMER',
  'Walk-In-Supplier': 'WALK_IN_SUPPLIER',
  'Discount Account': 'DISCOUNT_ACCOUNT',
  'Round Off Account': 'ROUND_OFF_ACCOUNT',
  'Interest Account': 'INTEREST_ACCOUNT',
  'Revenue From Asset': 'REVENUE_FROM_ASSET',
  'Gain Loss Account': 'GAIN_LOSS_ACCOUNT',

  'Cash/Bank Fund Transfer': 'FUND_TRANSFER',
  'Tax Payment': 'TAX_PAYMENT',
  'Tax Unclaimed': 'TAX_UNCLAIMED',
  'Tax Payment Receive': 'TAX_PAYMENT_RECEIVE',
  'Loan Received': 'LOAN_RECEIVED',
  'Paid Principal + Int': 'PIAD_INTEREST_PRINCIPAL',
  'Payment of Interest': 'PAYMENT_OF_INTEREST',
  'Payment of Principal': 'PAYMENT_OF_PRINCIPAL',

  "Owner's Equity": 'OWNERS_EQUITY',
  'Fixed Asset': 'FIXED_ASSET',
  'Loan and Liabilities': 'LOAN_LIABLITIES',
  'Loan and Advances Given': 'LOAN_AND_ADVANCE_GIVEN',
  Deposits: 'DEPOSITS',
  Estimate: 'ESTIMATE',

  'Current Liabilities': 'CURRENT_LIABILITIES',
  'Other Liabilities': 'OTHER_LIABILITIES',
  'Owners Equity': 'OWNERS_EQUITY',
  'Profit and Loss': 'PROFIT_AND_LOSS',
  'Current Assets': 'CURRENT_ASSETS',
  'Deposits and Investments': 'DEPOSITS_AND_INVESTMENTS',
  Payables: 'PAYABLES',
  'Sales Tax Collected': 'SALES_TAX_COLLECTED',
  'Loans and Liability': 'LOAN_LIABLITIES',
  Receivable: 'RECEIVABLE',
  'Cash/Bank': 'CASH_BANK',
  'Loans And Advances Given': 'LOAN_AND_ADVANCE_GIVEN',
  'Tax Input Receivable': 'TAX_INPUT_RECEIVABLE',
  'Current Stock': 'CURRENT_STOCK',
  Investments: 'INVESTMENTS',
};

const keys = new Map<string, string>([
  ...transactionNoFormObj().map((row) => [row.transTitle, row.translateKey] as const),
  ...Object.values(moneyKinds).map((kind) => [kind.title, kind.textKey] as const),
  ...accountTypeList().map((row) => [row.title, row.translated_key] as const),
  ...Object.entries({ ...charges, ...otherTitles }),
]);

/** The user's words for a title that the system brought along; any other comes back as it is. */
export function translateTitle(title: string, translate: (key: string) => string): string {
  const key = keys.get(title);
  return key ? translate(key) : title;
}

/** The same for an account, a customer or a charge: somebody may have called his own one "Bank", and looks for that. */
export const translateName = (name: string, translate: (key: string) => string): string =>
  ownNames.has(name) ? translateTitle(name, translate) : name;
