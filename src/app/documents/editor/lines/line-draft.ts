import { round2 } from '../../../../../books/core/money/rounding.ts';
import {
  amounts,
  isTaxTooHigh,
  lineAmounts,
  sumOf,
  type Decimals,
  type LineAmounts,
} from '../../../../../books/records/documents/amounts.ts';
import {
  customFieldsOf,
  type DocumentForm,
  type DocumentLine,
} from '../../../../../books/records/documents/document-form.ts';
import type { Choice } from '../../../../../books/core/tables/choices.ts';
import type { Product } from '../../../../../books/records/record-types.ts';
import type { EnteredLine } from '../changes.ts';

/** A line that is being filled in: its fields may still be empty. */
export type LineDraft = Omit<EnteredLine, 'qty' | 'rate'> & {
  qty: number | null;
  rate: number | null;
  /** What kind of account is made for it, when there is none of that name. */
  accountType?: number;
};

export const emptyLine = (key: string, taxes: EnteredLine['taxes']): LineDraft => ({
  key,
  product: '',
  productName: '',
  productCode: '',
  description: '',
  unit: '',
  qty: null,
  rate: null,
  discount: null,
  taxes,
  listItemCustomField: '',
});

/** Stands for what will be made together with its line. */
export const newProduct = 'new';

/** What a line is about among those that it can be about: also what it names, and there is not yet. */
export const chosenIn = ({ product, productName }: LineDraft): string | null =>
  product || (productName && newProduct) || null;
export const choicesWith = ({ product, productName }: LineDraft, known: readonly Choice[]): readonly Choice[] =>
  product || !productName ? known : [...known, { key: newProduct, name: productName, isNew: true }];

export const isBegun = ({ productName, qty, rate, discount, description, listItemCustomField }: LineDraft): boolean =>
  !!(productName || discount?.value || description || customFieldsOf(listItemCustomField).length) ||
  qty !== null ||
  rate !== null;

/** Whether only the name of something new was entered. A quantity of 1 and the discount of the other lines come with it. */
export const hasOnlyName = (draft: LineDraft): boolean =>
  !!draft.productName &&
  !draft.product &&
  !isBegun({ ...draft, productName: '', qty: draft.qty === 1 ? null : draft.qty, discount: null });

/** A line as it was entered: a price that nobody has said is still to be filled in. */
export const draftOf = (line: DocumentLine): LineDraft => (line.rateAdded === false ? { ...line, rate: null } : line);

/** An amount counts once; without anything entered nothing is begun. */
export const asOnePiece = (draft: LineDraft): LineDraft => ({
  ...draft,
  qty: draft.productName || draft.rate !== null ? 1 : null,
});

export const entered = (draft: LineDraft): EnteredLine => ({
  ...draft,
  qty: draft.qty ?? 0,
  rate: draft.rate ?? 0,
  rateAdded: draft.rate !== null,
});

export const draftAmounts = (draft: LineDraft, decimals: Decimals): LineAmounts =>
  lineAmounts(entered(draft), decimals);

/**
 * What was begun as a cost, for the form in which something that is kept is bought. Its price there holds no tax that comes
 * back.
 */
export function asAsset(
  draft: LineDraft,
  form: Pick<DocumentForm, 'party' | 'paidFrom' | 'createDate' | 'taxes'>,
  decimals: Decimals,
  isClaimed: (tax: string) => boolean,
) {
  const line = draftAmounts(draft, decimals);
  const { taxes, total } = amounts({ lines: [line], taxes: form.taxes, isTaxedByLine: true }, decimals);
  const claimed = [...line.taxes, ...taxes].filter(({ account }) => isClaimed(account));
  return {
    name: draft.productName,
    amount: round2(total - sumOf(claimed, ({ amount }) => amount)),
    notes: draft.description,
    date: form.createDate,
    party: form.party,
    money: form.paidFrom,
  };
}

/**
 * What was written in a line stays when it is about something else; what `product` brought along, and a price that was
 * meant for what it was about, go with that. Nobody has to write that there is one.
 */
export const withoutProduct = (draft: LineDraft, product?: Product): LineDraft => ({
  ...draft,
  product: '',
  productName: '',
  productCode: '',
  qty: draft.qty === 1 ? null : draft.qty,
  description: draft.description === product?.description ? '' : draft.description,
  unit: '',
  rate: null,
});

/** The same before another name: one that is not known was only misspelt, and what it costs stays. */
export const renamed = (draft: LineDraft, product?: Product): LineDraft =>
  draft.product ? withoutProduct(draft, product) : draft;

/** The line of a product; whoever has written how many, or at what price, before the product keeps that. */
export const ofProduct = (product: Product, rate: number, begun: LineDraft): LineDraft => ({
  ...begun,
  product: product.uniqueKeyProduct,
  productName: product.productName,
  productCode: product.productCode,
  description: begun.description || product.description,
  unit: product.unit,
  qty: begun.qty ?? 1,
  rate: begun.rate ?? (rate || null),
});

/** The same of a product that there is not yet. */
export const madeOf = (productName: string, begun: LineDraft): LineDraft => ({
  ...begun,
  productName,
  qty: begun.qty ?? 1,
});

/** Why a line cannot be taken as it stands: the key of a text. */
export function lineProblem(draft: LineDraft, figures: LineAmounts, isGoods = true): string | null {
  const { discount, qty } = draft;
  if (!isGoods && !draft.productName.trim()) return 'WHAT_FOR_IS_MISSING';
  if (!isGoods && figures.gross <= 0) return 'EXP_AMT_NOT_ZERO';
  if (!draft.productName.trim()) return 'PRODUCT_NAME_IS_REQUIRED';
  if (qty === null) return 'PLEASE_ADD_PRODUCT_SERVICES_QUANTITY';
  if (figures.qty <= 0) return 'PRODUCT_SERVICES_QUANTITY_CANT_BE_ZERO';
  if (discount && (discount.flat ? discount.value > figures.gross : discount.value > 100)) {
    return 'NEGATIVE_BALANCE_VALIDATION_1';
  }
  return isTaxTooHigh(draft.taxes) ? 'TAX_ABOVE_100' : null;
}
