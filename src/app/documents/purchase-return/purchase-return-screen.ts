import { documentEditors } from '../../../../books/records/documents/document-editors.ts';
import type { DocumentScreen } from '../document-screen.ts';

export const purchaseReturnScreen: DocumentScreen = {
  name: 'purchaseReturn',
  title: 'Purchase Return',
  paper: 'PURCHASE_RETURN',
  texts: {
    new: 'GOODS_GO_BACK',
    edit: 'EDIT_PURCHASE_RETURN',
    save: 'SAVE_RETURN',
    saved: 'RETURN_SAVED',
    party: 'SUPPLIER',
    noParty: 'PLEASE_SELECT_SUPPLIER',
    noAmount: 'ENTER_PURCHASE_RETURN_AMOUNT',
    failed: 'RETURN_NOT_SAVED',
    today: 'TODAYS_PURCHASE_RETURNS',
    list: 'PURCHASES',
    none: 'NO_PURCHASE_TXT',
    begin: 'CREATE_FIRST_PURCHASE_TXT',
    choose: 'SELECT_PURCHASE_TO_RETURN',
    another: 'ANOTHER_PURCHASE',
    delivered: 'BOUGHT',
    setOff: 'SET_AGAINST_OPEN_PURCHASES',
  },
  isUnique: true,
  rows: 'purchases',
  workbook: 'Purchase List Report',
  places: {
    list: '/purchases',
    new: '/purchase-return/add',
    edit: documentEditors.purchaseReturn.own,
    view: '/purchases/:/viewTodayInvoices',
  },
};
