import type { StoreName } from '../../../protocol/entities.ts';
import { documentKind } from '../../../books/records/documents/document-kinds.ts';
import type { ReadableBooks } from '../../../books/records/office.ts';
import { previewForm } from '../../../books/records/documents/preview-form.ts';
import { paperKinds, type DocumentPaper } from './paper-kinds.ts';
import type { PrintedForm } from './printed-form.ts';

/** A document in the books, by its kind and its key. */
export interface StoredDocument {
  exportType: DocumentPaper;
  key: string;
}

/** In which store a document of this kind lies. */
export const storeOf = (exportType: DocumentPaper): StoreName => documentKind(paperKinds[exportType].document).store;

export function printedForm({ exportType, key }: StoredDocument, books: ReadableBooks): PrintedForm {
  const record = books.row(storeOf(exportType), key);
  if (!record) throw new Error(`There is no ${exportType} ${key}.`);
  return { ...previewForm(paperKinds[exportType].document, record, books), exportType };
}
