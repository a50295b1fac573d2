import type { Block } from './document-blocks.ts';
import type { NamedTax } from './document-figures.ts';
import { markup } from './markup.ts';
import type { PaperWords } from './paper-words.ts';
import type { PreparedDocument } from './prepared-document.ts';

interface TotalRow {
  label: string;
  /** Below the label, how the amount came about. */
  notes?: readonly string[];
  amount: number;
  /** "note" explains the row above it and is no part of the sum. */
  look?: 'note' | 'grand' | 'strong';
  /** Where the record is changed that it tells of. Paper leads nowhere. */
  address?: string;
}

/** One or more rows of the sum at a document's end; none when they do not concern it. */
export type TotalRows = (document: PreparedDocument, words: PaperWords) => TotalRow[];

export const taxLabel = (tax: NamedTax, words: PaperWords) =>
  `${words.tax(tax.name)} (${words.percent(tax.percentage)})`;

const addedTaxes = (taxes: readonly NamedTax[], words: PaperWords): TotalRow[] =>
  taxes.map((tax) => ({ label: `(+) ${taxLabel(tax, words)}`, amount: tax.calculateTax }));

/** What an amount is without the taxes inside it, and these taxes. */
function includedTaxes(
  withTax: number,
  taxable: number,
  taxes: readonly NamedTax[],
  words: PaperWords,
  isAllTaxed = true,
): TotalRow[] {
  if (!taxes.length) return [];
  return [
    { label: words.text('AMT_INC_TAX_LABLE'), amount: withTax },
    { label: words.text(isAllTaxed ? 'TAXABLE' : 'WITHOUT_TAX'), amount: taxable, look: 'note' },
    ...taxes.map((tax) => ({ label: taxLabel(tax, words), amount: tax.calculateTax, look: 'note' as const })),
  ];
}

/** How the lines came to their total. */
export const itemSummary: TotalRows = (document, words) => {
  if (document.kind.isStoreOrder) return [];
  const { lineDiscount, addedLineTaxes, includedLineTaxes, amountIncTax, taxableAmount } = document;
  const areAllTaxed = document.lines.every((line) => line.includedTaxes.length > 0);
  const start = { label: words.text('ITEMS_BEFORE_TAX'), amount: document.productAmount };
  return [
    ...(lineDiscount || addedLineTaxes.length ? [start] : []),
    ...(lineDiscount ? [{ label: `(-) ${words.label('discount')}`, amount: lineDiscount }] : []),
    ...includedTaxes(amountIncTax, taxableAmount, includedLineTaxes, words, areAllTaxed),
    ...addedTaxes(addedLineTaxes, words),
  ];
};

export const subTotal: TotalRows = ({ kind, subTotal }, words) =>
  kind.isStoreOrder ? [] : [{ label: words.text('TOTAL'), amount: subTotal }];

export const billDiscount: TotalRows = ({ billDiscount, billDiscountPercentage: percentage }, words) => {
  const label = `(-) ${words.label('discount')}${percentage ? ` ${words.percent(percentage)}` : ''}`;
  return billDiscount ? [{ label, amount: billDiscount }] : [];
};

export const includedBillTaxes: TotalRows = ({ invoiceAmountIncTax, invoiceTaxableAmount, includedBillTaxes }, words) =>
  includedTaxes(invoiceAmountIncTax, invoiceTaxableAmount, includedBillTaxes, words);

export const addedBillTaxes: TotalRows = (document, words) => addedTaxes(document.addedBillTaxes, words);

export const otherCharges: TotalRows = ({ charges }, words) =>
  charges.map(({ name, amount }) => ({ label: `(+) ${words.name(name)}`, amount }));

export const roundOff: TotalRows = ({ roundOff }, words) =>
  roundOff
    ? [{ label: `(${roundOff > 0 ? '+' : '-'}) ${words.text('AMT_ROUND_OFF')}`, amount: Math.abs(roundOff) }]
    : [];

export const grandTotal: TotalRows = ({ total }, words) => [
  { label: words.label('grandTotal'), amount: total, look: 'grand' },
];

export const payments: TotalRows = ({ settling }, words) =>
  (settling?.paid ?? []).map(({ amount, date, address }) => ({
    label: `(-) ${words.label('paid')} (${words.day(date)})`,
    amount,
    address,
  }));

export const credits: TotalRows = ({ settling }, words) => [
  ...(settling?.setOff ? [{ label: `(-) ${words.text('CREDIT_USED')}`, amount: settling.setOff }] : []),
  ...(settling?.writtenOff ? [{ label: `(-) ${words.text('WRITE_OFF_LABEL')}`, amount: settling.writtenOff }] : []),
];

export const balance: TotalRows = ({ settling }, words) =>
  settling && settling.open !== null ? [{ label: words.label('balance'), amount: settling.open, look: 'strong' }] : [];

/** How most papers come to their total, and what is left of it; so does the document on the screen. */
export const usualRows: readonly TotalRows[] = [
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
];

/** The sum at a document's end, its rows in a template's order. */
export const totals =
  (...parts: readonly TotalRows[]): Block =>
  (document, words) => {
    const rows = parts.flatMap((part) => part(document, words));
    const amount = (row: TotalRow) =>
      row.look === 'grand' || row.look === 'strong' ? words.money(row.amount) : words.figure(row.amount);
    return markup`<dl>${rows.map(
      (row) =>
        markup`<div class="${row.look}"><dt>${row.label}${row.notes?.map((note) => markup`<small>${note}</small>`)}</dt><dd>${amount(row)}</dd></div>`,
    )}</dl>`;
  };
