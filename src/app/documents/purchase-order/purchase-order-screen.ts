import { documentEditors } from '../../../../books/records/documents/document-editors.ts';
import type { DocumentScreen } from '../document-screen.ts';

export const purchaseOrderScreen: DocumentScreen = {
  name: 'purchaseOrder',
  title: 'Purchase Order',
  paper: 'PURCHASE_ORDER',
  texts: {
    new: 'NEW_PURCHASE_ORDER',
    edit: 'EDIT_PURCHASE_ORDER',
    save: 'SAVE_ORDER',
    saved: 'ORDER_SAVED',
    party: 'SUPPLIER',
    noParty: 'PLEASE_SELECT_SUPPLIER',
    failed: 'PURCHASE_ORDER_CREATION_FAILED',
    today: 'TODAYS_PURCHASE_ORDERS',
    list: 'PURCHASE_ORDERS',
    none: 'NO_PURCHASE_ORDER_TXT',
    begin: 'CREATE_FIRST_PURCHASE_ORDER_TXT',
  },
  usualCharges: ['Freight', 'Customs duty', 'Insurance', 'Handling'],
  rows: 'purchaseOrders',
  workbook: 'Purchase Order Report',
  places: {
    list: '/purchase-order/list/1',
    new: '/purchase-order/add',
    edit: documentEditors.purchaseOrder.own,
    view: '/purchase-order/:/viewTodayPurchaseOrder',
  },
  becomes: {
    titleKey: 'MAKE_PURCHASE',
    editor: '/purchases/:/add-purchase-order-invoice',
    chooser: { place: '/purchase-order/:/choose-line-item', title: 'Purchase Line Items', goOnKey: 'GO_TO_PURCHASE' },
  },
  tabs: [
    { titleKey: 'PENDING', address: '/purchase-order/list/1' },
    { titleKey: 'COMPLETED', address: '/purchase-order/list/2' },
    { titleKey: 'ALL', address: '/purchase-order/list/3' },
  ],
};
