import { trialBalance } from './trial-balance.ts';
import type { Report } from './report.ts';

/** Every report, under the last part of its address, in the order of the menu. */
export const reports = {
  'trial-balance': trialBalance,
} satisfies Record<string, Report>;

export type ReportName = keyof typeof reports;
export const reportNamed = (name: string): Report => reports[name as ReportName];
