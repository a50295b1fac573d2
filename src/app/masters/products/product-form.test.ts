import { expect, test } from 'vitest';
import { categoryDeletion } from '../../../../books/records/stock/product-records.ts';
import type { Product, ProductCategory } from '../../../../books/records/record-types.ts';
import { listsOf, officeWith } from '../../../../books/records/testing.ts';
import { categoryProblem, inCategory, productNameProblem, withStock } from './product-form.ts';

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

test.each([
  ['the first pieces bring the purchase price along', 0, 4, 0, 210],
  ['a cost that was typed stays', 0, 4, 195, 195],
  ['a cost that was taken away stays away', 4, 45, 0, 0],
])('%s', (_, before, openingStockQty, openingStockRate, cost) => {
  const form = { productName: 'Bicycle', purchaseRate: 210, openingStockQty: before };
  const stock = { inventoryEnable: true, openingStockQty, openingStockRate, minStockQty: 0 };
  expect(withStock(form, stock)).toMatchObject({ openingStockQty, openingStockRate: cost });
});
