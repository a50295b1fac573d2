import { amounts, type Decimals } from '../../../../../books/records/documents/amounts.ts';
import type { DocumentForm, DocumentLine } from '../../../../../books/records/documents/document-form.ts';
import {
  commonTexts,
  returnedBill,
  returnedDocuments,
  type FindReturnable,
  type Returning,
} from '../../../../../books/records/documents/returned-bill.ts';
import { lineFrom, withLine } from '../changes.ts';

/** What comes along with the goods, until the user has said something else. */
function broughtBy(form: Returning, returnableFor: FindReturnable) {
  const { totals: givenBack, ...bill } = returnedBill(form, returnableFor);
  return {
    ...bill,
    givenBack,
    ...commonTexts(returnedDocuments(form).flatMap((document) => returnableFor(document) ?? [])),
  };
}
type Brought = Omit<ReturnType<typeof broughtBy>, 'givenBack'>;

const amountOf = ({ account, amount }: { account: string; amount: number }) => [account, amount];
const entered = ({ discount, taxes }: Pick<DocumentForm, 'discount' | 'taxes'>) => [
  discount && [discount.flat, discount.value],
  taxes.map(({ account, rate, inclusive }) => [account, rate, inclusive]),
];
/** What the user sees of each part, whatever else is known of it. */
const seen: { [Part in Exclude<keyof Brought, 'lines'>]: (form: Brought) => unknown } = {
  discount: ({ discount }) => entered({ discount, taxes: [] }),
  taxes: ({ taxes }) => entered({ discount: null, taxes }),
  charges: ({ charges }) => charges.map(amountOf),
  roundOff: ({ roundOff }) => roundOff,
  terms: ({ terms }) => terms || '[]',
  customFields: ({ customFields }) => customFields.filter(({ value }) => value).map(({ key, value }) => [key, value]),
};
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** What the user has said of a line stays with it, and so do a discount and taxes of its own. */
function keptLine(line: DocumentLine, form: DocumentForm, before: Brought, decimals: Decimals): DocumentLine {
  const own = form.lines.find(({ key }) => key === line.key);
  const usual = before.lines.find(({ key }) => key === line.key);
  if (!own || !usual) return line;
  const said = { ...line, description: own.description, listItemCustomField: own.listItemCustomField };
  return isSame(entered(own), entered(usual))
    ? said
    : lineFrom({ ...said, discount: own.discount, taxes: own.taxes }, decimals);
}

/** A return of other goods, or of another amount: all that belongs to them follows, but for what the user has changed. */
export function withReturned(
  form: DocumentForm,
  changes: Partial<Returning>,
  returnableFor: FindReturnable,
  decimals: Decimals,
): DocumentForm {
  const next = { ...form, ...changes, givenBack: undefined };
  const [before, now] = [form, next].map((one) => broughtBy(one, returnableFor));
  const following = (Object.keys(seen) as (keyof typeof seen)[]).filter((part) =>
    isSame(seen[part](form), seen[part](before)),
  );
  const lines = now.lines.map((line) => keptLine(line, form, before, decimals));
  const bill = { ...next, ...Object.fromEntries(following.map((part) => [part, now[part]])) };
  const isOnLines = !bill.discount && (bill.discountOnFlag || lines.some(({ discount }) => discount));
  return {
    ...bill,
    customFields: following.includes('customFields')
      ? next.customFields.map(
          (field) => now.customFields.find(({ key }) => key === field.key) ?? { ...field, value: '' },
        )
      : next.customFields,
    lines,
    givenBack: now.givenBack,
    discountOnFlag: isOnLines ? 1 : 0,
  };
}

/** A return after a line of it was changed by hand: where that is worth nothing any more, rounding takes nothing off. */
export function withReturnedLine(form: DocumentForm, line: DocumentLine, decimals: Decimals): DocumentForm {
  const changed = withLine(form, line);
  const { beforeRoundOff } = amounts(changed, decimals);
  return { ...changed, roundOff: Math.max(0 - beforeRoundOff, form.roundOff) };
}
