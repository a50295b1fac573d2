/** What the filter bar of lists and reports holds; every screen reads the same object. */
export type ListFilter = ReturnType<typeof usualFilter>;

export const usualFilter = () => ({
  /** The key of one customer or supplier, or empty for all. */
  party: '',
  /** A code of the payment statuses, or empty for all. */
  status: '' as number | '',
  expenseStatus: '' as number | '',
  /** Codes of the durations. */
  duration: 1,
  stepDuration: 8,
  /** The period's ends, "YYYY-MM-DD"; empty when it has none. */
  from: '',
  to: '',
  /** The period is the present one of its duration, and goes on with the calendar. */
  isPresent: false,
  /** The last day of reports that show the state on one day, and whether somebody has chosen it. */
  asOn: '',
  isAsOnChosen: false,
  transactionName: '',
  groupBy: 'daily',
  salesBy: 'byTime',
  productsBy: 'byTime',
  purchasesBy: 'byTime',
  expensesBy: 'byTime',
  expenseDetailsBy: 'byTime',
  saleOrdersBy: 'byProduct',
  purchaseOrdersBy: 'byProduct',
  bookOrder: 'byDate',
  hasTransfers: true,
  /** The columns of reports. */
  metrics: {
    grossSale: true,
    netSale: true,
    payment: true,
    quantity: true,
    amount: true,
    grossPurchase: true,
    netPurchase: true,
    saleOrderNo: true,
    purchaseOrderNo: true,
    orderQty: true,
    pendingQty: true,
    saleOrderQty: true,
    saleOrderPendingQty: true,
    purchaseOrderQty: true,
    purchaseOrderPendingQty: true,
    paymentReceived: true,
  },
  hasSoldAssets: false,
  hasBoughtAssets: false,
  gathersSaleOrders: false,
  gathersPurchaseOrders: false,
  hasMoneyAccounts: true,
  moneyAccounts: [] as string[],
  hasDocuments: true,
  /** After so many days what is open is overdue, and long overdue. */
  overdueAfter: 30,
  longOverdueAfter: 60,
});

export const paymentStatusList = () => [
  { id: 1, title: 'Partial Paid', translatedKey: 'PARTIAL_PAID' },
  { id: 2, title: 'Paid', translatedKey: 'PAID' },
  { id: 3, title: 'Unpaid', translatedKey: 'UNPAID' },
  { id: 4, title: 'Overdue', translatedKey: 'OVERDUE' },
];
