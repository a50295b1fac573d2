import type { EntityStore } from '../../protocol/entities.ts';
import type { Series } from '../core/numbering.ts';
import type { PayableKindName } from './document-payments.ts';
import { debit, type Side } from './record-types.ts';

/**
 * What differs between the documents that post a voucher and are settled by payments: the names
 * of their fields and the codes in their records. Which side everything stands on follows from
 * the party's side in `payableKinds`.
 */
export interface InvoiceKind {
  store: EntityStore;
  prefix: string;
  ledgerType: number;
  series: Series;
  /** The kind's own name for a field that all kinds have. */
  number: string;
  reference: string;
  goodsAccount: string;
  terms: string;
  created: string;
  lines: string;
  linePrefix: string;
  /** Marks a line that was taken from an order. */
  lineFromOrder: string;
  /** `transactionType` of its bill taxes. */
  taxTransactionType: number;
  /** The records that tell how much of an order's line has been delivered. */
  mapping: {
    store: EntityStore;
    prefix: string;
    key: string;
    order: string;
    document: string;
    line: string;
    quantity: string;
  };
}

export const invoiceKinds = {
  sale: {
    store: 'sale',
    prefix: 'SaleEntity',
    ledgerType: 1,
    series: 'sale',
    number: 'salesFormatNumber',
    reference: 'invoiceRefNo',
    goodsAccount: 'uniqueKeyFKSaleAccountKey',
    terms: 'termsAndConditions',
    created: 'deviceCreatedDate',
    lines: 'saleProductList',
    linePrefix: 'SaleProductEntity',
    lineFromOrder: 'isSaleOrderProduct',
    taxTransactionType: 1,
    mapping: {
      store: 'orderSaleMapping',
      prefix: 'SOSMapping',
      key: 'uniqueSOMappingId',
      order: 'uniqueSaleOrderId',
      document: 'uniqueKeySales',
      line: 'uniqueSaleLineItemId',
      quantity: 'soldQuantity',
    },
  },
  purchase: {
    store: 'purchase',
    prefix: 'PurchaseEntity',
    ledgerType: 2,
    series: 'purchase',
    number: 'purchaseNo',
    reference: 'refNo',
    goodsAccount: 'uniqueKeyTransactionFKAccountKey',
    terms: 'termAndCondition',
    created: 'deviceCreateDate',
    lines: 'purchaseProductList',
    linePrefix: 'PurchaseProductEntity',
    lineFromOrder: 'isPurchaseOrderProduct',
    taxTransactionType: 3,
    mapping: {
      store: 'orderPurchaseMapping',
      prefix: 'POPMapping',
      key: 'uniquePOMappingId',
      order: 'uniquePurchaseOrderId',
      document: 'uniqueKeyPurchase',
      line: 'uniquePurchaseLineItemId',
      quantity: 'purchaseQuantity',
    },
  },
} as const satisfies Partial<Record<PayableKindName, InvoiceKind>>;
export type InvoiceKindName = keyof typeof invoiceKinds;

/** Documents that only announce a sale or purchase: no voucher, no payments. */
export interface OrderKind {
  store: EntityStore;
  prefix: string;
  series: Series;
  /** The party's side in the sale or purchase that it leads to. */
  side: Side;
  number: string;
  header: string;
  footer: string;
  lines: string;
  linePrefix: string;
  lineKey: string;
  lineDocument: string;
  /** `estOrdType` of its round-off. */
  roundOffType: number;
}

export const orderKinds = {
  saleOrder: {
    store: 'saleOrder',
    prefix: 'SaleOrder',
    series: 'saleOrder',
    side: debit,
    number: 'saleOrderNumber',
    header: 'header',
    footer: 'footer',
    lines: 'orderProductList',
    linePrefix: 'SalOrdProdEntity',
    lineKey: 'uniqueKeySOProdEntity',
    lineDocument: 'uniqueFKSaleOrder',
    roundOffType: 444,
  },
} as const satisfies Record<string, OrderKind>;
export type OrderKindName = keyof typeof orderKinds;
