import { documentEditors } from '../../../../books/records/documents/document-editors.ts';
import type { DocumentScreen } from '../document-screen.ts';

export const estimateScreen: DocumentScreen = {
  name: 'estimate',
  title: 'Estimate',
  paper: 'ESTIMATE',
  texts: {
    new: 'NEW_ESTIMATE',
    edit: 'EDIT_ESTIMATE',
    save: 'SAVE_ESTIMATE',
    saved: 'ESTIMATE_SAVED',
    party: 'CUSTOMER',
    noParty: 'PLEASE_SELECT_ORGANISATION_CUSTOMER_NAME',
    failed: 'ESTIMATE_CREATION_FAILED',
    today: 'TODAYS_ESTIMATES',
    list: 'ESTIMATES',
    none: 'NO_ESTIMATE_TXT',
    begin: 'CREATE_FIRST_ESTIMATE_TXT',
  },
  usualCharges: ['Delivery', 'Packing', 'Installation', 'Insurance', 'Handling'],
  rows: 'estimates',
  workbook: 'Estimate List Report',
  places: {
    list: '/estimates',
    new: '/estimates/add',
    edit: documentEditors.estimate.own,
    view: '/estimates/:/viewTodayInvoices',
  },
  becomes: { titleKey: 'MAKE_INVOICE', editor: '/sales/:/make-invoice-from-estimate' },
};
