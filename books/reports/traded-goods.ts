/*
 * Makes the two reports on traded quantities and amounts, one for sales and one for purchases,
 * from a single recipe. Each names the movement that counts up and the one that counts down.
 * Movements between the chosen days become signed pairs of quantity and amount, which `gathered`
 * turns into rows by time or by product. The metrics in the filter decide which columns show, not
 * which figures are worked out.
 */
import type { Column } from '../core/tables/table.ts';
import { movementOrder, type MovementOrder } from '../records/facts.ts';
import type { Product } from '../records/record-types.ts';
import type { Apart } from '../records/source.ts';
import { groupedBy, shownBy } from './choices.ts';
import { firstColumn } from './dealings.ts';
import { gathered } from './gathered.ts';
import { countedFrom, nameOnDocument } from './profit-loss.ts';
import type { Report } from './report.ts';

/**
 * What sets one report apart from the other: its titles, the movement that adds (`out`) and the
 * one that takes away (`back`).
 */
interface Trade {
  report: Pick<Report, 'titleKey' | 'windowTitle' | 'workbook' | 'group'>;
  out: MovementOrder;
  back: MovementOrder;
}

/** How much of each product was sold or bought, less what came back: each on its own day. */
const tradedGoods = ({ report, out, back }: Trade): Report => ({
  ...report,
  filters: {
    showDurationList: true,
    options: [groupedBy, shownBy('productsBy', { byTime: 'BY_TIME', byProduct: 'BY_PRODUCT' })],
    figures: [
      { metric: 'quantity', titleKey: 'QUANTITY', instead: 'amount' },
      { metric: 'amount', titleKey: 'AMT_LABEL', instead: 'quantity' },
    ],
  },
  folding: 'always',
  make(books, { filter, wording }) {
    const { groupBy, metrics } = filter;
    const isByTime = filter.productsBy === 'byTime';
    const products = new Map(
      ([...books.records('product')] as unknown as Product[]).map((product) => [product.uniqueKeyProduct, product]),
    );
    // Handed over as a function, because `gathered` supplies `apart`; the days and the two kinds
    // of movement are settled here.
    const happenings = (apart: Apart) =>
      books
        .tradedBetween(countedFrom(books, filter), filter.to, apart, [out, back])
        .map(({ day, order, product: thing, qty, total }) => {
          // The sign comes from the kind of movement alone, so the quantity loses its own first. A
          // sale of 5 with a total of 500 gives [5, 500], a return of 2 with a total of 200 gives
          // [-2, -200].
          const sign = order === out ? 1 : -1;
          // The order matters: quantity first, amount second, as in the `figures` given to
          // `gathered` below.
          return { day, thing, figures: [sign * Math.abs(qty), sign * total] };
        });
    const amounts: Column[] = [{ field: 'amount', titleKey: 'AMT_LABEL', kind: 'money', width: 150 }];
    const quantities: Column[] = [
      { field: 'qty', titleKey: 'QUANTITY', kind: 'quantity', width: 110 },
      { field: 'unit', titleKey: 'MEASUREMENT_UNIT', kind: 'text', width: 70, weight: 'soft' },
    ];
    return {
      columns: [
        firstColumn(groupBy, isByTime, 'PRODUCT_LABEL'),
        ...(metrics.quantity ? quantities : []),
        ...(metrics.amount ? amounts : []),
      ],
      ...gathered(happenings, {
        groupBy,
        isByTime,
        wording,
        figures: [{ field: 'qty', isQuantity: true }, { field: 'amount' }],
        // A product that is no longer among the records still gets a name, taken from the
        // documents; its unit stays empty.
        nameOf: (key) => products.get(key)?.productName ?? nameOnDocument(books, key),
        unitOf: (key) => products.get(key)?.unit,
      }),
    };
  },
});

export const goodsSold = tradedGoods({
  report: {
    titleKey: 'PRODUCT_SALES_REPORT',
    windowTitle: 'Product Sales Report',
    workbook: 'Product sales report',
    group: 'SALES',
  },
  out: movementOrder.sale,
  back: movementOrder.saleReturn,
});

export const goodsBought = tradedGoods({
  report: {
    titleKey: 'PRODUCT_PURCHASE_REPORT',
    windowTitle: 'Product Purchase Report',
    workbook: 'Product purchase report',
    group: 'PURCHASES_AND_COSTS',
  },
  out: movementOrder.purchase,
  back: movementOrder.purchaseReturn,
});
