import { SRI_LANKA_TEMPLATE_ID } from '../../../books/core/settings/sri-lanka-invoice.ts';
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
import type { PaperWords } from './paper-words.ts';
import {
  otherParty,
  ourselves,
  paymentModes,
  signedFor,
  supplyDetails,
  taxDocument,
  taxLines,
  taxTotals,
  taxWords,
  thanks,
} from './tax-invoice.ts';
import { totals, usualRows } from './totals.ts';

/** Blocks side by side, in each column one below the other; `look` is the class that places them. */
export interface Band {
  look: string;
  columns: readonly (readonly Block[])[];
}

export interface Template {
  /** The classes that lay it out: "document" and, for what differs from that, one of its own. */
  look: string;
  /** It knows no colours. */
  isBlack?: true;
  /** Where it does not speak as the others do. */
  wordsFrom?: (usual: PaperWords) => PaperWords;
  /** From the top of the first page to the lines. */
  opening: readonly Band[];
  lines: LineTable;
  /** What follows them; it is never torn apart, and never alone on a page. */
  closing: readonly Band[];
}

const band = (look: string, ...columns: Band['columns']): Band => ({ look, columns });

const usualTotals = totals(...usualRows);

const clear: Template = {
  look: 'document',
  opening: [
    band('head', [logo, organisation], [title, documentDetails]),
    band('parties', [party], [shipTo]),
    band('message', [headerMessage]),
  ],
  lines: lineTable,
  closing: [
    band('end', [terms, totalInWords, bankDetails], [usualTotals]),
    band('foot', [footerMessage], [documentSignature]),
  ],
};

/** The bands above the lines, between a head of its own and the message that all of them have. */
const opening = (...bands: Band[]): readonly Band[] => [...bands, ...clear.opening.slice(-1)];
/** Whatever the document, it heads the other party in this way. */
const billedParty: Block = (document, words) =>
  party({ ...document, kind: { ...document.kind, partyHeading: 'billTo' } }, words);
const threeParties = band('parties', [party], [shipTo], [documentDetails]);

/** By the number that the setting `invoiceThemeId` holds; each says where it differs from the first. */
export const templates: Readonly<Record<number, Template>> = {
  1: clear,
  2: {
    ...clear,
    look: 'document classic',
    opening: opening(band('head', [logo, organisation, title]), threeParties),
  },
  3: {
    ...clear,
    look: 'document bold',
    wordsFrom: (usual) => usual.saying({ GRAND_TOTAL: 'Grand Total' }),
    opening: opening(band('head', [logo, organisation], [title]), threeParties),
  },
  4: {
    ...clear,
    look: 'document quiet',
    wordsFrom: (usual) => usual.saying({ AMT_ROUND_OFF: 'Amount Round Off' }),
    opening: opening(
      band('head', [logo, organisation]),
      band('title', [title], [documentDetails]),
      band('parties', [billedParty], [shipTo]),
    ),
  },
  5: {
    ...clear,
    look: 'document form',
    opening: opening(
      band('head', [logo, organisation], [title]),
      band('parties', [party], [documentDetails], [shipTo]),
    ),
  },
  6: {
    ...clear,
    look: 'document compact',
    opening: opening(band('head', [logo, organisation], [title]), threeParties),
    closing: [
      band('end', [bankDetails, documentSignature, terms], [usualTotals]),
      band('foot', [totalInWords], [footerMessage]),
    ],
  },
  7: {
    ...clear,
    look: 'document edge',
    wordsFrom: (usual) => usual.renaming((name) => name !== 'bankingDetails'),
    opening: opening(band('head', [logo, organisation, title]), threeParties),
  },
  8: {
    ...clear,
    look: 'document cards',
    opening: opening(band('head', [title], [documentDetails]), band('parties', [logo, organisation], [party, shipTo])),
  },
  [SRI_LANKA_TEMPLATE_ID]: {
    look: 'document tax-invoice',
    isBlack: true,
    wordsFrom: taxWords,
    opening: [
      band('head', [logo, title], [taxDocument]),
      band('parties', [ourselves], [otherParty]),
      band('supply', [headerMessage, supplyDetails]),
    ],
    lines: taxLines,
    closing: [
      band('end', [paymentModes, totalInWords, thanks, terms], [taxTotals]),
      band('foot', [bankDetails, footerMessage], [documentSignature, signedFor]),
    ],
  },
};

export const templateOf = (id: number): Template => templates[id] ?? templates[1];
