/**
 * Every kind of record, once. The local database, saving, deleting, synchronisation and the
 * server all read this table; there is no other list of stores.
 */

/** What differs from kind to kind; every other name follows from the store's. */
interface KindRow {
  store: string;
  /** The field that holds the record's global key. */
  key: string;
  /** The field that holds the document's number, for the kinds that are transactions. */
  number?: string;
  /** How the kind is called where its refused records are listed. */
  name?: string;
}

const kinds = [
  { store: 'account', key: 'uniqueKeyOfAccount', name: 'Account' },
  { store: 'capitalTransaction', key: 'uniqueKeyCapitalTransaction', number: 'formatNo', name: 'Capital Transaction' },
  { store: 'emailTemplate', key: 'uniqueKeyEmailTemplate', name: 'Email Template' },
  { store: 'estimate', key: 'uniqueEstimateId', number: 'estimateNumber', name: 'Estimate' },
  { store: 'expense', key: 'uniqueKeyExpensesEntity', number: 'expenseFormatNo', name: 'Expense' },
  { store: 'fundTransfer', key: 'uniqueKeyBankCashTransferEntity', number: 'formatNo', name: 'Fund Transfer' },
  { store: 'journal', key: 'uniqueKeyJournal', number: 'journalNo', name: 'Journal' },
  { store: 'orderPurchaseMapping', key: 'uniquePOMappingId', name: 'Purchase Order Mapping' },
  { store: 'orderSaleMapping', key: 'uniqueSOMappingId', name: 'Sale Order Mapping' },
  { store: 'otherIncome', key: 'uniqueKeyOtherIncomeTransaction', number: 'formatNo', name: 'Other Income' },
  { store: 'payment', key: 'uniqueKeyPayment', number: 'paymentNo', name: 'Payment' },
  { store: 'paymentLink', key: 'uniqueKeyLink', name: 'Payment Link' },
  { store: 'product', key: 'uniqueKeyProduct', name: 'Product' },
  { store: 'purchase', key: 'uniqueKeyPurchase', number: 'purchaseNo', name: 'Purchase' },
  { store: 'purchaseOrder', key: 'uniquePurchaseOrderId', number: 'purchaseOrderNumber', name: 'Purchase order' },
  {
    store: 'purchaseReturn',
    key: 'uniqueKeyPurchaseReturn',
    number: 'purchaseReturnFormatNumber',
    name: 'Purchase Return',
  },
  { store: 'reconcile', key: 'uniqueKeyReconcileEntity', name: 'Reconcile' },
  { store: 'sale', key: 'uniqueKeySales', number: 'salesFormatNumber', name: 'Sale' },
  { store: 'saleOrder', key: 'uniqueSaleOrderId', number: 'saleOrderNumber', name: 'Sale Order' },
  { store: 'saleReturn', key: 'uniqueKeySalesReturn', number: 'salesReturnFormatNumber', name: 'Sale Return' },
  { store: 'taxTransaction', key: 'uniqueKeyTaxTransaction', name: 'Tax Transaction' },
  { store: 'termsCondition', key: 'uniqueKeyTermsAndCondition', name: 'Terms And Conditions' },
  { store: 'writeOff', key: 'uniqueKeyWriteOff', number: 'transactionNo', name: 'Write Off' },
  { store: 'receipt', key: 'uniqueKeyReceipt', number: 'receiptNo', name: 'Receipt' },
  { store: 'ecommProduct', key: 'uniqueKeyEcomProduct' },
  { store: 'ecommSaleOrder', key: 'uniqueKeyEcomSaleOrder' },
  { store: 'balanceSheetCategory', key: 'uniqueKeyCategory', name: 'Balance Sheet Category' },
  { store: 'balanceSheetChildCategory', key: 'uniqueKeySubCategoryChild', name: 'Balance Sheet Child Category' },
  { store: 'productCategory', key: 'uniqueKeyProductCategory' },
] as const satisfies readonly KindRow[];

export type EntityStore = (typeof kinds)[number]['store'];

export interface Entity {
  readonly store: EntityStore;
  readonly key: string;
  readonly number: string | null;
  readonly name: string | null;
  /** Names the changed keys in a pull reply: "saleIds". */
  readonly id: string;
  /** Names a list of keys, in deletions and fetches: "saleIdList". */
  readonly entityId: string;
  /** Names a list of whole records: "saleList". */
  readonly entityName: string;
  /** Names the time up to which this kind has been pulled: "saleEpoch". */
  readonly watermark: string;
  /** Under this name the server tells when the kind last changed; e-mail templates have none. */
  readonly collection: string | null;
}

const wordOnTheWire: Partial<Record<EntityStore, string>> = {
  balanceSheetChildCategory: 'balanceSheetSubCategoryChild',
};
const wordOfLists: Partial<Record<EntityStore, string>> = { ...wordOnTheWire, termsCondition: 'termsAndCondition' };
const collectionNames: Partial<Record<EntityStore, string | null>> = {
  ecommProduct: 'EcommerceProductCollection',
  ecommSaleOrder: 'EcommerceSaleOrderCollection',
  reconcile: 'ReconciliationCollection',
  paymentLink: 'TransactionLinkWithPaymentCollection',
  emailTemplate: null,
};

const capital = (word: string) => word[0].toUpperCase() + word.slice(1);

/** The 29 kinds in the order in which they are sent and fetched. */
export const entities: readonly Entity[] = kinds.map((row: KindRow & { store: EntityStore }) => {
  const word = wordOnTheWire[row.store] ?? row.store;
  const lists = wordOfLists[row.store] ?? row.store;
  const collection = collectionNames[row.store];
  return Object.freeze({
    store: row.store,
    key: row.key,
    number: row.number ?? null,
    name: row.name ?? null,
    id: `${word}Ids`,
    entityId: `${lists}IdList`,
    entityName: `${lists}List`,
    watermark: `${word}Epoch`,
    collection: collection === undefined ? `${capital(lists)}Collection` : collection,
  });
});

/** One row per organisation each; they travel by requests of their own. */
export const singletonStores = ['setting', 'transactionNo', 'organization', 'ecommSetting'] as const;
export type SingletonStore = (typeof singletonStores)[number];

/** The server's names for the two singletons whose last change it tells. */
export const singletonCollections: Readonly<Partial<Record<SingletonStore, string>>> = {
  setting: 'settings_doc',
  transactionNo: 'TransactionSettingsCollection',
};

/** Stores that never leave the device, with the field that identifies a row. */
export const localStores = {
  ledger: 'uniqueKeyLedger',
  deleteRecord: 'uniqueKeyEntity',
  unsyncRecords: 'uniqueUnsyncedEntity',
  profileImages: 'uniqueIdentifier',
  user: null,
  userAccounts: null,
  /** How far an organisation's books on this device are level with the server's. */
  syncState: null,
} as const satisfies Record<string, string | null>;
export type LocalStore = keyof typeof localStores;

export type StoreName = EntityStore | SingletonStore | LocalStore;

export const storeNames: readonly StoreName[] = [
  ...entities.map((entity) => entity.store),
  ...singletonStores,
  ...(Object.keys(localStores) as LocalStore[]),
];

const lookup = (column: 'store' | 'entityName' | 'entityId') =>
  new Map<string, Entity>(entities.map((entity) => [entity[column], entity]));
const byStore = lookup('store');
const byEntityName = lookup('entityName');
const byEntityId = lookup('entityId');

export const entityOfStore = (store: string): Entity | undefined => byStore.get(store);
export const entityOfList = (entityName: string): Entity | undefined => byEntityName.get(entityName);
export const entityOfIdList = (entityId: string): Entity | undefined => byEntityId.get(entityId);

/** The field by which a store's rows are told apart, beside the organisation. */
export function keyColumn(store: StoreName): string | null {
  return byStore.get(store)?.key ?? localStores[store as LocalStore] ?? null;
}
