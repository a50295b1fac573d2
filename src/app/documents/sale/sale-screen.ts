import { documentEditors } from '../../../../books/records/documents/document-editors.ts';
import type { DocumentScreen } from '../document-screen.ts';

export const saleScreen: DocumentScreen = {
  name: 'sale',
  title: 'Invoice',
  paper: 'INVOICE',
  texts: {
    new: 'CREATE_NEW_SALE',
    edit: 'EDIT_INVOICE',
    save: 'SAVE_INVOICE',
    saved: 'INVOICE_SAVED',
    party: 'CUSTOMER',
    goodsAccount: 'SALE_ACCOUNT',
    noParty: 'PLEASE_SELECT_ORGANISATION_CUSTOMER_NAME',
    noGoodsAccount: 'PLEASE_SELECT_THE_SALE_ACCOUNT',
    noAmount: 'ENTER_SALES_AMOUNT',
    failed: 'SALE_INVOICE_CREATION_FAILED',
    today: 'VIEW_TODAYS_INVOICES',
    list: 'INVOICES',
    none: 'NO_SALE_TXT',
    begin: 'CREATE_YOUR_FIRST_SALE_AND_GET_PAID',
    stays: 'NOTIFICATION_TXT_ONE',
  },
  usualCharges: ['Delivery', 'Packing', 'Installation', 'Insurance', 'Handling'],
  opens: 'add_sale_return_client',
  rows: 'sales',
  workbook: 'Sale List Report',
  places: {
    list: '/sales',
    new: '/sales/add',
    edit: documentEditors.sale.own,
    view: '/sales/:/viewTodayInvoices',
  },
};
