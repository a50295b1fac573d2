import { expect, test } from 'vitest';
import { salesAndPayments } from '../../reports/dealings.ts';
import { saleOrdersReport } from '../../reports/orders.ts';
import type { Report } from '../../reports/report.ts';
import { goodsSold } from '../../reports/traded-goods.ts';
import { usualFilter, type ListFilter } from './list-filter.ts';
import { withAccounts, withBox, withMetric } from './filter-controls.ts';

type Metric = keyof ListFilter['metrics'];

const showing = (...shown: Metric[]): ListFilter => {
  const filter = usualFilter();
  for (const name of Object.keys(filter.metrics) as Metric[]) filter.metrics[name] = shown.includes(name);
  return filter;
};
const shownIn = ({ metrics: metrics }: ListFilter) => Object.keys(metrics).filter((name) => metrics[name as Metric]);

const orders = saleOrdersReport.filters;

test.each<[Metric, Report, Metric]>([
  ['netSale', salesAndPayments, 'payment'],
  ['grossSale', salesAndPayments, 'payment'],
  ['payment', salesAndPayments, 'grossSale'],
  ['quantity', goodsSold, 'amount'],
  ['saleOrderNo', saleOrdersReport, 'saleOrderPendingQty'],
  ['saleOrderQty', saleOrdersReport, 'saleOrderNo'],
])('a report whose last figure is %s cannot do without any', (last, { filters }, instead) => {
  const offered = filters.figures!.map(({ metric }) => metric);
  expect(shownIn(withMetric(showing(last), last, false, filters))).toEqual([instead]);
  expect(shownIn(withMetric(showing(...offered), last, false, filters))).toHaveLength(offered.length - 1);
});

test('orders have either numbers or groups', () => {
  const [box] = orders.boxes!;
  const grouped = withBox(showing('saleOrderNo'), box, true, orders);
  expect([shownIn(grouped), grouped.gathersSaleOrders]).toEqual([['saleOrderPendingQty'], true]);
  expect(shownIn(withBox(grouped, box, false, orders))).toContain('saleOrderNo');
  expect(withMetric(grouped, 'saleOrderNo', true, orders).gathersSaleOrders).toBe(false);
});

test('the box for all accounts follows the single ones', () => {
  const none = withAccounts(usualFilter(), []);
  expect(none.hasMoneyAccounts).toBe(false);
  expect(withAccounts(none, ['bank']).hasMoneyAccounts).toBe(true);
});
