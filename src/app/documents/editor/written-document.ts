import type { Signal } from '@angular/core';
import type { DocumentForm } from '../../../../books/records/documents/document-form.ts';
import type { DocumentKind } from '../../../../books/records/documents/document-kinds.ts';
import type { Office } from '../../../../books/records/office.ts';

/** What the parts of an open document have to know of it. */
export interface WrittenDocument {
  readonly kind: DocumentKind;
  readonly form: Signal<DocumentForm>;
  readonly office: Signal<Office>;
}
