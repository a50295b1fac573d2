/*
 * Shows one of two parts of the stock list in the common list frame. The required `part` comes
 * from the route, and the screen is computed from it, so title and rows change together.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { ListFrame } from '../lists/list-frame.ts';
import type { ListScreen } from '../lists/list-screen.ts';

/** Products below their minimum stock, or below zero. */
@Component({
  selector: 'app-stock-alerts',
  imports: [ListFrame],
  template: '<app-list [screen]="screen()" />',
  styles: ':host { display: contents }',
})
export class StockAlerts {
  private readonly router = inject(Router);

  readonly part = input.required<'low' | 'short'>();

  /**
   * The screen is a description for the list frame: 'low' gets the title of the alerts, 'short'
   * that of negative stock, and the rest is the same for both.
   */
  protected readonly screen = computed<ListScreen<'stock'>>(() => ({
    list: 'stock',
    part: this.part(),
    titleKey: this.part() === 'low' ? 'STOCK_ALERTS' : 'NEGATIVE_STOCK',
    searchKey: 'SEARCH_PRODUCTS',
    firstSort: { field: 'name', ascending: true },
    emptyTitleKey: 'ENOUGH_OF_EVERYTHING',
    emptyTextKey: 'ENOUGH_OF_EVERYTHING_TXT',
    emptyIcon: 'check_circle',
    // Opening a row leads to the product's ledger, while the action below leads to its editor.
    open: ({ key }) => void this.router.navigate(['/inventory/inventory-status'], { queryParams: { product: key } }),
    actions: [
      {
        titleKey: 'EDIT',
        icon: 'edit',
        keys: 'Ctrl+E',
        run: ({ key }) => void this.router.navigate(['/products', key, 'edit']),
      },
    ],
    report: {
      titleKey: 'STOCK_ALERTS',
      name: 'Stock Alerts',
      fields: ['name', 'code', 'minStockQty', 'qty', 'missing', 'unit', 'value'],
      isNumbered: true,
    },
  }));
}
