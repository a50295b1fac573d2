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
import { lineTable } from './line-table.ts';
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
interface Band {
  look: string;
  columns: readonly (readonly Block[])[];
}

export interface Template {
  title: string;
  /** From the top of the page to its end. */
  bands: readonly Band[];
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
    bands: [
      { look: 'head', columns: [[logo], [organisation], [title, documentDetails]] },
      { look: 'parties', columns: [[party], [shipTo]] },
      { look: 'message', columns: [[headerMessage]] },
      { look: 'lines', columns: [[lineTable]] },
      { look: 'end', columns: [[terms, bankDetails, totalInWords], [usualTotals]] },
      { look: 'foot', columns: [[footerMessage], [documentSignature]] },
    ],
  },
};

export const templateOf = (id: number): Template => templates[id] ?? templates[1];
