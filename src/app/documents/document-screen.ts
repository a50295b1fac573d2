import { InjectionToken } from '@angular/core';
import type { ListName } from '../../../books/lists/lists.ts';
import type { DocumentKindName } from '../../../books/records/document-kinds.ts';
import type { DeletableKind } from '../forms/services/record-desk.ts';
import type { DocumentPaper } from '../output/paper-kinds.ts';

/** What the window adds to a kind of document: its texts and its places. */
export interface DocumentScreen {
  name: DocumentKindName;
  /** What the window is called while one is open. */
  title: string;
  paper: DocumentPaper;
  texts: {
    new: string;
    edit: string;
    save: string;
    /** Told with the number that it bears. */
    saved: string;
    party: string;
    /** What is said at a field that must not stay empty. */
    noParty: string;
    noAmount?: string;
    goodsAccount?: string;
    noGoodsAccount?: string;
    failed: string;
    /** The page on which saved ones are shown, the way from it to the list, and that list when it is empty. */
    today: string;
    list: string;
    none: string;
    /** Why some cannot be deleted. */
    stays?: string;
  };
  /** What other charges are often called. */
  usualCharges: readonly string[];
  /** The list that holds these documents, and who deletes them. */
  rows: ListName;
  deletes: DeletableKind;
  /** Where they are listed, begun, changed and shown; in the last two a colon stands for the document. */
  places: { list: string; new: string; edit: string; view: string };
}

export const DOCUMENT_SCREEN = new InjectionToken<DocumentScreen>('the kind of document that is open');

/** The address of one document. */
export const placeOf = (pattern: string, key: string): string => pattern.replace(':', key);
