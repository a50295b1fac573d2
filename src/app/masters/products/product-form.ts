import { purchaseTax } from '../../../../books/core/accounts/tax-accounts.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import { productNamed, sameName } from '../../../../books/records/people/names.ts';
import { productFormOf } from '../../../../books/records/opened-forms.ts';
import { costOfOne, type CategoryForm, type ProductForm } from '../../../../books/records/stock/product-records.ts';
import type { Office } from '../../../../books/records/office.ts';
import type { Product, ProductCategory } from '../../../../books/records/record-types.ts';
import { taxesOf, usesTaxes, usualTaxes } from '../../forms/taxes/offered-taxes.ts';

export const emptyProductForm = (
  { inventoryEnable }: Pick<DeviceSettings, 'inventoryEnable'>,
  productName = '',
): ProductForm => ({
  productName,
  productCode: '',
  unit: '',
  rate: null,
  purchaseRate: null,
  description: '',
  inventoryEnable,
  openingStockQty: 0,
  openingStockRate: 0,
  minStockQty: 0,
  categoryName: '',
  uniqueFKCategory: '',
  isFractionEnabled: false,
  isUnitEditable: true,
  imagePath: '',
});

/** Where there was nothing when the books began, nobody has said yet what it had cost. */
export const begunForm = (form: ProductForm): ProductForm =>
  form.openingStockQty || form.openingStockRate ? form : { ...form, openingStockRate: undefined };

/** As long as nobody says otherwise, what was there has cost what it costs now, when it is bought with the usual taxes. */
export function withCost(form: ProductForm, office: Office): ProductForm {
  if (form.openingStockRate !== undefined) return form;
  const accounts = usesTaxes(office.settings) ? taxesOf(office, purchaseTax) : [];
  const line = { qty: form.openingStockQty ?? 0, rate: Number(form.purchaseRate), taxes: usualTaxes(accounts, 1) };
  return { ...form, openingStockRate: costOfOne(line, usualTaxes(accounts, 0), office.settings) };
}

/** A category brings its unit along, and may insist on it. */
export const inCategory = (category: ProductCategory | undefined): Partial<ProductForm> => ({
  categoryName: category?.productCategoryName ?? '',
  uniqueFKCategory: category?.uniqueKeyProductCategory ?? '',
  isUnitEditable: category?.unitForgedFlag !== 1,
  ...(category && { unit: category.unit }),
});

export interface ProductNameProblem {
  textKey: string;
  /** The product of this name that was switched off, and could be used again instead. */
  deleted?: Product;
  /** The one that has the name, and can take this one in. */
  bearer?: Product;
}

export function productNameProblem(form: ProductForm, products: readonly Product[]): ProductNameProblem | null {
  if (!form.productName.trim()) return { textKey: 'PRODUCT_NAME_IS_REQUIRED' };
  const named = productNamed(products, form.productName.trim(), form.uniqueKeyProduct);
  if (!named) return null;
  const bearer = form.uniqueKeyProduct ? named : undefined;
  if (!named.enable) return { textKey: 'PRODUCT_NAME_ALREADY_EXIST', bearer };
  if (form.uniqueKeyProduct) return { textKey: 'NAME_OF_DELETED_PRODUCT' };
  return { textKey: 'PRODUCT_SERVOCE_ALREADY_AVAILABLE_DO_YOU_WANT_TO_RENABLE', deleted: named };
}

/** A deleted product in use again is what it was, but stands where the new one was meant to stand. */
export const productBroughtBack = (deleted: Product, { categoryName, uniqueFKCategory }: ProductForm): ProductForm => ({
  ...productFormOf(deleted),
  categoryName,
  uniqueFKCategory,
});

export interface CategoryProblem {
  textKey: string;
  field?: 'name' | 'unit';
}

export function categoryProblem(form: CategoryForm, categories: readonly ProductCategory[]): CategoryProblem | null {
  const name = form.productCategoryName.trim();
  if (!name) return { textKey: 'ALL_FIELDS_REQUIRED', field: 'name' };
  const isTaken = categories.some(
    (other) => other.uniqueKeyProductCategory !== form.key && sameName(other.productCategoryName, name),
  );
  if (isTaken) return { textKey: 'PRODUCT_CATEGORY_NAME_ALREADY_EXISTS', field: 'name' };
  return form.unit.trim() ? null : { textKey: 'ALL_FIELDS_REQUIRED', field: 'unit' };
}
