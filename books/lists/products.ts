import { dayOf, dayOfMoment } from '../core/days/days.ts';
import type { Column, Mark } from '../core/tables/table.ts';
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

/** Only those who count their stock see it; a workbook always has it. */
const counted: readonly Column<ProductRow>[] = [
  { field: 'openingStockQty', titleKey: 'OPENING_STOCK', kind: 'quantity', zero: '–', givesWay: true },
  { field: 'openingDay', titleKey: 'OPENING_DAY', kind: 'day', weight: 'soft', givesWay: true },
  { field: 'minStockQty', titleKey: 'MINIMUM_STOCK', kind: 'quantity', zero: '–' },
];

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
    {
      field: 'notes',
      titleKey: 'DESCRIPTION',
      kind: 'text',
      width: 96,
      weight: 'soft',
      needs: 'inventoryEnable',
      givesWay: true,
    },
    { field: 'code', titleKey: 'PRODUCT_SERVICES_CODE', kind: 'text', width: 84, isWhole: true, weight: 'soft' },
    { field: 'unit', titleKey: 'MEASUREMENT_UNIT', kind: 'text', width: 52, weight: 'soft' },
    { field: 'tag', titleKey: 'INVENTORY_STATUS', kind: 'tag', width: 84, needs: 'inventoryEnable' },
    ...counted.map((column) => ({ ...column, needs: 'inventoryEnable' }) as const),
    { field: 'purchaseRate', titleKey: 'PURCHASE_RATE', kind: 'money', width: 80, zero: '–' },
    { field: 'rate', titleKey: 'SALE_RATE', kind: 'money', width: 80, zero: '–' },
    ...counted.map((column) => ({ ...column, isLong: true }) as const),
    { field: 'openingStockRate', titleKey: 'OPENING_STOCK_RATE', kind: 'money', isLong: true },
    { field: 'description', titleKey: 'DESCRIPTION', kind: 'text', isLong: true },
  ],
  alsoSearched: [],
};
