import { sumOf } from '../../records/amounts.ts';
import type { DocumentForm } from '../../records/document-form.ts';
import { invoiceKinds, type InvoiceKindName } from '../../records/document-kinds.ts';
import type { Office } from '../../records/office.ts';
import type { InvoiceProduct, Product } from '../../records/record-types.ts';
import { stockOfAll } from '../../records/stock.ts';
import type { Row } from '../../store-sync/database.ts';

type Goods = Pick<InvoiceProduct, 'uniqueKeyFKProduct'>;

/** What is on the shelf of one product, without looking at the others. */
function stockOf(product: Product, office: Office): number {
  const key = product.uniqueKeyProduct;
  const holds = (lines: readonly Goods[] | undefined) => !!lines?.some((line) => line.uniqueKeyFKProduct === key);
  const rows = {
    product: [product],
    purchase: office.rows('purchase').filter((row) => holds(row.purchaseProductList)),
    sale: office.rows('sale').filter((row) => holds(row.saleProductList)),
    saleReturn: office.rows('saleReturn').filter((row) => holds(row.saleReturnProductList)),
    purchaseReturn: office.rows('purchaseReturn').filter((row) => holds(row.purchaseReturnProductList)),
    reconcile: office.rows('reconcile').filter((row) => row.uniqueKeyProductEntity === key),
  };
  return stockOfAll(rows).get(key)!.qty;
}

/**
 * How much of a product a line may still take: what is there, and what the document had taken when it was stored,
 * without what its other lines take now.
 */
export function stockFor(
  name: InvoiceKindName,
  form: DocumentForm,
  product: Product,
  office: Office,
  line?: string,
): number {
  const key = product.uniqueKeyProduct;
  const stored: InvoiceProduct[] = (office.row(name, form.key) as Row | undefined)?.[invoiceKinds[name].lines] ?? [];
  const before = sumOf(stored, (other) => (other.uniqueKeyFKProduct === key ? other.qty : 0));
  const now = sumOf(form.lines, (other) => (other.product === key && other.key !== line ? other.qty : 0));
  return stockOf(product, office) + before - now;
}
