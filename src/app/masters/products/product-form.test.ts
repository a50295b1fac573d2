import { expect, test } from 'vitest';
import { emptyTaxForm, purchaseTax, taxAccount } from '../../../../books/core/accounts/tax-accounts.ts';
import { categoryDeletion } from '../../../../books/records/stock/product-records.ts';
import type { Product, ProductCategory } from '../../../../books/records/record-types.ts';
import { listsOf, officeWith } from '../../../../books/records/testing.ts';
import { categoryProblem, inCategory, productNameProblem, withCost } from './product-form.ts';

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
  ['the first pieces bring along what they would cost now', {}, { openingStockQty: 5 }, 10],
  ['it follows how many there are', { openingStockQty: 1, openingStockRate: 10 }, { openingStockQty: 12 }, 10],
  ['to the cent of all', { purchaseRate: 0.05 }, { openingStockQty: 1000 }, 0.04167],
  ['a price that is mended mends it', { openingStockQty: 5, openingStockRate: 10 }, { purchaseRate: 18 }, 15],
  ['a cost that was typed stays', { openingStockRate: 9 }, { openingStockQty: 5 }, 9],
  ['one that was taken away stays away', { openingStockQty: 4 }, { openingStockQty: 45 }, 0],
  [
    'what it costs by now says nothing about what was there',
    { uniqueKeyProduct: 'tube', openingStockQty: 5, openingStockRate: 10 },
    { purchaseRate: 18 },
    10,
  ],
])('the cost of an opening stock: %s', (_, before, typed, cost) => {
  const form = { ...twelve, ...before };
  for (const account of [vat(0), vat(1)]) {
    const office = officeWith({ account: [account] });
    expect({ ...form, ...withCost(form, typed, office) }).toMatchObject({ ...typed, openingStockRate: cost });
  }
});
