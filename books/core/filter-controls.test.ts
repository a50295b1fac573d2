import { expect, test } from 'vitest';
import { listFilterObject, type ListFilter } from './list-filter.ts';
import { withAccounts, withBox, withMetric } from './filter-controls.ts';

type Metric = keyof ListFilter['metricsToShow'];

const showing = (...shown: Metric[]): ListFilter => {
  const filter = listFilterObject();
  for (const name of Object.keys(filter.metricsToShow) as Metric[]) filter.metricsToShow[name] = shown.includes(name);
  return filter;
};
const shownIn = ({ metricsToShow }: ListFilter) =>
  Object.keys(metricsToShow).filter((name) => metricsToShow[name as Metric]);

const sales: Metric[] = ['grossSale', 'netSale', 'payment'];
const goods: Metric[] = ['quantity', 'amount'];
const orders: Metric[] = ['saleOrderNo', 'saleOrderQty', 'saleOrderPendingQty'];

test.each<[Metric, Metric[], Metric]>([
  ['netSale', sales, 'payment'],
  ['grossSale', sales, 'payment'],
  ['payment', sales, 'grossSale'],
  ['quantity', goods, 'amount'],
  ['saleOrderNo', orders, 'saleOrderPendingQty'],
  ['saleOrderQty', orders, 'saleOrderNo'],
])('a report whose last figure is %s cannot do without any', (last, offered, instead) => {
  expect(shownIn(withMetric(showing(last), last, false, offered))).toEqual([instead]);
  expect(shownIn(withMetric(showing(...offered), last, false, offered))).toHaveLength(offered.length - 1);
});

test('orders have either numbers or groups', () => {
  const grouped = withBox(showing('saleOrderNo'), 'applyGroupProductOrCustomer', true);
  expect(shownIn(grouped)).toEqual(['saleOrderPendingQty']);
  expect(shownIn(withBox(grouped, 'applyGroupProductOrCustomer', false))).toContain('saleOrderNo');
  expect(withMetric(grouped, 'saleOrderNo', true, orders).applyGroupProductOrCustomer).toBe(false);
});

test('the box for all accounts follows the single ones', () => {
  const none = withAccounts(listFilterObject(), []);
  expect(none.applyShowCashBankAccount).toBe(false);
  expect(withAccounts(none, ['bank']).applyShowCashBankAccount).toBe(true);
});
