import { credit, debit, type Side } from '../../../books/records/record-types.ts';
import type { LabelName } from './paper-words.ts';

/** What a printed document's kind decides; everything else is the same for all of them. */
export interface PaperKind {
  title: LabelName;
  /** What stands above the customer or supplier. */
  partyHeading: LabelName;
  reference: LabelName;
  /** The party's side in the voucher; on that side a round-off was taken off. */
  partySide: Side;
  /** Goods go to the customer, perhaps to an address of their own. */
  isShipped?: true;
  /** Payments and set-offs are told, and what is still open. */
  isSettled?: true;
  /** Ordered in the online store: only goods and an amount. */
  isStoreOrder?: true;
  /** The screen that changes the document. */
  editor?: (key: string, isFromPOSMode: boolean) => string;
}

const toCustomer = { partyHeading: 'billTo', reference: 'invoiceRefNo', isShipped: true } as const;
const fromSupplier = { partyHeading: 'purchaseFrom', reference: 'purchaseRefNo' } as const;

export const paperKinds = {
  INVOICE: {
    ...toCustomer,
    title: 'invoice',
    partySide: debit,
    isSettled: true,
    editor: (key, isFromPOSMode) => (isFromPOSMode ? `/sales/pos-sale/${key}/edit` : `/sales/${key}/editInvoice`),
  },
  ESTIMATE: {
    ...toCustomer,
    title: 'estimate',
    partySide: debit,
    editor: (key) => `/estimates/${key}/editInvoice`,
  },
  SALE_ORDER: {
    ...toCustomer,
    title: 'salesOrder',
    partySide: debit,
    editor: (key) => `/sale-order/${key}/editOrder`,
  },
  SALE_RETURN: {
    ...toCustomer,
    title: 'saleReturn',
    partySide: credit,
    isSettled: true,
    editor: (key) => `/sale-return/${key}/edit-sale-return`,
  },
  PURCHASE: {
    ...fromSupplier,
    title: 'purchaseRecord',
    partySide: credit,
    isSettled: true,
    editor: (key) => `/purchases/${key}/editInvoice`,
  },
  PURCHASE_ORDER: {
    ...fromSupplier,
    title: 'purchaseOrder',
    partySide: credit,
    editor: (key) => `/purchase-order/${key}/editOrder`,
  },
  PURCHASE_RETURN: {
    ...fromSupplier,
    title: 'purchaseReturn',
    partySide: debit,
    isSettled: true,
    editor: (key) => `/purchase-return/${key}/edit-purchase-return`,
  },
  ONLINE_STORE: {
    title: 'salesOrder',
    partyHeading: 'billTo',
    reference: 'invoiceRefNo',
    partySide: debit,
    isStoreOrder: true,
  },
} as const satisfies Record<string, PaperKind>;

export type PaperKindName = keyof typeof paperKinds;
