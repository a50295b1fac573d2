/*
 * Sets what was invoiced against what was paid, once for sales and once for purchases, from one
 * shared builder that a Dealings description steers. Documents, returns, payments and fixed assets
 * are all turned into happenings: a day, an account key and three figures in cents, for gross, net
 * and payments. The report hands a function that makes them to gathered, which says through apart
 * whether days and accounts must be told apart. Payments for fixed assets need the most care,
 * since they are counted, left out or added separately depending on the assets box and on the type
 * of the party.
 */
import type { StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { customer, fixedAsset, moneyTypes, parties, supplier } from '../core/accounts/account-types.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { dayNumber, dayNumbered } from '../core/days/days.ts';
import type { Figure } from '../core/tables/filter-controls.ts';
import { moneyKinds } from '../core/money/money-kinds.ts';
import type { Column, Wording } from '../core/tables/table.ts';
import { nameOf } from '../lists/ledger.ts';
import { credit, debit } from '../records/record-types.ts';
import type { Apart, Source } from '../records/source.ts';
import { assetBoxes, groupedBy, shownBy } from './choices.ts';
import { gathered, type Happening } from './gathered.ts';
import { countedFrom, type Span } from './profit-loss.ts';
import { toCents } from './profit-sections.ts';
import type { Report } from './report.ts';

/** What tells dealings with customers from those with suppliers. */
interface Dealings {
  report: Pick<Report, 'titleKey' | 'windowTitle' | 'workbook' | 'group'>;
  documents: StoreName;
  returns: StoreName;
  /**
   * Compared with capitalTransactionType to pick the asset records that belong to this direction.
   */
  asset: { type: number };
  /** Of whose accounts the money comes, or to whose it goes; what goes the other way is given back. */
  partyType: number;
  /**
   * Payments on this side fill the third figure: debit for sales, credit for purchases. It also
   * decides how paidForAssets finds its payments.
   */
  moneySide: number;
  hasAssets: 'hasSoldAssets' | 'hasBoughtAssets';
  by: 'salesBy' | 'purchasesBy';
  ways: Readonly<Record<string, string>>;
  /**
   * Their order must match the triples made in happenings: gross, net, payments. Swapping two
   * entries would put amounts under the wrong heading.
   */
  figures: readonly Figure[];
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

/**
 * Both ends belong to the span, and an empty end leaves it open. The day number is turned into a
 * written day first, because the bounds are written days.
 */
const isIn = (books: Source, span: Span, day: number): boolean =>
  dayNumbered(day) >= countedFrom(books, span) && (!span.to || dayNumbered(day) <= span.to);

function* assetRecords(books: Source, { type }: Dealings['asset']): Generator<Row> {
  for (const record of books.records('capitalTransaction')) {
    if (record['capitalTransactionType'] === type) yield record;
  }
}

/** Fixed assets are bought and sold now and then, and some of them were paid at once. */
function* assetsDealt(books: Source, asset: Dealings['asset'], span: Span): Generator<Happening> {
  // The day is checked after reading, since assetRecords goes through the records of all days.
  for (const { uniqueKeyAccountTwo: thing, transactionAmount: amount, createdDate } of assetRecords(books, asset)) {
    const day = dayNumber(createdDate);
    // Rounding removes the fractions that multiplying leaves: 1.1 * 100 gives 110.00000000000001,
    // which becomes 110 cents.
    const cents = Math.round(amount * 100);
    // An asset booked against a money account was paid on the spot, so its amount stands under
    // payments as well as under net. One booked against a party counts as net alone, and its
    // payment is found by paidForAssets.
    const inCash = moneyTypes.includes(books.office.account(thing)?.accountType ?? 0);
    if (isIn(books, span, day)) yield { day, thing, figures: [0, cents, inCash ? cents : 0] };
  }
}

/** Fixed assets that customers bought, or that were paid at once. */
export const soldAssets = (books: Source, span: Span): Iterable<Happening> =>
  assetsDealt(books, moneyKinds['sale-fixed-asset'], span);

interface Paid {
  day: number;
  account: Account;
  cents: number;
}

/** What customers and suppliers paid, or were paid, for assets. */
function* paidForAssets(books: Source, { asset, moneySide }: Dealings, span: Span): Generator<Paid> {
  // Asset records are taken whatever their day, because it is the day of payment that must lie in
  // the span: an asset sold in March and paid in April counts here for April.
  for (const { uniqueKeyCapitalTransaction: key } of assetRecords(books, asset)) {
    // For the debit side the links give the part of a payment that went to this asset, which can
    // be less than the whole payment. For the credit side the payments name the asset record
    // themselves and count in full.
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
    for (const { payment, amount } of settled) {
      const account = books.office.accountOfClient(payment?.['uniqueKeyClient']);
      // A link can point to a payment that is not found, and a payment to a client without an
      // account; both are passed over.
      if (!payment || !account || !isIn(books, span, dayNumber(payment['dateOfPayment']))) continue;
      yield { day: dayNumber(payment['dateOfPayment']), account, cents: Math.round(amount * 100) };
    }
  }
}

/** A supplier can buy, too, and a customer can sell: what was paid for their documents counts, and nothing else. */
function* paidByOthers(books: Source, dealings: Dealings, span: Span, others: readonly string[]): Generator<Paid> {
  const { documents, moneySide } = dealings;
  // Documents are not held to the span here; the check below holds the day of each payment to it
  // instead.
  for (const { key, party } of books.documentsBetween([documents], '', '', others)) {
    const account = books.office.accountOfClient(party)!;
    // Where the office links payments, the amount of the link counts and not that of the payment,
    // so a payment of 100 split 60 and 40 over two documents gives 60 to the first.
    const paid = books.office.linksPayments
      ? books.naming(key, 'paymentLink').map((link) => ({
          payment: books.record('payment', link['uniqueKeyFKPaymentEntity']),
          cents: toCents(link['amount']),
        }))
      : books.naming(key, 'payment').map((payment) => ({ payment, cents: toCents(payment['amount']) }));
    for (const { payment, cents } of paid) {
      const day = dayNumber(payment?.['dateOfPayment']);
      // A payment that was not found has no side and so fails the first test.
      if (payment?.['crDrType'] === moneySide && isIn(books, span, day)) yield { day, account, cents };
    }
  }
}

function happenings(books: Source, dealings: Dealings, span: Span, hasAssets: boolean, apart: Apart): Happening[] {
  const { documents, returns, asset, partyType, moneySide } = dealings;
  // Remembers the account key of each client, with an empty text for a client without an account,
  // so that a failed search is not repeated either.
  const accounts = new Map<string, string>();
  const accountOf = (client: string) => {
    let account = accounts.get(client);
    if (account === undefined) {
      accounts.set(client, (account = books.office.accountOfClient(client)?.uniqueKeyOfAccount ?? ''));
    }
    return account;
  };
  // A customer or supplier of the opposite type to the one this report is about. Accounts without
  // a client entity are ruled out first, which is what makes the assertion on clientEntity below
  // hold.
  const isOther = ({ accountType, clientEntity }: Account) =>
    !!clientEntity && parties.includes(accountType) && accountType !== partyType;
  const others = books.office
    .rows('account')
    .filter(isOther)
    .map(({ clientEntity }) => clientEntity!.uniqueKeyClient);

  const found: Happening[] = [];
  const forAssets = new Map<string, number>();
  // Leaves out the same parts that apart leaves out of the deals, so that both sides meet under
  // one key. When days are not told apart, asset payments of 300 and 200 cents by one customer on
  // two days add up to 500 under the same key.
  const placeOf = (day: number, thing: string) => `${apart.days ? day : 0} ${apart.things ? thing : ''}`;
  for (const { day, account, cents } of paidForAssets(books, dealings, span)) {
    const thing = account.uniqueKeyOfAccount;
    // That of others is not among the payments, and comes to them where assets are wanted.
    if (isOther(account) && hasAssets) found.push({ day, thing, figures: [0, 0, cents] });
    // What remains is money from the report's own parties while assets are unwanted. It is saved
    // up to be taken off their payments below, so this loop must run before the one over the
    // deals.
    if (isOther(account) || hasAssets) continue;
    forAssets.set(placeOf(day, thing), (forAssets.get(placeOf(day, thing)) ?? 0) + cents);
  }
  const stores = [documents, returns, 'payment'] as const;
  // The same apart must go in here as in placeOf, or the amounts to take off would not be found.
  for (const deal of books.dealtBetween(stores, countedFrom(books, span), span.to, apart, others)) {
    const { store, side, day, party, cents, goods } = deal;
    const thing = accountOf(party);
    if (store === documents) found.push({ day, thing, figures: [goods, cents, 0] });
    else if (store === returns) found.push({ day, thing, figures: [-goods, -cents, 0] });
    else if (side === moneySide) {
      // Takes off what was paid for assets: 500 cents with 200 for an asset leave 300, and 200
      // with 200 leave nothing, which adds no happening. With assets wanted the map is empty and
      // the full amount stays.
      const paid = cents - (forAssets.size ? (forAssets.get(placeOf(day, thing)) ?? 0) : 0);
      if (paid) found.push({ day, thing, figures: [0, 0, paid] });
    }
  }
  for (const { day, account, cents } of paidByOthers(books, dealings, span, others))
    found.push({ day, thing: account.uniqueKeyOfAccount, figures: [0, 0, cents] });
  return hasAssets ? [...found, ...assetsDealt(books, asset, span)] : found;
}

/**
 * Takes the key of an account, not of a client, which is why happenings translate clients into
 * accounts.
 */
export const partyName = (books: Source, wording: Wording) => (key: string) =>
  nameOf(books.office.account(key), wording);

/** What was invoiced and what was paid, by time or by whom. */
const dealingsReport = (dealings: Dealings): Report => ({
  ...dealings.report,
  filters: {
    showDurationList: true,
    options: [groupedBy, shownBy(dealings.by, dealings.ways)],
    figures: dealings.figures,
    boxes: [assetBoxes[dealings.hasAssets]],
  },
  folding: 'always',
  // Columns are made just for the metrics that are switched on, while gathered gets all the
  // figures, since each happening carries all three by position.
  make(books, { filter, wording }) {
    const { figures, partyKey, isShort } = dealings;
    const { groupBy } = filter;
    const isByTime = filter[dealings.by] === 'byTime';
    return {
      columns: [
        firstColumn(groupBy, isByTime, partyKey),
        ...figures
          .filter(({ metric }) => filter.metrics[metric])
          .map(({ metric, titleKey }): Column => ({ field: metric, titleKey, kind: 'money', width: 150, zero: '–' })),
      ],
      ...gathered((apart) => happenings(books, dealings, filter, filter[dealings.hasAssets], apart), {
        groupBy,
        isByTime,
        isShort,
        wording,
        figures: figures.map(({ metric: field }) => ({ field })),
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
  documents: 'sale',
  returns: 'saleReturn',
  asset: moneyKinds['sale-fixed-asset'],
  partyType: customer,
  moneySide: debit,
  hasAssets: 'hasSoldAssets',
  by: 'salesBy',
  ways: { byTime: 'BY_TIME', byClient: 'BY_CUSTOMER' },
  partyKey: 'CUSTOMER',
  isShort: true,
  figures: [
    { metric: 'grossSale', titleKey: 'GROSS_SALE', instead: 'payment' },
    { metric: 'netSale', titleKey: 'NET_SALE', instead: 'payment' },
    { metric: 'payment', titleKey: 'PAYMENTS', instead: 'grossSale' },
  ],
});

export const purchasesAndPayments = dealingsReport({
  report: {
    titleKey: 'PURCHASE_REPORT',
    windowTitle: 'Purchase Report',
    workbook: 'Purchase report',
    group: 'PURCHASES_AND_COSTS',
  },
  documents: 'purchase',
  returns: 'purchaseReturn',
  asset: moneyKinds['purchase-fixed-asset'],
  partyType: supplier,
  moneySide: credit,
  hasAssets: 'hasBoughtAssets',
  by: 'purchasesBy',
  ways: { byTime: 'BY_TIME', bySupplier: 'BY_SUPPLIER' },
  partyKey: 'SUPPLIER',
  figures: [
    { metric: 'grossPurchase', titleKey: 'GROSS_PURCHASE', instead: 'paymentReceived' },
    { metric: 'netPurchase', titleKey: 'NET_PURCHASE', instead: 'paymentReceived' },
    { metric: 'paymentReceived', titleKey: 'PAYMENTS', instead: 'grossPurchase' },
  ],
});
