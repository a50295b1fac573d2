import type { EntityStore, StoreName } from '../../../protocol/entities.ts';
import { expense, indirectExpense, otherIncome, purchase, sale } from '../../core/accounts/account-types.ts';
import type { Series } from '../../core/settings/numbering.ts';
import { payableKinds, type PayableKindName } from '../money/payable-kinds.ts';
import { credit, debit, type Side } from '../record-types.ts';

export const documentNames = [
  'sale',
  'purchase',
  'expense',
  'saleReturn',
  'purchaseReturn',
  'estimate',
  'saleOrder',
  'purchaseOrder',
] as const;
export type DocumentKindName = (typeof documentNames)[number];

/**
 * All that tells one kind of document from the others. Records, editor, view, lists and paper read it; none of them
 * asks what a document is called.
 */
export interface DocumentKind {
  store: EntityStore;
  /** What the keys of its records begin with. */
  prefix: string;
  series: Series;
  /** The party's side in its voucher, or in the one that it leads to: debit for customers, who owe. */
  side: Side;
  /** How its records name what all documents have. */
  names: {
    number: string;
    reference: string;
    terms: string;
    header: string;
    footer: string;
    created: string;
    lines: string;
    /** Where others have "notes". */
    notes?: string;
    /** Tells a document with lines from a mere amount; without this field all have lines. */
    hasLines?: string;
    goodsAccount?: string;
  };
  parts: PartNames;
  line: { prefix: string; key: string; document: string };
  /** Of what is not made of goods: each line is one amount on an account of one of these types. */
  lineAccounts?: readonly number[];
  /** What the user is asked for beside the party, the day and the goods. */
  asks: {
    /** The type of the accounts that its goods are booked on. */
    goodsAccountType?: number;
    /** What customers or suppliers pay for it, and by when. */
    payments?: true;
    /** Money that goes back, and what else of theirs it is set against. */
    refunds?: true;
    /** Without a party it is paid at once, from a cash or bank account. */
    paidFrom?: true;
    /** Whether a mere amount will do. */
    amountOnly?: true;
    roundOff?: true;
    /** Nobody need know what a line costs before it is delivered. */
    openRates?: true;
  };
  /** 1 taxes on sales, 2 on purchases. */
  taxType: 1 | 2;
  /** What products cost here, and where a new product keeps its first price. */
  rateField: 'rate' | 'purchaseRate';
  /** Accounts of its other charges: their type, what marks them, and how a new one is asked for. */
  charges: { accountType: number; defaultAccount: number; otherExpenseCharge: 1 | 4 };
  /** Only of documents that post a voucher. */
  voucher?: { ledgerType: number; taxTransactionType: number };
  /** Which way its goods change the stock. */
  movesStock?: 1 | -1;
  /** What a document of another kind is that this one can be made from, by how it comes about. */
  madeFrom?: Partial<Record<'order' | 'estimate', DocumentKindName>>;
  /** Bears the reference of that one, by which customers know their order; a bill has the supplier's own. */
  keepsReference?: true;
  /** The records that tell how much of an order's line has been delivered. */
  mapping?: {
    store: EntityStore;
    prefix: string;
    key: string;
    order: string;
    document: string;
    line: string;
    quantity: string;
    /** Marks a line that was taken from an order. */
    fromOrder: string;
  };
  /** Fields of orders that differ from one to the other. */
  order?: {
    /** Tells its round-off from those of the other kinds: the next one that is free is 666. */
    roundOffType: number;
    taxPrefix: string;
    taxAccountType: number;
    /** Without a status nothing of it is delivered in parts. */
    fields: { orderStatus?: number; estimateStatus?: number; uniqueFKSales?: string };
  };
  /** What is returned names the documents that it was delivered with: one as a whole, or several line by line. */
  returns?: {
    kind: DocumentKindName;
    /** The built-in account that its goods are booked on. */
    goodsAccount: string;
    whole: string;
    mappings: string;
    returned: string;
    document: string;
    mappedLine: string;
    sourceLine: string;
    /** Marks a line that was taken from such a document. */
    fromDocument: string;
    /** What else its lines say. */
    lineFields?: object;
  };
}

/** How the parts of a record name what all of them have. */
export interface PartNames {
  client: string;
  product: string;
  taxAccount: string;
  taxAmount: string;
  chargeAccount: string;
  discountFlag: string;
  discountPercentage: string;
  discountAmount: string;
}

/** Documents that post a voucher, and those that only promise one, were written by different hands. */
const posted: PartNames = {
  client: 'uniqueKeyFKClient',
  product: 'uniqueKeyFKProduct',
  taxAccount: 'uniqueKeyTaxAccountEntry',
  taxAmount: 'calculateTax',
  chargeAccount: 'uniqueKeyOtherChargeAccountEntry',
  discountFlag: 'discountFlag',
  discountPercentage: 'percentage',
  discountAmount: 'discountAmount',
};
const ordered: PartNames = {
  client: 'uniqueFKClient',
  product: 'uniqueFKProduct',
  taxAccount: 'uniqueFKTaxAccountEntry',
  taxAmount: 'calculatedTaxAmt',
  chargeAccount: 'uniqueFKOtherChargeAccountEntry',
  discountFlag: 'discFlag',
  discountPercentage: 'discPercentage',
  discountAmount: 'discAmount',
};

const onSales = {
  taxType: 1,
  rateField: 'rate',
  charges: { accountType: otherIncome, defaultAccount: 0, otherExpenseCharge: 4 },
} as const;
const onPurchases = {
  taxType: 2,
  rateField: 'purchaseRate',
  charges: { accountType: indirectExpense, defaultAccount: 22, otherExpenseCharge: 1 },
} as const;
const invoiceTexts = { header: 'headerInvoice', footer: 'footerInvoice' } as const;
const orderTexts = {
  header: 'header',
  footer: 'footer',
  terms: 'termAndCondition',
  created: 'deviceCreatedDate',
} as const;

export const documentKinds = {
  sale: {
    ...onSales,
    store: 'sale',
    prefix: 'SaleEntity',
    series: 'sale',
    side: payableKinds.sale.side,
    names: {
      ...invoiceTexts,
      number: 'salesFormatNumber',
      reference: 'invoiceRefNo',
      terms: 'termsAndConditions',
      created: 'deviceCreatedDate',
      lines: 'saleProductList',
      hasLines: 'invoiceGenerated',
      goodsAccount: 'uniqueKeyFKSaleAccountKey',
    },
    parts: posted,
    line: { prefix: 'SaleProductEntity', key: 'uniqueKeyInvoiceProduct', document: 'uniqueKeyFKInvoice' },
    asks: {
      goodsAccountType: sale,
      payments: true,
      amountOnly: true,
      roundOff: true,
    },
    voucher: { ledgerType: 1, taxTransactionType: 1 },
    movesStock: -1,
    madeFrom: { order: 'saleOrder', estimate: 'estimate' },
    keepsReference: true,
    mapping: {
      store: 'orderSaleMapping',
      prefix: 'SOSMapping',
      key: 'uniqueSOMappingId',
      order: 'uniqueSaleOrderId',
      document: 'uniqueKeySales',
      line: 'uniqueSaleLineItemId',
      quantity: 'soldQuantity',
      fromOrder: 'isSaleOrderProduct',
    },
  },
  purchase: {
    ...onPurchases,
    store: 'purchase',
    prefix: 'PurchaseEntity',
    series: 'purchase',
    side: payableKinds.purchase.side,
    names: {
      ...invoiceTexts,
      number: 'purchaseNo',
      reference: 'refNo',
      terms: 'termAndCondition',
      created: 'deviceCreateDate',
      lines: 'purchaseProductList',
      hasLines: 'invoiceGenerated',
      goodsAccount: 'uniqueKeyTransactionFKAccountKey',
    },
    parts: posted,
    line: { prefix: 'PurchaseProductEntity', key: 'uniqueKeyInvoiceProduct', document: 'uniqueKeyFKInvoice' },
    asks: { goodsAccountType: purchase, payments: true, amountOnly: true, roundOff: true },
    voucher: { ledgerType: 2, taxTransactionType: 3 },
    movesStock: 1,
    madeFrom: { order: 'purchaseOrder' },
    mapping: {
      store: 'orderPurchaseMapping',
      prefix: 'POPMapping',
      key: 'uniquePOMappingId',
      order: 'uniquePurchaseOrderId',
      document: 'uniqueKeyPurchase',
      line: 'uniquePurchaseLineItemId',
      quantity: 'purchaseQuantity',
      fromOrder: 'isPurchaseOrderProduct',
    },
  },
  expense: {
    ...onPurchases,
    store: 'expense',
    prefix: 'ExpenseEntity',
    series: 'expense',
    side: payableKinds.expense.side,
    names: {
      ...invoiceTexts,
      number: 'expenseFormatNo',
      reference: 'refNo',
      terms: 'termAndCondition',
      notes: 'narration',
      created: 'deviceCreateDate',
      lines: 'expenseChildList',
    },
    parts: { ...posted, client: 'uniqueKeyClientEntity', product: 'uniqueKeyExpensesAccountEntity' },
    line: {
      prefix: 'ExpenseDetailEntity',
      key: 'uniqueKeyExpensesDetailEntity',
      document: 'uniqueKeyExpensesEntity',
    },
    lineAccounts: [indirectExpense, expense],
    asks: { payments: true, paidFrom: true },
    voucher: { ledgerType: 3, taxTransactionType: 5 },
  },
  saleReturn: {
    ...onSales,
    store: 'saleReturn',
    prefix: 'SalesReturnEntity',
    series: 'salesReturn',
    side: payableKinds.saleReturn.side,
    names: {
      ...invoiceTexts,
      number: 'salesReturnFormatNumber',
      reference: 'invoiceRefNo',
      terms: 'termsAndConditions',
      created: 'deviceCreatedDate',
      lines: 'saleReturnProductList',
      hasLines: 'invoiceProductAvailable',
      goodsAccount: 'uniqueKeyFKSaleReturnAccountKey',
    },
    parts: posted,
    line: { prefix: 'SaleReturnProductEntity', key: 'uniqueKeySaleReturnProduct', document: 'uniqueKeyFKSaleReturn' },
    asks: { refunds: true, roundOff: true },
    voucher: { ledgerType: 26, taxTransactionType: 1 },
    movesStock: 1,
    returns: {
      kind: 'sale',
      goodsAccount: 'AC_SALE_RET',
      whole: 'uniqueFKSaleEntity',
      mappings: 'saleReturnMappingList',
      returned: 'uniqueSaleReturnId',
      document: 'uniqueKeySales',
      mappedLine: 'uniqueSalesReturnLineItemId',
      sourceLine: 'uniqueSaleLineItemId',
      fromDocument: 'isSaleInvProduct',
      lineFields: { cogsValue: 0 },
    },
  },
  purchaseReturn: {
    ...onPurchases,
    store: 'purchaseReturn',
    prefix: 'PurchaseReturnEntity',
    series: 'purchaseReturn',
    side: payableKinds.purchaseReturn.side,
    names: {
      ...invoiceTexts,
      number: 'purchaseReturnFormatNumber',
      reference: 'refNo',
      terms: 'termsAndConditions',
      created: 'deviceCreatedDate',
      lines: 'purchaseReturnProductList',
      hasLines: 'invoiceProductAvailable',
      goodsAccount: 'uniqueKeyFKPurchaseReturnAccountKey',
    },
    parts: posted,
    line: {
      prefix: 'PurchaseReturnProductEntity',
      key: 'uniqueKeyPurchaseReturnProduct',
      document: 'uniqueKeyFKPurchaseReturn',
    },
    asks: { refunds: true, roundOff: true },
    voucher: { ledgerType: 27, taxTransactionType: 1 },
    movesStock: -1,
    returns: {
      kind: 'purchase',
      goodsAccount: 'AC_PURCHASE_RET',
      whole: 'uniqueFKPurchaseEntity',
      mappings: 'purchaseReturnMappingList',
      returned: 'uniquePurchaseReturnId',
      document: 'uniqueKeyPurchase',
      mappedLine: 'uniquePurchaseReturnLineItemId',
      sourceLine: 'uniquePurchaseLineItemId',
      fromDocument: 'isPurchaseInvProduct',
    },
  },
  estimate: {
    ...onSales,
    store: 'estimate',
    prefix: 'Estimate',
    series: 'estimate',
    side: debit,
    names: {
      ...orderTexts,
      number: 'estimateNumber',
      reference: 'estimateRefNo',
      header: 'headerEstimate',
      footer: 'footerEstimate',
      lines: 'productList',
    },
    parts: ordered,
    line: { prefix: 'EstProdEntity', key: 'uniqueKeyEstProdEntity', document: 'uniqueFKEstimate' },
    asks: { roundOff: true },
    order: {
      roundOffType: 333,
      taxPrefix: 'EstOrdTaxEntity',
      taxAccountType: 1,
      fields: { estimateStatus: 0, uniqueFKSales: '' },
    },
  },
  saleOrder: {
    ...onSales,
    store: 'saleOrder',
    prefix: 'SaleOrder',
    series: 'saleOrder',
    side: debit,
    names: { ...orderTexts, number: 'saleOrderNumber', reference: 'refNo', lines: 'orderProductList' },
    parts: ordered,
    line: { prefix: 'SalOrdProdEntity', key: 'uniqueKeySOProdEntity', document: 'uniqueFKSaleOrder' },
    asks: { roundOff: true, openRates: true },
    order: {
      roundOffType: 444,
      taxPrefix: 'EstOrdTaxEntity',
      taxAccountType: 1,
      fields: { orderStatus: 1, estimateStatus: 0 },
    },
  },
  purchaseOrder: {
    ...onPurchases,
    store: 'purchaseOrder',
    prefix: 'PurcOrder',
    series: 'purchaseOrder',
    side: credit,
    names: { ...orderTexts, number: 'purchaseOrderNumber', reference: 'refNo', lines: 'orderProductList' },
    parts: ordered,
    line: { prefix: 'PurcProdEntity', key: 'uniqueKeyPOProdEntity', document: 'uniqueFKPurchaseOrder' },
    asks: { roundOff: true, openRates: true },
    order: { roundOffType: 555, taxPrefix: 'PurcOrdTaxEntity', taxAccountType: 3, fields: { orderStatus: 1 } },
  },
} as const satisfies Record<DocumentKindName, DocumentKind>;

/** The kinds whose rows have a field. */
type With<Field extends string> = {
  [Name in DocumentKindName]: (typeof documentKinds)[Name] extends Record<Field, object> ? Name : never;
}[DocumentKindName];

/** Documents that are paid, those of them that deliver goods, and what comes back of these. */
export type InvoiceKindName = With<'madeFrom'>;
export type ReturnKindName = With<'returns'>;
export type PaidKindName = Exclude<Extract<DocumentKindName, PayableKindName>, ReturnKindName>;
export type OrderKindName = With<'order'>;

/** What is only offered or ordered, and posts nothing. */
export const orderNames = documentNames.filter((name): name is OrderKindName => 'order' in documentKinds[name]);

export const documentKind = (name: DocumentKindName): DocumentKind => documentKinds[name];
export const kindOfStore = (store: StoreName): DocumentKind | undefined =>
  documentNames.map(documentKind).find((kind) => kind.store === store);
export const isPayable = (name: DocumentKindName): name is PaidKindName => !!documentKind(name).asks.payments;
export const isReturn = (name: DocumentKindName): name is ReturnKindName => !!documentKind(name).returns;
export const returnNames = documentNames.filter(isReturn);

/** The documents that bring back what was delivered with those of a kind. */
export const returnsOf = (name: DocumentKindName): ReturnKindName | undefined =>
  documentNames.find((other): other is ReturnKindName => documentKind(other).returns?.kind === name);

/** Where the documents of a kind lie that people see as one: what comes back stands among what was delivered. */
export function storesOf(name: DocumentKindName): EntityStore[] {
  const returns = returnsOf(name);
  return [documentKind(name).store, ...(returns ? [documentKind(returns).store] : [])];
}
