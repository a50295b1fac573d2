import { InjectionToken } from '@angular/core';
import type { Saved } from '../../../../protocol/books.ts';
import type { DocumentForm } from '../../../../books/records/document-form.ts';
import type { InvoiceKindName } from '../../../../books/records/document-kinds.ts';

/** What makes one document's editor differ from the others. */
export interface EditorKind {
  name: InvoiceKindName;
  /** What the window is called while one is open. */
  title: string;
  /** 1 taxes on sales, 2 on purchases. */
  taxType: 1 | 2;
  /** What products cost here, and where a new product keeps its first rate. */
  rateField: 'rate' | 'purchaseRate';
  /** The type of the accounts that its goods are booked on. */
  goodsAccountType: number;
  /** Accounts of its other charges: their type, what marks them, and how a new one is asked for. */
  charges: { accountType: number; defaultAccount: number; otherExpenseCharge: 1 | 4; usualNames: readonly string[] };
  texts: {
    new: string;
    edit: string;
    save: string;
    /** Told with the number that it bears. */
    saved: string;
    party: string;
    goodsAccount: string;
    /** What is said at a field that must not stay empty. */
    noParty: string;
    noGoodsAccount: string;
    noAmount: string;
    failed: string;
  };
  /** Where the user goes who leaves without saving. */
  list: string;
  /** Where the saved document is shown. */
  viewOf: (key: string) => string;
  /** The list that holds these documents. */
  rows: 'sales' | 'purchases';
  save: (form: DocumentForm) => Promise<Saved>;
}

export const EDITOR_KIND = new InjectionToken<EditorKind>('the kind of document that is edited');
