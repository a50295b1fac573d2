import { round2 } from '../core/money/rounding.ts';
import type { Column, ReportRow, Wording } from '../core/tables/table.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { movementOrder } from '../records/facts.ts';
import type { Product } from '../records/record-types.ts';
import type { Source } from '../records/source.ts';
import { quantity } from '../records/stock/stock.ts';
import { assetBoxes } from './choices.ts';
import { soldAssets, partyName } from './dealings.ts';
import { countedFrom, type Span } from './profit-loss.ts';
import type { Report } from './report.ts';

const most = 5;
const { compare } = new Intl.Collator(undefined, { numeric: true });
/** One for each of the best, and the last for all others. */
const colours = ['--part-1', '--part-2', '--part-3', '--part-5', '--part-6', '--part-4'];

/** Who bought how much, or what was sold how often. */
interface Seller {
  name: string;
  cents: number;
  qty?: number;
  unit?: string;
}

interface Ranking {
  report: Pick<Report, 'titleKey' | 'windowTitle' | 'workbook' | 'file' | 'filters'>;
  columns: readonly Column[];
  of(books: Source, span: Span & { hasSoldAssets: boolean }, wording: Wording): Seller[];
}

/** The five to whom, or of which, most was sold, and what they are of all; the others are one click away. */
const bestSellers = ({ report, columns, of }: Ranking): Report => ({
  ...report,
  group: 'SALES',
  folding: 'always',
  make(books, { filter, wording }) {
    const all = of(books, filter, wording).sort((a, b) => b.cents - a.cents || compare(a.name, b.name));
    const whole = sumOf(all, ({ cents }) => cents);
    const shareOf = (cents: number) => (whole ? round2((cents / whole) * 100) : 0);
    const rowOf = ({ cents, ...seller }: Seller): ReportRow => ({
      ...seller,
      amount: cents / 100,
      share: shareOf(cents),
    });
    const [best, others] = [all.slice(0, most), all.slice(most)];
    const rest = sumOf(others, ({ cents }) => cents);
    const qty = quantity(sumOf(others, (other) => other.qty ?? 0));
    const gathered: ReportRow = {
      look: 'group',
      key: 'others',
      name: { say: 'OTHER' },
      colour: colours[most],
      amount: rest / 100,
      share: shareOf(rest),
      ...(qty && { qty }),
    };
    const shares = [...best.map(({ cents }) => cents), ...(others.length ? [rest] : [])];
    return {
      columns: [
        ...columns,
        { field: 'amount', titleKey: 'AMT_LABEL', kind: 'money', width: 150 },
        { field: 'share', titleKey: '', title: '%', kind: 'quantity', width: 80, isNumbered: true },
      ],
      rows: [
        ...best.map((seller, place) => ({ ...rowOf(seller), colour: colours[place] })),
        ...(others.length ? [gathered, ...others.map((other) => ({ ...rowOf(other), within: 'others' }))] : []),
      ],
      drawn: shares.map((cents, place) => ({ cents, colour: colours[place] })),
    };
  },
});

export const bestCustomers = bestSellers({
  report: {
    titleKey: 'SALES_BY_CLIENTS_TOP5',
    windowTitle: 'Sales By Clients',
    workbook: 'Sales By Clients Report - Top 5',
    file: 'Sales-by-client-report',
    filters: { showDurationList: true, boxes: [assetBoxes.hasSoldAssets] },
  },
  columns: [{ field: 'name', titleKey: 'CUSTOMER', kind: 'text' }],
  of(books, span, wording) {
    const customers = new Map<string, number>();
    const add = (account: string, cents: number) => customers.set(account, (customers.get(account) ?? 0) + cents);
    const dealt = books.dealtBetween(['sale', 'saleReturn'], countedFrom(books, span), span.to, {
      days: false,
      things: true,
    });
    for (const { store, party, cents } of dealt) {
      const account = books.office.accountOfClient(party);
      if (account) add(account.uniqueKeyOfAccount, store === 'sale' ? cents : -cents);
    }
    if (span.hasSoldAssets) {
      for (const { thing, figures } of soldAssets(books, span)) add(thing, figures[1]);
    }
    const nameOf = partyName(books, wording);
    return [...customers].map(([account, cents]) => ({ name: nameOf(account), cents }));
  },
});

export const bestProducts = bestSellers({
  report: {
    titleKey: 'SALES_BY_PRODUCTS_TOP5',
    windowTitle: 'Sales By Products',
    workbook: 'Sales By Products - Top 5',
    file: 'Sales-by-product-report',
    filters: { showDurationList: true },
  },
  columns: [
    { field: 'name', titleKey: 'PRODUCT_SERVICES', kind: 'text' },
    { field: 'qty', titleKey: 'QUANTITY', kind: 'quantity', width: 110 },
    { field: 'unit', titleKey: 'MEASUREMENT_UNIT', kind: 'text', width: 70, weight: 'soft' },
  ],
  of(books, span) {
    const sold = new Map(
      books
        .tradedBetween(countedFrom(books, span), span.to, { days: false, things: true }, [movementOrder.sale])
        .map(({ product, qty, total }) => [product, { qty: -qty, cents: total }]),
    );
    // What came back counts on the sale that it comes from, whenever that was.
    for (const { product, qty, cents } of books.broughtBackOf(countedFrom(books, span), span.to)) {
      const own = sold.get(product);
      if (!own) continue;
      own.qty -= qty;
      own.cents -= cents;
    }
    return ([...books.records('product')] as unknown as Product[]).flatMap((product) => {
      const own = sold.get(product.uniqueKeyProduct);
      const qty = quantity(own?.qty ?? 0);
      return own && qty > 0 ? [{ name: product.productName, unit: product.unit, qty, cents: own.cents }] : [];
    });
  },
});
