import { dashboardWidget } from '../../../books/core/settings/dashboard-widgets.ts';
import { round2, roundToEven } from '../../../books/core/money/rounding.ts';
import type { DeviceSettings } from '../../../books/core/settings/settings.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import type { Dashboard, Invoiced, NamedAmount, Ordered, ProfitFigures } from '../../../books/reports/dashboard.ts';
import { isWanted, type Place } from '../core/places.ts';

/** A figure with its name; without an amount it is still being worked out. */
export interface Line {
  titleKey: string;
  of?: { count: number };
  amount?: number;
  count?: number;
}

/** One card: a figure, what it is made of, and the list behind it. */
export interface Card {
  titleKey: string;
  noteKey?: string;
  /** Where its records are listed. */
  address: string;
  figure?: Line;
  /** How large a part of the figure its first line is, from 0 to 1. */
  share?: number;
  /** Two figures of equal weight. */
  halves?: readonly [Line, Line];
  lines?: readonly Line[];
  /** Each with its part in a picture. */
  parts?: readonly NamedAmount[];
  accounts?: readonly NamedAmount[];
  isProfit?: true;
  /** What makes the figure other than expected, and where that is changed. */
  reason?: Pick<Place, 'titleKey' | 'address'>;
  /** About how high it is, in lines. */
  height: number;
  /** What the others are weighed against stands together, in the last column. */
  isAside?: true;
  /** Two of them stand side by side. */
  isHalf?: boolean;
}

export interface Figures {
  figures: Dashboard | null;
  profit: ProfitFigures | null;
  hasProfitFailed?: boolean;
  /** Whether the stock of anything is counted. */
  hasStock?: boolean;
  isAllTime: boolean;
  settings: DeviceSettings;
}

type Widget = (shown: Figures) => (Card & Pick<Place, 'needs'>)[];

/**
 * Rounded so that what is shown adds up, but to nothing that it is not: 15.00 is never 14. What is unpaid also stands on the
 * card of debts, and is the same there.
 */
function paidAndUnpaid(figures: Invoiced | undefined, { dashBoardRoundOff: places }: DeviceSettings): Line[] {
  if (!figures) return [{ titleKey: 'PAID' }, { titleKey: 'UNPAID' }];
  const unpaid = roundToEven(figures.unpaid, places);
  const rest = roundToEven(roundToEven(figures.total, places) - unpaid, places);
  const isRounded = round2(Math.abs(rest - figures.paid)) < 10 ** -places;
  return [
    { titleKey: 'PAID', amount: isRounded ? rest : roundToEven(figures.paid, places) },
    { titleKey: 'UNPAID', amount: unpaid },
  ];
}

const invoiced = (figures: Invoiced | undefined, { settings }: Figures) => ({
  height: 5,
  figure: { titleKey: '', amount: figures?.total },
  ...(settings.invoicePaymentTracking === 1 && {
    share: figures && figures.total > 0 ? Math.max(0, Math.min(1, figures.paid / figures.total)) : 0,
    lines: paidAndUnpaid(figures, settings),
  }),
});

const ordered = (orders: Ordered | undefined) => ({
  height: 3,
  isAside: true as const,
  figure: { titleKey: '', amount: orders?.total },
  lines: [
    { titleKey: 'PENDING', count: orders?.pending },
    { titleKey: 'COMPLETED', count: orders?.completed },
  ],
});

const endKey = ({ isAllTime }: Figures) => (isAllTime ? undefined : 'AT_THE_END_OF_THE_PERIOD');

/**
 * What adds up to the profit: costs are taken off. Invoices and bills come to something else, with their taxes, discounts
 * and rounding.
 */
function profitLines(profit: ProfitFigures | null, settings: DeviceSettings): Line[] {
  const taken = (amount: number | undefined) => amount && -amount;
  const goodsKey = settings.inventoryEnable ? 'COST_OF_GOODS_SOLD' : 'GOODS_AND_SERVICES_BOUGHT';
  const lines = [
    { titleKey: 'GOODS_AND_SERVICES_SOLD', amount: profit?.sales },
    { titleKey: goodsKey, amount: taken(profit?.goods) },
    // The card of expenses has both kinds in one sum.
    { titleKey: profit?.otherExpenses ? 'DIRECT_EXPENSES' : 'EXPENSES', amount: taken(profit?.expenses) },
    ...(profit?.otherIncome ? [{ titleKey: 'OTHER_INCOMES', amount: profit.otherIncome }] : []),
    ...(profit?.otherExpenses ? [{ titleKey: 'RUNNING_COSTS', amount: -profit.otherExpenses }] : []),
  ];
  if (!profit) return lines;
  // Each of them stands on a card of its own, too, and is the same there; so what is left over is named.
  const places = settings.dashBoardRoundOff;
  const rounded = lines.map((line) => ({ ...line, amount: roundToEven(line.amount, places) }));
  const rest = roundToEven(roundToEven(profit.net, places) - sumOf(rounded, ({ amount }) => amount), places);
  return rest ? [...rounded, { titleKey: 'DECIMALS_NOT_SHOWN', amount: rest }] : rounded;
}

/** Whoever has just filled the shelves has made no loss. */
const shelves = ({ inventoryEnable }: DeviceSettings) => ({
  titleKey: 'SHELVES_COUNT_AS_SPENT',
  address: inventoryEnable ? '/inventory/manage-inventory' : '/settings/inventory',
});

/** What is paid to the state follows from all periods together: first the words for one, then for all time. */
const taxWords = [
  ['MORE_TAX_PAID', 'MORE_TAX_COLLECTED'],
  ['TAX_TO_GET_BACK', 'TAX_TO_PAY'],
] as const;

/** By the keys under which the settings know them. */
const widgets: Record<number, Widget> = {
  1: (shown) => [
    { titleKey: 'SALES', address: '/sales', ...invoiced(shown.figures?.sales, shown) },
    { titleKey: 'PURCHASES', address: '/purchases', needs: 102, ...invoiced(shown.figures?.purchases, shown) },
  ],
  2: (shown) => [
    {
      titleKey: 'PAYMENTS',
      address: '/payments/1',
      height: 3,
      halves: [
        { titleKey: 'RECEIVED', amount: shown.figures?.payments.received },
        { titleKey: 'PAID_LABEL', amount: shown.figures?.payments.paid },
      ],
    },
    {
      titleKey: 'WHO_OWES_WHOM',
      address: '/accounts/receivable-payable/1',
      noteKey: endKey(shown),
      height: 3,
      halves: [
        { titleKey: 'THEY_OWE_US', amount: shown.figures?.owed.byCustomers },
        { titleKey: 'WE_OWE_THEM', amount: shown.figures?.owed.toSuppliers },
      ],
    },
  ],
  3: ({ figures }) => [
    {
      titleKey: 'EXPENSES',
      address: '/expenses',
      height: 8,
      figure: { titleKey: '', amount: figures?.expenses.total },
      parts: figures?.expenses.rows,
    },
  ],
  4: (shown) => [
    {
      titleKey: 'CASH_AND_BANK',
      address: '/cash-bank-transfer',
      noteKey: endKey(shown),
      height: 5,
      accounts: shown.figures?.money,
    },
  ],
  5: ({ profit, hasProfitFailed, hasStock, settings }) => [
    {
      titleKey: (profit?.net ?? 0) < 0 ? 'LOSS' : 'PROFIT',
      address: '/reports/profit-loss/1',
      noteKey: !profit && hasProfitFailed ? 'SOMETHING_WENT_WRONG' : undefined,
      isProfit: true,
      reason: !hasStock && profit?.goods && isWanted({ needs: 102 }, settings) ? shelves(settings) : undefined,
      isAside: true,
      height: 7,
      figure: { titleKey: '', amount: profit ? Math.abs(profit.net) : undefined },
      lines: profitLines(profit, settings),
    },
  ],
  6: ({ figures, isAllTime }) => [
    {
      titleKey: 'TAX',
      address: '/accounts/tax-account',
      needs: 110,
      height: 4,
      isAside: true,
      figure: {
        titleKey: figures?.tax.due ? taxWords[Number(isAllTime)][Number(figures.tax.due > 0)] : '',
        amount: figures ? Math.abs(figures.tax.due) : undefined,
      },
      lines: [
        { titleKey: 'COLLECTED_ON_SALES', amount: figures?.tax.collected },
        { titleKey: 'PAID_AND_CLAIMABLE', amount: figures?.tax.input },
        ...(figures?.tax.settled ? [{ titleKey: 'PAID_TO_AUTHORITY', amount: figures.tax.settled }] : []),
      ],
    },
  ],
  8: ({ figures }) => [
    { titleKey: 'SALE_ORDERS', address: '/sale-order/list/1', needs: 106, ...ordered(figures?.saleOrders) },
    { titleKey: 'PURCHASE_ORDERS', address: '/purchase-order/list/1', needs: 107, ...ordered(figures?.purchaseOrders) },
  ],
  9: ({ figures }) => [
    {
      titleKey: 'ESTIMATES',
      address: '/estimates',
      needs: 108,
      height: 3,
      lines: (['pending', 'approved'] as const).map((name) => ({
        titleKey: name === 'pending' ? 'PENDING_COUNT' : 'APPROVED_COUNT',
        of: { count: figures?.estimates[name].count ?? 0 },
        amount: figures?.estimates[name].total,
      })),
    },
  ],
};
const profitWidget = 5;

/** The keys of the widgets that the organisation wants to see, in its order. */
function chosen({ dashboardWidgetSetting: rows }: DeviceSettings): number[] {
  const known = rows.length ? rows : dashboardWidget();
  return Object.keys(widgets)
    .flatMap((key) => known.find(({ widgetUniqueKey }) => widgetUniqueKey === Number(key)) ?? [])
    .filter(({ isShow }) => isShow)
    .sort((a, b) => a.widgetSequence - b.widgetSequence)
    .map(({ widgetUniqueKey }) => widgetUniqueKey);
}
export const showsProfit = (settings: DeviceSettings): boolean => chosen(settings).includes(profitWidget);

/**
 * The cards in three columns, each in the organisation's order. Every card is as high as what it says, and goes where
 * there is most room, so that none leaves a hole.
 */
export function columnsOf(shown: Figures): Card[][] {
  const { settings } = shown;
  const cards = chosen(settings).flatMap((key) => {
    const wanted = widgets[key](shown).filter((card) => isWanted(card, settings));
    return wanted.map((card) => ({ ...card, isHalf: card.isAside && wanted.length > 1 }));
  });
  const columns: Card[][] = [[], [], cards.filter(({ isAside }) => isAside)];
  const heights = columns.map((column) => sumOf(column, ({ height, isHalf }) => (isHalf ? height / 2 : height)));
  for (const card of cards.filter(({ isAside }) => !isAside)) {
    const place = heights.indexOf(Math.min(...heights));
    columns[place].push(card);
    heights[place] += card.height;
  }
  return columns;
}
