import type { StoreName } from '../../../protocol/entities.ts';
import type { Product, SaleOrder } from '../../../books/records/record-types.ts';
import { prepareSaleOrderForm, previewForm } from '../../../books/records/preview-form.ts';
import type { Row } from '../../../protocol/rows.ts';
import type { ReadableBooks } from '../../../books/records/office.ts';
import type { PrintedForm } from './prepared-document.ts';

interface Source {
  store: StoreName;
  form: (record: Row, books: ReadableBooks) => Row;
}

/** Where the documents of each kind are stored, and how they get the names that paper reads. */
const sources = {
  INVOICE: { store: 'sale', form: (record) => previewForm('sale', record) },
  SALE_RETURN: {
    store: 'saleReturn',
    form: (record) => ({
      ...previewForm('sale', record),
      transactionNo: record.salesReturnFormatNumber,
      uniqueKeySales: record.uniqueKeySalesReturn,
      saleProductList: record.saleReturnProductList,
    }),
  },
  PURCHASE: { store: 'purchase', form: (record) => previewForm('purchase', record) },
  SALE_ORDER: {
    store: 'saleOrder',
    form: (record, books) =>
      prepareSaleOrderForm(
        record as unknown as SaleOrder,
        null,
        books.rows('product') as readonly unknown[] as readonly Product[],
      ),
  },
} satisfies Record<string, Source>;

/** A document in the books, by its kind and its key. */
export interface StoredDocument {
  exportType: keyof typeof sources;
  key: string;
}

/** In which store a document of this kind lies. */
export const storeOf = (exportType: StoredDocument['exportType']): StoreName => sources[exportType].store;

export function printedForm({ exportType, key }: StoredDocument, books: ReadableBooks): PrintedForm {
  const { store, form }: Source = sources[exportType];
  const record = books.row(store, key);
  if (!record) throw new Error(`There is no ${exportType} ${key}.`);
  return { ...form(record, books), exportType };
}
