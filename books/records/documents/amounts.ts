import type { DeviceSettings } from '../../core/settings/settings.ts';
import { round2, roundToEven } from '../../core/money/rounding.ts';

/** How many decimals the organisation gives its quantities, rates and percentages. */
export type Decimals = Pick<DeviceSettings, 'quantityRoundOff' | 'rateRoundOff' | 'percentRoundOff'>;

/** A percentage that was saved with the document counts as it stands, however they are rounded by now. */
interface Saved {
  isSaved?: true;
}

export interface Discount extends Saved {
  flat: boolean;
  value: number;
}

export interface Tax extends Saved {
  /** The tax account's key. */
  account: string;
  rate: number;
  /** Contained in the amount instead of added to it. */
  inclusive: boolean;
}

export interface TaxAmount extends Tax {
  amount: number;
}

export interface Line {
  qty: number;
  rate: number;
  discount?: Discount | null;
  taxes?: readonly Tax[];
}

export interface LineAmounts {
  qty: number;
  rate: number;
  gross: number;
  discountAmount: number;
  taxes: TaxAmount[];
  total: number;
}

/** A document's lines count with the totals that they have; only a touched line is computed anew. */
export interface Bill {
  lines: readonly Pick<LineAmounts, 'qty' | 'rate' | 'total'>[];
  /** The amount of a document without lines. */
  typedAmount?: number | null;
  discount?: Discount | null;
  taxes?: readonly Tax[];
  charges?: readonly { amount: number }[];
  /** Positive when it was added, negative when it was taken off. */
  roundOff?: number;
  /** Taxes inside the bill are found in each line's own amount, because each is booked on another account. */
  isTaxedByLine?: boolean;
}

export interface BillAmounts {
  productAmount: number;
  subTotal: number;
  discountAmount: number;
  taxes: TaxAmount[];
  beforeRoundOff: number;
  total: number;
}

export const sumOf = <T>(rows: Iterable<T>, amountOf: (row: T) => number): number => {
  let sum = 0;
  for (const row of rows) sum += amountOf(row);
  return sum;
};

export const percentOf = (percent: number, { isSaved }: Saved, places: number): number =>
  isSaved ? percent : roundToEven(percent, places);

const discountOn = (amount: number, discount: Discount | null | undefined, places: number): number => {
  if (!discount) return 0;
  return discount.flat ? round2(discount.value) : round2((amount * percentOf(discount.value, discount, places)) / 100);
};

/** Every tax is reckoned on the whole net amount; what is inclusive is found inside it. */
function taxesOn(net: number, taxes: readonly Tax[] = [], places: number): TaxAmount[] {
  const rounded = taxes.map((tax) => ({ ...tax, rate: percentOf(tax.rate, tax, places) }));
  const inside = sumOf(rounded, ({ inclusive, rate }) => (inclusive ? rate : 0));
  return rounded.map((tax) => ({
    ...tax,
    amount: round2((net * tax.rate) / (tax.inclusive ? 100 + inside : 100)),
  }));
}

const added = (taxes: readonly TaxAmount[]) => sumOf(taxes, (tax) => (tax.inclusive ? 0 : tax.amount));
const contained = (taxes: readonly TaxAmount[]) => sumOf(taxes, (tax) => (tax.inclusive ? tax.amount : 0));

export function lineAmounts(line: Line, decimals: Decimals): LineAmounts {
  const qty = roundToEven(line.qty, decimals.quantityRoundOff);
  const rate = roundToEven(line.rate, decimals.rateRoundOff);
  const gross = round2(qty * rate);
  const discountAmount = discountOn(gross, line.discount, decimals.percentRoundOff);
  const net = round2(gross - discountAmount);
  const taxes = taxesOn(net, line.taxes, decimals.percentRoundOff);
  return { qty, rate, gross, discountAmount, taxes, total: round2(net + added(taxes)) };
}

function foundInLines(tax: TaxAmount, place: number, { lines, taxes }: Bill, places: number): TaxAmount {
  if (!tax.inclusive) return tax;
  const inLine = ({ qty, rate }: Bill['lines'][0]) => taxesOn(round2(qty * rate), taxes, places)[place].amount;
  return { ...tax, amount: round2(sumOf(lines, inLine)) };
}

/** What a line costs without the taxes inside it, its own and those of its bill. */
export const lineCost = (
  line: Pick<LineAmounts, 'gross' | 'taxes'>,
  ofBill: readonly Tax[],
  { percentRoundOff }: Pick<Decimals, 'percentRoundOff'>,
): number => round2(line.gross - contained(line.taxes) - contained(taxesOn(line.gross, ofBill, percentRoundOff)));

export function amounts(bill: Bill, decimals: Pick<Decimals, 'percentRoundOff'>): BillAmounts {
  const typed = bill.typedAmount ?? null;
  const productAmount = round2(typed ?? sumOf(bill.lines, ({ qty, rate }) => round2(qty * rate)));
  const subTotal = round2(typed ?? sumOf(bill.lines, ({ total }) => total));
  const discountAmount = discountOn(subTotal, bill.discount, decimals.percentRoundOff);
  const base = round2(subTotal - discountAmount);
  const onWhole = taxesOn(base, bill.taxes, decimals.percentRoundOff);
  const taxes = bill.isTaxedByLine
    ? onWhole.map((tax, place) => foundInLines(tax, place, bill, decimals.percentRoundOff))
    : onWhole;
  const charges = sumOf(bill.charges ?? [], ({ amount }) => round2(amount));
  const beforeRoundOff = round2(base + added(taxes) + charges);
  const total = round2(beforeRoundOff + round2(bill.roundOff));
  return { productAmount, subTotal, discountAmount, taxes, beforeRoundOff, total };
}

/**
 * The rate of a line without taxes and before discounts. Taxes contained in the bill are shared
 * among the lines in proportion to their totals. They are those that are due, so after discounts: all lines together
 * are worth what the voucher books for the goods.
 */
export function baseRate(line: Omit<LineAmounts, 'gross'>, bill: BillAmounts): number {
  if (!line.qty) return line.rate;
  const ofBill = bill.subTotal ? (contained(bill.taxes) * line.total) / bill.subTotal : 0;
  return round2(round2(line.qty * line.rate) - contained(line.taxes) - ofBill) / line.qty;
}

const tooMuch = (discount: Discount | null | undefined, money: number, from: number) =>
  !!discount && ((!discount.flat && discount.value > 100) || money > from);

/** No tax takes more than there is. */
export const isTaxTooHigh = (taxes: readonly Tax[] = []): boolean => taxes.some(({ rate }) => rate > 100);

/** The text that tells why a document cannot be saved as it stands, or null. */
export function refusalOf(
  bill: {
    lines: readonly (Pick<LineAmounts, 'qty' | 'rate' | 'discountAmount'> & Pick<Line, 'discount' | 'taxes'>)[];
    discount?: Discount | null;
    taxes?: readonly Tax[];
  },
  figures: BillAmounts,
): string | null {
  const discounts = [
    tooMuch(bill.discount, figures.discountAmount, figures.subTotal),
    ...bill.lines.map((line) => tooMuch(line.discount, line.discountAmount, round2(line.qty * line.rate))),
  ];
  if (discounts.includes(true)) return 'NEGATIVE_BALANCE_VALIDATION_1';
  if (isTaxTooHigh(bill.taxes) || bill.lines.some((line) => isTaxTooHigh(line.taxes))) return 'TAX_ABOVE_100';
  return figures.total < 0 ? 'NEGATIVE_BALANCE_VALIDATION_2' : null;
}
