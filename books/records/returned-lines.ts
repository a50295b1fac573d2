import type { Row } from '../../protocol/rows.ts';
import type { InvoiceKindName } from './document-kinds.ts';
import type { Office } from './office.ts';

const returns = {
  sale: {
    store: 'saleReturn',
    lines: 'saleReturnProductList',
    lineKey: 'uniqueKeySaleReturnProduct',
    mappings: 'saleReturnMappingList',
    document: 'uniqueKeySales',
    mappedLine: 'uniqueSalesReturnLineItemId',
    sourceLine: 'uniqueSaleLineItemId',
  },
  purchase: {
    store: 'purchaseReturn',
    lines: 'purchaseReturnProductList',
    lineKey: 'uniqueKeyPurchaseReturnProduct',
    mappings: 'purchaseReturnMappingList',
    document: 'uniqueKeyPurchase',
    mappedLine: 'uniquePurchaseReturnLineItemId',
    sourceLine: 'uniquePurchaseLineItemId',
  },
} as const;

/** What has come back of each line of an invoice or bill, by the line's key. */
export function returnedQuantities(name: InvoiceKindName, document: string, office: Office): Map<string, number> {
  const names = returns[name];
  const quantities = new Map<string, number>();
  for (const row of office.naming(names.store, document) as readonly Row[]) {
    const mappings = ((row[names.mappings] ?? []) as Row[]).filter((mapping) => mapping[names.document] === document);
    for (const mapping of mappings) {
      const line = ((row[names.lines] ?? []) as Row[]).find(
        (other) => other[names.lineKey] === mapping[names.mappedLine],
      );
      const source: string = mapping[names.sourceLine];
      if (line) quantities.set(source, (quantities.get(source) ?? 0) + line.qty);
    }
  }
  return quantities;
}

/** Whether anything was returned of an invoice or bill, line by line or as an amount. */
export function isReturned(name: InvoiceKindName, document: string, office: Office): boolean {
  return office.naming(returns[name].store, document).length > 0;
}
