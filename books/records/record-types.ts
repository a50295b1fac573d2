/**
 * The records as they are stored and sent. They are open: other programs that write the same
 * books may add fields, and those stay when a record is edited here.
 */
import type { EntityStore } from '../../protocol/entities.ts';
import type { Account } from '../core/accounts/accounts.ts';
import type { BalanceSheetCategory, BalanceSheetChildCategory } from '../core/accounts/balance-sheet-categories.ts';
import type { StoreProduct } from '../core/settings/online-store.ts';
import { credit, debit, opposite, type Side } from '../core/money/sides.ts';

export { credit, debit, opposite, type Side };

/** What every record carries beside its own fields. */
export interface Envelope {
  _uuid?: number;
  orgId: number;
  /** 1 new, 2 changed here, 3 as the server has it. */
  syncFlag: number;
  serverUpdatedTime: number;
  device_modified_on: number;
  /** 0 live, 1 switched off. */
  enable: number;
}

export interface VoucherLine {
  uniqueKeyLedgerEntry: string;
  uniqueKeyFKLedger: string;
  uniqueKeyAccount: string;
  drCrType: Side;
  amount: number;
  orgId: number;
  enable: number;
}

export interface Voucher {
  uniqueKeyLedger: string;
  ledgerType: number;
  transactionNo: string;
  createDate: number;
  narration: string | null;
  /** 1 on write-offs and on payments made together with a document. */
  pushFlag?: number;
  ledgerDetailList: VoucherLine[];
  orgId: number;
  enable: number;
  deviceCreateDate: number;
  modifiedDate: number;
  serverUpdatedTime: number;
}

export interface TaxDetail {
  uniqueKeyTaxAccountEntity: string;
  uniqueKeyAccountEntity: string;
  /** 1 on sales, 2 on purchases. */
  taxType: number;
  /** 0 added to the amount, 1 contained in it. */
  taxInclExcl: number;
  /** 0 on the bill, 1 on its lines. */
  taxApplicableOn: number;
  unclaimedTax: boolean;
  taxCredit: unknown;
  initiallyChecked: unknown;
  /** JSON list of { taxValue, isDefault }. */
  defaultTaxes: string;
}

export interface Product extends Envelope {
  uniqueKeyProduct: string;
  productName: string;
  productCode: string;
  unit: string;
  description: string;
  rate: number;
  purchaseRate: number;
  /** Whether its stock is tracked. */
  enableInvoice: boolean | number;
  minStockQty: number;
  openingStockQty: number;
  openingStockRate: number;
  /** The day of the opening stock. */
  createdDate: number;
  categoryName: string;
  uniqueFKCategory: string;
  isFractionEnabled: boolean;
  isUnitEditable: boolean;
  listItemCustomField: unknown;
  imagePath: string;
  deviceCreatedDate: number;
}

export interface ProductCategory {
  uniqueKeyProductCategory: string;
  orgId: number;
  productCategoryName: string;
  unit: string;
  /** 1: its products are sold in this unit only. */
  unitForgedFlag: number;
  deviceCreatedDate: number;
  syncFlag: number;
  serverUpdatedTime: number;
  rejectedFor: number;
}

export interface PaymentLink extends Envelope {
  uniqueKeyLink: string;
  uniqueKeyClientAccountEntity: string;
  /** The record that is settled; empty for the party's opening balance. */
  uniqueKeyLinkWithAccountEntity: string;
  /** What settles it: a payment, a write-off, or the invoice that a return is set against. */
  uniqueKeyFKPaymentEntity: string;
  uniqueKeyFKLedger: string;
  transactionLinkType: number;
  linkType: number;
  amount: number;
  deviceCreateDate: number;
}

export interface Payment extends Envelope {
  uniqueKeyPayment: string;
  paymentNo: string;
  amount: number;
  dateOfPayment: number;
  /** 1 received, 2 paid. */
  crDrType: Side;
  uniqueKeyFKAccount: string;
  uniqueKeyClient: string;
  accountType: number;
  /** 0 a payment of its own; otherwise it belongs to the record named below and goes with it. */
  transactionType: number;
  otherUniqueKeyFK: string;
  uniqueKeyFKLedger: string;
  note: string;
  ledgerEntity: Voucher;
  deviceCreateDate: number;
}

export interface WriteOff extends Envelope {
  uniqueKeyWriteOff: string;
  uniqueKeyClientAccountEntity: string;
  uniqueKeyOtherFK: string;
  uniqueKeyFKLedger: string;
  amount: number;
  /** What was taken back of it, perhaps on several devices, by the links that had settled something with it. */
  takenBack?: Readonly<Record<string, number>>;
  ledgerEntity: Voucher;
}

export interface Receipt extends Omit<Envelope, 'enable'> {
  uniqueKeyReceipt: string;
  uniqueKeyFKPayment: string;
  uniqueKeyFKAccount: string;
  uniqueKeyFKClient: string;
  receiptNo: string;
  clientName: string;
  /** Who had paid, as it was called when this was written: another name is the user's own. */
  payer?: string;
  createDate: number;
  description: string;
  /** What the letter said by itself when it was written: other words are the user's own. */
  proposal?: string;
  total: number;
  enabled: number;
}

/** A line's tax, inside the JSON text `appliedTax`. */
export interface AppliedTax {
  uniqueKeyTaxAccountEntry: string;
  percentage: number;
  /** 0 added to the amount, 1 contained in it. */
  taxInclExcl: number;
  calculateTax: number;
}

/** A line of an invoice or of a bill. */
export interface InvoiceProduct {
  uniqueKeyInvoiceProduct: string;
  uniqueKeyFKInvoice: string;
  uniqueKeyFKProduct: string;
  productName: string;
  productCode: string;
  description: string;
  unit: string;
  qty: number;
  rate: number;
  /** The rate without taxes and before discounts; profit and stock are valued with it. */
  baseRate: number;
  /** 0 percent, 1 flat. */
  discountFlag: number;
  discountPercentage: number;
  discountAmount: number;
  appliedTax: string;
  total: number;
  uniqueOrderLineItemId: string;
  listItemCustomField: unknown;
}

export interface BillTax extends AppliedTax {
  uniqueKeyTax: string;
}

export interface BillDiscount {
  discountFlag: number;
  percentage: number;
  discountAmount: number;
  calculatedDiscount: number;
}

export interface OtherCharge {
  uniqueKeyOtherCharge: string;
  uniqueKeyOtherChargeAccountEntry: string;
  otherChargeName: string;
  chargeAmount: number;
}

/** `crDrType` is the side of the round-off in the voucher. */
export interface RoundOff {
  amount: number;
  crDrType: Side;
}

/** What sales, purchases and their returns have in common. */
export interface Invoice extends Envelope {
  uniqueKey: string;
  uniqueKeyFKClient: string;
  uniqueKeyFKAccount: string;
  uniqueKeyFKLedger: string;
  createDate: number;
  dueDateFlag: number;
  dueDate: number | null;
  amount: number;
  balance: number;
  productAmount: number;
  /** Whether it has lines; an amount-only document has none. */
  invoiceGenerated: boolean;
  discountOnFlag: number;
  discountEntity: BillDiscount | null;
  taxList: BillTax[];
  otherChargeList: OtherCharge[];
  roundOffEntity: RoundOff | null;
  headerInvoice: string;
  footerInvoice: string;
  notes: string;
  userCustomFields: string;
  imageAttachments: unknown;
  ledgerEntity: Voucher;
}

export interface Sale extends Invoice {
  uniqueKeySales: string;
  salesFormatNumber: string;
  invoiceRefNo: string;
  uniqueKeyFKSaleAccountKey: string;
  saleProductList: InvoiceProduct[];
  termsAndConditions: string;
  uniqueFKEstimate: string | null;
  sriLankaInvoiceDetails?: string;
  isFromPOSMode: boolean;
  deviceCreatedDate: number;
}

export interface Purchase extends Invoice {
  uniqueKeyPurchase: string;
  purchaseNo: string;
  refNo: string;
  uniqueKeyTransactionFKAccountKey: string;
  purchaseProductList: InvoiceProduct[];
  termAndCondition: string;
  deviceCreateDate: number;
}

/** A returned line names the line that it came from in the return's mapping list. */
export interface SaleReturn extends Invoice {
  uniqueKeySalesReturn: string;
  salesReturnFormatNumber: string;
  invoiceProductAvailable: boolean;
  saleReturnProductList: (InvoiceProduct & { uniqueKeySaleReturnProduct: string })[];
  saleReturnMappingList: {
    uniqueKeySales: string;
    uniqueSaleLineItemId: string;
    uniqueSalesReturnLineItemId: string;
  }[];
  deviceCreatedDate: number;
}

export interface PurchaseReturn extends Invoice {
  uniqueKeyPurchaseReturn: string;
  purchaseReturnFormatNumber: string;
  invoiceProductAvailable: boolean;
  purchaseReturnProductList: (InvoiceProduct & { uniqueKeyPurchaseReturnProduct: string })[];
  purchaseReturnMappingList: {
    uniqueKeyPurchase: string;
    uniquePurchaseLineItemId: string;
    uniquePurchaseReturnLineItemId: string;
    returnedQuantity: number;
  }[];
  deviceCreatedDate: number;
}

/** A line of an expense: an amount, and the account that bears it. */
export interface ExpenseLine {
  uniqueKeyExpensesDetailEntity: string;
  uniqueKeyExpensesEntity: string;
  uniqueKeyExpensesAccountEntity: string;
  amount: number;
  /** With the taxes that are added. */
  calculatedAmount: number;
  narration: string;
  appliedTax: string;
  createDate: number;
}

/** Owed to a supplier, or paid at once when it names none. */
export interface Expense extends Envelope {
  uniqueKeyExpensesEntity: string;
  expenseFormatNo: string;
  uniqueKeyClientEntity: string;
  uniqueKeyFkLedgerEntity: string;
  createDate: number;
  amount: number;
  grossAmount: number;
  balance: number;
  expenseChildList: ExpenseLine[];
  taxList: BillTax[];
  narration: string;
  imageAttachments: unknown;
  ledgerEntity: Voucher;
  deviceCreateDate: number;
}

export interface OrderProduct {
  uniqueKeySOProdEntity: string;
  uniqueFKSaleOrder: string;
  uniqueFKProduct: string;
  productName: string;
  productCode: string;
  description: string;
  unit: string;
  qty: number;
  rate: number;
  rateAdded: boolean;
  discountFlag: number;
  discountPercentage: number;
  discountAmount: number;
  appliedTax: string;
  total: number;
  listItemCustomField: unknown;
}

export interface SaleOrder extends Envelope {
  uniqueSaleOrderId: string;
  uniqueKey: string;
  saleOrderNumber: string;
  refNo: string | null;
  uniqueFKClient: string;
  createDate: number;
  amount: number;
  productAmount: number;
  orderProductList: OrderProduct[];
  taxList: {
    uniqueKeyEstOrdTax: string;
    uniqueFKTaxAccountEntry: string;
    calculatedTaxAmt: number;
    percentage: number;
    taxInclExcl: number;
  }[];
  discountEntity: {
    uniqueKeyDiscId: string;
    calculatedDiscount: number;
    discAmount: number;
    discFlag: number;
    discPercentage: number;
    deviceCreatedDate: number;
  } | null;
  discountOnFlag: number;
  otherChargeList: { uniqueFKOtherChargeAccountEntry: string; otherChargeName: string; chargeAmount: number }[] | null;
  roundOffEntity: RoundOff | null;
  /** 1 pending, 2 partly invoiced, 3 completed, 4 completed by hand, 5 cancelled. */
  orderStatus: number;
  header: string;
  footer: string;
  notes: string;
  termAndCondition: string;
  userCustomFields: string;
  imageAttachments: unknown;
  deviceCreatedDate: number;
}

export interface CapitalTransaction extends Envelope {
  uniqueKeyCapitalTransaction: string;
  uniqueKeyLedgerEntry: string;
  formatNo: string;
  capitalTransactionType: number;
  uniqueKeyAccountOne: string;
  uniqueKeyAccountTwo: string | null;
  defaultCreatedAccountUniqueKey: string | null;
  transactionAmount: number;
  otherAmount: number;
  /** Of an investment: whether it gained or lost, and whether that came with its money. */
  isGain?: boolean;
  isChecked?: boolean;
  createdDate: number;
  narration: string;
  ledgerEntity: Voucher;
  deviceCreatedDate: number;
}

export interface OtherIncome extends Omit<Envelope, 'enable'> {
  uniqueKeyOtherIncomeTransaction: string;
  uniqueKeyLedgerEntry: string;
  formatNo: string;
  otherIncomeTransactionType: number;
  uniqueKeyIncomeAccount: string;
  uniqueKeyAccountTwo: string;
  inCash: boolean;
  transactionAmount: number;
  createdDate: number;
  narration: string;
  ledgerEntity: Voucher;
  deviceCreatedDate: number;
}

export interface FundTransfer extends Envelope {
  uniqueKeyBankCashTransferEntity: string;
  uniqueKeyLedgerEntity: string;
  formatNo: string;
  uniqueKeyFKAccountKeyCR: string;
  uniqueKeyFKAccountKeyDR: string;
  accountTypeCR: number;
  accountTypeDR: number;
  amount: number;
  createdDate: number;
  narration: string;
  ledgerEntity: Voucher;
  deviceCreatedDate: number;
}

export interface Journal extends Envelope {
  uniqueKeyJournal: string;
  uniqueKeyLedgerEntity: string;
  journalNo: string;
  createdDate: number;
  narration: string;
  ledgerEntity: Voucher;
  deviceCreatedDate: number;
}

export interface TaxTransaction extends Envelope {
  uniqueKeyTaxTransaction: string;
  uniqueKeyLedgerEntry: string;
  formatNo: string;
  /** 8 refund of input tax, 9 payment of sales tax, 10 input credit. */
  taxTransactionType: number;
  createdDate: number;
  narration: string;
  ledgerEntity: Voucher;
  deviceCreatedDate: number;
}

/** A count of a product's stock or, with `type` 88, a loss. */
export interface Reconciliation extends Envelope {
  uniqueKeyReconcileEntity: string;
  uniqueKeyProductEntity: string;
  type?: number;
  /** What is there at the end of the day; of a loss, what was lost. */
  physicalStock: number;
  /** Of a count: what was found, and when. Earlier versions and phones don't say. */
  counted?: number;
  countedAt?: string;
  comment: string;
  lossComment?: string;
  createdDate: number;
}

/** How much of an order's line an invoice's line has taken. */
export interface SaleOrderMapping extends Envelope {
  uniqueSOMappingId: string;
  uniqueSaleOrderId: string;
  uniqueOrderLineItemId: string;
  uniqueKeySales: string;
  uniqueSaleLineItemId: string;
  soldQuantity: number;
}

export interface PurchaseOrderMapping extends Envelope {
  uniquePOMappingId: string;
  uniquePurchaseOrderId: string;
  uniqueOrderLineItemId: string;
  uniqueKeyPurchase: string;
  uniquePurchaseLineItemId: string;
  purchaseQuantity: number;
}

export interface Estimate extends Envelope {
  uniqueEstimateId: string;
  uniqueFKSales: string | null;
}

/** What the online store has of a product, whether it is offered there now or not. */
export interface ListedProduct extends StoreProduct, Omit<Envelope, 'enable'> {
  modifiedDate: number;
}

/** A text for the end of documents; new ones begin with the default terms. */
export interface TermsCondition extends Omit<Envelope, 'enable' | 'device_modified_on'> {
  uniqueKeyTermsAndCondition: string;
  termsAndCondition: string;
  defaultTerms: boolean;
  deviceCreatedDate: number;
  createdDate: number;
}

interface Stored {
  account: Account;
  balanceSheetCategory: BalanceSheetCategory;
  balanceSheetChildCategory: BalanceSheetChildCategory;
  capitalTransaction: CapitalTransaction;
  ecommProduct: ListedProduct;
  estimate: Estimate;
  expense: Expense;
  fundTransfer: FundTransfer;
  journal: Journal;
  ledger: Voucher;
  orderPurchaseMapping: PurchaseOrderMapping;
  orderSaleMapping: SaleOrderMapping;
  otherIncome: OtherIncome;
  payment: Payment;
  paymentLink: PaymentLink;
  product: Product;
  productCategory: ProductCategory;
  purchase: Purchase;
  purchaseReturn: PurchaseReturn;
  receipt: Receipt;
  reconcile: Reconciliation;
  sale: Sale;
  saleOrder: SaleOrder;
  saleReturn: SaleReturn;
  taxTransaction: TaxTransaction;
  termsCondition: TermsCondition;
  writeOff: WriteOff;
}
export type RecordStore = keyof Stored & (EntityStore | 'ledger');
export type RecordOf<S extends RecordStore> = Stored[S];
