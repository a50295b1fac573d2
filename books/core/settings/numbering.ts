import { entityOfStore, type EntityStore } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';

/** Number series: a prefix and the next free number for every kind of numbered document. */
type SeriesRow = readonly [name: string, prefix: string, title: string, translateKey: string, numbers: EntityStore];

const series = [
  ['sale', 'INV-', 'Sale', 'SALE', 'sale'],
  ['purchase', 'PRCS-', 'Purchase', 'PURCHASE', 'purchase'],
  ['expense', 'EXPN-', 'Expense', 'EXPENSE', 'expense'],
  ['estimate', 'EST-', 'Estimate / Quotations', 'ESTIMATE_QUOTATIONS', 'estimate'],
  ['paymentReceive', 'PAY-IN:', 'Payment Receive', 'PAYMENT_RECEIVE', 'payment'],
  ['paymentGiven', 'PAY-OUT:', 'Payment Given', 'PAYMENT_GIVEN', 'payment'],
  ['saleOrder', 'SALEORD-', 'Sale Order', 'SALE_ORDER_TITLE', 'saleOrder'],
  ['purchaseOrder', 'PURORD-', 'Purchase Order', 'PURCHASE_ORDER', 'purchaseOrder'],
  ['journal', 'JRNL-', 'Journal', 'JOURNAL', 'journal'],
  ['transfer', 'TRFR-', 'Fund Transfer', 'FUND_TRANSFER', 'fundTransfer'],
  ['otherIncome', 'OTHINC-', 'Other Income', 'OTHER_INCOME', 'otherIncome'],
  ['inputCreditPurchase', 'TAXCRED-', 'Input Credit Tax', 'INPUT_CREDIT_TAX', 'taxTransaction'],
  ['ownerAddMoney', 'OWNADD-', 'Owner Contribution', 'OWNER_CONTRIBUTION', 'capitalTransaction'],
  ['ownerWithdrawMoney', 'OWNWDR-', 'Owner Withdrawal', 'OWNER_WITHDRAWAL', 'capitalTransaction'],
  ['saleFixedAsset', 'SALEFA-', 'Fixed Asset Sale', 'FIXED_ASSET_SALE', 'capitalTransaction'],
  ['purchaseFixedAsset', 'PURFA-', 'Fixed Asset Purchase', 'FIXED_ASSET_PURCHASE', 'capitalTransaction'],
  ['saleCurrentAsset', 'SALECA-', 'Current Asset Sale', 'CURRENT_ASSET_SALE', 'capitalTransaction'],
  ['purchaseCurrentAsset', 'PURCA-', 'Current Asset Purchase', 'CURRENT_ASSET_PURCHASE', 'capitalTransaction'],
  ['depreciation', 'DEP-', 'Depreciation', 'DEPRECIATION', 'capitalTransaction'],
  ['loanLiability', 'LOAN-', 'Loan And Liabilities', 'LOAN_LIABLITIES', 'capitalTransaction'],
  ['interestOnLoan', 'LOANINT-', 'Interest Accrued', 'INTEREST_ACCRUED', 'capitalTransaction'],
  ['salesReturn', 'SRTN-', 'Sales Return', 'SALES_RETURN', 'saleReturn'],
  ['purchaseReturn', 'PRTN-', 'Purchase Return', 'PURCHASE_RETURN', 'purchaseReturn'],
  ['deposit', 'DPST-', 'Deposit', 'DEPOSIT', 'capitalTransaction'],
  ['writeOff', 'WRTOF-', 'Write Off', 'WRITE_OFF', 'writeOff'],
  ['receipt', 'RECPT-', 'Receipt', 'RECEIPT', 'receipt'],
  ['investment', 'INVST-', 'Investment', 'INVESTMENT', 'capitalTransaction'],
  ['loanAdvance', 'LOANGVN-', 'Loan And Advance Given', 'LOAN_AND_ADVANCE_GIVEN', 'capitalTransaction'],
] as const satisfies readonly SeriesRow[];

export type Series = (typeof series)[number][0];

/** The kind of record that is numbered by a series; several share one. */
export const numberedBy = (name: Series) => entityOfStore(series.find(([other]) => other === name)![4])!;

/** The stored object: "saleFormatName" holds the prefix of sales, "saleFormatNo" their next number. */
export type FormatNameSettings = Record<string, string | number>;

/** The series as they are stored: as JSON text, or read already. */
export const readNumbering = (stored: unknown): FormatNameSettings =>
  (typeof stored === 'string' ? JSON.parse(stored || '{}') : stored) ?? {};

export const prefixKey = (name: Series): string => `${name}FormatName`;
export const counterKey = (name: Series): string => `${name}FormatNo`;

/** The series as the numbering settings list them. */
export const transactionNoFormObj = () =>
  series.map(([name, prefix, title, translateKey]) => ({
    series: name as Series,
    transKeyname: prefixKey(name),
    transKeyNo: counterKey(name),
    transValue: prefix as string,
    transNo: 1,
    transTitle: title as string,
    translateKey: translateKey as string,
  }));

/** A new organisation's numbering: every series begins at 1. */
export const defaultNumbering = (): FormatNameSettings =>
  Object.fromEntries(
    series.flatMap(([name, prefix]) => [
      [prefixKey(name), prefix],
      [counterKey(name), 1],
    ]),
  );

/** A tax invoice of Sri Lanka is numbered with a fixed width, so that its numbers sort as texts. */
export const sriLankaPrefix = 'TAXINV-';
export const padSriLankaVoucherNumber = (counter: number): string => String(counter).padStart(6, '0');

export function documentNumber(prefix: string, counter: number): string {
  return prefix + (prefix === sriLankaPrefix ? padSriLankaVoucherNumber(counter) : counter);
}

/** A payment called "7" could be anything: these keep a prefix, also where none was chosen. */
const lastingPrefixes: Partial<Record<Series, string>> = {
  paymentReceive: 'PAY-IN:',
  paymentGiven: 'PAY-OUT:',
  writeOff: 'WRTOF-:',
};

/** How a series with this prefix numbers its records. */
export const numberIn = (name: Series, prefix: unknown, counter: number): string => {
  const chosen = String(prefix ?? '');
  return documentNumber(chosen.trim() ? chosen : (lastingPrefixes[name] ?? chosen), counter);
};

/** The number that a text's last digits spell, 1 when it ends in none. */
export const fetchLastinStringumber = (text: string): number => Number(/\d+$/.exec(text)?.[0] ?? 1);

/** Where the series stands; a series that was never used, or was stored in disorder, begins at 1. */
const nextFree = (settings: FormatNameSettings, name: Series): number =>
  Math.max(1, Math.floor(Number(settings[counterKey(name)])) || 1);

/** A document number in two: its prefix, and the digits at its end. */
export function splitNumber(number: string): { prefix: string; number: string } {
  const prefix = number.replace(/\d+$/, '');
  return { prefix, number: number.slice(prefix.length) };
}

/** The next free number by series and prefix, so that a prefix that comes back goes on behind its last number. */
export type ReachedNumbers = Readonly<Record<string, number>>;

const countersOf = (settings: FormatNameSettings) => Object.keys(settings).filter((name) => name.endsWith('FormatNo'));
const placeOf = (settings: FormatNameSettings, counter: string) =>
  `${counter} ${settings[counter.replace(/No$/, 'Name')]}`;

/**
 * Where it stands how far a place has come. One that was set back begins anew beside its old number, so that on every
 * device, and on the server, the furthest can count.
 */
export function latestOf(place: string, reached: ReachedNumbers = {}): string {
  const beginnings = reached[`${place}\n`] ?? 1;
  return beginnings > 1 ? `${place}\n${beginnings}` : place;
}

/** `known` is what the settings were made with. */
export const reachedBy = (settings: FormatNameSettings, known?: ReachedNumbers): ReachedNumbers =>
  Object.fromEntries(
    countersOf(settings).map((name) => [latestOf(placeOf(settings, name), known), Number(settings[name]) || 1]),
  );

export function furthest(...all: (ReachedNumbers | undefined)[]): ReachedNumbers {
  const reached: Record<string, number> = {};
  for (const [place, next] of all.flatMap((numbers) => Object.entries(numbers ?? {}))) {
    reached[place] = Math.max(next, reached[place] ?? 1);
  }
  return reached;
}

/** How far the numbering has come as it is stored. */
export const reachedIn = (row: Row | undefined): ReachedNumbers =>
  furthest(row?.['reached'], reachedBy(readNumbering(row?.['formatNameSettings']), row?.['reached']));

/** Where a series goes on with this prefix. */
export const firstFree = (reached: ReachedNumbers, name: Series, prefix: string): number =>
  reached[latestOf(placeOf({ [prefixKey(name)]: prefix }, counterKey(name)), reached)] ?? 1;

/** A next number that somebody has `chosen` counts, also where the series had come further `before`. */
export function setBack(
  chosen: FormatNameSettings,
  before: FormatNameSettings,
  reached: ReachedNumbers,
): ReachedNumbers {
  const beginnings = countersOf(chosen).map((name): ReachedNumbers => {
    const [place, next] = [placeOf(chosen, name), Number(chosen[name])];
    const isBack = next !== Number(before[name]) && next < (reached[latestOf(place, reached)] ?? 1);
    const count = (reached[`${place}\n`] ?? 1) + 1;
    return isBack ? { [`${place}\n`]: count, [`${place}\n${count}`]: next } : {};
  });
  return furthest(reached, ...beginnings);
}

/** The series with their own prefixes, each at the number that its prefix has reached. */
export const goOnFrom = (settings: FormatNameSettings, reached: ReachedNumbers): FormatNameSettings => ({
  ...settings,
  ...Object.fromEntries(
    countersOf(settings).map((name) => [name, reached[latestOf(placeOf(settings, name), reached)] ?? 1]),
  ),
});

/**
 * Takes numbers from the series while a save runs. Only the series asked for advance, and
 * none ever falls back.
 */
export class NumberTaker {
  private readonly settings: FormatNameSettings;
  private readonly isGiven: (name: Series, number: string) => boolean;
  /** Whether a number was taken, and the settings have to be stored. */
  advanced = false;

  /** `isGiven` knows the numbers that records bear: chosen by hand, or given by another device. */
  constructor(settings: FormatNameSettings, isGiven: NumberTaker['isGiven'] = () => false) {
    this.settings = { ...defaultNumbering(), ...settings };
    this.isGiven = isGiven;
  }

  get formatNameSettings(): FormatNameSettings {
    return this.settings;
  }

  /**
   * The next free number of the series, or the one that the document bears already. The series
   * stays where it is for that one, unless it was about to give the same.
   */
  take(name: Series, own?: string | null): string {
    const numberAt = (counter: number) => numberIn(name, this.settings[prefixKey(name)], counter);
    let counter = nextFree(this.settings, name);
    while (this.isGiven(name, numberAt(counter))) counter++;
    const number = numberAt(counter);
    if (own && own !== number) return own;
    this.settings[counterKey(name)] = counter + 1;
    this.advanced = true;
    return number;
  }
}
