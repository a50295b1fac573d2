import type { DocumentKindName } from '../../../books/records/documents/document-kinds.ts';
import type { LabelName } from './paper-words.ts';

/** What a printed document's kind decides; everything else is the same for all of them. */
export interface PaperKind {
  title: LabelName;
  /** What stands above the customer or supplier. */
  partyHeading: LabelName;
  reference: LabelName;
  /** The document that it shows; orders from the online store are none of the books' own. */
  document?: DocumentKindName;
  /** Goods go to the customer, perhaps to an address of their own. */
  isShipped?: true;
  /** Payments and set-offs are told, and what is still open. */
  isSettled?: true;
  /** Its lines are amounts, without quantity and rate. */
  hasNoGoods?: true;
  /** Ordered in the online store: only goods and an amount. */
  isStoreOrder?: true;
}

const toCustomer = { partyHeading: 'billTo', reference: 'invoiceRefNo', isShipped: true } as const;
const fromSupplier = { partyHeading: 'purchaseFrom', reference: 'purchaseRefNo' } as const;

export const paperKinds = {
  INVOICE: {
    ...toCustomer,
    title: 'invoice',
    document: 'sale',
    isSettled: true,
  },
  ESTIMATE: {
    ...toCustomer,
    title: 'estimate',
    document: 'estimate',
  },
  SALE_ORDER: {
    ...toCustomer,
    title: 'salesOrder',
    document: 'saleOrder',
  },
  SALE_RETURN: {
    ...toCustomer,
    title: 'saleReturn',
    document: 'saleReturn',
    isSettled: true,
  },
  PURCHASE: {
    ...fromSupplier,
    title: 'purchaseRecord',
    document: 'purchase',
    isSettled: true,
  },
  EXPENSE: {
    ...fromSupplier,
    title: 'expense',
    document: 'expense',
    isSettled: true,
    hasNoGoods: true,
  },
  PURCHASE_ORDER: {
    ...fromSupplier,
    title: 'purchaseOrder',
    document: 'purchaseOrder',
  },
  PURCHASE_RETURN: {
    ...fromSupplier,
    title: 'purchaseReturn',
    document: 'purchaseReturn',
    isSettled: true,
  },
  ONLINE_STORE: {
    title: 'salesOrder',
    partyHeading: 'billTo',
    reference: 'invoiceRefNo',
    isStoreOrder: true,
  },
} as const satisfies Record<string, PaperKind>;

export type PaperKindName = keyof typeof paperKinds;
/** Papers of documents that lie in the books. */
export type DocumentPaper = Exclude<PaperKindName, 'ONLINE_STORE'>;

/** The paper of a kind of document. */
export const paperOf = (document: DocumentKindName): DocumentPaper =>
  (Object.keys(paperKinds) as DocumentPaper[]).find((name) => paperKinds[name].document === document)!;
