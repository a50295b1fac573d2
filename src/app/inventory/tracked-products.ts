import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { isStartDoubtful, type TrackingForm } from '../../../books/records/stock/product-records.ts';
import type { Product } from '../../../books/records/record-types.ts';
import { byName } from '../core/by-name.ts';
import { placeNamed } from '../core/places.ts';
import { Notices } from '../core/services/notices.ts';
import { Records } from '../forms/services/records.ts';
import { askingAboutStart } from '../forms/asking-about-start.ts';
import { noteOf, TypedPage } from '../forms/typed-page.ts';
import { type Typed, type TypedColumn, type TypedRow, type TypedRows } from '../forms/typed-table.ts';

interface TrackedRow extends TypedRow {
  stored: Product;
}

const isTracked = ({ stored }: TrackedRow, typed: Typed): boolean =>
  (typed['isTracked'] as boolean | undefined) ?? Boolean(stored.enableInvoice);

/** Perhaps there really was none of it; perhaps it was forgotten, and profit and stock are wrong. */
const hasNoStart = ({ enableInvoice, openingStockQty, openingStockRate }: Product): boolean =>
  Boolean(enableInvoice) && !(openingStockQty && openingStockRate);

const figure = (
  field: 'openingStockQty' | 'openingStockRate' | 'minStockQty',
  titleKey: string,
  decimals: number,
): TypedColumn<TrackedRow> => ({
  field,
  titleKey,
  decimals,
  width: 150,
  kind: 'amount',
  value: ({ stored }) => stored[field],
  waits: (row, typed) => !isTracked(row, typed),
});

/** Which products are counted, and what there was of them when the books began. */
@Component({
  selector: 'app-tracked-products',
  imports: [TypedPage],
  template: `
    <app-typed-page
      titleKey="TRACKED_PRODUCTS"
      hintKey="TRACKED_PRODUCTS_HINT"
      emptyKey="NO_PRODUCT_SERVICE_TXT"
      [begin]="begin"
      saveKey="SAVE_PRODUCTS"
      [rows]="rows()"
      [columns]="columns"
      [(typed)]="typed"
      [count]="changes().length"
      [store]="store"
      (leave)="leave()"
    />
  `,
  styles: ':host { display: contents; }',
})
export class TrackedProducts {
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly askAboutStart = askingAboutStart();

  protected readonly begin = placeNamed('NEW_PRODUCT');
  protected readonly columns: readonly TypedColumn<TrackedRow>[] = [
    { field: 'isTracked', titleKey: 'TRACKED', width: 44, kind: 'tick', value: (row) => isTracked(row, {}) },
    figure('openingStockQty', 'OPENING_STOCK', 0),
    figure('openingStockRate', 'OPENING_STOCK_RATE', 2),
    figure('minStockQty', 'MINIMUM_STOCK', 0),
  ];
  protected readonly rows = computed<TrackedRow[]>(() => {
    const products = this.records.office().rows('product');
    return byName(
      products
        .filter((product) => !product.enable)
        .map((stored) => ({
          key: stored.uniqueKeyProduct,
          name: stored.productName,
          note: noteOf(stored),
          warningKey: hasNoStart(stored) ? 'BEGAN_WITHOUT_STOCK' : undefined,
          stored,
        })),
    );
  });
  protected readonly typed = signal<TypedRows>(new Map());
  /** Only what is different is stored: others may be changing the rest at the same time. */
  protected readonly changes = computed<TrackingForm[]>(() =>
    this.rows().flatMap((row) => {
      const typed = this.typed().get(row.key);
      if (!typed) return [];
      const { uniqueKeyProduct, openingStockQty, openingStockRate, minStockQty, enableInvoice } = row.stored;
      const before = { openingStockQty, openingStockRate, minStockQty, isTracked: Boolean(enableInvoice) };
      const after = { ...before, ...typed } as typeof before;
      for (const field of ['openingStockQty', 'openingStockRate', 'minStockQty'] as const) after[field] ||= 0;
      return JSON.stringify(after) === JSON.stringify(before) ? [] : [{ uniqueKeyProduct, ...after }];
    }),
  );

  protected readonly store = async (): Promise<void> => {
    const changes = this.changes();
    if (!changes.length || !(await this.isMeant(changes))) return;
    const saved = await this.records.save('tracking', changes);
    if (this.notices.outcome(saved, { key: 'PRODUCTS_SAVED', of: { count: changes.length } })) {
      this.typed.set(new Map());
    }
  };

  private isMeant(changes: readonly TrackingForm[]): Promise<boolean> {
    const office = this.records.office();
    const doubtful = changes.filter((start) => isStartDoubtful(start, office.row('product', start.uniqueKeyProduct)!));
    return this.askAboutStart(doubtful.length);
  }

  protected leave = () => void this.router.navigateByUrl('/inventory/inventory-status');
}
