import { credit, debit, type Side } from '../../../books/records/record-types.ts';
import type { Report } from '../../../books/reports/report.ts';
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

interface FoundElsewhere extends Pick<Report, 'titleKey' | 'windowTitle' | 'group' | 'needs'> {
  wordKey: string;
  addresses: readonly string[];
  /** Whose ledger is wanted, for the list of accounts. */
  state?: { ledgersOf: Side };
}

const ledger = { windowTitle: 'List of Accounts', wordKey: 'FIND_LEDGER', group: 'BUSINESS' } as const;

/** Lists that stand elsewhere, and are looked for among the reports. */
export const alsoFound: readonly FoundElsewhere[] = [
  {
    titleKey: 'WHO_OWES_WHOM',
    windowTitle: 'Receivable / Payable',
    wordKey: 'FIND_DEBTS',
    group: 'BUSINESS',
    addresses: ['/accounts/receivable-payable/1'],
  },
  { ...ledger, titleKey: 'LEDGER_OF_CUSTOMER', addresses: ['/accounts'], state: { ledgersOf: debit } },
  { ...ledger, titleKey: 'LEDGER_OF_SUPPLIER', addresses: ['/accounts'], state: { ledgersOf: credit } },
  { ...ledger, titleKey: 'LEDGER_OF_ACCOUNT', addresses: ['/accounts'] },
  {
    ...ledger,
    titleKey: 'LEDGER_OF_PRODUCT',
    windowTitle: 'Inventory Status',
    addresses: ['/inventory/inventory-status'],
    needs: 'inventoryEnable',
  },
];
