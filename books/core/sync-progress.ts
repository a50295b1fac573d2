import { entityOfStore, type EntityStore, type SingletonStore } from '../../protocol/entities.ts';

/** Categories go along with their products. */
type Shown = SingletonStore | Exclude<EntityStore, 'productCategory'>;

/** What a synchronisation moves, in the order of its detailed progress: the store and the label of its row. */
const rows: Record<Shown | 'pullRecordIds', string> = {
  setting: 'APP_SETTING',
  transactionNo: 'TRANSACTION_NO_SETTING',
  organization: 'ORGANIZATION',
  /** No store: the exchange of the changed keys, before any record travels. */
  pullRecordIds: 'RECORD_ID',
  account: 'ACCOUNTS',
  capitalTransaction: 'CAPITAL_TRANSACTION',
  emailTemplate: 'EMAIL_TEMPLATES',
  estimate: 'ESTIMATE_QUOTATIONS',
  expense: 'EXPENSE',
  fundTransfer: 'FUND_TRANSFER',
  journal: 'JOURNAL',
  orderPurchaseMapping: 'PURCHASE_ORDER_MAP',
  orderSaleMapping: 'SALE_ORDER_MAP',
  otherIncome: 'OTHER_INCOME',
  payment: 'PAYMENT',
  paymentLink: 'PAYMENT_LINK',
  product: 'PRODUCT_LABEL',
  purchase: 'PURCHASE',
  purchaseOrder: 'PURCHASE_ORDER',
  purchaseReturn: 'PURCHASE_RETURN',
  reconcile: 'RECONCILE',
  sale: 'SALE',
  saleOrder: 'SALE_ORDER_TITLE',
  saleReturn: 'SALE_RETURN',
  taxTransaction: 'TAX_TRANSACTION',
  termsCondition: 'TERMS_AND_CONDITION',
  writeOff: 'WRITE_OFF',
  receipt: 'RECEIPTS',
  balanceSheetCategory: 'BALANCE_SHEET_CATEGORIES',
  balanceSheetChildCategory: 'BALANCE_SHEET_SUB_CATEGORIES',
  ecommSetting: 'ECOMMERCE_SETTING',
  ecommProduct: 'E_COMMERCE_PRODUCTS',
  ecommSaleOrder: 'ECOM_SALE_ORDER',
};

export interface SyncFeatureRow {
  id: string;
  translated_key: string;
  /** The kind's list of keys in messages; the store itself for settings. */
  entityId: string;
  showLoader: boolean;
  send: { totalCount: number; postCount: number };
  receive: { totalCount: number; fetchCount: number };
}

/** The rows with nothing moved yet. */
export const syncFeatureDataList = (): SyncFeatureRow[] =>
  Object.entries(rows).map(([id, translated_key]) => ({
    id,
    translated_key,
    entityId: entityOfStore(id)?.entityId ?? id,
    showLoader: false,
    send: { totalCount: 0, postCount: 0 },
    receive: { totalCount: 0, fetchCount: 0 },
  }));
