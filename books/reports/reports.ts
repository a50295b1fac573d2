import { owedByCustomers, owedToSuppliers } from './ageing.ts';
import { balanceSheetReport } from './balance-sheet.ts';
import { bestCustomers, bestProducts } from './best-sellers.ts';
import { cashFlow } from './cash-flow.ts';
import { dayBook } from './day-book.ts';
import { profitByPeriodAndCost, profitByPeriodAndStock } from './date-wise-profit.ts';
import { detailedExpenseReport, expenseReport } from './expenses.ts';
import { everyPurchase, everyPurchaseReturn, everySale, everySaleReturn } from './line-by-line.ts';
import { purchaseOrdersReport, saleOrdersReport } from './orders.ts';
import { profitByCustomer, profitByInvoice, profitByProduct } from './profit-by.ts';
import { profitLossByCost, profitLossByStock } from './profit-loss-report.ts';
import { purchasesAndPayments, salesAndPayments } from './dealings.ts';
import type { Report } from './report.ts';
import { taxReport } from './taxes.ts';
import { goodsBought, goodsSold } from './traded-goods.ts';
import { trialBalance } from './trial-balance.ts';
import { valuationByBatches, valuationByProduct, valuationByYear } from './valuation.ts';

/** Every report, under its address below "reports", in the order of the menu. */
export const reports = {
  'profit-loss/1': profitLossByCost,
  'profit-loss/2': profitLossByStock,
  'profit-loss-date-wise-cogs': profitByPeriodAndCost,
  'profit-loss-date-wise-closing-stock': profitByPeriodAndStock,
  'product-wise-profit-loss': profitByProduct,
  'invoice-wise-profit-loss': profitByInvoice,
  'client-wise-profit-loss': profitByCustomer,
  'balance-sheet': balanceSheetReport,
  'trial-balance': trialBalance,
  'cash-flow-statement-report': cashFlow,
  'day-book-report': dayBook,
  'tax-report': taxReport,
  'sale-payment-report': salesAndPayments,
  'product-sale-report': goodsSold,
  'sale-by-client-report': bestCustomers,
  'sale-by-product-report': bestProducts,
  'invoice-aging-sales-report': owedByCustomers,
  'sale-order-report': saleOrdersReport,
  'detailed-sales-report': everySale,
  'sales-return-report': everySaleReturn,
  'purchase-report': purchasesAndPayments,
  'product-purchase-report': goodsBought,
  'invoice-aging-purchase-report': owedToSuppliers,
  'expense-report': expenseReport,
  'detailed-expense-report': detailedExpenseReport,
  'purchase-order-report': purchaseOrdersReport,
  'detailed-purchase-report': everyPurchase,
  'purchase-return-report': everyPurchaseReturn,
  'inventory-valuation-report': valuationByBatches,
  'inventory-valuation-report/product-wise': valuationByProduct,
  'inventory-valuation-report/year-wise': valuationByYear,
} satisfies Record<string, Report>;

export type ReportName = keyof typeof reports;
export const reportNamed = (name: string): Report => reports[name as ReportName];
