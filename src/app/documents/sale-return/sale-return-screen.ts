import { documentEditors } from '../../../../books/records/documents/document-editors.ts';
import type { DocumentScreen } from '../document-screen.ts';

export const saleReturnScreen: DocumentScreen = {
  name: 'saleReturn',
  title: 'Sale Return',
  paper: 'SALE_RETURN',
  texts: {
    new: 'GOODS_COME_BACK',
    edit: 'EDIT_SALE_RETURN',
    save: 'SAVE_RETURN',
    saved: 'RETURN_SAVED',
    party: 'CUSTOMER',
    noParty: 'PLEASE_SELECT_ORGANISATION_CUSTOMER_NAME',
    noAmount: 'ENTER_SALE_RETURN_AMOUNT',
    failed: 'RETURN_NOT_SAVED',
    today: 'TODAYS_SALE_RETURNS',
    list: 'INVOICES',
    none: 'NO_SALE_TXT',
    begin: 'CREATE_YOUR_FIRST_SALE_AND_GET_PAID',
    choose: 'SELECT_SALE_TO_RETURN',
    another: 'ANOTHER_INVOICE',
    delivered: 'SOLD',
    setOff: 'SET_AGAINST_OPEN_INVOICES',
  },
  isUnique: true,
  rows: 'sales',
  workbook: 'Sale List Report',
  places: {
    list: '/sales',
    new: '/sale-return/add',
    edit: documentEditors.saleReturn.own,
    view: '/sales/:/viewTodayInvoices',
  },
};
