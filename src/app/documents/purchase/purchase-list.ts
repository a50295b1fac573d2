import { Component, inject } from '@angular/core';
import type { InvoiceRow } from '../../../../books/lists/invoices.ts';
import { ListFrame } from '../../lists/list-frame.ts';
import type { ListScreen } from '../../lists/list-screen.ts';
import { DocumentActions } from '../document-actions.ts';
import { purchaseScreen } from './purchase-screen.ts';

/** Bills and purchase returns, the newest first. */
@Component({
  selector: 'app-purchase-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen" />',
  styles: ':host { display: contents }',
})
export class PurchaseListComponent {
  protected readonly screen: ListScreen<'purchases'> = {
    ...inject(DocumentActions).of<InvoiceRow>(
      purchaseScreen,
      ({ isReturn }) => !isReturn,
      ({ isReturn }) => (isReturn ? 'PURCHASE_RETURN' : 'PURCHASE'),
    ),
    list: 'purchases',
    titleKey: 'PURCHASES',
    searchKey: 'SEARCH_PURCHASES',
    controls: { showDurationList: true, showClientList: true, showPaymentStatusList: true },
    create: { address: '/purchases/add', titleKey: 'NEW_PURCHASE' },
    emptyTitleKey: 'NO_PURCHASE_TXT',
    emptyTextKey: 'CREATE_FIRST_PURCHASE_TXT',
    deletes: { kind: 'purchase', refusalKey: 'UNABLE_TO_DELETE_PURCHASE_RECORD' },
    report: {
      titleKey: 'PURCHASES',
      name: 'Purchase List Report',
      fields: ['day', 'number', 'partyName', 'balance', 'grandTotal', 'notes'],
    },
    notesKey: 'purchase-invoice',
  };
}
