import type { StoreName } from '../../protocol/entities.ts';
import { fixedAsset, moneyTypes } from '../core/accounts/account-types.ts';
import { dayNumber, dayNumbered, type Day } from '../core/days/days.ts';
import { metrics, type FilterControls, type Metric } from '../core/tables/filter-controls.ts';
import { moneyKinds } from '../core/money/money-kinds.ts';
import type { Column, Wording } from '../core/tables/table.ts';
import { nameOf } from '../lists/ledger.ts';
import { credit, debit } from '../records/record-types.ts';
import type { Apart, Source } from '../records/source.ts';
import { gathered, type Happening } from './gathered.ts';
import { countedFrom, type Span } from './profit-loss.ts';
import type { Report } from './report.ts';

/** What tells dealings with customers from those with suppliers. */
interface Dealings {
  report: Pick<Report, 'titleKey' | 'windowTitle' | 'workbook' | 'group'>;
  documents: StoreName;
  returns: StoreName;
  asset: { type: number };
  moneySide: number;
  hasAssets: 'hasSoldAssets' | 'hasBoughtAssets';
  shownBy: 'salesBy' | 'purchasesBy';
  filters: FilterControls;
  figures: readonly Metric[];
  partyKey: string;
  /** Whether rows that come to nothing are left out. */
  isShort?: true;
}

/** The first column: what makes the groups, and what stands in them. */
export const firstColumn = (groupBy: string, isByTime: boolean, thingKey: string): Column => ({
  field: 'name',
  titleKey: isByTime ? groupBy.toUpperCase() : thingKey,
  kind: 'text',
  isNumbered: true,
});

/** Fixed assets are bought and sold now and then; their records tell what their payments do not. */
function* assetDealings(
  books: Source,
  { asset, moneySide }: Pick<Dealings, 'asset' | 'moneySide'>,
  span: Span,
  isCounted: boolean,
): Generator<Happening> {
  const isIn = (day: Day) => day >= countedFrom(books, span) && (!span.to || day <= span.to);
  for (const record of books.records('capitalTransaction')) {
    if (record['capitalTransactionType'] !== asset.type) continue;
    const { uniqueKeyCapitalTransaction: key, uniqueKeyAccountTwo: thing, transactionAmount: amount } = record;
    const day = dayNumber(record['createdDate']);
    const cents = Math.round(amount * 100);
    if (isCounted) {
      const inCash = moneyTypes.includes(books.office.account(thing)?.accountType ?? 0);
      if (isIn(dayNumbered(day))) yield { day, thing, figures: [0, cents, inCash ? cents : 0] };
      continue;
    }
    // What customers and suppliers paid for assets is not for goods.
    const settled =
      moneySide === debit
        ? books.naming(key, 'paymentLink').map((link) => ({
            payment: books.record('payment', link['uniqueKeyFKPaymentEntity']),
            amount: link['amount'] as number,
          }))
        : books
            .naming(key, 'payment')
            .filter(({ accountType }) => accountType === fixedAsset)
            .map((payment) => ({ payment, amount: payment['amount'] as number }));
    for (const { payment, amount: part } of settled) {
      const party = books.office.accountOfClient(payment?.['uniqueKeyClient']);
      if (!payment || !party || !isIn(dayNumbered(dayNumber(payment['dateOfPayment'])))) continue;
      const paidOn = dayNumber(payment['dateOfPayment']);
      yield { day: paidOn, thing: party.uniqueKeyOfAccount, figures: [0, 0, -Math.round(part * 100)] };
    }
  }
}

/** Fixed assets that customers bought, or that were paid at once. */
export const soldAssets = (books: Source, span: Span): Iterable<Happening> =>
  assetDealings(books, { asset: moneyKinds['sale-fixed-asset'], moneySide: debit }, span, true);

function happenings(books: Source, dealings: Dealings, span: Span, hasAssets: boolean, apart: Apart): Happening[] {
  const { documents, returns, moneySide } = dealings;
  const accounts = new Map<string, string>();
  const accountOf = (client: string) => {
    let account = accounts.get(client);
    if (account === undefined) {
      accounts.set(client, (account = books.office.accountOfClient(client)?.uniqueKeyOfAccount ?? ''));
    }
    return account;
  };
  const found: Happening[] = [];
  const stores = [documents, returns, 'payment'] as const;
  for (const deal of books.dealtBetween(stores, countedFrom(books, span), span.to, apart)) {
    const { store, side, day, party, cents, goods } = deal;
    const thing = accountOf(party);
    if (store === documents) found.push({ day, thing, figures: [goods, cents, 0] });
    else if (store === returns) found.push({ day, thing, figures: [-goods, -cents, 0] });
    else if (side === moneySide) found.push({ day, thing, figures: [0, 0, cents] });
  }
  return [...found, ...assetDealings(books, dealings, span, hasAssets)];
}

export const partyName = (books: Source, wording: Wording) => (key: string) =>
  nameOf(books.office.account(key), wording);

/** What was invoiced and what was paid, by time or by whom. */
const dealingsReport = (dealings: Dealings): Report => ({
  ...dealings.report,
  filters: {
    ...{ showDurationList: true, showGroupByFilter: true, shownBy: dealings.shownBy },
    ...{ allowMetricsList: dealings.figures, ...dealings.filters },
  },
  folding: 'always',
  make(books, { filter, wording }) {
    const { figures, partyKey, isShort } = dealings;
    const { groupBy } = filter;
    const isByTime = filter[dealings.shownBy] === 'byTime';
    return {
      columns: [
        firstColumn(groupBy, isByTime, partyKey),
        ...figures
          .filter((field) => filter.metrics[field])
          .map((field): Column => ({ field, titleKey: metrics[field].titleKey, kind: 'money', width: 150, zero: '–' })),
      ],
      ...gathered((apart) => happenings(books, dealings, filter, filter[dealings.hasAssets], apart), {
        ...{ groupBy, isByTime, isShort, wording, figures: figures.map((field) => ({ field })) },
        nameOf: partyName(books, wording),
      }),
    };
  },
});

export const salesAndPayments = dealingsReport({
  report: {
    titleKey: 'SALES_PAYMENT_REPORT',
    windowTitle: 'Sales/Payment Report',
    workbook: 'Sales-payment report',
    group: 'SALES',
  },
  ...{ documents: 'sale', returns: 'saleReturn', asset: moneyKinds['sale-fixed-asset'], moneySide: debit },
  ...{ hasAssets: 'hasSoldAssets', shownBy: 'salesBy', partyKey: 'CUSTOMER', isShort: true },
  filters: { showIncludeSaleAssetFilter: true },
  figures: ['grossSale', 'netSale', 'payment'],
});

export const purchasesAndPayments = dealingsReport({
  report: {
    titleKey: 'PURCHASE_REPORT',
    windowTitle: 'Purchase Report',
    workbook: 'Purchase report',
    group: 'PURCHASES_AND_COSTS',
  },
  ...{ documents: 'purchase', returns: 'purchaseReturn', asset: moneyKinds['purchase-fixed-asset'] },
  ...{ moneySide: credit, hasAssets: 'hasBoughtAssets', shownBy: 'purchasesBy', partyKey: 'SUPPLIER' },
  filters: { showIncludePurchaseAssetFilter: true },
  figures: ['grossPurchase', 'netPurchase', 'paymentReceived'],
});
