import {
  bankDetails,
  documentDetails,
  documentSignature,
  footerMessage,
  headerMessage,
  logo,
  organisation,
  party,
  shipTo,
  terms,
  title,
  totalInWords,
  type Block,
} from './document-blocks.ts';
import { lineTable, type LineTable } from './line-table.ts';
import {
  addedBillTaxes,
  balance,
  billDiscount,
  credits,
  grandTotal,
  includedBillTaxes,
  itemSummary,
  otherCharges,
  payments,
  roundOff,
  subTotal,
  totals,
} from './totals.ts';

/** Blocks side by side, in each column one below the other; `look` is the class that places them. */
export interface Band {
  look: string;
  columns: readonly (readonly Block[])[];
}

export interface Template {
  title: string;
  /** The classes that lay it out: "document" and, for what differs from that, one of its own. */
  look: string;
  /** From the top of the first page to the lines. */
  opening: readonly Band[];
  lines: LineTable;
  /** What follows them; it is never torn apart, and never alone on a page. */
  closing: readonly Band[];
}

const usualTotals = totals(
  itemSummary,
  subTotal,
  billDiscount,
  includedBillTaxes,
  addedBillTaxes,
  otherCharges,
  roundOff,
  grandTotal,
  payments,
  credits,
  balance,
);

/** By the number that the setting `invoiceThemeId` holds. */
export const templates: Readonly<Record<number, Template>> = {
  1: {
    title: 'Template 1',
    look: 'document',
    opening: [
      {
        look: 'head',
        columns: [
          [logo, organisation],
          [title, documentDetails],
        ],
      },
      { look: 'parties', columns: [[party], [shipTo]] },
      { look: 'message', columns: [[headerMessage]] },
    ],
    lines: lineTable,
    closing: [
      { look: 'end', columns: [[terms, totalInWords, bankDetails], [usualTotals]] },
      { look: 'foot', columns: [[footerMessage], [documentSignature]] },
    ],
  },
};

export const templateOf = (id: number): Template => templates[id] ?? templates[1];
