import { moneyText } from '../core/money-text.ts';
import type { Wording } from '../core/table.ts';
import type { ReportAnswer } from './report.ts';

/** Says by how much what the business began with does not agree, and leads to where that is mended. */
export const openingRemark = (difference: number, report: string, wording: Wording): Pick<ReportAnswer, 'remark'> =>
  difference
    ? {
        remark: {
          say: 'OPENING_BALANCES_DIFFER',
          of: { amount: moneyText(Math.abs(difference), wording) },
          linkKey: 'FIX_OPENING_BALANCE',
          address: `/reports/${report}/fix-opening-balance`,
        },
      }
    : {};
