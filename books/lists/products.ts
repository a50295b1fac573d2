import { dayOf, dayOfMoment } from '../core/days.ts';
import type { Mark } from '../core/table.ts';
import type { Product } from '../records/record-types.ts';
import { noDocument, type ListKind, type ListRow } from './prepared-list.ts';

/** A product or service that is on offer. */
export interface ProductRow extends ListRow {
  name: string;
  code: string;
  unit: string;
  /** Whether its stock is tracked, as a text. */
  tag: 'ENABLED' | 'DISABLED';
  minStockQty: number;
  openingStockQty: number;
  openingStockRate: number;
  openingDay: string;
  purchaseRate: number;
  rate: number;
  description: string;
}

export const products: ListKind<ProductRow> = {
  stores: ['product'],
  rowOf: (_, record) => {
    const product = record as unknown as Product;
    if (product.enable) return null;
    return {
      ...noDocument,
      marks: [] as Mark[],
      key: product.uniqueKeyProduct,
      created: product.deviceCreatedDate ?? 0,
      modifiedOn: dayOfMoment(product.device_modified_on),
      notes: product.description,
      isDeletable: true,
      name: product.productName,
      code: product.productCode,
      unit: product.unit,
      tag: product.enableInvoice ? 'ENABLED' : 'DISABLED',
      minStockQty: product.minStockQty,
      openingStockQty: product.openingStockQty,
      openingStockRate: product.openingStockRate,
      openingDay: product.openingStockQty ? dayOf(product.createdDate) : '',
      purchaseRate: product.purchaseRate,
      rate: product.rate,
      description: product.description,
    };
  },
  columns: [
    { field: 'name', titleKey: 'PRODUCT_SERVICES_NAME', kind: 'text', weight: 'strong' },
    { field: 'code', titleKey: 'PRODUCT_SERVICES_CODE', kind: 'text', width: 130, weight: 'soft' },
    { field: 'unit', titleKey: 'MEASUREMENT_UNIT', kind: 'text', width: 90, weight: 'soft' },
    { field: 'tag', titleKey: 'INVENTORY_STATUS', kind: 'tag', width: 110, needs: 'inventoryEnable' },
    { field: 'purchaseRate', titleKey: 'PURCHASE_RATE', kind: 'money', width: 120, zero: '–' },
    { field: 'rate', titleKey: 'SALE_RATE', kind: 'money', width: 120, zero: '–' },
    { field: 'minStockQty', titleKey: 'MINIMUM_STOCK', kind: 'quantity', isLong: true },
    { field: 'openingStockQty', titleKey: 'OPENING_STOCK', kind: 'quantity', isLong: true },
    { field: 'openingStockRate', titleKey: 'OPENING_STOCK_RATE', kind: 'money', isLong: true },
    { field: 'openingDay', titleKey: 'OPENING_DATE', kind: 'day', isLong: true },
    { field: 'description', titleKey: 'DESCRIPTION', kind: 'text', isLong: true },
  ],
  alsoSearched: [],
};
