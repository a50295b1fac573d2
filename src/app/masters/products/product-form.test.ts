import { expect, test } from 'vitest';
import { emptyTaxForm, purchaseTax, taxAccount } from '../../../../books/core/accounts/tax-accounts.ts';
import { categoryDeletion } from '../../../../books/records/stock/product-records.ts';
import type { Product, ProductCategory } from '../../../../books/records/record-types.ts';
import { listsOf, officeWith } from '../../../../books/records/testing.ts';
import { begunForm, categoryProblem, inCategory, productNameProblem, withCost } from './product-form.ts';

const stored = (productName: string, enable = 0) => ({ uniqueKeyProduct: productName, productName, enable }) as Product;
const products = [stored('Widget A'), stored('Old Lamp', 1), stored('Shelf')];

test.each([
  ['Lamp', undefined, null],
  ['', undefined, { textKey: 'PRODUCT_NAME_IS_REQUIRED' }],
  ['widgeta', undefined, { textKey: 'PRODUCT_NAME_ALREADY_EXIST' }],
  ['Shelf', 'Widget A', { bearer: products[2] }],
  ['OLD LAMP', undefined, { deleted: products[1] }],
  ['WIDGET A', 'Widget A', null],
  ['Old Lamp', 'Shelf', { textKey: 'NAME_OF_DELETED_PRODUCT' }],
])('the name "%s" for the product "%s"', (productName, uniqueKeyProduct, problem) => {
  const found = productNameProblem({ productName, uniqueKeyProduct }, products);
  if (problem) expect(found).toMatchObject(problem);
  else expect(found).toBeNull();
});

const fruits = {
  uniqueKeyProductCategory: 'f',
  productCategoryName: 'Fruits',
  unit: 'kg',
  unitForgedFlag: 1,
} as ProductCategory;

test.each([
  ['Fruit s', 'kg', undefined, { textKey: 'PRODUCT_CATEGORY_NAME_ALREADY_EXISTS', field: 'name' }],
  ['FRUITS', 'kg', 'f', null],
  ['Nuts', ' ', undefined, { textKey: 'ALL_FIELDS_REQUIRED', field: 'unit' }],
])('the category "%s" in "%s"', (productCategoryName, unit, key, problem) => {
  expect(categoryProblem({ key, productCategoryName, unit, unitForgedFlag: 0 }, [fruits])).toEqual(problem);
});

test('a category locks the unit of its products, and its deletion leaves them as they are', () => {
  const apple = { ...stored('Apple'), ...inCategory(fruits) };
  expect(apple).toMatchObject({ unit: 'kg', isUnitEditable: false, categoryName: 'Fruits' });
  const deletion = categoryDeletion('f', officeWith({ product: [apple as never, ...(products as never[])] }));
  expect(listsOf(deletion).productList).toMatchObject([
    { uniqueKeyProduct: 'Apple', uniqueFKCategory: '', categoryName: '', unit: 'kg', syncFlag: 2 },
  ]);
  expect(deletion.remove).toEqual({ productCategoryIdList: ['f'] });
});

const vat = (taxApplicableOn: number) =>
  taxAccount(
    {
      ...emptyTaxForm(purchaseTax),
      taxName: 'VAT',
      taxApplicableOn,
      taxInclExcl: 1,
      initiallyChecked: true,
      taxRateList: [{ taxValue: 20, isDefault: true }],
    },
    { orgId: 0, openedOn: 0, syncFlag: 1 },
  );

const twelve = { productName: 'Inner tube', purchaseRate: 12, openingStockQty: 0, openingStockRate: 0 };
test.each([
  ['without a stock there is none', {}, {}, 0],
  ['the first pieces bring along what they would cost now', {}, { openingStockQty: 5 }, 10],
  ['to the cent of all', {}, { purchaseRate: 0.05, openingStockQty: 1000 }, 0.04167],
  ['what was said stays', {}, { openingStockQty: 5, openingStockRate: 9 }, 9],
  ['also that it was nothing', {}, { openingStockQty: 5, openingStockRate: 0 }, 0],
  [
    'what it costs by now says nothing about what was there',
    { openingStockQty: 5, openingStockRate: 10 },
    { purchaseRate: 18, openingStockQty: 6 },
    10,
  ],
])('the cost of an opening stock: %s', (_, stored, typed, cost) => {
  const form = { ...begunForm({ ...twelve, ...stored }), ...typed };
  for (const account of [vat(0), vat(1)]) {
    expect(withCost(form, officeWith({ account: [account] }))).toEqual({ ...form, openingStockRate: cost });
  }
});
