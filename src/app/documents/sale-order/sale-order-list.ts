import { Component, computed, inject, input } from '@angular/core';
import { ListFrame } from '../../lists/list-frame.ts';
import type { ListScreen } from '../../lists/list-screen.ts';
import { DocumentActions } from '../document-actions.ts';
import { saleOrderScreen } from './sale-order-screen.ts';

/** Orders of customers: those that wait, those that were delivered, or all. */
@Component({
  selector: 'app-sale-order-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen()" />',
  styles: ':host { display: contents }',
})
export class SaleOrderListComponent {
  readonly saleOrderStatus = input('1');
  private readonly documents = inject(DocumentActions);

  protected readonly screen = computed<ListScreen<'saleOrders'>>(() => ({
    ...this.documents.of(saleOrderScreen),
    list: 'saleOrders',
    part: this.saleOrderStatus(),
    tabs: [
      { titleKey: 'PENDING', address: '/sale-order/list/1' },
      { titleKey: 'COMPLETED', address: '/sale-order/list/2' },
      { titleKey: 'ALL', address: '/sale-order/list/3' },
    ],
    titleKey: 'SALE_ORDERS',
    searchKey: 'SEARCH_INVOICES',
    controls: { showDurationList: true, showClientList: true },
    create: { address: '/sale-order/add', titleKey: 'NEW_SALE_ORDER' },
    emptyTitleKey: 'NO_SALE_ORDER_TXT',
    emptyTextKey: 'CREATE_FIRST_SALE_ORDER_TXT',
    deletes: { kind: 'saleOrder' },
    report: { titleKey: 'SALE_ORDERS', name: 'Sale Order List Report' },
    notesKey: 'sale-order',
  }));
}
