import { balanceSheetReport } from './balance-sheet.ts';
import { profitByPeriodAndCost, profitByPeriodAndStock } from './date-wise-profit.ts';
import { profitLossByCost, profitLossByStock } from './profit-loss-report.ts';
import type { Report } from './report.ts';
import { trialBalance } from './trial-balance.ts';

/** Every report, under its address below "reports", in the order of the menu. */
export const reports = {
  'profit-loss/1': profitLossByCost,
  'profit-loss/2': profitLossByStock,
  'profit-loss-date-wise-cogs': profitByPeriodAndCost,
  'profit-loss-date-wise-closing-stock': profitByPeriodAndStock,
  'balance-sheet': balanceSheetReport,
  'trial-balance': trialBalance,
} satisfies Record<string, Report>;

export type ReportName = keyof typeof reports;
export const reportNamed = (name: string): Report => reports[name as ReportName];
