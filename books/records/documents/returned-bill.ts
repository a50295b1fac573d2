import { keyColumn } from '../../../protocol/entities.ts';
import { dayNumber } from '../../core/days/days.ts';
import { round2 } from '../../core/money/rounding.ts';
import { Refused } from '../money/voucher.ts';
import type { Office } from '../office.ts';
import { quantity } from '../stock/stock-steps.ts';
import { amounts, lineAmounts, sumOf, type Discount, type Tax, type TaxAmount } from './amounts.ts';
import { openDocument, type DocumentForm, type DocumentLine } from './document-form.ts';
import { documentKind, type ReturnKindName } from './document-kinds.ts';
import { givenFor, returnedLines, returnsAgainst } from './returned-lines.ts';
import { asAgreed, inProportion, sharedBelow, sharedDiscount, spread } from './shares.ts';
import { readTerms, termsText } from './terms.ts';

/** An invoice or bill of which something can come back. */
export interface Returnable {
  form: DocumentForm;
  total: number;
  /** How much of each line can still come back, by its key. */
  left: ReadonlyMap<string, number>;
  /** The same for the amount of one without lines. */
  leftAmount: number;
  /** What other returns have given back of its total. */
  given: number;
}

/** What has to be known of a return to find what it gives back. */
export type Returning = Pick<DocumentForm, 'key' | 'lines' | 'typedAmount' | 'returned' | 'givenBack'>;

/** The parts of a bill that goods take along when they come back. */
export type ReturnedBill = Pick<DocumentForm, 'lines' | 'discount' | 'taxes' | 'charges' | 'roundOff'>;

/** What is said on each of several documents is said of what comes back of them, too. */
export function commonTexts(sources: readonly Returnable[]): Pick<DocumentForm, 'terms' | 'customFields'> {
  const plain = (text: string) => text.toLowerCase().replaceAll(/\s/g, '');
  const terms = sources.map(({ form }) => readTerms(form.terms));
  const fields = sources.map(({ form }) => new Map(form.customFields.map(({ key, value }) => [plain(key), value])));
  const [first] = sources;
  return {
    terms: termsText(
      (terms[0] ?? []).filter((term) => terms.every((others) => others.some((one) => plain(one) === plain(term)))),
    ),
    customFields: (first?.form.customFields ?? []).filter(({ key, value }) =>
      fields.every((others) => others.get(plain(key)) === value),
    ),
  };
}

/** An invoice or bill, and what is left of it beside a return that is being written. */
export function returnableOf(
  name: ReturnKindName,
  document: string,
  office: Office,
  except?: string,
): Returnable | undefined {
  const { returns, store } = documentKind(name);
  const { kind } = returns!;
  const record = office.record(documentKind(kind).store, document);
  if (!record) return undefined;
  const others = returnsAgainst(kind, document, office).filter((row) => row[keyColumn(store)!] !== except);
  const form = openDocument(kind, record, office);
  const returned = returnedLines(kind, document, office, others);
  const amount = sumOf(others, (row) => (row[returns!.whole] === document ? row['productAmount'] : 0));
  return {
    form,
    total: record['amount'],
    left: new Map(form.lines.map(({ key, qty }) => [key, Math.max(0, quantity(qty - (returned.get(key)?.qty ?? 0)))])),
    leftAmount: Math.max(0, round2((form.typedAmount ?? 0) - amount)),
    given: round2(sumOf(others, (row) => givenFor(document, row, name))),
  };
}

export type FindReturnable = (document: string) => Returnable | undefined;

/** Finds out once for each document what is left of it beside a return. */
export function returnables(name: ReturnKindName, office: Office, except?: string): FindReturnable {
  const found = new Map<string, Returnable | undefined>();
  return (document) => {
    if (!found.has(document)) found.set(document, returnableOf(name, document, office, except));
    return found.get(document);
  };
}

export const hasLeft = (source: Returnable | undefined): boolean =>
  !!source && (source.leftAmount > 0 || [...source.left.values()].some((qty) => qty > 0));

/** So much of a sold line, with its share of a flat discount. */
export function returnedLine(sold: DocumentLine, document: string, key: string, qty: number, rate = sold.rate) {
  const { orderLine, rateAdded, ...line } = sold;
  const back = { ...line, key, returned: document ? { document, line: sold.key } : undefined };
  if (qty === sold.qty && rate === sold.rate) return back;
  const part = sold.qty ? qty / sold.qty : 0;
  const discount = sharedDiscount(sold.discount, inProportion(part * (sold.rate ? rate / sold.rate : 1)));
  return { ...back, discount, ...lineAmounts({ ...line, qty, rate, discount }, asAgreed) };
}

/** What comes back of one document: its lines, and its share of all that stands below them. */
interface Piece extends ReturnedBill {
  typedAmount: number | null;
}

const withAmounts = (taxes: readonly TaxAmount[], more: readonly TaxAmount[]): TaxAmount[] =>
  more.reduce(
    (all, tax) =>
      all.some(({ account }) => account === tax.account)
        ? all.map((one) => (one.account === tax.account ? { ...one, amount: round2(one.amount + tax.amount) } : one))
        : [...all, tax],
    [...taxes],
  );

/** The same piece with its discount and taxes on its lines, where they stand beside those of other documents. */
function onLines(piece: Piece): DocumentLine[] {
  const { discountAmount, taxes } = amounts(piece, asAgreed);
  const weights = piece.lines.map(({ total }) => total);
  const discounts = spread(discountAmount, weights);
  const taxParts = taxes.map((tax) => ({ tax, parts: spread(tax.amount, weights) }));
  return piece.lines.map((line, place) => {
    const own = taxParts.map(({ tax, parts }) => ({ ...tax, amount: parts[place] }));
    const off = discounts[place];
    const added = sumOf(own, ({ inclusive, amount }) => (inclusive ? 0 : amount));
    const taken = round2(line.discountAmount + off);
    return {
      ...line,
      ...(off && { discount: { flat: true, value: taken }, discountAmount: taken }),
      taxes: withAmounts(line.taxes, own),
      total: round2(line.total - off + added),
    };
  });
}

const saidOf = (discount: Discount | null): string =>
  !discount ? '' : discount.flat ? 'flat' : String(discount.value);
const taxesSaid = (taxes: readonly Tax[]): string =>
  taxes
    .map(({ account, rate, inclusive }) => `${account} ${rate} ${inclusive}`)
    .sort()
    .join();

/**
 * Several pieces as one bill. What they have in common stays below the lines, and so do discounts, because the taxes of
 * lines were reckoned before them; only where lines have discounts of their own there is no place for others.
 */
function joined(pieces: readonly Piece[]): ReturnedBill {
  const [first, ...others] = pieces;
  const isSameDiscount = others.every(({ discount }) => saidOf(discount) === saidOf(first.discount));
  const hasPlace = isSameDiscount || !pieces.some(({ lines }) => lines.some(({ discount }) => discount));
  const isCommon = hasPlace && others.every(({ taxes }) => taxesSaid(taxes) === taxesSaid(first.taxes));
  const charges = new Map<string, DocumentForm['charges'][0]>();
  for (const charge of pieces.flatMap((piece) => piece.charges)) {
    const amount = round2((charges.get(charge.account)?.amount ?? 0) + charge.amount);
    if (amount) charges.set(charge.account, { ...charge, amount });
  }
  const flat = { flat: true, value: round2(sumOf(pieces, (piece) => amounts(piece, asAgreed).discountAmount)) };
  const discount = isSameDiscount && !first.discount?.flat ? first.discount : flat;
  return {
    lines: pieces.flatMap((piece) => (isCommon ? piece.lines : onLines(piece))),
    discount: isCommon ? discount : null,
    taxes: isCommon ? first.taxes : [],
    charges: [...charges.values()],
    roundOff: round2(sumOf(pieces, ({ roundOff }) => roundOff)),
  };
}

const worthOf = ({ typedAmount, lines }: Pick<DocumentForm, 'typedAmount' | 'lines'>): number =>
  typedAmount ?? sumOf(lines, ({ total }) => total);

/** Goods or an amount of a document, and their part of what stands below its lines; of what was given away by pieces. */
function pieceOf({ form }: Returnable, goods: Pick<Piece, 'lines' | 'typedAmount'>): Piece {
  const [part, whole] = [goods, form].map(worthOf(form) ? worthOf : ({ lines }) => sumOf(lines, ({ qty }) => qty));
  const share = inProportion(whole ? part / whole : 0);
  const taxes = form.taxes.filter(({ rate }) => rate);
  return { ...goods, ...sharedBelow(form, share), taxes, roundOff: share(form.roundOff) };
}

/** How much of a document's total can still come back. */
const leftOf = (source: Returnable | undefined): number =>
  source ? Math.max(0, round2(source.total - source.given)) : 0;

/** Whether nothing is left of a document once this has come back. */
const isAll = ({ form, left, leftAmount }: Returnable, { lines, typedAmount }: Piece): boolean =>
  form.typedAmount === null
    ? [...left].every(([key, qty]) => {
        const now = sumOf(lines, (line) => (line.returned?.line === key ? line.qty : 0));
        return quantity(qty - now) <= 0;
      })
    : (typedAmount ?? 0) >= leftAmount;

/** The documents of which a return brings something back. */
export const returnedDocuments = ({ lines, returned }: Pick<Returning, 'lines' | 'returned'>): string[] =>
  returned ? [returned] : [...new Set(lines.flatMap((line) => line.returned?.document ?? []))];

/**
 * What a return gives back: the chosen lines, and with them their part of discounts, taxes, charges and round-off of
 * the documents that they come from. Whoever returns everything, in however many pieces, gets back everything and no
 * more: the last piece takes exactly what is left. A rate that was lowered lowers what belongs to it. `totals` says what
 * of each document's total comes back with that, as if no rate had been lowered; what the form says of it holds.
 */
export function returnedBill(
  form: Returning,
  returnableFor: FindReturnable,
): ReturnedBill & { totals: Record<string, number> } {
  const found = returnedDocuments(form).flatMap((document) => returnableFor(document) ?? []);
  const piecesAt = (rateOf: (line: DocumentLine, sold: DocumentLine) => number) =>
    found.map((source) => {
      const lines = form.lines.flatMap((line) => {
        const isHere = line.returned?.document === source.form.key;
        const sold = isHere && source.form.lines.find(({ key }) => key === line.returned!.line);
        return sold ? [returnedLine(sold, source.form.key, line.key, line.qty, rateOf(line, sold))] : [];
      });
      return pieceOf(source, { lines, typedAmount: form.returned ? (form.typedAmount ?? 0) : null });
    });
  if (!found.length) return { lines: form.lines, discount: null, taxes: [], charges: [], roundOff: 0, totals: {} };

  const asSoldThen = piecesAt((_, sold) => sold.rate);
  const totals = found.map((source, place) => {
    const piece = asSoldThen[place];
    const left = leftOf(source);
    return (
      form.givenBack?.[source.form.key] ??
      (isAll(source, piece) ? left : Math.min(left, amounts(piece, asAgreed).total))
    );
  });
  const { typedAmount } = asSoldThen[0];
  const whole = amounts({ ...joined(asSoldThen), typedAmount }, asAgreed).total;
  const leftOver = sumOf(totals, (total) => total) - whole;
  const bill = joined(piecesAt((line) => line.rate));
  // Where a rate was lowered to nothing, there is nothing to take off either.
  const { beforeRoundOff } = amounts({ ...bill, typedAmount }, asAgreed);
  // Nobody knows where these come from: they stay as they are.
  const others = form.lines.filter((line) => !bill.lines.some(({ key }) => key === line.key));
  return {
    ...bill,
    lines: [...bill.lines, ...others],
    roundOff: Math.max(0 - beforeRoundOff, round2(bill.roundOff + leftOver)),
    totals: Object.fromEntries(found.map(({ form: { key } }, place) => [key, totals[place]])),
  };
}

/** All that makes up the money of a return. */
const moneyOf = ({ lines, typedAmount, discount, taxes, charges, roundOff }: DocumentForm): string =>
  JSON.stringify([lines, typedAmount, discount, taxes, charges, roundOff]);

/**
 * The round-off with which a return is stored, and what it gives back of each total. Others may have brought back more
 * since its form was filled in; what somebody has rounded by hand is part of it. An edit of its texts changes neither.
 * Where it has prices of its own, be it that its document was changed meanwhile, nothing is rounded anew, and it gives
 * back no more than is left.
 */
export function roundedBack(
  name: ReturnKindName,
  form: DocumentForm,
  office: Office,
): Pick<DocumentForm, 'roundOff' | 'givenBack'> {
  const { roundOff, typedAmount } = form;
  const record = office.record(documentKind(name).store, form.key);
  const stored = record && openDocument(name, record, office);
  if (stored && moneyOf(stored) === moneyOf(form)) return { roundOff, givenBack: stored.givenBack };
  const returnableFor = returnables(name, office, form.key);
  const now = returnedBill({ ...form, givenBack: undefined }, returnableFor);
  const [first, ...others] = Object.entries(now.totals);
  if (!first) return { roundOff, givenBack: {} };
  const [own, usual] = [form, now].map((bill) => amounts({ ...bill, typedAmount }, asAgreed));
  const isAsSold = own.beforeRoundOff === usual.beforeRoundOff;
  const byHand = isAsSold
    ? round2(roundOff - returnedBill(form, returnableFor).roundOff)
    : Math.max(0, round2(own.total - sumOf(Object.values(now.totals), (total) => total)));
  const left = sumOf(returnedDocuments(form), (document) => leftOf(returnableFor(document)));
  if (!isAsSold && own.total > Math.max(round2(left), record?.['amount'] ?? 0))
    throw new Refused('YOU_ARE_RETURNING_MORE_QTY');
  const [document, total] = first;
  return {
    roundOff: isAsSold ? round2(now.roundOff + byHand) : roundOff,
    givenBack: Object.fromEntries([[document, round2(total + byHand)], ...others]),
  };
}

/**
 * Why goods cannot come back like this: the text that says so, or null. What is stored already may stay as it is, also
 * when a phone did not say where it comes from or two devices have returned the same.
 */
export function returnRefusal(name: ReturnKindName, form: DocumentForm, office: Office): string | null {
  const returnableFor = returnables(name, office, form.key);
  const record = office.record(documentKind(name).store, form.key);
  const stored = record && openDocument(name, record, office);
  const sources = returnedDocuments(form).flatMap((document) => returnableFor(document) ?? []);
  if (sources.some((source) => source.form.party !== form.party)) return 'RETURN_WITHOUT_DOCUMENT';
  const day = dayNumber(form.createDate);
  if (sources.some((source) => dayNumber(source.form.createDate) > day)) return 'RETURN_BEFORE_DOCUMENT';
  if (form.typedAmount !== null) {
    const most = Math.max(sources[0]?.leftAmount ?? 0, stored?.typedAmount ?? 0);
    return round2(form.typedAmount) > most ? 'ENTERED_AMOUNT_IS_GREATER_THAN_RETURN_VALUE' : null;
  }
  const taken = new Set<string>();
  for (const { key, returned, qty, rate } of form.lines) {
    if (!(qty > 0)) return 'PRODUCT_SERVICES_QUANTITY_CANT_BE_ZERO';
    const before = stored?.lines.find((line) => line.key === key);
    if (before && qty <= before.qty && rate <= before.rate) continue;
    const source = returned && returnableFor(returned.document);
    const sold = source?.form.lines.find((line) => line.key === returned!.line);
    if (!sold) return 'RETURN_WITHOUT_DOCUMENT';
    if (qty > source!.left.get(sold.key)! || taken.has(sold.key)) return 'YOU_ARE_RETURNING_MORE_QTY';
    if (rate > sold.rate) return 'RATE_MUST_LESS_THAN_OR_EQUAL';
    taken.add(sold.key);
  }
  return null;
}
