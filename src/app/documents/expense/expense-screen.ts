import type { DocumentScreen } from '../document-screen.ts';

export const expenseScreen: DocumentScreen = {
  name: 'expense',
  title: 'Expense',
  paper: 'EXPENSE',
  texts: {
    new: 'NEW_EXPENSE',
    edit: 'EDIT_EXPENSE',
    save: 'SAVE_EXPENSE',
    saved: 'EXPENSE_SAVED',
    party: 'SUPPLIER',
    noParty: 'PLEASE_SELECT_SUPPLIER',
    line: 'SPENT_ON',
    failed: 'EXPENSE_CREATION_FAILED',
    today: 'TODAYS_EXPENSES',
    list: 'EXPENSES',
    none: 'NO_EXPENSES_TXT',
    begin: 'ADD_EXPENSES_MONITORING_TXT',
  },
  isUnique: true,
  rows: 'expenses',
  workbook: 'Expense List',
  file: 'Expense Report',
  deletes: 'expense',
  places: {
    list: '/expenses',
    new: '/expenses/add',
    edit: '/expenses/:/editExpense',
    view: '/expenses/:/viewTodayExpenses',
  },
};
