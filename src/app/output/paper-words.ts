import { amountInWords } from '../../../books/core/money/amount-in-words.ts';
import { dayOf } from '../../../books/core/days/days.ts';
import { dayLabel } from '../../../books/core/days/typed-day.ts';
import { moneyText, numberText, percentText } from '../../../books/core/money/money-text.ts';
import { roundToEven } from '../../../books/core/money/rounding.ts';
import type { DeviceSettings } from '../../../books/core/settings/settings.ts';
import { translateName } from '../../../books/core/tables/translate-title.ts';

/** The printed labels; the organisation may have words of its own for them (`customFields`). */
export const printedLabels = {
  amount: 'AMT_LABEL',
  balance: 'BALANCE_LABEL',
  bankingDetails: 'BANK_DETAIL_LABEL',
  billTo: 'BILL_TO_LABEL',
  discount: 'DIS_LABEL',
  dueDate: 'DUE_DATE_LABEL',
  estimate: 'ESTIMATE',
  grandTotal: 'GRAND_TOTAL',
  invoice: 'INVOICE',
  invoiceRefNo: 'REF_NO',
  otherDetails: 'OTH_LABEL',
  paid: 'PAID_LABEL',
  payableTo: 'PAY_TO_LABEL',
  productCode: 'PRODUCT_CODE',
  productService: 'PRODUCT_SERVICES_LABEL',
  purchaseFrom: 'PURCHASE_FROM_LABEL',
  purchaseOrder: 'PURCHASE_ORDER',
  purchaseRecord: 'PURCHASE',
  purchaseRefNo: 'REF_NO',
  quantity: 'QTY_LABEL',
  rate: 'RATE_LABEL',
  receipt: 'RECEIPT',
  salesOrder: 'SALE_ORDER_TITLE',
  shipTo: 'SHIP_TO_LABEL',
  signature: 'SIGN_LABEL',
  taxId: 'BUSINESS_ID',
  termsCondition: 'TERMS_AND_CONDITIONS',
  thankYouMessage: 'THANK_YOU_FOR_YOUR_BUSINESS',
} as const;
export type LabelName = keyof typeof printedLabels;

/** Documents go out in English where the window speaks Hindi: their readers need not know it. */
export const paperLanguage = (language: string): string => (language === 'hi' ? 'en' : language);

/** No quantity, rate or percentage can be given more. */
const mostDecimals = 4;

/** No line ends between a figure and its sign. */
const together = (text: string) => text.replaceAll(' ', '\u00a0');

/** How paper speaks: the organisation's words, amounts and days, in the language of the paper. */
export class PaperWords {
  readonly text: (key: string) => string;
  private readonly settings: DeviceSettings;
  readonly language: string;

  constructor(settings: DeviceSettings, language: string, translate: (key: string) => string) {
    this.settings = settings;
    this.language = language;
    this.text = translate;
  }

  /** The same, but for some texts. */
  saying(texts: Readonly<Record<string, string>>): PaperWords {
    return new PaperWords(this.settings, this.language, (key) => texts[key] ?? this.text(key));
  }

  /** The same, but only some labels have words of the organisation's own. */
  renaming(isRenamed: (name: string) => boolean): PaperWords {
    const own = Object.entries(this.settings.customFields).filter(([name]) => isRenamed(name));
    const customFields = Object.fromEntries(own) as DeviceSettings['customFields'];
    return new PaperWords({ ...this.settings, customFields }, this.language, this.text);
  }

  label(name: LabelName): string {
    return (this.settings.customFields as Partial<Record<LabelName, string>>)[name] || this.text(printedLabels[name]);
  }

  /** The name of an account or a charge, which the system may have named itself. */
  name(name: string): string {
    return translateName(name, this.text);
  }

  tax(name: string): string {
    return name ? this.name(name) : this.text('TAX');
  }

  day(stamp: number): string {
    return dayLabel(dayOf(stamp), this.settings.dateFormat === 1, this.language);
  }

  /** An amount with its currency, where it is to be paid. */
  money(amount: number): string {
    return this.number(amount, this.settings.amountRoundOff, true);
  }

  /** An amount among others, in columns that the eye can add up. Lines keep their cents whatever the settings say. */
  figure(amount: number, places = this.settings.amountRoundOff): string {
    return this.number(amount, places);
  }

  /** Empty in other languages than English: nobody has written their words for amounts. */
  amountInWords(amount: number): string {
    return this.language === 'en' ? amountInWords(amount, this.settings.invoiceThemeSettings) : '';
  }

  rate(rate: number): string {
    return this.exact(rate, this.settings.rateRoundOff);
  }

  /** "4", not "4.00". */
  quantity(quantity: number): string {
    return this.exact(quantity);
  }

  percent(percentage: number): string {
    return percentText(roundToEven(percentage, mostDecimals), this.settings);
  }

  /** What a line was reckoned with has all its decimals on paper, however new lines are rounded by now. */
  private exact(value: number, leastDecimals = 0): string {
    return numberText(roundToEven(value, mostDecimals), this.settings, leastDecimals);
  }

  private number(value: number, places: number, withSymbol = false): string {
    const rounded = roundToEven(value, places);
    const text = moneyText(rounded, this.settings, false, places, withSymbol);
    return (rounded < 0 ? '−' : '') + together(text);
  }
}
