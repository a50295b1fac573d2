import { dayOf, dayOfMoment } from '../core/days/days.ts';
import { round2 } from '../core/money/rounding.ts';
import { moneyText } from '../core/money/money-text.ts';
import type { Mark } from '../core/tables/table.ts';
import type { Expense } from '../records/record-types.ts';
import { credit } from '../records/record-types.ts';
import { statusOf } from '../records/money/settlement.ts';
import { documentColumns, paymentTags, type DocumentRow } from './invoices.ts';
import { nameOf } from './ledger.ts';
import type { ListKind } from './prepared-list.ts';

/** What was spent, on what, and who was paid or still is to be. */
export interface ExpenseRow extends DocumentRow {
  about: string;
  /** The same with the amount of each, where there are several. */
  shares: string;
  /** Line by line with its amount, and what was noted of each. */
  costs: string;
  remarks: string;
}

/** What is told line by line; where there is only one line for all, commas do. */
const below = ',\n';

export const expenses: ListKind<ExpenseRow> = {
  stores: ['expense'],
  rowOf: (_, record, { office, restOf }, wording) => {
    const expense = record as unknown as Expense;
    const called = (account: string | undefined) => nameOf(office.account(account), wording);
    const key = expense.uniqueKeyExpensesEntity;
    const supplier = office.accountOfClient(expense.uniqueKeyClientEntity)?.uniqueKeyOfAccount;
    // Paid at once, it shows where the money came from.
    const paid =
      supplier ?? expense.ledgerEntity?.ledgerDetailList.find(({ drCrType }) => drCrType === credit)?.uniqueKeyAccount;
    const lines = expense.expenseChildList ?? [];
    const accounts = [...new Set(lines.map((line) => line.uniqueKeyExpensesAccountEntity))];
    // Of several lines each note says which one it is about.
    const noteOf = ({ uniqueKeyExpensesAccountEntity: account, narration }: (typeof lines)[0]) =>
      narration && lines.length > 1 ? `${called(account)}: ${narration}` : narration;
    const remarkOf = ({ uniqueKeyExpensesAccountEntity: account, narration }: (typeof lines)[0]) =>
      narration ? `${called(account)} : ${narration}` : '-';
    const shareOf = ({ uniqueKeyExpensesAccountEntity: account, amount }: (typeof lines)[0]) =>
      `${called(account)} (${moneyText(amount, wording, false, 2, false)})`;
    const about = accounts.map(called).join(', ');
    const balance = restOf(key);
    const status = statusOf(expense.amount, balance);
    return {
      key,
      day: dayOf(expense.createDate),
      created: expense.deviceCreateDate,
      modifiedOn: dayOfMoment(expense.device_modified_on),
      number: expense.expenseFormatNo,
      party: supplier ?? '',
      accounts: [...accounts, ...(paid ? [paid] : [])],
      partyName: called(paid),
      about,
      shares: lines.length > 1 ? lines.map(shareOf).join(below) : about,
      costs: lines.map(shareOf).join('\n'),
      remarks: [...(expense.narration ? [expense.narration] : []), ...lines.map(remarkOf)].join('\n'),
      status,
      ...(office.linksPayments && { tag: paymentTags[status] }),
      marks: [] as Mark[],
      grandTotal: round2(expense.amount),
      balance,
      notes: [expense.narration, ...lines.map(noteOf)].filter(Boolean).join(below),
      isEditable: true,
      isDeletable: true,
    };
  },
  columns: [
    documentColumns.day,
    documentColumns.number,
    { field: 'about', titleKey: 'SPENT_ON', kind: 'text' },
    { field: 'partyName', titleKey: 'PAID_TO_OR_FROM', kind: 'text', weight: 'soft' },
    { field: 'tag', titleKey: 'STATUS', kind: 'tag', width: 118, needs: 'invoicePaymentTracking' },
    documentColumns.amount,
    documentColumns.due,
    { field: 'shares', titleKey: 'SPENT_ON', kind: 'text', isLong: true, onlyIn: 'paper' },
    { field: 'costs', titleKey: 'SPENT_ON', kind: 'text', isLong: true, onlyIn: 'workbook' },
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true, onlyIn: 'paper' },
    { field: 'remarks', titleKey: 'NOTE', kind: 'text', isLong: true, onlyIn: 'workbook' },
  ],
  alsoSearched: ['notes'],
};
