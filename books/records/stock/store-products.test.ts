import { expect, test } from 'vitest';
import type { Row } from '../../../protocol/rows.ts';
import { imagesInOrder, type StoreImage } from '../../core/settings/online-store.ts';
import type { ListedProduct } from '../record-types.ts';
import { savings } from '../savings.ts';
import { listsOf, officeWith } from '../testing.ts';
import { storeProductProblem, withImages } from './store-products.ts';

const goods = ['lamp', 'cup', 'shelf', 'gone'].map((key) => ({
  uniqueKeyProduct: key,
  productName: key,
  productCode: `C-${key}`,
  unit: 'pcs',
  description: `A ${key}`,
  rate: 10,
  purchaseRate: 4,
  enable: key === 'gone' ? 1 : 0,
  createdDate: 7,
  serverUpdatedTime: 99,
}));
const copy = (key: string, product: string, changes: Row = {}): Row => ({
  uniqueKeyEcomProduct: key,
  uniqueKeyFKProduct: product,
  productName: `Our ${product}`,
  rate: 12,
  enable: 0,
  ecomm_enable: 1,
  imageAttachments: [{ name: 'front.png', order: 1 }],
  _id: 'there',
  ...changes,
});
const copies = [
  copy('1', 'lamp', { ecomm_enable: 0 }),
  copy('2', 'cup'),
  copy('3', 'shelf', { ecomm_enable: 0, enable: 1 }),
];
const office = officeWith({ product: goods, ecommProduct: copies });

test('a product that was in the store before comes back as it was there; another one begins as the books have it', () => {
  const { ecommProductList } = listsOf(savings.storeProducts(['shelf', 'lamp', 'cup', 'gone'], office));
  expect(ecommProductList).toHaveLength(2);
  expect(ecommProductList[1]).toMatchObject({ ...copies[0], ecomm_enable: 1, syncFlag: 2 });
  expect(ecommProductList[0]).toMatchObject({
    uniqueKeyFKProduct: 'shelf',
    productName: 'shelf',
    productCode: 'C-shelf',
    rate: 10,
    purchaseRate: 4,
    ecomm_enable: 1,
    enable: 0,
    imageAttachments: [],
    syncFlag: 1,
    version: 0,
    serverUpdatedTime: 0,
  });
  expect(ecommProductList[0]['uniqueKeyEcomProduct']).toMatch(/^EcomProduct_/);
});

test('what leaves the store keeps all that was said of it there', () => {
  const { ecommProductList } = listsOf(savings.noStoreProducts(['2', 'unknown'], office));
  expect(ecommProductList).toEqual([expect.objectContaining({ ...copies[1], ecomm_enable: 0, syncFlag: 2 })]);
});

test.each([
  ['a name that another product has in the store', ' ourLAMP ', 5, 'PRODUCT_NAME_ALREADY_EXIST'],
  ['its own name', 'Our cup', 5, null],
  ['the name of one that was deleted', 'Our shelf', 5, null],
  ['no name', '  ', 5, 'PRODUCT_NAME_IS_REQUIRED'],
  ['no price', 'Cup', 0, 'PRODUCT_RATE_VALDATION'],
])('in the store, %s', (_, productName, rate, problem) => {
  const form = { key: '2', productName, rate, productCode: '', unit: '', description: '', imageAttachments: [] };
  expect(storeProductProblem(form, copies as ListedProduct[])).toBe(problem);
});

const images = (...orders: number[]): StoreImage[] => orders.map((order) => ({ name: `${order}.png`, order }));
test.each([
  ['a new one is the last', images(1, 2, 3), [], ['a', 'b'], ['1.png', '2.png', '3.png', 'a', 'b']],
  ['also when the first ones went', images(1, 2, 3, 4, 5), ['1.png', '2.png'], ['a'], ['3.png', '4.png', '5.png', 'a']],
  ['or when it takes the place of another', images(1, 2), [], ['1.png'], ['2.png', '1.png']],
  [
    'two at one place stay as they were',
    [...images(3), { name: 'x', order: 3 }, ...images(1)],
    [],
    [],
    ['1.png', '3.png', 'x'],
  ],
])('of the pictures, %s', (_, before, removed, added, after) => {
  expect(imagesInOrder(withImages(before, removed, added)).map(({ name }) => name)).toEqual(after);
});
