import { entityOfStore } from '../../protocol/entities.ts';
import type { Account } from '../core/accounts.ts';
import { round2 } from '../core/rounding.ts';
import type { Row } from '../../protocol/rows.ts';
import { sumOf } from './amounts.ts';
import { readAppliedTax } from './document-form.ts';
import { invoiceKinds, type InvoiceKindName } from './document-kinds.ts';
import type { OrderProduct, Product, SaleOrder } from './record-types.ts';

const taxTotal = (line: Row, inclusive: number) =>
  round2(sumOf(readAppliedTax(line.appliedTax), (tax) => (tax.taxInclExcl === inclusive ? tax.calculateTax : 0)));

const previewLine = (line: Row): Row => ({ ...line, totalTaxAmt: taxTotal(line, 0), incTaxAmt: taxTotal(line, 1) });

const partyOf = (client: Account | null | undefined) => ({
  selectedClient: client ?? null,
  contactPersonName: client?.clientEntity?.contactPersonName ?? null,
});

/** A stored document under the names that the printed page reads, whatever its kind. */
export function previewForm(name: InvoiceKindName, record: Row, client?: Account | null): Row {
  const kind = invoiceKinds[name];
  return {
    ...record,
    ...partyOf(client),
    transactionNo: record[kind.number],
    uniqueKeySales: record[entityOfStore(kind.store)!.key],
    saleProductList: ((record[kind.lines] ?? []) as Row[]).map(previewLine),
    invoiceRefNo: record[kind.reference],
    termsAndConditions: record[kind.terms],
    uniqueKeyFKSaleAccountKey: record[kind.goodsAccount],
    deviceModifiedOn: record.device_modified_on,
    organizationId: record.orgId,
    uniqueFKEstimate: record.uniqueFKEstimate ?? '',
  };
}

const orderLine = (line: OrderProduct, products: ReadonlyMap<string, Product>): Row =>
  previewLine({
    ...line,
    baseRate: null,
    productCode: products.get(line.uniqueFKProduct)?.productCode,
    uniqueKeyFKInvoice: line.uniqueFKSaleOrder,
    uniqueKeyFKProduct: line.uniqueFKProduct,
  });

/** A sale order under the same names; it has no balance, due date or voucher. */
export function prepareSaleOrderForm(order: SaleOrder, client: Account | null, products: readonly Product[]): Row {
  const known = new Map(products.map((product) => [product.uniqueKeyProduct, product]));
  const discount = order.discountEntity;
  return {
    ...order,
    ...partyOf(client),
    transactionNo: order.saleOrderNumber,
    uniqueKeySales: order.uniqueSaleOrderId,
    uniqueKeyFKClient: order.uniqueFKClient,
    saleProductList: (order.orderProductList ?? []).map((line) => orderLine(line, known)),
    taxList: (order.taxList ?? []).map((tax) => ({
      ...tax,
      uniqueKeyTax: tax.uniqueKeyEstOrdTax,
      uniqueKeyTaxAccountEntry: tax.uniqueFKTaxAccountEntry,
      calculateTax: tax.calculatedTaxAmt,
    })),
    discountEntity: discount && {
      ...discount,
      uniqueKeyDiscount: discount.uniqueKeyDiscId,
      discountAmount: discount.discAmount,
      discountFlag: discount.discFlag,
      percentage: discount.discPercentage,
    },
    headerInvoice: order.header,
    footerInvoice: order.footer,
    invoiceRefNo: order.refNo,
    termsAndConditions: order.termAndCondition,
    organizationId: order.orgId,
    deviceModifiedOn: order.device_modified_on,
    balance: null,
    dueDate: null,
    dueDateFlag: null,
    invoiceGenerated: null,
    ledgerEntity: null,
  };
}

/** An order from the online store, as its list shows it: only a customer's name, goods and an amount. */
export const prepareEcommSaleOrderObj = (order: Row): Row => ({
  ...order,
  selectedClient: order.clientName,
  contactPersonName: order.clientName,
  transactionNo: order.saleOrderNumber,
  uniqueKey: order.unique_identifier,
  uniqueKeySales: order.unique_identifier,
  productAmount: order.amount,
  userCustomFields: order.customField,
  saleProductList: ((order.productDetails ?? []) as Row[]).map((line) => ({
    ...line,
    qty: line.quantity,
    total: round2(line.quantity * line.rate),
    appliedTax: '[]',
    totalTaxAmt: 0,
    incTaxAmt: 0,
    discountAmount: 0,
    discountFlag: 0,
    discountPercentage: 0,
  })),
  taxList: [],
  otherChargeList: [],
  discountEntity: null,
  roundOffEntity: null,
  balance: null,
  dueDate: null,
});
