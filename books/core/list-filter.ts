/** What the filter bar of lists and reports holds; every screen reads the same object. */
export type ListFilter = ReturnType<typeof listFilterObject>;

export const listFilterObject = () => ({
  /** The key of one customer or supplier, or empty for all. */
  selectClient: '',
  /** A code of the payment statuses, or empty for all. */
  status: '' as number | '',
  expensePaymentstatus: '' as number | '',
  /** Codes of the durations. */
  duration: 1,
  groupDuration: 8,
  /** The period's ends, "YYYY-MM-DD"; empty when it has none. */
  minDate: '',
  maxDate: '',
  /** The last day of reports that show the state on one day. */
  singleMaxDate: '',
  /** The period on show while the user steps back and forth. */
  minFormatDate: '',
  maxFormatDate: '',
  /** The same dates as they are shown. */
  formatDateValue: '',
  BSFormatDateValue: '',
  currentFormatDate: '',
  singleFormatDateValue: '',
  groupDurationFormatDateValue: '',
  transactionName: '',
  groupBy: 'daily',
  shownBy: 'byTime',
  shownByProductReport: 'byTime',
  shownByPurchaseReport: 'byTime',
  shownByExpenseReport: 'byTime',
  shownByDetailedExpenseReport: 'byTime',
  shownBySaleOrderReport: 'byProduct',
  shownByPurchaseOrderReport: 'byProduct',
  selectBookReportFilter: 'byDate',
  showTransferEntries: true,
  /** The columns of reports. */
  metricsToShow: {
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
  applySaleOfFixedAssed: false,
  applyPurchaseOfFixedAssed: false,
  applyGroupProductOrCustomer: false,
  applyGroupProductOrSupplier: false,
  applyShowCashBankAccount: true,
  applyFinancialYearFilter: false,
  cashBankAccountIdList: [] as string[],
  showInvoiceListDetails: true,
});

export const paymentStatusList = () => [
  { id: 1, title: 'Partial Paid', translatedKey: 'PARTIAL_PAID' },
  { id: 2, title: 'Paid', translatedKey: 'PAID' },
  { id: 3, title: 'Unpaid', translatedKey: 'UNPAID' },
  { id: 4, title: 'Overdue', translatedKey: 'OVERDUE' },
];
