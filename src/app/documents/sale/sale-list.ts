import { Component, inject } from '@angular/core';
import type { InvoiceRow } from '../../../../books/lists/invoices.ts';
import { ListFrame } from '../../lists/list-frame.ts';
import type { ListScreen } from '../../lists/list-screen.ts';
import { DocumentActions } from '../document-actions.ts';
import { saleScreen } from './sale-screen.ts';

/** Returns, and sales from the till, have editors of their own. */
const isEditable = ({ isReturn, isFromPOSMode }: InvoiceRow) => !isReturn && !isFromPOSMode;

/** Invoices and sale returns, the newest first. */
@Component({
  selector: 'app-sale-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen" />',
  styles: ':host { display: contents }',
})
export class SaleListComponent {
  protected readonly screen: ListScreen<'sales'> = {
    ...inject(DocumentActions).of<InvoiceRow>(saleScreen, isEditable, ({ isReturn }) =>
      isReturn ? 'SALE_RETURN' : 'INVOICE',
    ),
    list: 'sales',
    titleKey: 'INVOICES',
    searchKey: 'SEARCH_INVOICES',
    controls: { showDurationList: true, showClientList: true, showPaymentStatusList: true },
    create: { address: '/sales/add', titleKey: 'CREATE_NEW_SALE' },
    emptyTitleKey: 'NO_SALE_TXT',
    emptyTextKey: 'CREATE_YOUR_FIRST_SALE_AND_GET_PAID',
    // An invoice cannot go before the returns that were made against it.
    deletes: { kind: 'sale', refusalKey: 'NOTIFICATION_TXT_ONE' },
    report: {
      titleKey: 'SALE_LIST',
      name: 'Sale List Report',
      fields: ['day', 'number', 'partyName', 'balance', 'grandTotal', 'notes'],
    },
    notesKey: 'sale-invoice',
  };
}
