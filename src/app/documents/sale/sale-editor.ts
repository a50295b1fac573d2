import { Component, inject } from '@angular/core';
import { RecordDesk } from '../../forms/services/record-desk.ts';
import { DocumentEditor } from '../editor/document-editor.ts';
import { EDITOR_KIND, type EditorKind } from '../editor/editor-kind.ts';
import { OpenDocument } from '../editor/open-document.ts';

const saleEditor = (desk = inject(RecordDesk)): EditorKind => ({
  name: 'sale',
  title: 'Invoice',
  taxType: 1,
  rateField: 'rate',
  goodsAccountType: 1,
  charges: {
    accountType: 6,
    defaultAccount: 0,
    otherExpenseCharge: 4,
    usualNames: ['Delivery', 'Packing', 'Installation', 'Insurance', 'Handling'],
  },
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
  },
  list: '/sales',
  viewOf: (key) => `/sales/${key}/viewTodayInvoices`,
  rows: 'sales',
  save: (form) => desk.save('sale', form),
});

/** Writes invoices: new ones, stored ones, and those that follow from an estimate or an order. */
@Component({
  selector: 'app-sale-add-edit',
  imports: [DocumentEditor],
  providers: [{ provide: EDITOR_KIND, useFactory: saleEditor }, OpenDocument],
  template: '<app-document-editor />',
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class SaleAddEditComponent {}
