import { dayNumbered } from '../core/days/days.ts';
import type { Metric } from '../core/tables/filter-controls.ts';
import type { Column, ReportRow, Wording } from '../core/tables/table.ts';
import { sumOf } from '../records/documents/amounts.ts';
import type { OrderKindName } from '../records/documents/document-kinds.ts';
import type { Product } from '../records/record-types.ts';
import type { Ordered, Source } from '../records/source.ts';
import { noStock, quantity } from '../records/stock/stock.ts';
import { shownBy } from './choices.ts';
import { partyName } from './dealings.ts';
import { countedFrom, type Span } from './profit-loss.ts';
import type { Report } from './report.ts';
import { trackedProducts } from './tracked-products.ts';

interface Orders {
  report: Pick<Report, 'titleKey' | 'windowTitle' | 'workbook' | 'group'>;
  kind: Exclude<OrderKindName, 'estimate'>;
  partyKey: string;
  by: 'saleOrdersBy' | 'purchaseOrdersBy';
  ways: Readonly<Record<string, string>>;
  gathers: 'gathersSaleOrders' | 'gathersPurchaseOrders';
  gathersKey: string;
  metrics: readonly [number: Metric, ordered: Metric, pending: Metric];
}

/** The lines of a period's orders, with the accounts of their customers or suppliers. */
function orderedLines(books: Source, kind: Orders['kind'], span: Span): Ordered[] {
  const { office } = books;
  return books.orderedBetween(kind, countedFrom(books, span), span.to).flatMap((line) => {
    const party = office.accountOfClient(line.party)?.uniqueKeyOfAccount;
    return party ? [{ ...line, party }] : [];
  });
}

const { compare } = new Intl.Collator(undefined, { numeric: true });

/** What was ordered and has not come or gone yet, by product or by whom. */
const ordersReport = ({ report, kind, partyKey, by, ways, gathers, gathersKey, metrics }: Orders): Report => ({
  ...report,
  filters: {
    showDurationList: true,
    options: [shownBy(by, ways)],
    figures: [
      { metric: metrics[0], titleKey: 'ORDER_NUM', instead: metrics[2] },
      { metric: metrics[1], titleKey: 'ORDER_QTY', instead: metrics[0] },
      { metric: metrics[2], titleKey: 'PENDING_QTY', instead: metrics[0] },
    ],
    // What is put together has no number of its own.
    boxes: [{ field: gathers, titleKey: gathersKey, inPlaceOf: metrics[0] }],
  },
  folding: 'always',
  make(books, { filter, wording }) {
    const isByProduct = filter[by] === 'byProduct';
    const isGathered = filter[gathers];
    const products = new Map(
      ([...books.records('product')] as unknown as Product[]).map((product) => [product.uniqueKeyProduct, product]),
    );
    const lines = orderedLines(books, kind, filter).filter(({ product }) => products.has(product));
    const names: Record<'product' | 'party', (key: string) => string> = {
      product: (key) => products.get(key)!.productName,
      party: partyName(books, wording as Wording),
    };
    const [outer, inner] = isByProduct ? (['product', 'party'] as const) : (['party', 'product'] as const);
    const tracked = trackedProducts(books, [...products.values()]);
    const stocks = tracked.size ? books.stocks() : new Map<string, typeof noStock>();
    const ofProduct = (key: string) => ({
      unit: products.get(key)!.unit,
      ...(tracked.has(key) && { stock: (stocks.get(key) ?? noStock).qty }),
    });
    const sums = (own: readonly Ordered[]) => ({
      ordered: quantity(sumOf(own, (line) => line.ordered)),
      pending: quantity(sumOf(own, (line) => line.pending)),
    });
    const named = (own: readonly Ordered[], by: 'product' | 'party') =>
      [...Map.groupBy(own, (line) => line[by])]
        .map(([key, its]) => ({ key, its, name: names[by](key) }))
        .sort((a, b) => compare(a.name, b.name));

    const groups = new Map(named(lines, outer).map((group) => [group.key, group]));
    const rowsIn = (key: string, own: readonly Ordered[]): ReportRow[] =>
      isGathered
        ? named(own, inner).map(({ key: other, its, name }) => ({
            within: key,
            name,
            ...sums(its),
            unit: products.get(isByProduct ? key : other)!.unit,
            ...(!isByProduct && ofProduct(other)),
          }))
        : own
            .toSorted((a, b) => a.day - b.day || a.created - b.created)
            .map((line) => ({
              within: key,
              name: names[inner](line[inner]),
              number: line.number,
              day: dayNumbered(line.day),
              ...sums([line]),
              unit: products.get(line.product)!.unit,
              ...(!isByProduct && ofProduct(line.product)),
            }));

    const [number, ordered, pending] = metrics.map((metric) => filter.metrics[metric]);
    const figure = { kind: 'quantity', width: 110 } as const;
    const columns: (Column | false)[] = [
      { field: 'name', titleKey: isByProduct ? 'PRODUCT_LABEL' : partyKey, kind: 'text' },
      number && !isGathered && { field: 'number', titleKey: 'ORDER_NUM', kind: 'text', width: 112, isWhole: true },
      number && !isGathered && { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
      ordered && { ...figure, field: 'ordered', titleKey: 'ORDER_QTY' },
      pending && { ...figure, field: 'pending', titleKey: 'PENDING_QTY' },
      { field: 'unit', titleKey: 'MEASUREMENT_UNIT', kind: 'text', width: 70, weight: 'soft' },
      !!books.office.settings.inventoryEnable && { ...figure, field: 'stock', titleKey: 'IN_STOCK_NOW' },
    ];
    return {
      columns: columns.filter((column) => !!column),
      rows: Array.from(groups.values(), ({ key, its, name }, at): ReportRow => ({
        look: 'group',
        key,
        name,
        place: at + 1,
        ...sums(its),
        ...(isByProduct && ofProduct(key)),
      })),
      inside: (key) => rowsIn(key, groups.get(key)!.its),
    };
  },
});

export const saleOrdersReport = ordersReport({
  report: {
    titleKey: 'SALE_ORDER_REPORT',
    windowTitle: 'Sale Order Report',
    workbook: 'Sale order report',
    group: 'SALES',
  },
  kind: 'saleOrder',
  partyKey: 'CUSTOMER',
  by: 'saleOrdersBy',
  ways: { byProduct: 'BY_PRODUCT', byClient: 'BY_CUSTOMER' },
  gathers: 'gathersSaleOrders',
  gathersKey: 'GROUP_ORDERS_WITH_PRODUCT_CUSTOMER',
  metrics: ['saleOrderNo', 'saleOrderQty', 'saleOrderPendingQty'],
});

export const purchaseOrdersReport = ordersReport({
  report: {
    titleKey: 'PURCHASE_ORDER_REPORT',
    windowTitle: 'Purchase Order Report',
    workbook: 'Purchase order report',
    group: 'PURCHASES_AND_COSTS',
  },
  kind: 'purchaseOrder',
  partyKey: 'SUPPLIER',
  by: 'purchaseOrdersBy',
  ways: { byProduct: 'BY_PRODUCT', byClient: 'BY_SUPPLIER' },
  gathers: 'gathersPurchaseOrders',
  gathersKey: 'GROUP_ORDERS_WITH_PRODUCT_SUPPLIER',
  metrics: ['purchaseOrderNo', 'purchaseOrderQty', 'purchaseOrderPendingQty'],
});
