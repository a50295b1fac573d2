import { round2 } from '../../../../books/core/rounding.ts';
import { sumOf } from '../../../../books/records/amounts.ts';
import { lineOf, openDocument, type DocumentForm, type DocumentLine } from '../../../../books/records/document-form.ts';
import { invoiceKinds, type InvoiceKindName } from '../../../../books/records/document-kinds.ts';
import type { Office } from '../../../../books/records/office.ts';
import type { InvoiceProduct, SaleOrder } from '../../../../books/records/record-types.ts';
import type { Row } from '../../../../protocol/rows.ts';
import { lineFrom } from './changes.ts';

/** Where estimates and sale orders keep what an invoice has, too. */
const orderNames = {
  estimate: { header: 'headerEstimate', footer: 'footerEstimate', lines: 'productList' },
  saleOrder: { header: 'header', footer: 'footer', lines: 'orderProductList' },
} as const;

const lineOfOrder = (line: Row): DocumentLine =>
  lineOf({ ...line, uniqueKeyFKProduct: line['uniqueFKProduct'] } as unknown as InvoiceProduct);

/** An estimate or an order, with all that it says, in the shape of the document that is made from it. */
export function formOfOrder(store: keyof typeof orderNames, order: Row, kind: InvoiceKindName, office: Office) {
  const names = orderNames[store];
  const discount: SaleOrder['discountEntity'] = order['discountEntity'];
  const client: string | null = order['uniqueFKClient'];
  const party = office.rows('account').find((account) => client && account.uniqueKeyFKOtherTable === client);
  const record = {
    ...order,
    uniqueKeyFKAccount: party?.uniqueKeyOfAccount ?? null,
    [invoiceKinds[kind].reference]: '',
    [invoiceKinds[kind].terms]: order['termAndCondition'],
    headerInvoice: order[names.header],
    footerInvoice: order[names.footer],
    invoiceGenerated: true,
    taxList: (order['taxList'] ?? []).map((tax: Row) => ({
      ...tax,
      uniqueKeyTaxAccountEntry: tax['uniqueFKTaxAccountEntry'],
      calculateTax: tax['calculatedTaxAmt'],
    })),
    otherChargeList: (order['otherChargeList'] ?? []).map((charge: Row) => ({
      ...charge,
      uniqueKeyOtherChargeAccountEntry: charge['uniqueFKOtherChargeAccountEntry'],
    })),
    discountEntity: discount && {
      discountFlag: discount.discFlag,
      percentage: discount.discPercentage,
      discountAmount: discount.discAmount,
    },
  };
  const lines = ((order[names.lines] ?? []) as Row[]).map(lineOfOrder);
  return { ...openDocument(kind, record as unknown as Row), lines } satisfies DocumentForm;
}

/** Lines of an order that were chosen to be invoiced, with the quantities and rates of this invoice. */
export interface ChosenLines {
  uniqueSaleOrderId: string;
  selectedLineItemList: readonly Row[];
}

/** A flat discount of an ordered line is shared among the invoices in proportion to their quantities. */
export function linesChosen({ selectedLineItemList }: ChosenLines, order: SaleOrder, office: Office): DocumentLine[] {
  return selectedLineItemList.map((chosen) => {
    const line = lineOfOrder(chosen);
    const orderLine: string = chosen['uniqueKeySOProdEntity'];
    const ordered = order.orderProductList.find((other) => other.uniqueKeySOProdEntity === orderLine)?.qty || line.qty;
    const discount = line.discount?.flat
      ? { flat: true, value: round2((line.discount.value * line.qty) / ordered) }
      : line.discount;
    return lineFrom({ ...line, orderLine, discount }, office.settings);
  });
}

/** An order with these lines only: a flat discount is shared like those of lines, a round-off fits just the whole. */
export function partOf(order: DocumentForm, lines: readonly DocumentLine[]): DocumentForm {
  const [part, whole] = [lines, order.lines].map((some) => round2(sumOf(some, ({ total }) => total)));
  const { discount, roundOff } = order;
  return {
    ...order,
    lines,
    discount:
      discount?.flat && part < whole ? { flat: true, value: round2((discount.value * part) / whole) } : discount,
    roundOff: part === whole ? roundOff : 0,
  };
}
