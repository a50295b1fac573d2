import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { dayOf, stampOf, type Day } from '../../../../books/core/days/days.ts';
import { same } from '../../../../books/core/json-text.ts';
import { getDueDate } from '../../../../books/core/days/periods.ts';
import { round2, roundToEven } from '../../../../books/core/money/rounding.ts';
import {
  amounts,
  lineAmounts,
  type Decimals,
  type Discount,
  type Tax,
} from '../../../../books/records/documents/amounts.ts';
import type { DocumentForm, DocumentLine } from '../../../../books/records/documents/document-form.ts';
import { isInclusive, scopeOf } from '../../forms/taxes/offered-taxes.ts';

/** What is entered of a line; its figures follow. */
export type EnteredLine = Pick<
  DocumentLine,
  | 'key'
  | 'product'
  | 'productName'
  | 'productCode'
  | 'description'
  | 'unit'
  | 'qty'
  | 'rate'
  | 'discount'
  | 'rateAdded'
  | 'listItemCustomField'
> & { taxes: readonly Tax[] };

const rounded = (discount: Discount, { percentRoundOff }: Decimals): Discount => ({
  ...discount,
  value: roundToEven(discount.value, discount.flat ? 2 : percentRoundOff),
});

export const lineFrom = <Entered extends EnteredLine>(entered: Entered, decimals: Decimals) => ({
  ...entered,
  discount: entered.discount && rounded(entered.discount, decimals),
  ...lineAmounts(entered, decimals),
});

type Figures = Partial<Record<'qty' | 'rate' | 'discount' | 'taxes', unknown>>;

/** Whether something was changed from which a line's figures follow. */
export const isReckoned = (line: Figures, entered: Figures): boolean =>
  (['qty', 'rate', 'discount', 'taxes'] as const).some((field) => entered[field] !== line[field]);

/** A line after its dialog. One whose figures nobody touched keeps them, whatever is rounded otherwise by now. */
export function changedLine(line: DocumentLine, entered: EnteredLine, decimals: Decimals): DocumentLine {
  const { product, productName, description, rateAdded, listItemCustomField } = entered;
  return isReckoned(line, entered)
    ? lineFrom({ ...line, ...entered }, decimals)
    : { ...line, product, productName, description, rateAdded, listItemCustomField };
}

type Touched = Partial<{ discount: Discount | null; taxes: readonly Tax[] }>;

const touch = (line: DocumentLine, changes: Touched, decimals: Decimals): DocumentLine =>
  lineFrom({ ...line, ...changes }, decimals);

/** Whoever empties the field of a charge takes that off again; of a new one it is still to be said how much it is. */
export const withCharge = (
  charges: DocumentForm['charges'],
  account: string,
  amount: number | null,
): DocumentForm['charges'] =>
  charges.map((charge) => {
    if (charge.account !== account) return charge;
    return amount === null ? { ...charge, amount: 0 } : { account, name: charge.name, amount };
  });

export const isAmountOpen = ({ amountAdded }: DocumentForm['charges'][number]): boolean => amountAdded === false;

/** A new line goes to the end, a changed one keeps its place. */
export function withLine(document: DocumentForm, line: DocumentLine): DocumentForm {
  const isKnown = document.lines.some(({ key }) => key === line.key);
  const lines = isKnown
    ? document.lines.map((other) => (other.key === line.key ? line : other))
    : [...document.lines, line];
  return { ...document, lines, typedAmount: null };
}

/** What is put back after it was taken off is the same line: whatever came back of it since belongs to it. */
export function asBefore(line: DocumentLine, now: DocumentForm, before: DocumentForm): DocumentLine {
  const present = new Set(now.lines.map(({ key }) => key));
  const known = before.lines.find(({ key, product }) => product === line.product && !present.has(key));
  return known ? { ...line, key: known.key } : line;
}

/** Without lines there is nothing that advances could pay for. */
export function withoutLine(document: DocumentForm, key: string): DocumentForm {
  const lines = document.lines.filter((line) => line.key !== key);
  return { ...document, lines, useAdvances: document.useAdvances && lines.length > 0 };
}

/** Discounts move to the bill (0) or to its lines (1), never both: those on the other side go. */
export function withDiscountOn(document: DocumentForm, discountOnFlag: number, decimals: Decimals): DocumentForm {
  if (discountOnFlag) return { ...document, discountOnFlag, discount: null };
  const lines = document.lines.map((line) => (line.discount ? touch(line, { discount: null }, decimals) : line));
  return { ...document, discountOnFlag, lines };
}

/** A percentage that is taken off the whole bill, taken off each line instead. A total that was rounded off stays so. */
export function withDiscountOnEach(document: DocumentForm, decimals: Decimals): DocumentForm {
  const { discount, roundOff } = document;
  const lines = document.lines.map((line) => touch(line, { discount }, decimals));
  const onEach = { ...withDiscountOn(document, 1, decimals), lines };
  const [before, after] = [document, onEach].map((bill) => amounts(bill, decimals).total);
  return { ...onEach, roundOff: roundOff && round2(roundOff + before - after) };
}

/** What was taken off each line, unless it was taken back from all of them since. */
export const stillOffEach = (taken: Discount | null, lines: DocumentForm['lines']): Discount | null =>
  !lines.length || lines.some(({ discount }) => same(discount, taken)) ? taken : null;

export function withTax(taxes: readonly Tax[], tax: Tax): Tax[] {
  const isKnown = taxes.some(({ account }) => account === tax.account);
  return isKnown ? taxes.map((other) => (other.account === tax.account ? tax : other)) : [...taxes, tax];
}

export const withoutTax = (taxes: readonly Tax[], account: string): Tax[] =>
  taxes.filter((tax) => tax.account !== account);

/** With a tax, which keeps the rate that it may have there, or without it. */
export const turned = (taxes: readonly Tax[], tax: Tax, isOn: boolean): readonly Tax[] => {
  const isKnown = taxes.some(({ account }) => account === tax.account);
  return isKnown === isOn ? taxes : isOn ? [...taxes, tax] : withoutTax(taxes, tax.account);
};

/** Puts a tax on each line, or takes it off; lines for which nothing changes keep their figures. */
export function withTaxOnLines(document: DocumentForm, tax: Tax, isOn: boolean, decimals: Decimals): DocumentForm {
  const lines = document.lines.map((line) => {
    const taxes = turned(line.taxes, tax, isOn);
    return taxes === line.taxes ? line : touch(line, { taxes }, decimals);
  });
  return { ...document, lines };
}

/**
 * The document after one of its taxes was changed in its account: it takes the new kind, and leaves where it
 * does not belong any more. Rates stay as they were given.
 */
export function withChangedTax(document: DocumentForm, changed: Account, decimals: Decimals): DocumentForm {
  const { uniqueKeyOfAccount: account, enable } = changed;
  const follow = (taxes: readonly Tax[], belongs: boolean): readonly Tax[] =>
    belongs && !enable
      ? taxes.map((tax) => (tax.account === account ? { ...tax, inclusive: isInclusive(changed) } : tax))
      : withoutTax(taxes, account);
  const isOnLines = scopeOf(changed) === 1;
  const lines = document.lines.map((line) =>
    line.taxes.some((tax) => tax.account === account)
      ? touch(line, { taxes: follow(line.taxes, isOnLines) }, decimals)
      : line,
  );
  return { ...document, lines, taxes: follow(document.taxes, !isOnLines) };
}

/** The user picks the day on which the document falls due. */
export const ownDay = 2;

/** Terms count from the document's day; a day that the user picked stays. */
export function dueFrom(day: Day, terms: number): { dueDate?: number | null } {
  if (terms === ownDay) return {};
  const due = getDueDate(day, terms);
  return { dueDate: due === null ? null : stampOf(due) };
}

/** The document of another day. What follows from its day goes along, unless the user has said otherwise. */
export function dated(form: DocumentForm, day: Day): DocumentForm {
  const createDate = stampOf(day);
  const isSuppliedThen = form.supply && dayOf(form.supply.dateOfSupply) === dayOf(form.createDate);
  return {
    ...form,
    createDate,
    ...dueFrom(day, form.dueDateFlag),
    ...(isSuppliedThen && { supply: { ...form.supply!, dateOfSupply: createDate } }),
  };
}
