import type { ReportGroup } from '../../../books/reports/report.ts';
import type { ReportName } from '../../../books/reports/reports.ts';

/** What else people call a report, as the keys of texts. */
export const wordKeys: Partial<Record<ReportName, string>> = {
  'profit-loss/1': 'FIND_FOR_ACCOUNTANT',
  'balance-sheet': 'FIND_FOR_ACCOUNTANT',
  'trial-balance': 'FIND_FOR_ACCOUNTANT',
  'day-book-report': 'FIND_FOR_ACCOUNTANT',
  'tax-report': 'FIND_TAX_REPORT',
  'sale-payment-report': 'FIND_DEBTS',
  'invoice-aging-sales-report': 'FIND_DEBTS',
  'purchase-report': 'FIND_DEBTS',
  'invoice-aging-purchase-report': 'FIND_DEBTS',
  'inventory-valuation-report': 'FIND_STOCK_VALUE',
  'inventory-valuation-report/product-wise': 'FIND_STOCK_VALUE',
  'inventory-valuation-report/year-wise': 'FIND_STOCK_VALUE',
};

/** Lists that stand elsewhere, and are looked for among the reports. */
export const alsoFound = [
  {
    titleKey: 'WHO_OWES_WHOM',
    windowTitle: 'Receivable / Payable',
    wordKey: 'FIND_DEBTS',
    group: 'BUSINESS' as ReportGroup,
    addresses: ['/accounts/receivable-payable/1'],
  },
  {
    titleKey: 'LEDGER_OF_EACH',
    windowTitle: 'List of Accounts',
    wordKey: 'FIND_LEDGER',
    group: 'BUSINESS' as ReportGroup,
    addresses: ['/accounts'],
  },
];
