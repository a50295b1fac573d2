import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import type { ProductRow } from '../../../../books/lists/products.ts';
import { Records } from '../../forms/services/records.ts';
import { ListFrame } from '../../lists/list-frame.ts';
import type { ListScreen } from '../../lists/list-screen.ts';
import { ProductDeletion } from './product-deletion.ts';

/** Everything that is on offer. */
@Component({
  selector: 'app-product-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen" />',
  styles: ':host { display: contents }',
})
export class ProductListComponent {
  private readonly deletion = inject(ProductDeletion);
  private readonly records = inject(Records);
  private readonly router = inject(Router);

  protected readonly screen: ListScreen<'products'> = {
    list: 'products',
    titleKey: 'PRODUCTS',
    searchKey: 'SEARCH_PRODUCTS',
    firstSort: { field: 'name', ascending: true },
    create: { address: '/products/add', titleKey: 'NEW_PRODUCT' },
    upload: '/batch-upload/product',
    emptyTitleKey: 'NO_PRODUCT_SERVICE_TXT',
    emptyTextKey: 'AUTOMATICALLY_CREATED_TXT',
    emptyIcon: 'category',
    open: (row) => this.edit(row),
    remove: (rows) => this.deletion.delete(rows),
    notesKey: 'products',
    notesTitleKey: 'DESCRIPTION',
    actions: [
      { titleKey: 'EDIT', icon: 'edit', keys: 'Ctrl+E', run: (row) => this.edit(row) },
      {
        titleKey: 'IN_STOCK_BOUGHT_SOLD',
        icon: 'inventory_2',
        fits: ({ tag }) => tag === 'ENABLED' && this.records.office().settings.inventoryEnable,
        run: ({ key }) => void this.router.navigate(['/inventory/inventory-status'], { queryParams: { product: key } }),
      },
    ],
    report: {
      titleKey: 'PRODUCTS',
      name: 'Product List Report',
      file: 'Product report',
      fields: [
        'name',
        'code',
        'unit',
        'minStockQty',
        'openingStockQty',
        'openingStockRate',
        'rate',
        'purchaseRate',
        'description',
      ],
    },
  };

  private edit({ key }: ProductRow): void {
    void this.router.navigate(['/products', key, 'edit']);
  }
}
