/** Key, title and identifier of the dashboard's widgets. */
const widgets: [widgetUniqueKey: number, widgetUniqueName: string, widgetUniqueKeyId: string][] = [
  [1, 'SALE_PURCHASE', 'SALE_PURCHASE'],
  [2, 'RECEIVABLE_PAYBLE', 'PAYMENT_AND_RECEIVABLE'],
  [3, 'EXPENSE', 'EXPENSE'],
  [4, 'CASH_BANK_TRANSFER', 'TRANSFER'],
  [5, 'PROFIT_AND_LOSS', 'PROFIT_AND_LOSS'],
  [6, 'TAX', 'TAX'],
  [7, 'BALANCESHEET_AND_CAPITAL', 'BALANCE_SHEET'],
  [8, 'SALE_ORDER_PURCHASE_ORDER', 'SALE_PURCHASE_ORDER'],
  [9, 'ESTIMATE_QUOTATIONS', 'ESTIMATE'],
  [10, 'INVENTORY', 'INVENTORY'],
];

export const dashboardWidget = () =>
  widgets.map(([widgetUniqueKey, widgetUniqueName, widgetUniqueKeyId]) => ({
    widgetUniqueKey,
    widgetUniqueName,
    widgetUniqueKeyId,
    isEnabled: true,
    isShow: true,
    widgetSequence: widgetUniqueKey,
  }));
