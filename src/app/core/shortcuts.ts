/** Where a keyboard shortcut leads; with `action` "add" the screen opens its form for a new record. */
export interface ShortcutTarget {
  keyboardKeys: string;
  redirectTo: string;
  action?: 'add';
}

const targets: ShortcutTarget[] = [
  { keyboardKeys: 'Dashboard', redirectTo: '/dashboard' },
  { keyboardKeys: 'Account List', redirectTo: '/accounts' },
  { keyboardKeys: 'Create New Account', redirectTo: '/accounts/add' },
  { keyboardKeys: 'Settings', redirectTo: '/settings/primary' },
  { keyboardKeys: 'Reports', redirectTo: '/reports/sale-payment-report' },
  { keyboardKeys: 'Sale List', redirectTo: '/sales' },
  { keyboardKeys: 'Create New Sale', redirectTo: '/sales/add' },
  { keyboardKeys: 'Create New Estimate', redirectTo: '/estimates/add' },
  { keyboardKeys: 'Estimate List', redirectTo: '/estimates' },
  { keyboardKeys: 'Create New Sale Order', redirectTo: '/sale-order/add' },
  { keyboardKeys: 'Sale Order List', redirectTo: '/sale-order/list/1' },
  { keyboardKeys: 'Sale Return', redirectTo: '/sales', action: 'add' },
  { keyboardKeys: 'Create New Purchase', redirectTo: '/purchases/add' },
  { keyboardKeys: 'Purchase List', redirectTo: '/purchases' },
  { keyboardKeys: 'Create New Purchase Order', redirectTo: '/purchase-order/add' },
  { keyboardKeys: 'Purchase Order List', redirectTo: '/purchase-order/list/1' },
  { keyboardKeys: 'Purchase Return', redirectTo: '/purchases', action: 'add' },
  { keyboardKeys: 'Create New Expense', redirectTo: '/expenses/add' },
  { keyboardKeys: 'Expense List', redirectTo: '/expenses' },
  { keyboardKeys: 'Payment List(Received)', redirectTo: '/payments/1' },
  { keyboardKeys: 'Payment List(Paid)', redirectTo: '/payments/2' },
  { keyboardKeys: 'Create New Payment', redirectTo: '/payments/1', action: 'add' },
  { keyboardKeys: 'New Cash Bank Transfer', redirectTo: '/cash-bank-transfer/add' },
  { keyboardKeys: 'Cash Bank Fund Transfer List', redirectTo: '/cash-bank-transfer' },
  { keyboardKeys: 'Show Cash Bank balance', redirectTo: '/accounts/cash-bank-balance' },
  { keyboardKeys: 'Fix Payment Mapping Issues', redirectTo: '/payments/1/payment-mapping/1' },
  { keyboardKeys: 'Receipt List', redirectTo: '/receipts' },
  { keyboardKeys: 'Capital Transaction List', redirectTo: '/capital-transaction' },
  {
    keyboardKeys: 'New Capital Accounting Transaction',
    redirectTo: '/capital-transaction/add-transaction/owner-add-money',
  },
  { keyboardKeys: 'Manage Opening Balance', redirectTo: '/accounts/manage-opening-balance' },
  { keyboardKeys: 'Journal List', redirectTo: '/journal-entries' },
  { keyboardKeys: 'New Journal', redirectTo: '/journal-entries/add' },
  { keyboardKeys: 'Inventory Status', redirectTo: '/inventory/inventory-status' },
  { keyboardKeys: 'Physical Stock Take', redirectTo: '/inventory/physical-stock-take' },
  { keyboardKeys: 'Record Inventory Loss', redirectTo: '/inventory/record-inventory-loss' },
  { keyboardKeys: 'Enable / Disable Products', redirectTo: '/inventory/manage-inventory' },
  { keyboardKeys: 'Inventory Level Alerts', redirectTo: '/inventory/stock-alerts' },
  { keyboardKeys: 'Customer Supplier List', redirectTo: '/clients/1' },
  { keyboardKeys: 'New Customer', redirectTo: '/clients/1', action: 'add' },
  { keyboardKeys: 'Show Receivables Payables', redirectTo: '/accounts/receivable-payable/1' },
  { keyboardKeys: 'Product List', redirectTo: '/products' },
  { keyboardKeys: 'New Product', redirectTo: '/products/add' },
  { keyboardKeys: 'Thorough Syncing', redirectTo: '/thorough-syncing' },
  { keyboardKeys: 'Unsync Records', redirectTo: '/unsync-records' },
];

export const getKeyboardShortcutsEvent = (): ShortcutTarget[] => targets.map((target) => ({ ...target }));
