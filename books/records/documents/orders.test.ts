import { expect, test } from 'vitest';
import { lineAmounts } from './amounts.ts';
import { emptyDocument, type DocumentForm } from './document-form.ts';
import { orderRecords } from './order-records.ts';
import { previewForm } from './preview-form.ts';
import type { Row } from '../../../protocol/rows.ts';
import type { SaleOrder } from '../record-types.ts';
import { listsOf, officeWith } from '../testing.ts';

const typed = {
  qty: 2,
  rate: 59,
  taxes: [
    { account: 'vat', rate: 18, inclusive: true },
    { account: 'levy', rate: 5, inclusive: false },
  ],
};
const texts = { product: 'tea', productName: 'Tea', productCode: 'T-1', description: '', unit: 'box', discount: null };
const form: DocumentForm = {
  ...emptyDocument('saleOrder'),
  lines: [{ key: 'line', ...texts, ...lineAmounts(typed, officeWith().settings), listItemCustomField: '' }],
  discount: { flat: false, value: 10 },
  poNumber: '   ',
};
const save = (orders: SaleOrder[] = []) =>
  listsOf(orderRecords('saleOrder', form, officeWith({ saleOrder: orders })))[
    'saleOrderList'
  ][0] as unknown as SaleOrder;

test('an order posts nothing, and keeps its status when it is edited', () => {
  const order = save();
  expect(order).toMatchObject({ saleOrderNumber: 'SALEORD-1', orderStatus: 1, poNumber: null, amount: 111.51 });
  expect(order).not.toHaveProperty('ledgerEntity');
  expect(save([{ ...order, orderStatus: 4 }])).toMatchObject({ orderStatus: 4, syncFlag: 2 });
});

test('on paper it reads like an invoice', () => {
  expect(previewForm('saleOrder', save() as unknown as Row, { row: () => undefined })).toMatchObject({
    transactionNo: 'SALEORD-1',
    saleProductList: [{ productCode: 'T-1', total: 123.9 }],
    discountEntity: { percentage: 10, calculatedDiscount: 12.39 },
  });
});
