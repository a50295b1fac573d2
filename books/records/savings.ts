import { entityOfList, entityOfStore, type EntityStore } from '../../protocol/entities.ts';
import { isKept } from '../../protocol/books.ts';
import { isUnsent, type RecordLists } from '../../protocol/rows.ts';
import type { StoreOrder } from '../core/settings/online-store.ts';
import { round2 } from '../core/money/rounding.ts';
import { parties } from '../core/accounts/account-types.ts';
import { taxAccount, type TaxForm } from '../core/accounts/tax-accounts.ts';
import { accountDeletion, accountRecords, type AccountForm } from './people/accounts.ts';
import { clientPaymentRecords, documentPaymentRecords, mappingRecords } from './money/client-payments.ts';
import { strayDeletion } from './deletion.ts';
import type { DocumentForm } from './documents/document-form.ts';
import { orderNames, type OrderKindName } from './documents/document-kinds.ts';
import { expenseRecords } from './documents/expense-records.ts';
import { invoiceRecords } from './documents/invoice-records.ts';
import { termsRecord, type TermsForm } from './documents/kept-terms.ts';
import { arrangementRecords } from './money/balance-sheet-records.ts';
import { mergeRecords } from './people/merging.ts';
import { accountsNamed, productNamed } from './people/names.ts';
import { changed, together, type Office, type Saving } from './office.ts';
import { openingRecords } from './money/opening-records.ts';
import { orderRecords } from './documents/order-records.ts';
import { returnRecords } from './documents/return-records.ts';
import { writeOffRecords, type WriteOffForm } from './money/payment-records.ts';
import {
  categoryDeletion,
  categoryMergeRecords,
  categoryRecord,
  productRecord,
  productDeletion,
  productMergeRecords,
  reconcileRecord,
  trackingRecords,
  type CategoryForm,
  type CountForm,
  type ProductForm,
  type TrackingForm,
} from './stock/product-records.ts';
import { listingRecords, storeProductRecords, unlistingRecords } from './stock/store-products.ts';
import { receiptRecords } from './money/receipts.ts';
import { allSetOffRecords, setOffRecords } from './money/set-offs.ts';
import { moneyRecords } from './money/money-records.ts';
import { inputCreditRecords, journalRecords, taxPaymentRecords, transferRecords } from './money/transactions.ts';
import { Refused } from './money/voucher.ts';
import { uploadedRecords } from './uploaded-rows.ts';

const only = (lists: RecordLists): Saving => ({ lists: () => lists, remove: {} });

/**
 * Of an order it can be said that it is pending again, completed or cancelled; the rest follows from what delivers it.
 * Those from the online store are answered.
 */
export type OrderStatusForm =
  | { store: 'saleOrder' | 'purchaseOrder'; key: string; orderStatus: 1 | 4 | 5 }
  | { store: 'ecommSaleOrder'; key: string; orderStatus: StoreOrder['orderStatus'] };

function orderStatusRecords({ store, key, orderStatus }: OrderStatusForm, office: Office): Saving {
  const order = office.record(store, key);
  if (!order) throw new Refused('SOMETHING_WENT_WRONG');
  return only({ [entityOfStore(store)!.entityName]: [changed(order, { orderStatus })] });
}

/** Orders from the online store stay with the server, marked as deleted. */
function storeOrderDeletion({ keys }: { keys: readonly string[] }, office: Office): Saving {
  const orders = keys.flatMap((key) => office.record('ecommSaleOrder', key) ?? []);
  return only({ ecommSaleOrderList: orders.map((order) => changed(order, { enable: 1 })) });
}

/** Another window may have given the name since the form was looked through. */
const nameIsUsed = (name: string) => new Refused('NAME_IS_USED', { name: name.trim() });

function namedAccount(form: AccountForm, office: Office): Saving {
  const named = parties.includes(form.accountType) ? accountsNamed(form, office.rows('account')) : [];
  if (named.some(({ enable }) => !enable)) throw nameIsUsed(form.accountName);
  return accountRecords({ ...form, openingBalance: round2(form.openingBalance) }, office);
}

function namedProduct(form: ProductForm, office: Office): Saving {
  const named = productNamed(office.rows('product'), form.productName.trim(), form.uniqueKeyProduct);
  if (named && !named.enable) throw nameIsUsed(form.productName);
  return only({ productList: [productRecord(form, office)] });
}

export interface SavedTax extends TaxForm {
  /** The key of the tax that is edited. */
  key?: string;
  /** What is changed for one document stays on this device, unless the tax has yet to be sent anyway. */
  staysHere?: boolean;
}

function taxRecords({ key, staysHere, ...form }: SavedTax, office: Office): Saving {
  const stored = office.account(key);
  const syncFlag = !stored ? 1 : !staysHere ? 2 : isUnsent(stored) ? stored.syncFlag : 3;
  const place = { orgId: office.orgId, openedOn: office.settings.bookKeepingStartDate, syncFlag };
  return only({ accountList: [taxAccount(form, place, stored)] });
}

/**
 * New accounts, terms and the like are small enough for a screen to make them whole. Those that are stored are changed in
 * their forms, which join what others have changed.
 */
function madeRecords(lists: RecordLists): Saving {
  const others = Object.keys(lists).filter((list) => !isKept(entityOfList(list)?.store as EntityStore));
  if (others.length) throw new Error(`${others.join()} cannot be saved as they are`);
  return only(lists);
}

/** Several forms that are stored together or not at all. */
const severalRecords = (forms: readonly { kind: string; form: unknown }[], office: Office): Saving =>
  together(forms.map(({ kind, form }) => (savings[kind as keyof typeof savings] as Make)(form as never, office)));
type Make = (form: never, office: Office) => Saving;

type Announced = Record<OrderKindName, (form: DocumentForm, office: Office) => Saving>;
const ordered = Object.fromEntries(
  orderNames.map((name) => [name, (form: DocumentForm, office: Office) => orderRecords(name, form, office)]),
) as Announced;

/** Everything that can be saved, by its kind: from a form to the records that the books keep. */
export const savings = {
  sale: (form: DocumentForm, office: Office) => invoiceRecords('sale', form, office),
  purchase: (form: DocumentForm, office: Office) => invoiceRecords('purchase', form, office),
  expense: expenseRecords,
  saleReturn: (form: DocumentForm, office: Office) => returnRecords('saleReturn', form, office),
  purchaseReturn: (form: DocumentForm, office: Office) => returnRecords('purchaseReturn', form, office),
  ...ordered,
  orderStatus: orderStatusRecords,
  noStoreOrder: storeOrderDeletion,
  payment: clientPaymentRecords,
  documentPayment: documentPaymentRecords,
  mapping: mappingRecords,
  setOff: setOffRecords,
  allSetOffs: allSetOffRecords,
  receipt: receiptRecords,
  writeOff: (form: WriteOffForm, office: Office): Saving => ({
    lists: (numbers) => writeOffRecords(form, office, numbers),
    remove: {},
  }),
  account: namedAccount,
  tax: taxRecords,
  noAccount: accountDeletion,
  mergedAccounts: mergeRecords,
  openings: openingRecords,
  product: namedProduct,
  noProduct: productDeletion,
  storeProduct: storeProductRecords,
  storeProducts: listingRecords,
  noStoreProducts: unlistingRecords,
  strays: strayDeletion,
  mergedProducts: productMergeRecords,
  tracking: (forms: readonly TrackingForm[], office: Office) => only({ productList: trackingRecords(forms, office) }),
  productCategory: (form: CategoryForm, office: Office) =>
    only({ productCategoryList: [categoryRecord(form, office)] }),
  noProductCategory: categoryDeletion,
  terms: (form: TermsForm, office: Office) => only({ termsAndConditionList: [termsRecord(form, office)] }),
  balanceSheet: arrangementRecords,
  mergedProductCategories: categoryMergeRecords,
  /** What was counted on the shelf or, with reasons, what was lost. */
  counts: (forms: readonly CountForm[], office: Office) =>
    only({ reconcileList: forms.map((form) => reconcileRecord(form, office)) }),
  capital: moneyRecords,
  income: moneyRecords,
  transfer: transferRecords,
  journal: journalRecords,
  inputCredit: inputCreditRecords,
  taxPayment: taxPaymentRecords,
  made: madeRecords,
  several: severalRecords,
  uploaded: uploadedRecords,
} satisfies Record<string, Make>;

export type Savings = typeof savings;
export type FormOf<Kind extends keyof Savings> = Parameters<Savings[Kind]>[0];
