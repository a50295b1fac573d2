/** Reports before anything has been worked out: what screens show at first, and after a reset. */

const each = <Name extends string, Value>(names: readonly Name[], make: () => Value) =>
  Object.fromEntries(names.map((name) => [name, make()])) as Record<Name, Value>;
const zeros = <Name extends string>(...names: Name[]) => each(names, () => 0);
const lists = <Name extends string>(...names: Name[]) => each(names, (): unknown[] => []);
const isPositive = null as boolean | null;
const dataExistInLocal = false;

export const dashboardDataObj = () => ({
  sale: { ...zeros('totalAmount', 'totalPaid', 'totalUnPaid'), isPositive, dataExistInLocal },
  purchase: { ...zeros('totalAmount', 'totalPaid', 'totalUnPaid'), isPositive, dataExistInLocal },
  payment: { ...zeros('totalReceivedAmt', 'totalPaidAmt'), dataExistInLocal },
  receivable: { ...zeros('totalReceivable', 'totalPayable'), dataExistInLocal },
  expense: {
    ...lists('expenseCollection', 'expenseChartLabels', 'expenseChartData'),
    isExpenseExist: false,
    totalAmount: 0,
    isPositive,
    dataExistInLocal,
  },
  ...lists('cashOrBankTransafer'),
  cashOrBankdataExistInLocal: false,
  profitLoss: {
    isProfit: true,
    ...zeros(
      'totalProfitLoss',
      'saleAmount',
      'cogsAmt',
      'purchaseAmt',
      'expenseAmt',
      'otherIncomeAmt',
      'otherExpenseAmt',
    ),
    dataExistInLocal,
  },
  balanceSheet: {
    ...zeros('liabilityTotal', 'capitalTotal', 'ProfitTotal', 'equaityTotal', 'assetsTotal'),
    dataExistInLocal,
  },
  saleOrder: { ...zeros('pendingCount', 'completedCount', 'saleOrderTotalAmt'), dataExistInLocal },
  purchaseOrder: { ...zeros('pendingCount', 'completedCount', 'purchaseOrderTotalAmt'), dataExistInLocal },
  estimateQuotation: {
    ...zeros('pendingCount', 'pendingTotalAmt', 'approvedCount', 'approvedTotalAmt'),
    dataExistInLocal,
  },
  taxData: { ...zeros('totalNetTax', 'totalSaleTax', 'totalInputAvailable'), dataExistInLocal },
});

export const proftLossDataObj = () => ({
  ...lists('sale', 'saleReturn', 'purchase', 'expense', 'openingStock', 'closingStock', 'otherIncome', 'otherExpense'),
  /** Goods whose stock is kept, and the others. */
  costOfGoodSold: { ...lists('manageItem', 'unManageItem'), ...zeros('manageTotal', 'unManageTotal') },
  ...zeros('saleTotal', 'saleReturnTotal', 'costOfGoodSoldTotal', 'purchaseTotal', 'expenseTotal', 'openingStockTotal'),
  ...zeros('closingStockTotal', 'otherIncomeTotal', 'otherExpenseTotal', 'grossProfit', 'netProfit'),
  dataExistInLocal,
});

export const balanceSheetDataObj = () => ({
  laibilitiesDetailList: {
    ...lists('payable', 'loanLiability', 'salesTaxCollected', 'ownerEquity'),
    profitLoss: '',
    ...zeros('payableTotal', 'loanLiabilityTotal', 'previousProfitLossTotal', 'profitLossAmount', 'profitLossTotal'),
    ...zeros('salesTaxTotal', 'ownerEquityTotal'),
  },
  assetsDetailList: {
    ...lists('receivable', 'cashBank', 'fixedAsset', 'currentAsset', 'investment', 'loanAdvance'),
    ...lists('taxInputReceivable', 'deposit', 'currentStock'),
    ...zeros('receivableTotal', 'cashBankTotal', 'fixedAssetTotal', 'currentAssetTotal', 'investmentTotal'),
    ...zeros('loanAdvanceTotal', 'taxInputReceiveTotal', 'depositTotal', 'currentStockTotal'),
  },
  ...zeros('diffInOpeningBalance', 'totalAsset', 'totalEquity'),
  dataExistInLocal,
});

/** A report in every period and view, with its totals. */
const periodReport = <View extends string, Total extends string>(views: View[], totals: Total[]) => ({
  ...each(['monthly', 'weekly', 'daily'], () => each(views, () => ({ ...lists('report'), ...zeros(...totals) }))),
  dataExistInLocal,
});

export const salePaymentReportDataObj = () =>
  periodReport(['byTime', 'byClient'], ['grandSaleTotal', 'netSaleTotal', 'paymentTotal']);
export const purchasePaymentReportDataObj = () =>
  periodReport(['byTime', 'byClient'], ['grandPurchaseTotal', 'netPurchaseTotal']);
export const saleOrPurchaseProductReportObj = () =>
  periodReport(['byTime', 'byProduct'], ['grandTotalAmount', 'totalQuantity']);
