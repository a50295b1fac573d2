import { stampOf, today } from '../../core/days/days.ts';
import { generateUUID } from '../../core/keys.ts';
import { round2, roundToEven } from '../../core/money/rounding.ts';
import { amounts, baseRate, lineAmounts, sumOf, type Decimals, type Line, type Tax } from '../documents/amounts.ts';
import { filledFrom, heldBy, succeeded, type Successor } from '../people/merging.ts';
import { changed, envelope, type Office, type Saving } from '../office.ts';
import type { Product, ProductCategory, Reconciliation } from '../record-types.ts';
import { dayOfCount, movementOrder } from '../facts.ts';
import { countedNow } from './counts.ts';
import { quantity } from './stock.ts';
import { Refused } from '../money/voucher.ts';

/** A product as it is entered. */
export type ProductForm = Pick<Product, 'productName'> &
  Partial<
    Pick<
      Product,
      | 'uniqueKeyProduct'
      | 'productCode'
      | 'unit'
      | 'description'
      | 'minStockQty'
      | 'openingStockQty'
      | 'openingStockRate'
      | 'categoryName'
      | 'uniqueFKCategory'
      | 'isFractionEnabled'
      | 'isUnitEditable'
      | 'listItemCustomField'
      | 'imagePath'
    >
  > & { rate?: number | string | null; purchaseRate?: number | string | null; inventoryEnable?: boolean };

/** Form fields may hold numbers as texts. */
const numberOf = (value: number | string | null | undefined): number => Number(value) || 0;

export function productRecord(form: ProductForm, office: Office): Product {
  const stored = office.row('product', form.uniqueKeyProduct);
  const { inventoryEnable, ...fields } = form;
  const uniqueKeyProduct = form.uniqueKeyProduct || generateUUID('ProductEntity');
  const product = {
    productCode: '',
    unit: '',
    description: '',
    minStockQty: 0,
    openingStockQty: 0,
    openingStockRate: 0,
    categoryName: '',
    uniqueFKCategory: '',
    isFractionEnabled: false,
    isUnitEditable: true,
    isEcommerce: false,
    listItemCustomField: '',
    imagePath: '',
    deviceCreatedDate: Date.now(),
    ...stored,
    ...fields,
    ...envelope(office, stored),
    processed_flag: 0,
    pushFlag: 1,
    uniqueKeyProduct,
    uniqueKey: uniqueKeyProduct,
    productName: form.productName.trim(),
    rate: numberOf(form.rate ?? stored?.rate),
    purchaseRate: numberOf(form.purchaseRate ?? stored?.purchaseRate),
    taxRate: 0,
    remainingQty: 0,
    discountEntity: null,
    enableInvoice: inventoryEnable ?? stored?.enableInvoice ?? false,
    createdDate: office.settings.bookKeepingStartDate,
    modifiedDate: Date.now(),
  };
  return product;
}

/** Whether a product's stock is tracked, and what there was of it when the books began. */
export type TrackingForm = Pick<
  Product,
  'uniqueKeyProduct' | 'openingStockQty' | 'openingStockRate' | 'minStockQty'
> & {
  isTracked: boolean;
};

/**
 * Whether somebody may have forgotten what there was. There may have been none of what is tracked from now on; but what was
 * there has hardly cost nothing. Who has agreed to that is not asked again when something else changes.
 */
export function isStartDoubtful(
  { isTracked, openingStockQty: qty, openingStockRate: rate }: TrackingForm,
  stored: Product,
): boolean {
  if (!isTracked || (qty && rate)) return false;
  if (!stored.enableInvoice) return true;
  return !!qty && (qty !== stored.openingStockQty || !!stored.openingStockRate);
}

export function trackingRecords(forms: readonly TrackingForm[], office: Office): Product[] {
  return forms.flatMap(({ isTracked, ...figures }) => {
    const stored = office.row('product', figures.uniqueKeyProduct);
    return stored ? [changed(stored, { ...figures, enableInvoice: isTracked })] : [];
  });
}

/** A deleted product stays on the documents that name it; nobody can choose it any more, nor buy it in the online store. */
export interface ProductDeletion {
  product: string;
  /** What is left of it goes, too. */
  endsStock: boolean;
}

export function productDeletion(deletions: readonly ProductDeletion[], office: Office): Saving {
  const productList = deletions.flatMap(({ product }) => {
    const stored = office.row('product', product);
    return stored ? [changed(stored, { enable: 1 })] : [];
  });
  // Its stock goes on being counted, and there is none from today on: what past years have earned stays as it was.
  const date = stampOf(today());
  const ending = deletions.filter(({ endsStock }) => endsStock);
  const counts = ending.length ? office.rows('reconcile') : [];
  const reconcileList = ending.map(({ product }) => {
    const isOfToday = (row: Reconciliation) =>
      row.type !== movementOrder.loss && dayOfCount(row.createdDate) === today();
    const counted = counts.find((row) => row.uniqueKeyProductEntity === product && isOfToday(row));
    const { uniqueKeyReconcileEntity: key, comment = '' } = counted ?? {};
    return reconcileRecord({ key, product, qty: 0, comment, date }, office);
  });
  const gone = new Set(deletions.map(({ product }) => product));
  const copies = office.rows('ecommProduct').filter((row) => gone.has(row.uniqueKeyFKProduct));
  const ecommProductList = copies.map((row) => changed(row, { enable: 1 }));
  return { lists: () => ({ productList, ecommProductList, reconcileList }), remove: {} };
}

export interface ProductMerge {
  /** The product that stays, as it shall be. */
  kept: ProductForm;
  /** The key of the one that goes. */
  duplicate: string;
}

/** The shortest rate at which a quantity is worth an amount to the cent: it will be read and may be typed again. */
function rateOf(worth: number, qty: number): number {
  const rates = [2, 3, 4, 5, 6, 7, 8].map((places) => roundToEven(worth / qty, places));
  return rates.find((rate) => round2(qty * rate) === worth) ?? worth / qty;
}

/** What one of the pieces on a line costs, as a purchase of them alone would value it. */
export function costOfOne(line: Line, ofBill: readonly Tax[], decimals: Decimals): number {
  const bought = lineAmounts(line, decimals);
  const cost = baseRate(bought, amounts({ lines: [bought], taxes: ofBill }, decimals));
  return bought.qty ? rateOf(round2(bought.qty * cost), bought.qty) : 0;
}

const written = ['productCode', 'unit', 'description', 'rate', 'purchaseRate', 'minStockQty'] as const;

/**
 * The one that stays, with what was only written for the other, and what there was of both when the books began, as far
 * as that was counted.
 */
export function joinedProduct(stored: Product, duplicate: Product): Product {
  // A category may insist on a unit.
  const isFree = duplicate.isUnitEditable !== false;
  const kept = filledFrom(stored, duplicate, isFree ? [...written, 'categoryName', 'uniqueFKCategory'] : written);
  const tracked = [kept, duplicate].filter((product) => product.enableInvoice);
  if (!tracked.length) return kept;
  const openingStockQty = quantity(sumOf(tracked, (product) => product.openingStockQty));
  const worth = round2(sumOf(tracked, (product) => round2(product.openingStockQty * product.openingStockRate)));
  const openingStockRate = openingStockQty ? rateOf(worth, openingStockQty) : kept.openingStockRate;
  return { ...kept, enableInvoice: true, openingStockQty, openingStockRate };
}

export function productSuccessors({ kept, duplicate }: ProductMerge, office: Office): Successor[] {
  const key = kept.uniqueKeyProduct;
  if (!key || key === duplicate || !office.row('product', key) || !office.row('product', duplicate))
    throw new Refused('CANNOT_MERGE');
  return [[duplicate, key]];
}

/** Makes two products one: documents, counts and losses name the one that stays, and keep all else as it was. */
export function productMergeRecords(merge: ProductMerge, office: Office): Saving {
  const { kept, duplicate } = merge;
  const successors = productSuccessors(merge, office);
  // What is sold online has a copy of its own, which goes its own way.
  const { ecommProductList, ...lists } = succeeded(successors, heldBy(successors, office));
  return {
    lists: () => ({ ...lists, productList: [productRecord(kept, office)] }),
    remove: { productIdList: [duplicate] },
  };
}

export type CategoryForm = Pick<ProductCategory, 'productCategoryName' | 'unit' | 'unitForgedFlag'> & {
  /** The key of the category that is edited. */
  key?: string;
};

export function categoryRecord({ key, ...form }: CategoryForm, office: Office): ProductCategory {
  const stored = office.row('productCategory', key);
  return {
    deviceCreatedDate: Date.now(),
    ...stored,
    uniqueKeyProductCategory: key ?? generateUUID('productCategory'),
    orgId: office.orgId,
    productCategoryName: form.productCategoryName.trim(),
    unit: form.unit.trim(),
    unitForgedFlag: form.unitForgedFlag,
    syncFlag: stored ? 2 : 1,
    serverUpdatedTime: stored?.serverUpdatedTime ?? 0,
    rejectedFor: 0,
  };
}

/** A deleted category leaves its products behind, without one. */
export function categoryDeletion(key: string, office: Office): Saving {
  const products = office.rows('product').filter(({ uniqueFKCategory }) => uniqueFKCategory === key);
  const productList = products.map((product) => changed(product, { categoryName: '', uniqueFKCategory: '' }));
  return { lists: () => ({ productList }), remove: { productCategoryIdList: [key] } };
}

export interface CategoryMerge {
  /** The key of the category that stays. */
  kept: string;
  /** The key of the one that goes. */
  duplicate: string;
}

/** The products of the one that goes are in the other from now on, and sold by its unit where it insists on that. */
export function categoryMergeRecords({ kept: key, duplicate }: CategoryMerge, office: Office): Saving {
  const kept = office.row('productCategory', key);
  if (!kept || key === duplicate || !office.row('productCategory', duplicate)) throw new Refused('CANNOT_MERGE');
  const products = office.rows('product').filter(({ uniqueFKCategory }) => uniqueFKCategory === duplicate);
  const insists = kept.unitForgedFlag === 1;
  const place = { categoryName: kept.productCategoryName, uniqueFKCategory: key, isUnitEditable: !insists };
  const productList = products.map((product) => changed(product, { ...place, ...(insists && { unit: kept.unit }) }));
  return { lists: () => ({ productList }), remove: { productCategoryIdList: [duplicate] } };
}

export interface CountForm {
  /** The key of the count or loss that is edited. */
  key?: string;
  product: string;
  /** What was found or lost; null when that only happened on another day than was said. */
  qty: number | null;
  comment: string;
  /** A day, or the moment of the count: either way it counts on that day. */
  date: number;
  /** Turns the count into a loss of that quantity. */
  lossReason?: string;
}

export function reconcileRecord(form: CountForm, office: Office): Reconciliation {
  const stored = office.row('reconcile', form.key);
  if (form.key && !stored) throw new Refused('DELETED_MEANWHILE');
  return {
    ...stored,
    ...envelope(office, stored),
    processed_flag: 0,
    recordVersion: 0,
    createTime: 0,
    ledgerlist: null,
    uniqueKeyReconcileEntity: stored?.uniqueKeyReconcileEntity ?? generateUUID('ReconciliationEntity'),
    uniqueKeyProductEntity: form.product,
    physicalStock: form.qty ?? stored?.physicalStock,
    ...(form.qty !== null && form.lossReason === undefined && countedNow(form.qty)),
    comment: form.comment,
    createdDate: stampOf(dayOfCount(form.date)),
    rate: 0,
    ...(form.lossReason !== undefined && { type: 88, lossComment: form.lossReason }),
  } as Reconciliation;
}
