import { documentEditors } from '../../../../books/records/documents/document-editors.ts';
import type { DocumentScreen } from '../document-screen.ts';

export const purchaseScreen: DocumentScreen = {
  name: 'purchase',
  title: 'Purchase',
  paper: 'PURCHASE',
  texts: {
    new: 'NEW_PURCHASE',
    edit: 'EDIT_PURCHASE',
    save: 'SAVE_PURCHASE',
    saved: 'PURCHASE_SAVED',
    party: 'SUPPLIER',
    goodsAccount: 'PURCHASE_ACCOUNT',
    noParty: 'PLEASE_SELECT_SUPPLIER',
    noGoodsAccount: 'PLEASE_SELECT_THE_PURCHASE_ACCOUNT',
    noAmount: 'ENTER_PURCHASE_AMOUNT',
    failed: 'PURCHASE_CREATION_FAILED',
    today: 'TODAYS_PURCHASES',
    list: 'PURCHASES',
    none: 'NO_PURCHASE_TXT',
    begin: 'CREATE_FIRST_PURCHASE_TXT',
    stays: 'UNABLE_TO_DELETE_PURCHASE_RECORD',
  },
  usualCharges: ['Freight', 'Customs duty', 'Insurance', 'Handling'],
  opens: 'add_purchase_return_client',
  rows: 'purchases',
  workbook: 'Purchase List Report',
  places: {
    list: '/purchases',
    new: '/purchases/add',
    edit: documentEditors.purchase.own,
    view: '/purchases/:/viewTodayInvoices',
  },
};
